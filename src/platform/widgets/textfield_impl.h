// A text field's native side, which the combo box shares.
#pragma once

#include <QLineEdit>
#include <functional>
#include <vector>

#include "platform/textcontrols.h"
#include "platform/widgets/editing.h"

namespace platform {

struct FieldContent {
    QString text;
    Range selection;
    bool operator==(const FieldContent&) const = default;
};

// What a field held after every step that can be taken back. Qt's own list is lost whenever a text is refused or
// corrected.
class FieldHistory {
public:
    enum Kind { Typing, Deleting, Other };  // a word that is typed is one step, and so is a run of deletions

    void reset(FieldContent now);
    void add(const FieldContent& before, const FieldContent& after, Kind kind);
    bool canGoBack() const;
    bool canGoForward() const;
    const FieldContent* back();  // null: that was all
    const FieldContent* forward();

private:
    std::vector<FieldContent> steps_{1};
    size_t at_ = 0;
    Kind last_ = Other;
};

struct TextField::State {
    State(TextField& field, bool password);

    FieldContent content() const;
    void show(const FieldContent& content);  // tells nobody

    // What the user does. `before` is still the text when it is refused.
    void change(const FieldContent& before, FieldContent after, FieldHistory::Kind kind);
    void insert(const std::string& text);
    void paste(const std::string& text);
    bool can(editing::Command command) const;
    void tellChanged();
    void end(EditEnd how);

    TextField& owner;
    QLineEdit* const line;
    FieldContent before;  // the key that Qt is handling
    FieldHistory history;
    std::function<void(FieldContent& typed)> complete;
    std::optional<Colour> background;
    bool editable = true;
    bool began = false;    // the user has changed the text since they came
    bool ending = false;   // by Return, whose command may take the focus away
    bool refused = false;  // their last key
};

}  // namespace platform
