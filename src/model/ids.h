// The two numbers that every node of the composition has in files: its type, and its role in the parent.
#pragma once

#include <cstdint>

enum class MVNodeType : int32_t {
    None = 0,

    CompositionItem = 1,
    ImageItem = 2,
    VideoItem = 3,
    AudioItem = 4,

    CompositionObject = 1000,
    ImageObject = 1001,
    VideoObject = 1002,
    ShapeObject = 1003,
    TextObject = 1004,
    SoundObject = 1005,
    NullObject = 1006,  // invisible, a parent for others

    Number = 10000,
    Point = 10001,
    Color = 10002,
    Text = 10003,
    VertexPath = 10004,
    Integer = 10005,
    Effect = 10006,
    Mask = 10007,
    EffectList = 10008,
    MaskList = 10009,
    Transform = 10010,
    Gradient = 10011,
};

constexpr bool IsItem(MVNodeType type) { return type >= MVNodeType::CompositionItem && type <= MVNodeType::AudioItem; }
constexpr bool IsObject(MVNodeType type) {
    return type >= MVNodeType::CompositionObject && type <= MVNodeType::NullObject;
}
constexpr bool IsGroup(MVNodeType type) { return type >= MVNodeType::Effect && type <= MVNodeType::Transform; }
constexpr bool IsParameter(MVNodeType type) {
    return (type >= MVNodeType::Number && type <= MVNodeType::Integer) || type == MVNodeType::Gradient;
}

// The numbers between these, and up to 137, belong to the effects and their parameters. New ones begin at 138.
enum class MVPropertyId : int32_t {
    None = 0,
    Object = 1,  // of every object in its composition

    Transform = 2,
    Anchor = 3,
    Position = 4,
    Scale = 5,
    Rotation = 6,
    Opacity = 7,

    Volume = 8,
    Text = 9,
    VertexPath = 10,
    FillColor = 11,
    StrokeColor = 12,
    StrokeWidth = 13,

    MaskList = 14,
    Mask = 15,
    MaskPath = 16,
    MaskOpacity = 17,
    MaskFeather = 18,
    MaskExpansion = 19,

    EffectList = 20,
    Gradient = 87,

    TextAnimation = 125,  // the progress of the animation, 0 to 1
    TextWaveLength = 126,
    TextWaveHeight = 127,
    TextMotionStart = 128,  // percent of the composition's width, as the end
    TextMotionEnd = 129,
};
