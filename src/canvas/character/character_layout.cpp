/*
 * Computes where every part of a figure ends up once the proportions are applied. Layout::Run
 * takes the drawings from back to front, scales each outline around its joint and puts that joint
 * where the carrier has moved it. GetJoint works recursively from the part inwards to the trunk,
 * so a change to one part carries on to all parts attached to it. At the end the whole figure is
 * shifted vertically until its lowest point touches the ground.
 */
#include "canvas/character/character_layout.h"

#include <algorithm>

#include "canvas/character/character_drawings.h"
#include "paint/path_data.h"

namespace {

// The parts that the sliders for the face move, and the distance for a factor of 2.
struct Shift {
    LCharacterPart part;
    LProportion proportion;
    // In the coordinates of the drawings, for a head of size 1.
    double x, y;
};
// A part can have several rows, and their shifts add up: with EyePosition 1.1 and EyeSpacing 1.2,
// the left eye moves by 60 * 0.1 = 6 down and 50 * 0.2 = 10 sideways.
constexpr Shift kShifts[] = {
    {LCharacterPart::Mouth, LProportion::MouthPosition, 0, 160},
    {LCharacterPart::Nose, LProportion::NosePosition, 0, 60},
    {LCharacterPart::LeftEye, LProportion::EyePosition, 0, 60},
    {LCharacterPart::RightEye, LProportion::EyePosition, 0, 60},
    {LCharacterPart::LeftEye, LProportion::EyeSpacing, 50, 0},  // on the far side of the face
    {LCharacterPart::RightEye, LProportion::EyeSpacing, -110, 0},
    {LCharacterPart::LeftBrow, LProportion::BrowPosition, 0, 50},
    {LCharacterPart::RightBrow, LProportion::BrowPosition, 0, 50},
    {LCharacterPart::LeftBrow, LProportion::BrowSpacing, 30, 0},
    {LCharacterPart::RightBrow, LProportion::BrowSpacing, -90, 0},
};

// A move gives one point and any other command three, so an outline with n curves has 3n + 1
// points.
std::vector<platform::Point> ReadOutline(std::string_view data) {
    std::vector<platform::Point> points;
    for (char command = 0; (command = ScanPathCommand(data, command));) {
        platform::Point point;
        for (int i = command == 'M' ? 1 : 3; i > 0; --i) {
            // A number that can't be read ends the outline; the points read until then are kept.
            if (!ScanPathNumber(data, point.x) || !ScanPathNumber(data, point.y)) return points;
            points.push_back(point);
        }
    }
    return points;
}

// Lives for a single call of LayOutCharacter, and keeps only references to the character and the
// drawings.
class Layout {
public:
    explicit Layout(const LCharacter& character)
        : character_(character), drawings_(GetCharacterDrawings(character.GetBody())) {}

    std::vector<LPlacedPart> Run() const {
        std::vector<LPlacedPart> parts;
        parts.reserve(drawings_.size());
        double lowest = 0;
        for (const LCharacterDrawing& drawing : drawings_) {
            const platform::Point scale = GetScale(drawing.part), joint = GetJoint(drawing);
            const LCharacterDrawing* const carrier = FindCarrier(drawing.part);
            // Stores the carrier found among the drawings, not the one named in kParts, so it is
            // sure to be in the result too. A colour in the drawing takes precedence over that of
            // the table.
            LPlacedPart& placed = parts.emplace_back(
                drawing.part, carrier ? std::optional(carrier->part) : std::nullopt,
                drawing.color.value_or(GetPartInfo(drawing.part).color), joint, ReadOutline(drawing.outline));
            for (platform::Point& point : placed.outline) {
                point = Fit(point, drawing.joint, scale, joint);
                lowest = std::max(lowest, point.y);
            }
        }
        // Known only after all parts are placed. If longer legs reach down to 1470, everything
        // moves up by 70; with shorter legs the value is negative and the figure moves down.
        const double up = lowest - kCharacterGround;
        for (LPlacedPart& placed : parts) {
            // Joints and outlines must move together, or the parts would no longer turn around the
            // right points.
            placed.joint.y -= up;
            for (platform::Point& point : placed.outline) point.y -= up;
        }
        return parts;
    }

private:
    // Scales the distance from the old joint and adds it to the new one. With from (100, 400), to
    // (130, 420) and a scale of 1.5, the point (120, 440) lands at (160, 480).
    static platform::Point Fit(platform::Point point, platform::Point from, platform::Point scale, platform::Point to) {
        return {to.x + (point.x - from.x) * scale.x, to.y + (point.y - from.y) * scale.y};
    }

    // The body's height is divided between legs and trunk, so longer legs make the trunk shorter.
    platform::Point GetScale(LCharacterPart part) const {
        const LCharacterPartInfo& info = GetPartInfo(part);
        const double full = character_.Get(LProportion::BodyFullness), high = character_.Get(LProportion::BodyHeight);
        const double head = character_.Get(LProportion::HeadSize);
        const double width = character_.Get(info.width), height = character_.Get(info.height);
        switch (info.region) {
            // BodyFullness is left out, so a stouter body keeps its face. BodyHeight does count:
            // HeadSize 1.1 and BodyHeight 1.2 make the head 1.32 times as high.
            case LCharacterPartInfo::Head: return {head * width, head * high * height};
            // With LegsLength 1.25 the trunk shrinks to 0.8 of its height. The factor must not be
            // 0.
            case LCharacterPartInfo::Torso: return {full, high / character_.Get(LProportion::LegsLength)};
            case LCharacterPartInfo::Limb: return {full * width, high * height};
        }
        return {1, 1};
    }

    // Returns null for the outermost parts. Parts that the figure lacks are skipped: a robot's hand has no palm, so it
    // is attached to the forearm.
    const LCharacterDrawing* FindCarrier(LCharacterPart part) const {
        // Climbs the table until a carrier is found that this figure has a drawing for. The result
        // points into the drawings and isn't a copy.
        for (auto carrier = GetPartInfo(part).carrier; carrier; carrier = GetPartInfo(*carrier).carrier) {
            const auto found = std::ranges::find(drawings_, *carrier, &LCharacterDrawing::part);
            if (found != drawings_.end()) return &*found;
        }
        return nullptr;
    }

    // The joint moves with the part that carries it, so that no slider opens a gap.
    platform::Point GetJoint(const LCharacterDrawing& drawing) const {
        const LCharacterDrawing* const carrier = FindCarrier(drawing.part);
        // Outermost parts stay where they were drawn and are the fixed points for all others.
        if (!carrier) return drawing.joint;
        // Uses the scale of the carrier, not of the part itself: a longer upper arm pushes the
        // elbow away, while the forearm's own scale affects only its outline.
        platform::Point joint = Fit(drawing.joint, carrier->joint, GetScale(carrier->part), GetJoint(*carrier));
        const double head = character_.Get(LProportion::HeadSize);
        for (const Shift& shift : kShifts) {
            if (shift.part != drawing.part) continue;
            // A factor of 1 gives no shift. Multiplying by the head size keeps the features in
            // proportion: MouthPosition 1.1 on a head of size 1.5 moves the mouth by 160 * 0.1 *
            // 1.5 = 24.
            const double part = (character_.Get(shift.proportion) - 1) * head;
            joint.x += shift.x * part;
            joint.y += shift.y * part;
        }
        return joint;
    }

    const LCharacter& character_;
    const std::span<const LCharacterDrawing> drawings_;
};

}  // namespace

std::vector<LPlacedPart> LayOutCharacter(const LCharacter& character) { return Layout(character).Run(); }
