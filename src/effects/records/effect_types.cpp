/*
 * Describes the effects in one constant table and answers questions about them by searching it.
 * Small constexpr builders make the fields of an entry, and wrappers such as Deciding change a
 * finished field. The lookups by effect go through FindEffectType, which gives a pointer into the
 * table or null, while captions are found by scanning the fields of all entries. Order matters
 * within an entry: GroupByParameter in object_effects.cpp joins only neighbouring fields with the
 * same parameter id, so the channels of a colour must stand side by side as red, green, blue.
 */
#include "effects/records/effect_types.h"

#include <algorithm>
#include <climits>

#include "effects/records/color_curves.h"
#include "effects/records/equalizer.h"
#include "effects/records/old_film.h"
#include "effects/records/surround.h"

namespace {

using Field = MVEffectField;
using Type = MVEffectType;

// Instantiated for effects with a class of their own, and stored in an entry as a plain function
// pointer. The signature must therefore match MVEffectType::create, and Params needs a constructor
// that takes the type.
template <class Params>
std::unique_ptr<MVEffectParams> Create(const Type& type) {
    return std::make_unique<Params>(type);
}

// The arguments come as initial, neutral, minimum, maximum, but Range stores initial, minimum,
// maximum, and the neutral value goes beside it. So Number("gamma", 1, 1, 0.1, 5) gets the range
// {1, 0.1, 5} and neutral 1. The neutral value may lie outside the range, like -1 for a range from
// 10 to 100; then no value within the range equals it. Without ifAbsent, a text that lacks the
// field leaves its value alone.
constexpr Field Number(const char* key, double initial, double neutral, double minimum, double maximum,
                       Field::Parameter parameter = {}) {
    return {key, Field::Number, {initial, minimum, maximum}, neutral, {}, parameter};
}
// The neutral value isn't given and so is 0, which means that a toggle does nothing when it is
// off. In contrast to a flag, it may have keys, because HasKeys() compares the kind with Toggle;
// the order of the enum Kind matters for this.
constexpr Field Toggle(const char* key, bool initial = true) {
    return {key, Field::Toggle, {initial ? 1.0 : 0.0, 0, 1}};
}
// The value for an absent key is separate from the initial one and is 0 unless it is given.
// Integer("lt", 3000, 0, 0) starts with 3000 in a new effect, but becomes 0 when a text lacks the
// key. Where both should agree, the entry has to repeat the value, as Integer("mode", 2, 2) does.
constexpr Field Integer(const char* key, int initial, int ifAbsent = 0, int minimum = INT_MIN,
                        Field::Parameter parameter = {}) {
    // Multiplying by 1.0 makes doubles of the two int arguments, since braces don't allow the
    // narrowing conversion of an int variable to double. INT_MAX needs no such step: it is a
    // constant that a double holds exactly. There is no parameter for the maximum, so integers
    // have no tighter upper limit than this.
    return {key, Field::Integer, {1.0 * initial, 1.0 * minimum, INT_MAX}, 0, ifAbsent, parameter};
}
// A missing key clears the flag unless ifAbsent says otherwise. "lockaspect" passes true twice, so
// it is set both in a new effect and after reading a text without it.
constexpr Field Flag(const char* key, bool initial = false, bool ifAbsent = false) {
    return {key, Field::Flag, {initial ? 1.0 : 0.0, 0, 1}, 0, ifAbsent};
}

// A missing key turns a switch off, whatever its initial value: "usedefaultcolor" starts as 1, but
// is 0 after reading a text that lacks it.
constexpr Field Switch(const char* key, bool initial) {
    return {key, Field::Switch, {initial ? 1.0 : 0.0, 0, 1}, 0, 0};
}

// The wrappers take the field by value and return the changed copy, so they can go around any
// builder inside the constant table and can be nested.
constexpr Field Deciding(Field field) {
    field.decides = true;
    return field;
}
// Needed for a single field whose keys must not follow the others when an effect is moved or cut;
// the default in MVEffectField is that they do follow.
constexpr Field HoldingKeys(Field field) {
    field.holdsKeys = true;
    return field;
}
// Numbers and toggles otherwise keep their value when a text lacks them. With this, "monochrome"
// goes back to 1 and "originx" to 0, even if the record held something else before the text was
// read. The initial value is taken from the finished field, so the two can't drift apart.
constexpr Field ResetIfAbsent(Field field) {
    field.ifAbsent = field.range.initial;
    return field;
}

// Red is in the lowest byte: 255 + 256 * (0 + 256 * 0) = 255. Pure green would be 256 * 255 =
// 65280.
constexpr int kRed = 255;  // as red + 256 * (green + 256 * blue)
// The two bits are 1 and 4, so the sum is 5. Not every audio effect has both: EffectAmplify is
// just AlwaysActive and EffectPan has no traits, so the keys of these two aren't ignored.
constexpr int kSound = Type::AlwaysActive | Type::IgnoresKeys;

// Numbers: first the initial value, then the neutral one, then the range.
constexpr Type kEffectTypes[] = {
    {{EffectBlackWhite, "Черно-белый", "blackwhite", 21}, {Number("", 100, 0, 0, 100, {22, "Интенсивность"})}},
    {{EffectSepia, "Сепия", "sepia", 23}, {Number("", 100, 0, 0, 100, {24, "Интенсивность"})}, Type::AlwaysActive},
    {{EffectNegative, "Негатив", "negative", 25}, {Number("", 100, 0, 0, 100, {26, "Интенсивность"})}},
    {{EffectOldFilm, "Старая пленка"},
     {
         Deciding(Toggle("enable")),
         Toggle("shake"),
         Toggle("flicker"),
         Toggle("spots"),
         Toggle("lines"),
         ResetIfAbsent(Toggle("monochrome")),
     },
     Type::ChangesByItself,
     Create<MVEffectParamsOldFilm>},
    {{EffectNoise, "Шум", "noise", 31},
     {
         Deciding(Number("intensity", 25, 0, 0, 100, {32, "Интенсивность"})),
         Number("saturation", 0, 0, 0, 100),
         Number("coverage", 100, 0, 0, 100),
     },
     Type::ChangesByItself},
    {{EffectColorAdjust, "Регулировка цвета", "brightness", 33},
     {
         Number("brightness", 128, 0, -255, 255, {34, "Яркость"}),
         Number("contrast", 25, 0, -100, 100, {35, "Контраст"}),
         Number("gamma", 1, 1, 0.1, 5, {36, "Гамма"}),
     }},
    {{EffectEdges, "Определение границ", "edgedetect", 27}, {Number("", 100, 0, 0, 100, {28, "Интенсивность"})}},
    {{EffectPosterize, "Постеризация", "posterize", 29}, {Number("", 100, 0, 0, 100, {30, "Интенсивность"})}},
    {{EffectOilPainting, "Картина маслом"}, {Number("", 3, 0, 3, 21)}, Type::AlwaysActive},
    {{EffectWaves, "Волны"},
     {
         Deciding(Toggle("enabled")),
         Number("horizontalwavecount", 1, 0, 1, 10),
         Number("horizontalwaveamplitude", 0, 0, 0, 20),
         Number("verticalwavecount", 1, 0, 1, 10),
         Number("verticalwaveamplitude", 15, 0, 0, 20),
         Number("speed", 1, 0, -5, 5),
     },
     Type::ChangesByItself},
    {{EffectRipple, "Рябь на воде"},
     {Deciding(Toggle("enabled")), Number("intensity", 50, 0, 0, 100)},
     Type::ChangesByItself},
    {{EffectColorStretch, "Цветовая растяжка"}, {Toggle("")}, Type::ChangesByItself},
    {{EffectPixelate, "Пикселизация", "pixelate", 37},
     {Number("", 5, 0, 0, 100, {38, "Размер пикселя"})},
     Type::DependsOnPlace},
    {{EffectBlurSharpen, "Размытие / Резкость", "smoothness", 39},
     {Number("", 12.5, 0, -50, 50, {40, "Сила", Field::Range{10, -100, 100}})},
     Type::AddsTransparency | Type::DependsOnPlace},
    {{EffectCrop, "Кадрирование"},
     {
         Number("x1", 0, 0, 0, 100),
         Number("y1", 0, 0, 0, 100),
         Number("x2", 100, 100, 0, 100),
         Number("y2", 100, 100, 0, 100),
         Integer("restraint2", 0),
     }},
    {{EffectVideoSpeed, "Изменение скорости видео"}, {}, Type::HasNoParams},
    {{EffectSaturation, "Насыщенность", "saturation", 41}, {Number("", 25, 0, -100, 100, {42, "Радиус"})}},
    {{EffectHue, "Оттенок", "hue", 43}, {Number("", 90, 0, 0, 360, {44, "Оттенок (°)"})}},
    {{EffectTemperature, "Температура", "temp", 45}, {Number("", 64, 0, -128, 128, {46, "Сдвиг"})}},
    {{EffectOpacity, "Прозрачность"}, {Number("", 50, 100, 0, 100)}},
    {{EffectAutoLevels, "Авто уровни"}, {Toggle("")}},
    {{EffectMotion, "Движение"},
     {
         Number("positionx", 0, 0, -100, 100),
         Number("positiony", 0, 0, -100, 100),
         Number("scale", 1, 1, 0, 3),
         Number("rotation", 0, 0, 0, 360),
         ResetIfAbsent(Number("originx", 0, 0, -100, 100)),
         ResetIfAbsent(Number("originy", 0, 0, -100, 100)),
     },
     Type::AlwaysActive},
    {{EffectGreenScreen, "Зеленый экран", "greenscrn", 106},
     {
         Number("bg", 9, 0, 0, 254, {107, "Фон"}),
         Number("fg", 10, 1, 1, 255, {108, "Передний план"}),
         Number("r", 0, 0, 0, 255, {110, "Цвет"}),
         Number("g", 255, 0, 0, 255, {110}),
         Number("b", 0, 0, 0, 255, {110}),
         HoldingKeys(Number("fe", 0, 0, 0, 100, {109, "Растушевка"})),
         Deciding(Toggle("enabled")),
         Integer("mode", 2, 2),
     },
     Type::AddsTransparency},
    {{EffectTint, "Окрашивание", "tint", 47},
     {
         Number("red", 50, 0, 0, 255, {48, "Цвет"}),
         Number("green", 100, 0, 0, 255, {48}),
         Number("blue", 255, 0, 0, 255, {48}),
         Number("intensity", 50, 0, 0, 100, {49, "Интенсивность"}),
     }},
    {{EffectRotate, "Поворот"},
     {
         Number("x", 0, 0, 0, 360),
         Number("y", 0, 0, 0, 360),
         Number("z", 0, 0, 0, 360),
         Integer("xpath", 0),
         Integer("ypath", 0),
         Integer("zpath", 0),
     }},
    {{EffectScale, "Масштаб"},
     {
         Number("x", 1, 1, 0, 3),
         Number("y", 1, 1, 0, 3),
         Flag("lockaspect", true, true),
         Number("originx", 0, 0, -100, 100),
         Number("originy", 0, 0, -100, 100),
         Number("offsetx", 0, 0, -100, 100),
         Number("offsety", 0, 0, -100, 100),
     },
     Type::AlwaysActive},
    {{EffectPosition, "Позиция"},
     {Number("x", 0, 0, -100, 100), Number("y", 0, 0, -100, 100), Flag("adaptAR")},
     Type::AlwaysActive},
    {{EffectMirror, "Отражение"}, {Toggle("enabled"), Integer("mirrordirection", 0)}},
    {{EffectTwoTone, "Два-тона", "twotone", 50},
     {
         Number("ra", 0, 0, 0, 255, {51, "Цвет А"}),
         Number("ga", 0, 0, 0, 255, {51}),
         Number("ba", 0, 0, 0, 255, {51}),
         Number("rb", 255, 0, 0, 255, {52, "Цвет B"}),
         Number("gb", 255, 0, 0, 255, {52}),
         Number("bb", 255, 0, 0, 255, {52}),
     },
     Type::AlwaysActive},
    {{EffectBorder, "Окантовка"},
     {
         Number("w", 0.1, 0, 0, 0.2),
         Number("r", 50, 0, 0, 255),
         Number("g", 100, 0, 0, 255),
         Number("b", 255, 0, 0, 255),
     }},
    {{EffectVignette, "Виньетирование"},
     {
         Number("w", 0.2, 0, 0, 0.5),
         Number("s", 0.5, 0, 0, 3),
         Number("r", 0, 0, 0, 255),
         Number("g", 0, 0, 0, 255),
         Number("b", 0, 0, 0, 255),
     }},
    {{EffectTiles, "Плитка", "tiles", 53},
     {
         Number("c", 20, 0, 1, 100, {54, "Размер", Field::Range{5, 0, 100}}),
         Number("p", 0, 0, 0, 0.5, {55, "Заполнение"}),
         Integer("s", 0),
     },
     Type::DependsOnPlace},
    {{EffectCartoon, "Мультик"}, {Number("cc", 11, 0, 1, 64), Number("et", 58, 0, 1, 256), Number("br", 5, 0, 0, 8)}},
    {{EffectColorCurves, "Цветовые кривые"}, {}, Type::AlwaysActive, Create<MVEffectParamsColorCurves>},
    {{EffectExposure, "Экспозиция"}, {Number("", 0.25, 0, -1, 1)}},
    {{EffectShadow, "Тень"},
     {
         Number("angle", 45, 0, 0, 360),
         Number("r", 0, 0, 0, 255),
         Number("g", 0, 0, 0, 255),
         Number("b", 0, 0, 0, 255),
         Number("opacity", 0.5, 0, 0, 1),
         Number("distance", 0, 0, 0, 1),
         Number("blurriness", 10, 0, 0, 100),
     }},
    {{EffectZoom, "Приближение"},
     {
         Number("x1", 0, 0, 0, 100),
         Number("y1", 0, 0, 0, 100),
         Number("x2", 100, 100, 0, 100),
         Number("y2", 100, 100, 0, 100),
         Integer("restraint2", 0),
         Flag("maintainaspect"),
     }},
    {{EffectFishEye, "Рыбий глаз"}, {Number("strength", 5, 0, -10, 10), Number("scale", 0.8, 1, 0.4, 1)}},
    {{EffectGlow, "Свечение"}, {Number("", 20, 0, 0, 100)}},
    {{EffectView360, "Просмотр в 360"},
     {
         Deciding(Toggle("enabled")),
         Number("horizontal", 0, 1000, -180, 180),
         Number("vertical", 0, 1000, -180, 180),
     }},
    {{EffectFadeIn, "Плавное нарастание"}, {Integer("fadeduration", 1000)}, Type::AlwaysActive | Type::ChangesByItself},
    {{EffectCrossfade, "Кроссфейд"}, {}, Type::HasNoParams},
    {{EffectSpotlight, "Прожектор"},
     {
         Number("x", 0, 0, -100, 100),
         Number("y", 0, 0, -100, 100),
         Number("ra", 50, 0, 0, 200),
         Number("s", 1, 0, 1, 10),
         Number("r", 0, 0, 0, 255),
         Number("g", 0, 0, 0, 255),
         Number("b", 0, 0, 0, 255),
         Number("rx", 100, 0, 1, 100),
         Number("ry", 100, 0, 1, 100),
         Number("o", 1, 1, 0, 1),
     }},
    {{EffectFlip, "Разворот"}, {Toggle("horzflip", false), Toggle("vertflip", false)}, Type::AlwaysActive},
    {{EffectNoiseReduction, "Погашение шума"}, {Number("strength", 0.5, 0, 0, 1), Number("smoothing", 0.5, 0, 0, 1)}},
    {{EffectBalloons, "Воздушные шары", "", 89},
     {
         Integer("pf", 5, 0, 1, {111, "Воздушный шар (в сек)"}),
         Integer("lt", 3000, 0, 0, {112, "Экранное время (мс)"}),
         Flag("randsize"),
         Number("r", 255, 0, 0, 255, {92, "Цвет"}),
         Number("g", 0, 0, 0, 255, {92}),
         Number("b", 0, 0, 0, 255, {92}),
         Number("scale", 1, 0, 0, 1, {93, "Масштаб"}),
         Number("opacity", 0.9, 0, 0, 1, {94, "Прозрачность"}),
         Switch("usedefaultcolor", true),
         Integer("c0", kRed, kRed),
         Integer("c1", kRed, kRed),
         Integer("c2", kRed, kRed),
         Integer("c3", kRed, kRed),
         Integer("c4", kRed, kRed),
         Integer("c5", kRed, kRed),
         Number("wa", 4, 0, 0, 10, {90, "Амплитуда колебаний"}),
         Number("wf", 1, 0, 0, 10, {91, "Частота колебаний"}),
         Flag("ftb"),
     },
     Type::AlwaysActive | Type::ChangesByItself},
    {{EffectSnowflakes, "Снежинки", "", 99},
     {
         Integer("pf", 5, 0, 1, {115, "Снежинка (в сек)"}),
         Integer("lt", 3000, 0, 0, {116, "Экранное время (мс)"}),
         Number("scale", 1, 0, 0, 1),
         Number("opacity", 1, 0, 0, 1),
         Number("sf", 1.7, 0, 0, 5, {100, "Частота колебаний"}),
         Number("sa", 10, 0, 0, 15, {101, "Амплитуда колебаний"}),
         Number("ss", 0.2, 0, 0, 1, {102, "Скорость вращения"}),
         Number("gl", 0, 0, 0, 40, {104, "Свечение"}),
         HoldingKeys(Number("dv", 0.25, 0, 0, 0.8, {105, "Отклонение расстояния"})),
         Number("ssv", 0.2, 0, 0, 0.5, {103, "Отклонение скорости вращения"}),
     },
     Type::AlwaysActive | Type::ChangesByItself},
    {{EffectSnow, "Снег", "", 95},
     {
         Integer("pf", 25, 0, 1, {113, "Снег (в сек)"}),
         Integer("lt", 2300, 0, 0, {114, "Экранное время (мс)"}),
         Number("scale", 0.5, 0, 0, 1),
         Number("opacity", 1, 0, 0, 1),
         Number("dv", 0.25, 0, 0, 0.7, {96, "Отклонение расстояния"}),
         Number("f", 0, 0, 0, 1, {97, "Расплывчатость"}),
         Number("g", 0, 0, 0, 70, {98, "Свечение"}),
     },
     Type::AlwaysActive | Type::ChangesByItself},

    {{EffectAmplify, "Усиление", "amplify", 56},
     {Number("amplify", 100, 100, 0, 400, {57, "Усиление"})},
     Type::AlwaysActive},
    {{EffectChorus, "Хор", "chorus", 58},
     {
         Number("delay", 100, -1, 10, 100, {59, "Время задержки (мс)"}),
         Number("modulation", 50, -1, 0, 2000, {60, "Модуляция (мГц)"}),
         Number("depth", 30, -1, 0, 30, {61, "Глубина (%)"}),
         Number("gain", 50, -1, 0, 100, {62, "Усиление (%)"}),
     },
     kSound},
    {{EffectCompressor, "Компрессор", "compressor", 63},
     {
         Number("threshold", 0, 0, -40, 0, {64, "Порог (db)"}),
         Number("ratio", 0, 0, 0, 6, {65, "Соотношение"}),
         Number("limit", 0, 0, 0, 12, {66, "Предел (db)"}),
     },
     kSound},
    {{EffectDistortion, "Искажение", "distortion", 67},
     {
         Number("degree", 100, 0, 0, 100, {68, "Степень (%)"}),
         Number("level", 0, 0, -20, 3, {69, "Верхний уровень (db)"}),
     },
     kSound},
    {{EffectEcho, "Эхо", "echo", 70},
     {
         Number("gain", 50, 0, 1, 99, {71, "Усиление (%)"}),
         Number("time", 100, -1, 10, 2999, {72, "Длительность (мс)"}),
     },
     kSound},
    {{EffectFlanger, "Фланжер", "flanger", 73},
     {
         Number("delay", 10, -1, 0, 10, {74, "Время задержки (мс)"}),
         Number("modulation", 50, -1, 0, 5000, {75, "Модуляция (мГц)"}),
         Number("depth", 50, -1, 0, 100, {76, "Глубина (%)"}),
         Number("gain", 50, -1, 0, 100, {77, "Усиление (%)"}),
     },
     kSound},
    {{EffectHighPass, "ФВЧ", "highpass", 78}, {Number("frequency", 2000, -1, 1, 20000, {79, "Частота (Гц)"})}, kSound},
    {{EffectReverb, "Реверберация", "reverb", 82},
     {
         Number("decay", 1000, -1, 1, 5000, {83, "Время затухания (ms)"}),
         Number("diffusion", 50, -1, 1, 100, {84, "Диффузия (%)"}),
         Number("wetgain", 0, -1, -36, 12, {85, "Усиление обработанного сигнала (db)"}),
         Number("drygain", 0, -1, -36, 12, {86, "Усиление исходного сигнала (db)"}),
     },
     kSound},
    {{EffectPan, "Панорама", "pan", 80}, {Number("", 0, 0, -100, 100, {81, "Панорама"})}},
    {{EffectEqualizer, "Эквалайзер", "equalizer", 117},
     {
         Number("gain60", 0, 0, -24, 24, {130, "60 Гц (db)"}),
         Number("gain250", 0, 0, -24, 24, {131, "250 Гц (db)"}),
         Number("gain1000", 0, 0, -24, 24, {132, "1000 Гц (db)"}),
         Number("gain4000", 0, 0, -24, 24, {133, "4000 Гц (db)"}),
         Number("gain12000", 0, 0, -24, 24, {134, "12000 Гц (db)"}),
     },
     kSound,
     Create<MVEffectParamsEqualizer>},
    // This effect and two others below share the number 118, which stands in projects.
    {{EffectLowPass, "ФНЧ", "lowpass", 118}, {Number("frequency", 1600, -1, 1, 20000, {119, "Частота (Гц)"})}, kSound},
    {{EffectNoiseRemoval, "Удаление шума", "noiserem", 118},
     {Number("level", -20, 0, -40, 0, {121, "Пропускной уровень шума"})},
     kSound},
    {{EffectSurround, "Объемный звук", "surround", 122},
     {
         Number("position", 0, 0, -100, 100, {135, "Положение (%)"}),
         Number("distance", 0, 0, 0, 300, {136, "Удаление (%)"}),
         Number("width", 100, 100, 0, 100, {137, "Ширина (%)"}),
     },
     kSound,
     Create<MVEffectParamsSurround>},
    {{EffectNormalize, "Нормализация", "normalize", 118},
     {
         Number("PeakLevelPercent", 100, -1, 1, 100, {124, "Пик уровня в процентах"}),
         Integer("iGainPercent", 100, 100),
         Flag("bInitialized"),
     },
     kSound},
};

}  // namespace

