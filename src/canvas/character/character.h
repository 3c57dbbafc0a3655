// The data of a character: the proportions and colours that the user has chosen. The character wizard offers a man and
// a woman. Outlines are made by character_layout.h.
//
//   LCharacter character(LCharacterBody::Woman);
//   character.Set(LProportion::HeadSize, 1.1);
//   character.SetColor(LCharacterColor::Shirt, {255, 128, 0});
//
// Left and right are the character's own.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "corelib/base/color.h"

enum class LCharacterBody : int { Man, Woman, Robot, Croupier };

enum class LCharacterPart : uint8_t {
    HairBack,
    HairTop,
    HairLeft,
    Face,
    Head,  // the neck
    EarTop,
    EarBottom,
    LeftBrow,
    RightBrow,
    LeftEye,
    RightEye,
    LeftCheek,
    RightCheek,
    Nose,
    Mouth,
    UpperBody,
    Shirt,
    ShirtLower,
    LowerBody,
    LeftShoulder,  // the sleeve, which carries the whole arm
    LeftArm,       // from the shoulder to the elbow
    LeftElbow,     // the forearm
    LeftPalm,
    LeftFinger,  // the thumb
    LeftHand,    // the other fingers
    RightShoulder,
    RightArm,
    RightElbow,
    RightPalm,
    RightFinger,
    RightHand,
    LeftThigh,
    LeftShin,
    LeftFoot,
    LeftBoot,
    LeftSole,
    LeftLace1,
    LeftLace2,
    RightThigh,
    RightShin,
    RightFoot,
    RightBoot,
    RightSole,
    RightLace1,
    RightLace2,
    // Only robots have these.
    Eyes,  // the dark glass behind both eyes
    LeftWrist,
    RightWrist,
    LeftKnee,
    RightKnee,
    RightHandPlace,  // the socket of the arm
    BodyDecoration,
    TorsoExtra,  // the plate on the belly
    Count,
};

enum class LCharacterColor : uint8_t {
    Skin,
    Hair,
    BackHair,
    Eyes,
    Brows,
    Shirt,
    ShirtShade,
    Trousers,
    Shoes,
    Teeth,
    Sole,
    Joint,
    Panel,
    Socket,
    // These follow the skin.
    SkinShade,
    SkinLine,
    Cheek,
    Count,
};

// Factors; 1 keeps the drawing unchanged. For positions and spacings, a change of 1 moves the parts by the distance in
// character_layout.cpp.
enum class LProportion : uint8_t {
    HeadSize,
    MouthSize,
    MouthPosition,
    NoseSize,
    NosePosition,
    EyeSize,
    EyePosition,
    EyeSpacing,
    BrowSize,
    BrowPosition,
    BrowSpacing,
    BodyFullness,
    BodyHeight,
    ArmsFullness,
    ArmsLength,
    LegsFullness,
    LegsLength,
    Count,
    None = Count,
};

class LCharacter {
public:
    explicit LCharacter(LCharacterBody body = LCharacterBody::Man);

    LCharacterBody GetBody() const { return body_; }
    const char* GetName() const;

    double Get(LProportion proportion) const {
        return proportion == LProportion::None ? 1 : proportions_[static_cast<size_t>(proportion)];
    }
    void Set(LProportion proportion, double factor) { proportions_[static_cast<size_t>(proportion)] = factor; }

    LGuiColor GetColor(LCharacterColor color) const { return colors_[static_cast<size_t>(color)]; }
    void SetColor(LCharacterColor color, LGuiColor value);  // also changes the colours that depend on it

private:
    LCharacterBody body_;
    std::array<double, static_cast<size_t>(LProportion::Count)> proportions_;
    std::array<LGuiColor, static_cast<size_t>(LCharacterColor::Count)> colors_;
};

// The properties of a part that are the same for all figures.
struct LCharacterPartInfo {
    enum Region : uint8_t { Head, Torso, Limb };

    LCharacterPart part;
    const char* name;                       // the name of its object; some parts share one
    std::optional<LCharacterPart> carrier;  // the part to which it is attached
    LCharacterColor color;
    Region region;
    LProportion width = LProportion::None, height = LProportion::None;
};
const LCharacterPartInfo& GetPartInfo(LCharacterPart part);
