/*
 * Keeps the constant tables behind every character, the parts with their carriers and scaling
 * factors and the figures with their palettes, and applies the rules by which one colour sets
 * others. A new character copies the palette of its figure, sets all proportions to 1 and then
 * passes its own skin colour through SetColor, which fills in the shades missing from the
 * palettes. The tables are indexed directly by enum values, so their order must match the enums.
 * Nothing here knows the outlines: the layout looks up carriers, factors and colours through
 * GetPartInfo.
 */
#include "canvas/character/character.h"

#include <cassert>

namespace {

using enum LCharacterPart;
using Color = LCharacterColor;
using Info = LCharacterPartInfo;
using Size = LProportion;

// Rows stand in the order of LCharacterPart. After the region come the factors for width and
// height; one left out counts as 1, so longer arms stretch LeftArm and LeftElbow but not LeftPalm.
// An empty carrier marks an outermost part, UpperBody or LowerBody. Chains of carriers must end at
// one of these, since the layout follows them without a check for cycles. Names can repeat:
// TorsoExtra is called the same as UpperBody.
constexpr Info kParts[] = {
    {HairBack, "Волосы на затылке", HairTop, Color::BackHair, Info::Head},
    {HairTop, "Волосы на макушке", Face, Color::Hair, Info::Head},
    {HairLeft, "Волосы слева", HairTop, Color::Hair, Info::Head},
    {Face, "Лицо", Head, Color::Skin, Info::Head},
    {Head, "Голова", UpperBody, Color::SkinShade, Info::Head},
    {EarTop, "Верх правого уха", Face, Color::SkinLine, Info::Head},
    {EarBottom, "Низ правого уха", Face, Color::SkinLine, Info::Head},
    {LeftBrow, "Левая бровь", Face, Color::Brows, Info::Head, Size::BrowSize, Size::BrowSize},
    {RightBrow, "Правая бровь", Face, Color::Brows, Info::Head, Size::BrowSize, Size::BrowSize},
    {LeftEye, "Левый глаз", Face, Color::Eyes, Info::Head, Size::EyeSize, Size::EyeSize},
    {RightEye, "Правый глаз", Face, Color::Eyes, Info::Head, Size::EyeSize, Size::EyeSize},
    {LeftCheek, "Левая щека", Face, Color::Cheek, Info::Head},
    {RightCheek, "Правая щека", Face, Color::Cheek, Info::Head},
    {Nose, "Нос", Face, Color::SkinLine, Info::Head, Size::NoseSize, Size::NoseSize},
    {Mouth, "Рот", Face, Color::Teeth, Info::Head, Size::MouthSize, Size::MouthSize},

    {UpperBody, "Верхняя часть тела", {}, Color::Skin, Info::Torso},
    {Shirt, "Рубашка", UpperBody, Color::Shirt, Info::Torso},
    {ShirtLower, "Нижняя темная рубашка", Shirt, Color::ShirtShade, Info::Torso},
    {LowerBody, "Нижняя часть тела", {}, Color::Trousers, Info::Limb},

    {LeftShoulder, "Левое плечо", UpperBody, Color::Shirt, Info::Limb, Size::ArmsFullness},
    {LeftArm, "Левая рука", LeftShoulder, Color::Skin, Info::Limb, Size::ArmsFullness, Size::ArmsLength},
    {LeftElbow, "Левый локоть", LeftArm, Color::Skin, Info::Limb, Size::ArmsFullness, Size::ArmsLength},
    {LeftPalm, "Левая ладонь", LeftElbow, Color::Skin, Info::Limb, Size::ArmsFullness},
    {LeftFinger, "Палец левой руки", LeftPalm, Color::Skin, Info::Limb, Size::ArmsFullness},
    {LeftHand, "Левая рука", LeftPalm, Color::Skin, Info::Limb, Size::ArmsFullness},
    {RightShoulder, "Правое плечо", UpperBody, Color::Shirt, Info::Limb, Size::ArmsFullness},
    {RightArm, "Правая рука", RightShoulder, Color::Skin, Info::Limb, Size::ArmsFullness, Size::ArmsLength},
    {RightElbow, "Правый локоть", RightArm, Color::Skin, Info::Limb, Size::ArmsFullness, Size::ArmsLength},
    {RightPalm, "Правая ладонь", RightElbow, Color::Skin, Info::Limb, Size::ArmsFullness},
    {RightFinger, "Палец правой руки", RightPalm, Color::Skin, Info::Limb, Size::ArmsFullness},
    {RightHand, "Правая рука", RightPalm, Color::Skin, Info::Limb, Size::ArmsFullness},

    {LeftThigh, "Левое бедро", LowerBody, Color::Trousers, Info::Limb, Size::LegsFullness, Size::LegsLength},
    {LeftShin, "Левая голень", LeftThigh, Color::Trousers, Info::Limb, Size::LegsFullness, Size::LegsLength},
    {LeftFoot, "Левая нога", LeftShin, Color::Skin, Info::Limb},
    {LeftBoot, "Левый ботинок", LeftShin, Color::Shoes, Info::Limb},
    {LeftSole, "Подошва левого ботинка", LeftBoot, Color::Sole, Info::Limb},
    {LeftLace1, "Левый шнурок_1", LeftBoot, Color::Sole, Info::Limb},
    {LeftLace2, "Левый шнурок_2", LeftBoot, Color::Sole, Info::Limb},
    {RightThigh, "Правое бедро", LowerBody, Color::Trousers, Info::Limb, Size::LegsFullness, Size::LegsLength},
    {RightShin, "Правая голень", RightThigh, Color::Trousers, Info::Limb, Size::LegsFullness, Size::LegsLength},
    {RightFoot, "Правая нога", RightShin, Color::Skin, Info::Limb},
    {RightBoot, "Правый ботинок", RightShin, Color::Shoes, Info::Limb},
    {RightSole, "Правая подошва обуви", RightBoot, Color::Sole, Info::Limb},
    {RightLace1, "Правый шнурок_1", RightBoot, Color::Sole, Info::Limb},
    {RightLace2, "Правый шнурок_2", RightBoot, Color::Sole, Info::Limb},

    {Eyes, "Глаза", Face, Color::Socket, Info::Head},
    {LeftWrist, "Левое запястье", LeftElbow, Color::Joint, Info::Limb, Size::ArmsFullness},
    {RightWrist, "Правое запястье", RightElbow, Color::Joint, Info::Limb, Size::ArmsFullness},
    {LeftKnee, "Левое колено", LeftThigh, Color::Joint, Info::Limb, Size::LegsFullness},
    {RightKnee, "Правое колено", RightThigh, Color::Joint, Info::Limb, Size::LegsFullness},
    {RightHandPlace, "Место для правой руки", UpperBody, Color::Socket, Info::Torso},
    {BodyDecoration, "Украшение тела", UpperBody, Color::Teeth, Info::Torso},
    {TorsoExtra, "Верхняя часть тела", UpperBody, Color::Panel, Info::Torso},
};
// Catches a missing or surplus row at compile time, but not two rows in the wrong order; that is
// left to the assertion in GetPartInfo.
static_assert(std::size(kParts) == static_cast<size_t>(Count));

using Palette = std::array<LGuiColor, static_cast<size_t>(Color::Count)>;
// Takes only the colours in which the clothed figures differ; skin, eyes, brows, teeth and soles
// are the same for all of them.
constexpr Palette MakePalette(LGuiColor hair, LGuiColor backHair, LGuiColor shirt, LGuiColor shirtShade,
                              LGuiColor trousers, LGuiColor shoes) {
    constexpr LGuiColor kSkin{250, 211, 167}, kBrown{139, 69, 19}, kWhite{255, 255, 255}, kSole{225, 225, 225};
    // The values follow LCharacterColor from Skin to Sole. The six entries after these keep their
    // default value, and the constructor later fills the last three, which derive from the skin.
    return {kSkin, hair, backHair, kBrown, kBrown, shirt, shirtShade, trousers, shoes, kWhite, kSole};
}
// Both hair colours are equal here, and SetColor keeps them equal for this body.
constexpr Palette kMan =
    MakePalette({92, 50, 2}, {92, 50, 2}, {74, 190, 232}, {48, 134, 166}, {10, 68, 102}, {225, 35, 35});
constexpr Palette kWoman =
    MakePalette({209, 170, 115}, {186, 142, 95}, {252, 237, 134}, {207, 191, 89}, {13, 66, 94}, {250, 96, 65});
// Set by name rather than by position, since a robot uses few of the colours. Entries not named
// here stay at their default value.
constexpr Palette kRobot = [] {
    constexpr LGuiColor kSteel{111, 147, 168};
    Palette colors{};
    const auto set = [&](Color color, LGuiColor value) { colors[static_cast<size_t>(color)] = value; };
    set(Color::Skin, kSteel);
    set(Color::Trousers, kSteel);
    set(Color::Eyes, {123, 232, 245});
    set(Color::Teeth, {255, 255, 255});
    set(Color::Joint, {34, 47, 56});
    set(Color::Panel, {55, 78, 92});
    return colors;
}();
// The shade of this shirt isn't derived from the shirt colour. It lasts until a shirt colour is
// set; setting white again would make it {127, 127, 127}.
constexpr Palette kCroupier = MakePalette({}, {}, {255, 255, 255}, {142, 31, 47}, {29, 33, 38}, {16, 18, 20});

// Refers to a palette without copying it, which works because the palettes are constants that live
// as long as the program.
struct Figure {
    const char* name;
    const Palette& colors;
};
// In the order of LCharacterBody, because FigureOf uses the body as an index. A new body needs its
// row at the same position.
constexpr Figure kFigures[] = {{"Мужчина", kMan}, {"Женщина", kWoman}, {"Робот", kRobot}, {"Крупье", kCroupier}};
const Figure& FigureOf(LCharacterBody body) { return kFigures[static_cast<size_t>(body)]; }

// Darkens a colour by a factor for each channel. Factors must lie between 0 and 1, as a product
// above 255 doesn't fit the channel.
LGuiColor Tint(LGuiColor color, double red, double green, double blue) {
    // The cast cuts off the fraction: 211 * 0.9 = 189.9 becomes 189.
    const auto mix = [](uint8_t channel, double part) { return static_cast<uint8_t>(channel * part); };
    return {mix(color.red, red), mix(color.green, green), mix(color.blue, blue)};
}

}  // namespace

