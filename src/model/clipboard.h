// The editor's own clipboard: copied objects, or parts of them: keys, properties, effects and masks.
//
// Compositions may be null (none is open): nothing happens then.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "model/project.h"

// Notified before the clipboard changes the composition, to record an undo step and refresh the panes.
class MVEditEvents {
public:
    virtual ~MVEditEvents() = default;
    virtual void BeforeEdit(const std::string& name) = 0;  // the text of the undo step
    // A part, such as an effect, or keys, is to come into the object. True if that is on other slides than the current
    // one: where it looks the same on all of them, it still does.
    virtual bool BeforePaste(MVObject& object, const MVModelNode& part) = 0;
    virtual void ObjectsAdded(const MVObject& first, int count) = 0;
    virtual void EditDone() = 0;
};

class MVClipboard {
public:
    explicit MVClipboard(MVEditEvents& events) : events_(events) {}

    uint64_t keysOfOthers = 0;  // their flags: such keys lead to what follows, and don't come with a copied property

    bool IsEmpty() const { return objects_.Objects().empty() && parts_.empty(); }
    void Clear();

    std::string GetCopyNoun(const MVSourceComposition* composition) const;  // names what Copy would copy: "свойство"
    // Takes whole objects from `slide`, if it isn't null: a clone in which they may be shorter.
    void Copy(const MVSourceComposition* composition, const MVSourceComposition* slide = nullptr);
    void CopyForCut(const MVSourceComposition* composition);  // what Delete removes; it can be pasted where it was
    bool CanPasteProperties(const MVSourceComposition* composition) const;  // else Paste adds objects
    void Paste(MVSourceComposition* composition);
    // The object from which the pasted one was copied, or an earlier copy of it. Null if the composition has none.
    MVObject* FindOriginal(const MVSourceComposition& composition, const MVObject& pasted) const;
    // What the clipboard holds of it, with the serial number of the original. Null if it wasn't pasted from there.
    const MVObject* FindCopied(const MVObject& pasted) const;
    // True if the objects were copied from this composition.
    bool IsFrom(const MVSourceComposition& composition) const { return objects_.Serial() == composition.Serial(); }
    int64_t GetDuration() const { return objects_.duration; }  // of the composition that had the copied objects
    // True if it alone has objects that were cut: they were neither pasted nor brought back by undo.
    bool HoldsLastCopy(const MVProject& project) const;

    // The number of copied objects that show the composition.
    int CountItemsUsing(const MVSourceComposition& composition) const;
    void RemoveItemsUsing(const MVSourceComposition& composition);
    void RestoreCompositionLinks(const MVProject& project);  // after the project was replaced

private:
    struct Part {
        std::unique_ptr<MVModelNode> node;
        MVSerial object;  // to which it belongs
        size_t place;     // of it, or of the effect or mask that it belongs to, in their list
        bool isFilled;    // false if it belongs to a shape without a fill, which may have keys of a colour all the same
    };

    size_t FindPlace(const Part& part, const MVObject& object) const;
    void Take(const MVSourceComposition& composition, const MVModelNode* part, const MVSourceComposition& objects);
    void CopyObjects(const MVSourceComposition& composition);
    void CopySelectedKeys(const MVSourceComposition& composition);
    void CopyPart(const MVModelNode& part);
    bool BelongsTo(const Part& part, const MVObject& object) const;
    void PastePart(const Part& part, MVObject& object, double now, double firstKey, bool isOnOthers) const;
    void PasteObjects(MVSourceComposition& composition);
    void RestoreLinks(const MVSourceComposition& composition) const;
    void PasteProperties(MVSourceComposition& composition);

    struct Link {  // between an object that was cut and its parent or child that wasn't
        MVSerial child, parent;
        double time;   // when it was cut, in the child's own time
        int64_t lead;  // from the parent's origin to the child's
    };

    MVEditEvents& events_;
    // The copied objects, in their order. They and the composition have the serial numbers of the originals.
    MVSourceComposition objects_;
    std::map<MVSerial, std::vector<MVSerial>> pasted_;  // for each copied object: itself and its pasted copies
    std::vector<Link> links_;
    std::vector<Part> parts_;
    bool wasCut_ = false;
    bool wereSeveral_ = false;   // several objects were selected
    bool wasMoved_ = false;      // the object was, which has selected its new key: no key was clicked
    MVSerial chosenBefore_ = 0;  // the effect or mask that was chosen when the user copied
    int32_t lastSerial_ = 0;     // no serial number in the clipboard is higher
};
