// What was copied in the editor: objects, and properties when they come from a single one. It isn't the clipboard of
// the desktop.
//
// Compositions may be null (none is open): nothing happens then.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "model/project.h"

// Hears what the clipboard is about to change, to record a step of undo and refresh the panes.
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

    bool IsEmpty() const { return objects_.Objects().empty() && properties_.empty(); }
    void Clear();

    std::string GetCopyNoun(const MVSourceComposition* composition) const;  // what Copy would take: "свойство"
    void Copy(const MVSourceComposition* composition);
    bool CanPasteProperties(const MVSourceComposition* composition) const;  // else Paste adds objects
    void Paste(MVSourceComposition* composition);

    // Objects that show the composition: to ask before it is deleted.
    int CountItemsUsing(const MVSourceComposition& composition) const;
    void RemoveItemsUsing(const MVSourceComposition& composition);
    void RestoreCompositionLinks(const MVProject& project);  // after it took the place of another one

private:
    void PasteObjects(MVSourceComposition& composition);
    void PasteProperties(MVSourceComposition& composition);

    MVEditEvents& events_;
    MVSourceComposition objects_;  // in the order of the one that they come from
    std::vector<std::unique_ptr<MVModelNode>> properties_;
    MVSerial copiedObject_ = 0;  // from which the properties come
};