// The palette must be in place before the body runs, because the skin colour is read back from it.
LCharacter::LCharacter(LCharacterBody body) : body_(body), colors_(FigureOf(body).colors) {
    proportions_.fill(1);
    // Looks redundant, but gives SkinShade, SkinLine and Cheek their first values.
    SetColor(Color::Skin, GetColor(Color::Skin));
}

const char* LCharacter::GetName() const { return FigureOf(body_).name; }

void LCharacter::SetColor(LCharacterColor color, LGuiColor value) {
    // Writes a single entry without the rules below, so a derived colour never sets off further
    // changes.
    const auto set = [this](LCharacterColor which, LGuiColor to) { colors_[static_cast<size_t>(which)] = to; };
    set(color, value);
    // Overwrites any shade set before. The man's shirt {74, 190, 232} would get the shade {37, 95,
    // 116}.
    if (color == Color::Shirt) set(Color::ShirtShade, Tint(value, 0.5, 0.5, 0.5));
    // The man has no separate choice for the back of the hair, so it follows here. For other
    // bodies it stays as it was.
    if (color == Color::Hair && body_ == LCharacterBody::Man) set(Color::BackHair, value);
    // The cheeks lose only green, which makes them redder: skin {250, 211, 167} gives {250, 183,
    // 167}.
    if (color == Color::Skin) {
        set(Color::SkinShade, Tint(value, 0.93, 0.9, 0.85));
        set(Color::SkinLine, Tint(value, 0.764, 0.697, 0.575));
        set(Color::Cheek, Tint(value, 1, 0.87, 1));
    }
}

// The reference stays valid for the whole run. The part must be below Count, as the index isn't
// checked.
const LCharacterPartInfo& GetPartInfo(LCharacterPart part) {
    const LCharacterPartInfo& info = kParts[static_cast<size_t>(part)];
    // Fails in debug builds if a row of kParts is out of order.
    assert(info.part == part);
    return info;
}
