// What was copied in the editor: objects, or properties of one. It isn't the clipboard of the desktop.
//
// Compositions may be null (none is open): nothing happens then.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "model/project.h"

// Whoever records undo steps and refreshes the panes.
class MVEditEvents {
public:
    virtual ~MVEditEvents() = default;
    virtual void BeforeEdit(const std::string& name) = 0;  // as the Undo menu shows it
    virtual void ObjectChanged(const MVObject& object) = 0;
    virtual void ObjectsAdded(const MVObject& first, int count) = 0;
    virtual void EditDone() = 0;
};

class MVClipboard {
public:
    explicit MVClipboard(MVEditEvents& events) : events_(events) {}

    bool IsEmpty() const { return items_.empty(); }
    void Clear() { items_.clear(); }

    std::string GetCopyNoun(const MVSourceComposition* composition) const;  // what Copy would take: "свойство"
    void Copy(const MVSourceComposition* composition);
    bool CanPasteProperties(const MVSourceComposition* composition) const;  // else Paste adds objects
    void Paste(MVSourceComposition* composition);

    // Before a composition is deleted, and after the project was replaced.
    int CountItemsUsing(const MVSourceComposition& composition) const;
    void RemoveItemsUsing(const MVSourceComposition& composition);
    void RestoreCompositionLinks(const MVProject& project);

private:
    struct Item {
        std::unique_ptr<MVModelNode> node;
        MVSerial source = 0;  // of an object: the one that was copied
    };

    MVEditEvents& events_;
    std::vector<Item> items_;
};
