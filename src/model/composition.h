// A scene: objects one above the other, for a certain time.
//
//   MVSourceComposition scene("Сцена", {16, 9}, 10'000);
//   scene.InsertChild(0, std::make_unique<MVObjectNull>("..."));    in front of all others
//   for (MVObject& object : scene.Objects()) ...                    from the front to the back
#pragma once

#include <ranges>
#include <span>
#include <vector>

#include "model/io/embedded_image.h"
#include "model/object.h"
#include "model/project_item.h"

// What the selection is about: the object as a whole, or a part of it that is being edited.
enum class MVSelectionMode : int32_t {
    Object = 0,
    Effects = 1,
    Vertices = 2,
    Masks = 4,
    Text = 8,
    Fill = 16,  // the object counts as edited, not as selected
};

// How objects refer to the composition that they show.
struct MVCompositionLink {
    class MVSourceComposition* composition;  // null once it is gone
    MVSerial serial;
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

    // How the canvas shows it.
    MVPoint viewOffset;  // pixels
    double viewZoom = 1, previewQuality = 1;
    bool previousKeyOverlay = false;

    // Serial numbers; 0: none.
    MVSerial hoveredObject = 0;
    MVSerial lastClickedObject = 0;     // where range selections start
    MVSerial lastChangedParameter = 0;  // of the user

    explicit MVSourceComposition(std::string itemName = {}, LAspectRatio shape = {16, 9}, int64_t length = 5000,
                                 double frameRate = 30);
    MVSourceComposition(const MVSourceComposition& other, MVCopy copy);  // a new one has nothing selected
    ~MVSourceComposition() override;
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override;
    std::unique_ptr<MVObject> CreateObject() override;
    // As long as the longest of them; null when there are none.
    static std::unique_ptr<MVSourceComposition> CreateForItems(std::span<const MVProjectItem* const> items);

    double GetAspect() const { return static_cast<double>(aspect.width) / aspect.height; }  // its width; it is 1 high
    void SetBackgroundImage(const LImageBuffer& image);

    // Objects

    auto Objects() const {
        return std::views::transform(GetChildren(),
                                     [](const auto& child) -> MVObject& { return static_cast<MVObject&>(*child); });
    }
    std::vector<MVObject*> ListObjects() const;  // for loops that move or delete some
    MVObject* FindObject(MVSerial serial) const;
    std::string MakeUniqueObjectName(const std::string& base) const;  // "base 2"

    // While an object is solo, only solo ones are seen or heard.
    bool IsObjectVisible(const MVObject& object) const;
    bool IsObjectAudible(const MVObject& object) const;
    std::vector<MVObject*> GetVisibleObjectsAt(int64_t time) const;  // from the back to the front, as they are painted

    bool ContainsComposition(const MVSourceComposition& other) const;     // at any depth; a composition contains itself
    std::vector<const MVSourceComposition*> CollectCompositions() const;  // itself and all that it shows, each once
    bool UsesItem(const MVProjectItem& item) const;                       // in its own objects

    // Selection. Several objects may be selected; one of them may have a part that is being edited.

    std::vector<MVObject*> GetSelectedObjects() const;
    void SelectObject(MVObject& object, MVSelectionMode mode = MVSelectionMode::Object);  // alone
    void SetEditedObject(const MVObject* object, MVSelectionMode mode);  // the marks of the objects stay
    MVObject* GetEditedObject() const { return FindObject(editedObject_); }
    MVSelectionMode GetSelectionMode() const { return selectionMode_; }
    void SetEditedProperty(const MVModelNode* property) { editedProperty_ = property ? property->Serial() : 0; }
    MVModelNode* GetEditedProperty() const;
    MVModelNode* GetSelectedProperty() const;  // that one, or the selected effect or mask, or their list
    void ClearSelection();

    bool HasSelectedKeys() const;
    bool DeselectAllKeys();     // false when none was selected
    bool DeleteSelectedKeys();  // likewise
    // Puts the key on a frame of the composition. The time is the object's own, as that of all keys.
    bool MoveKeyToTime(const MVKeyReference& key, double time);
    bool HasSelectedVertices() const;
    void DeselectAllVertices();

    // Order. Siblings are objects with the same parent. Locked ones aren't moved along with the selected ones.

    void MoveSelectedForward();
    void MoveSelectedBackward();
    void BringSelectedToFront();
    void SendSelectedToBack();
    // With `keepBlock` not past a selected sibling.
    void MoveObjectForward(const MVObject& object, bool keepBlock = false);
    void MoveObjectBackward(const MVObject& object, bool keepBlock = false);
    void MoveObjectUp(const MVObject& object);  // among all objects
    void MoveObjectDown(const MVObject& object);
    // Puts the objects before the anchor, or behind it; in front of all when there is no anchor.
    void SpliceObjectList(Children objects, const MVObject* anchor = nullptr, bool behind = false);

    // Parents

    MVObject* FindParentObject(const MVObject& object) const;
    bool HasChildObjects(const MVObject& object) const;
    std::vector<MVObject*> CollectDescendants(const MVObject& object) const;  // each followed by its own
    void SelectDescendants(const MVObject& object, bool select) const;
    void DetachChildren(const MVObject& object);  // to the object's own parent; they stay where they are now
    void DeleteObject(const MVObject& object);    // its children are detached first
    void DeleteSelectedObjects();                 // not the locked ones

    // Changes all times as if it were played that much faster; below 0 backwards. It can't be undone by the inverse:
    // do this to copies only.
    void ScaleSpeed(double factor);

private:
    void MoveObject(const MVObject& object, const MVObject& anchor, bool behind);

    MVSelectionMode selectionMode_ = MVSelectionMode::Object;
    MVSerial editedObject_ = 0, editedProperty_ = 0;
    std::shared_ptr<MVCompositionLink> link_ = std::make_shared<MVCompositionLink>(MVCompositionLink{this});

    friend class MVObjectComposition;
};

// The box around everything that its objects show at that time, hidden ones included.
MVRectangle ComputeObjectsExtent(const MVSourceComposition& composition, int64_t time);

// What the canvas tells about a selected object.
std::string BuildCanvasSelectionHint(const MVSourceComposition& composition, const MVObject& object);
