/*
 * Turns a laid-out character into a tree of shape objects in a composition, with a null object at
 * its root. All shapes are created first, then the null object at the hips, and only then are the
 * parents linked, since a part can lie further back than its carrier. Vertices are stored relative
 * to the joint and the joint becomes the object's position, so that rotating an object turns it
 * around its joint. AddCharacter wraps this in an edit and selects the result.
 */
#include "canvas/character/character_objects.h"

#include <algorithm>
#include <array>

#include "canvas/character/character_drawings.h"
#include "canvas/character/character_layout.h"
#include "editor/commands/composition_commands.h"
#include "editor/edit.h"
#include "editor/slides/slide_objects.h"
#include "model/shape_object.h"
#include "project/project_items.h"

namespace {

constexpr double kHeight = 0.7;  // the height of a figure with its original proportions, in composition units

// The centre of the figure becomes the centre of the composition.
MVPoint ToComposition(platform::Point point) {
    // 0.7 / 1400 = 0.0005 per unit of the drawings, so the ground at y = 1400 comes to 0.35 and y
    // = 0 to -0.35.
    constexpr double kScale = kHeight / kCharacterGround;
    return {point.x * kScale, (point.y - kCharacterGround / 2) * kScale};
}

// The first and the last point of the outline are the same.
MVVertices MakeVertices(const LPlacedPart& part) {
    // The division drops the repeated last point: 13 points make 4 vertices. An empty outline
    // gives none, and the loop below doesn't run.
    MVVertices vertices(part.outline.size() / 3);
    const MVPoint joint = ToComposition(part.joint);
    const auto at = [&](size_t point) { return ToComposition(part.outline[point]) - joint; };
    for (size_t i = 0; i < vertices.size(); ++i) {
        // Each vertex consists of the control point before it, the point itself and the control
        // point after it; vertex 1 takes points 2, 3 and 4. Vertex 0 has no predecessor, so it
        // takes the last control point of the closing curve, number 11 of 13. Control points are
        // relative to the joint too, not to their vertex.
        vertices[i] = {at(i > 0 ? 3 * i - 1 : part.outline.size() - 2), at(3 * i), at(3 * i + 1)};
    }
    return vertices;
}

std::unique_ptr<MVObjectShape> MakeShape(const LPlacedPart& part, const LCharacter& character) {
    auto shape = std::make_unique<MVObjectShape>(GetPartInfo(part.part).name);
    shape->GetVertexPath().constant = MakeVertices(part);
    shape->GetFillColor().constant = MVColor::FromGuiColor(character.GetColor(part.color));
    shape->GetTransform().GetPosition().constant = ToComposition(part.joint);
    return shape;
}

// Recognises a figure by an object with the trunk's name directly under a null object. The parent
// matters because TorsoExtra has the same name, but hangs on the trunk. A trunk that was renamed
// or given another parent isn't found.
bool HasCharacter(const MVSourceComposition& composition) {
    const char* const trunk = GetPartInfo(LCharacterPart::UpperBody).name;
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        return object.GetName() == trunk && As<MVObjectNull>(composition.FindParentObject(object));
    });
}

}  // namespace

MVObject& CreateCharacterObjects(MVSourceComposition& composition, const LCharacter& character) {
    const auto add = [&](std::unique_ptr<MVObject> object) {
        // Inserting at index 0 reverses the order: parts arrive from back to front, so the
        // frontmost ends up first, with the null object before it.
        object->duration = composition.duration;
        return &composition.InsertChild(0, std::move(object));
    };
    // Stays null for parts that the figure lacks.
    std::array<MVObject*, static_cast<size_t>(LCharacterPart::Count)> objects{};
    const auto find = [&](LCharacterPart part) -> MVObject*& { return objects[static_cast<size_t>(part)]; };
    const std::vector<LPlacedPart> parts = LayOutCharacter(character);
    for (const LPlacedPart& part : parts) find(part.part) = add(MakeShape(part, character));

    const MVObject* const lowerBody = find(LCharacterPart::LowerBody);
    // A figure without a lower body takes the upper body's joint as its hips, so it must have at
    // least one of the two.
    const MVObject& trunk = lowerBody ? *lowerBody : *find(LCharacterPart::UpperBody);
    const MVPoint hips = trunk.GetTransform().GetPosition().constant;
    MVObject& figure = *add(std::make_unique<MVObjectNull>(character.GetName(), hips));
    for (const LPlacedPart& part : parts) {
        // The layout names only carriers that the figure has, so the pointer is set.
        MVObject& parent = part.carrier ? *find(*part.carrier) : figure;
        find(part.part)->GetTransform().SetParent(&parent.GetTransform(), 0);
    }
    return figure;
}

void AddCharacter(MVEditorSession& session, const LCharacter& character) {
    // Opened before anything is changed, so that a new composition and the character are undone
    // together.
    MVEdit edit(session, "Добавить персонажа");
    if (!session.GetComposition() || HasCharacter(*session.GetComposition())) {
        AddActiveComposition(edit.ChangeProject(), MakeComposition(session.GetProject()));
    }
    // Fetched only now, because the lines above may have made another composition active.
    MVSourceComposition& composition = edit.ChangeComposition();
    const MVObject& figure = CreateCharacterObjects(composition, character);
    composition.SelectObjects([&](const MVObject& object) {
        return &object == &figure || object.GetTransform().IsBelow(figure.GetTransform());
    });
    // Must follow the selection, which it takes as its list of objects.
    PutOnSlide(session, composition.GetSelectedObjects());
}
