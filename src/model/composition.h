// A composition: a stack of objects with a duration.
//
//   MVSourceComposition composition("Сцена", {16, 9}, 10'000);
//   composition.InsertChild(0, std::make_unique<MVObjectNull>("..."));    in front of all others
//   for (MVObject& object : composition.Objects()) ...                    from the front to the back
#pragma once

#include <functional>
#include <ranges>
#include <string>
#include <vector>

#include "corelib/base/color.h"
#include "model/io/embedded_image.h"
#include "model/object.h"
#include "model/project_item.h"

class MVObjectShape;

// What is selected: the object as a whole, or a part of it that is being edited.
enum class MVSelectionMode : int32_t {
    Object = 0,
    Effects = 1,
    Vertices = 2,
    Masks = 4,
    Text = 8,
    Fill = 16,  // the object is edited, not selected
};

// The reference of objects to the composition that they show.
struct MVCompositionLink {
    class MVSourceComposition* composition;  // null once it is gone
    MVSerial serial;
};

// A named place in the time ruler.
struct LTimeLineBookmark {
    std::string name;
    int64_t time = 0;  // in milliseconds, on a frame
    LGuiColor color;
};

class MVSourceComposition : public MVProjectItem {
public:
    enum Background : int32_t { Solid = 0, Gradient = 1, Image = 2, None = 3 };

    LAspectRatio aspect = {16, 9};
    int32_t background = Solid;
    MVColor backgroundColor = {1, 1, 1};
    MVGradient backgroundGradient;
    std::shared_ptr<const MVEmbeddedImage> backgroundImage;  // may be null
    int64_t currentTime = 0;                                 // milliseconds
    std::vector<LTimeLineBookmark> bookmarks;                // unsorted

    // The view of the canvas.
    MVPoint viewOffset;  // pixels
    double viewZoom = 1, previewQuality = 1;
    bool previousKeyOverlay = false;

    MVSerial lastClickedObject = 0;  // the start of range selections; 0: none

    // More about what is selected, for files. The functions below set it.
    enum SelectionDetails : int32_t {
        PartSelected = 1,   // see SelectPart
        AnchorFollows = 2,  // the edited shape's anchor was in its middle, unlike that of a limb, and goes back there
        AllKept = 4,        // see KeepObjects
        AllChosen = 8       // all objects were selected at once, so whole ones are meant, whatever the slide
    };
    int32_t selectionDetails = 0;

    explicit MVSourceComposition(std::string itemName = {}, LAspectRatio shape = {16, 9}, int64_t length = 5000,
                                 double frameRate = 30);
    MVSourceComposition(const MVSourceComposition& other, MVCopy copy);  // a copy for the user has nothing selected
    ~MVSourceComposition() override;
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    std::unique_ptr<MVObject> CreateObject() override;

    // The composition's width; its height is 1.
    double GetAspect() const { return static_cast<double>(aspect.width) / aspect.height; }
    void SetBackgroundImage(const LImageBuffer& image);

    // Objects

    auto Objects() const {
        return std::views::transform(GetChildren(),
                                     [](const auto& child) -> MVObject& { return static_cast<MVObject&>(*child); });
    }
    std::vector<MVObject*> ListObjects() const;  // for loops that move or delete objects
    MVObject* FindObject(MVSerial serial) const;
    std::string MakeUniqueObjectName(const std::string& base) const;  // "base 2"

    // If any object is solo, only solo objects are visible and audible.
    bool IsObjectVisible(const MVObject& object) const;
    bool IsObjectAudible(const MVObject& object) const;
    std::vector<MVObject*> GetVisibleObjects() const;  // from the front to the back
    // An object is there from its start up to its end, where the next one may begin. Only the moment at which playback
    // stops, the last end of all, still shows what ends there.
    bool IsObjectThere(const MVObject& object, int64_t time) const;
    std::vector<MVObject*> GetVisibleObjectsAt(int64_t time) const;  // in painting order, from back to front

    bool ContainsComposition(const MVSourceComposition& other) const;  // at any depth; a composition contains itself
    // Itself and all compositions nested in it, without duplicates.
    std::vector<const MVSourceComposition*> CollectCompositions() const;
    bool UsesItem(const MVProjectItem& item) const;  // doesn't search nested compositions

    // Selection: what Delete, Cut and Copy act on. These are keys, else the edited part of one object, else objects.
    // Whatever is selected, all that was selected before it no longer is.