// The result points into the constant table. It stays valid until the program ends, must not be
// deleted, and may be compared or kept by callers. If two entries had the same id, the first would
// win, so ids must be unique.
const MVEffectType* FindEffectType(int effectId) {
    const auto found = std::ranges::find(kEffectTypes, effectId, &Type::id);
    // Iterators of an array are plain pointers, so the found one can be returned as it is. The end
    // must be turned into null, since it points behind the last entry and callers test the result
    // as a bool.
    return found != std::end(kEffectTypes) ? found : nullptr;
}

// An entry in the table isn't enough: EffectOldFilm has one, but its property is 0, so the answer
// is false. EffectSepia with 23 gives true. CloneEffectParams relies on this check when it uses
// the result of FindEffectType without testing for null, so a true answer must go on implying that
// there is an entry.
bool IsKnownEffectId(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type && type->property;
}

// Made for one trait at a time. Combined traits are an int, which doesn't convert to the enum by
// itself, and Plain is 0, so asking for it gives false.
bool HasEffectTrait(int effectId, Type::Traits trait) {
    const Type* const type = FindEffectType(effectId);
    // The & binds more tightly than the &&, so the bit is tested only if the entry exists. For
    // kSound, 5 & 4 is 4, hence true for IgnoresKeys; for EffectWaves, 2 & 1 is 0, hence false for
    // AlwaysActive.
    return type && type->traits & trait;
}

// The names are string literals from the table, so callers don't own them and may keep the
// pointers.
const char* GetEffectName(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type ? type->name : "";
}

// An entry without a key name, like that of EffectOldFilm, falls back to the default in
// MVEffectNames. The result therefore doesn't tell whether an effect is known; use FindEffectType
// for that.
const char* GetEffectKeyName(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type ? type->keyName : "";
}

const char* GetEffectParameterCaption(MVPropertyId parameter) {
    // Parameter ids are looked up across all effects, because the caller doesn't say which effect
    // is meant. An id must therefore not be given to parameters of two effects, or the caption of
    // the earlier entry is shown for both.
    for (const Type& type : kEffectTypes) {
        for (const Field& field : type.fields) {
            // One channel of a colour carries the caption for all three: id 110 stands in "r", "g"
            // and "b" of the green screen, but only "r" has text. Skipping fields without a
            // caption lets any of the channels carry it. It also covers fields that the timeline
            // doesn't show: their id is 0, but they have no caption, so a search for 0 runs
            // through to the end.
            if (parameter == MVPropertyId{field.parameter.property} && *field.parameter.caption)
                return field.parameter.caption;
        }
    }
    return "";
}
