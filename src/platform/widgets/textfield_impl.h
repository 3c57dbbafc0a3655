// The implementation of TextField, which ComboBox shares.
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

// The undo list of a text field: its content after each step. Qt's own undo list is lost whenever we refuse or correct
// a text.
class FieldHistory {
public:
    enum Kind { Typing, Deleting, Other };  // a typed word is one step, and so are several deletions in a row

    void reset(FieldContent now);
    void add(const FieldContent& before, const FieldContent& after, Kind kind);
    bool canGoBack() const;
    bool canGoForward() const;
    const FieldContent* back();  // null if there is nothing to undo
    const FieldContent* forward();

private:
    std::vector<FieldContent> steps_{1};
    size_t at_ = 0;
    Kind last_ = Other;
};

struct TextField::State {
    State(TextField& field, bool password);

    FieldContent content() const;
    void show(const FieldContent& content);  // doesn't call changed()

    // Changes by the user. If `after` is refused, the field shows `before` again.
    void change(const FieldContent& before, FieldContent after, FieldHistory::Kind kind);
    void insert(const std::string& text);
    void paste(const std::string& text);
    bool can(editing::Command command) const;
    void tellChanged();
    void end(EditEnd how);

    TextField& owner;
    QLineEdit* const line;
    FieldContent before;  // the content before the key that Qt is handling
    FieldHistory history;
    std::function<void(FieldContent& typed)> complete;
    std::optional<Colour> background;
    bool editable = true;
    bool began = false;  // true if the user has changed the text since the field got the focus
    // True while the edit ends: its commands can take the focus away, which must not end the edit again.
    bool ending = false;
    bool refused = false;  // true if the last change was refused with an error
};

}  // namespace platform