    std::vector<MVObject*> GetSelectedObjects() const;
    void SelectObject(MVObject& object, MVSelectionMode mode = MVSelectionMode::Object);  // alone
    void SelectObjects(const std::function<bool(const MVObject&)>& isChosen);             // locked ones never are
    // The part whose row in the timeline was clicked: a property, or the object's selected effects or masks if it is
    // null. Only such a part is copied without its object.
    void SelectPart(MVObject& object, MVSelectionMode mode, const MVModelNode* property = nullptr);
    void ClearSelection();
    // Call it after a click inside an object, such as on a key: Delete and Cut then take only selected keys or
    // vertices, and no object, effect or mask. The functions above end that. After moving whole objects, call
    // KeepObjects(false).
    void KeepObjects(bool keep = true);
    bool KeepsObjects() const;  // true, too, while Delete would take an effect or mask
    bool KeepsParts() const { return selectionDetails & AllKept; }
    // True after such a click, or while a text or path is edited.
    bool HasSelectedParts() const { return GetEditedObject() || KeepsObjects() || HasSelectedKeys(); }

    void SetEditedObject(const MVObject* object, MVSelectionMode mode);  // doesn't change which objects are selected
    MVObject* GetEditedObject() const { return FindObject(editedObject_); }
    MVObjectShape* GetEditedShape() const;  // null unless the path of a shape is being edited
    MVSelectionMode GetSelectionMode() const { return selectionMode_; }
    MVModelNode* GetEditedPart() const;    // the selected effect or mask, or their list; null in other modes
    MVModelNode* GetSelectedPart() const;  // that of SelectPart; null if something else was selected since
    // The property that the curve editor shows: the last one that was changed or clicked.
    void SetEditedProperty(const MVModelNode* property) { editedProperty_ = property ? property->Serial() : 0; }
    MVModelNode* GetEditedProperty() const;

    bool HasSelectedKeys() const;
    bool DeselectAllKeys();     // false when none was selected
    bool DeleteSelectedKeys();  // likewise
    bool HasSelectedVertices() const;
    void DeselectAllVertices();

    // Order. Siblings are objects with the same parent. Locked ones aren't moved along with the selected ones.

    void MoveSelectedForward();
    void MoveSelectedBackward();
    void BringSelectedToFront();
    void SendSelectedToBack();
    // With `keepBlock`, it doesn't pass selected siblings.
    void MoveObjectForward(const MVObject& object, bool keepBlock = false);
    void MoveObjectBackward(const MVObject& object, bool keepBlock = false);
    void MoveObjectUp(const MVObject& object);  // among all objects
    void MoveObjectDown(const MVObject& object);
    // Moves the objects in front of another one or behind it. What is below them in the list comes along, so that a
    // character stays whole and no speech bubble covers its own text. They stay if the target would come along, too.
    void MoveInOrder(const std::vector<const MVObject*>& objects, const MVObject& target, bool behind);
    // Inserts the objects in front of the anchor or behind it; without an anchor in front of all others.
    void SpliceObjectList(Children objects, const MVObject* anchor = nullptr, bool behind = false);

    // Parents

    MVObject* FindParentObject(const MVObject& object) const;
    bool HasChildObjects(const MVObject& object) const;
    std::vector<MVObject*> CollectDescendants(const MVObject& object) const;  // depth first
    void SelectDescendants(const MVObject& object, bool select) const;        // except locked ones
    // Attaches them to the object's parent, without moving them on the canvas.
    void DetachChildren(const MVObject& object);
    void DeleteObject(const MVObject& object);                 // its children are detached first
    void DeleteObjects(std::vector<const MVObject*> objects);  // children first: else what is attached to them jumps
    void DeleteSelectedObjects();                              // except locked ones

    // Changes the times of everything for playing at that speed; below 0 backwards. The inverse doesn't restore the old
    // times exactly, so use it on copies only.
    void ScaleSpeed(double factor);

private:
    void FinishPath(MVObjectShape& shape) const;  // after its path was edited

    MVSelectionMode selectionMode_ = MVSelectionMode::Object;
    MVSerial editedObject_ = 0, editedProperty_ = 0;
    std::shared_ptr<MVCompositionLink> link_ = std::make_shared<MVCompositionLink>(MVCompositionLink{this});

    friend class MVObjectComposition;
};

// The last end of an object, but at most that of the composition; 0 if there are no objects. Parents, which are never
// seen, only count if there is nothing else.
int64_t GetLastEnd(const MVSourceComposition& composition);

// The bounds of all objects at that time, including hidden ones.
MVRectangle ComputeObjectsExtent(const MVSourceComposition& composition, int64_t time);

// The hint below the canvas for a selected object.
std::string BuildCanvasSelectionHint(const MVSourceComposition& composition, const MVObject& object);
