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

template <class Params>
std::unique_ptr<MVEffectParams> create(const Type& type) {
    return std::make_unique<Params>(type);
}

constexpr Field number(const char* key, double initial, double neutral, double minimum, double maximum,
                       Field::Parameter parameter = {}) {
    return {key, Field::Number, {initial, minimum, maximum}, neutral, {}, parameter};
}
constexpr Field toggle(const char* key, bool initial = true) {
    return {key, Field::Toggle, {initial ? 1.0 : 0.0, 0, 1}};
}
constexpr Field integer(const char* key, int initial, int ifAbsent = 0, int minimum = INT_MIN,
                        Field::Parameter parameter = {}) {
    return {key, Field::Integer, {1.0 * initial, 1.0 * minimum, INT_MAX}, 0, ifAbsent, parameter};
}
constexpr Field flag(const char* key, bool initial = false, bool ifAbsent = false) {
    return {key, Field::Flag, {initial ? 1.0 : 0.0, 0, 1}, 0, ifAbsent};
}

constexpr Field deciding(Field field) {
    field.decides = true;
    return field;
}
constexpr Field resetIfAbsent(Field field) {
    field.ifAbsent = field.range.initial;
    return field;
}

constexpr int kRed = 255;  // as red + 256 * (green + 256 * blue)
constexpr int kSound = Type::AlwaysActive | Type::IgnoresKeys;

// Numbers: first the initial value, then the neutral one, then the range.
constexpr Type kEffectTypes[] = {
    {{EffectBlackWhite, "Черно-белый", "blackwhite", 21}, {number("", 100, 0, 0, 100, {22, "Интенсивность"})}},
    {{EffectSepia, "Сепия", "sepia", 23}, {number("", 100, 0, 0, 100, {24, "Интенсивность"})}, Type::AlwaysActive},
    {{EffectNegative, "Негатив", "negative", 25}, {number("", 100, 0, 0, 100, {26, "Интенсивность"})}},
    {{EffectOldFilm, "Старая пленка"},
     {
         deciding(toggle("enable")),
         toggle("shake"),
         toggle("flicker"),
         toggle("spots"),
         toggle("lines"),
         resetIfAbsent(toggle("monochrome")),
     },
     Type::ChangesByItself,
     create<MVEffectParamsOldFilm>},
    {{EffectNoise, "Шум", "noise", 31},
     {
         deciding(number("intensity", 25, 0, 0, 100, {32, "Интенсивность"})),
         number("saturation", 0, 0, 0, 100),
         number("coverage", 100, 0, 0, 100),
     },
     Type::ChangesByItself},
    {{EffectColorAdjust, "Регулировка цвета", "brightness", 33},
     {
         number("brightness", 128, 0, -255, 255, {34, "Яркость"}),
         number("contrast", 25, 0, -100, 100, {35, "Контраст"}),
         number("gamma", 1, 1, 0.1, 5, {36, "Гамма"}),
     }},
    {{EffectEdges, "Определение границ", "edgedetect", 27}, {number("", 100, 0, 0, 100, {28, "Интенсивность"})}},
    {{EffectPosterize, "Постеризация", "posterize", 29}, {number("", 100, 0, 0, 100, {30, "Интенсивность"})}},
    {{EffectOilPainting, "Картина маслом"}, {number("", 3, 0, 3, 21)}, Type::AlwaysActive},
    {{EffectWaves, "Волны"},
     {
         deciding(toggle("enabled")),
         number("horizontalwavecount", 1, 0, 1, 10),
         number("horizontalwaveamplitude", 0, 0, 0, 20),
         number("verticalwavecount", 1, 0, 1, 10),
         number("verticalwaveamplitude", 15, 0, 0, 20),
         number("speed", 1, 0, -5, 5),
     },
     Type::ChangesByItself},
    {{EffectRipple, "Рябь на воде"},
     {deciding(toggle("enabled")), number("intensity", 50, 0, 0, 100)},
     Type::ChangesByItself},
    {{EffectColorStretch, "Цветовая растяжка"}, {toggle("")}, Type::ChangesByItself},
    {{EffectPixelate, "Пикселизация", "pixelate", 37}, {number("", 5, 0, 0, 100, {38, "Размер пикселя"})}},
    {{EffectBlurSharpen, "Размытие / Резкость", "smoothness", 39},
     {number("", 12.5, 0, -50, 50, {40, "Сила", Field::Range{10, -100, 100}})}},
    {{EffectCrop, "Кадрирование"},
     {
         number("x1", 0, 0, 0, 100),
         number("y1", 0, 0, 0, 100),
         number("x2", 100, 100, 0, 100),
         number("y2", 100, 100, 0, 100),
         integer("restraint2", 0),
     }},
    {{EffectVideoSpeed, "Изменение скорости видео"}, {}, Type::HasNoParams},
    {{EffectSaturation, "Насыщенность", "saturation", 41}, {number("", 25, 0, -100, 100, {42, "Радиус"})}},
    {{EffectHue, "Оттенок", "hue", 43}, {number("", 90, 0, 0, 360, {44, "Оттенок (°)"})}},
    {{EffectTemperature, "Температура", "temp", 45}, {number("", 64, 0, -128, 128, {46, "Сдвиг"})}},
    {{EffectOpacity, "Прозрачность"}, {number("", 50, 100, 0, 100)}},
    {{EffectAutoLevels, "Авто уровни"}, {toggle("")}},
    {{EffectMotion, "Движение"},
     {
         number("positionx", 0, 0, -100, 100),
         number("positiony", 0, 0, -100, 100),
         number("scale", 1, 1, 0, 3),
         number("rotation", 0, 0, 0, 360),
         resetIfAbsent(number("originx", 0, 0, -100, 100)),
         resetIfAbsent(number("originy", 0, 0, -100, 100)),
     },
     Type::AlwaysActive},
    {{EffectGreenScreen, "Зеленый экран", "greenscrn", 106},
     {
         number("bg", 9, 0, 0, 254, {107, "Фон"}),
         number("fg", 10, 1, 1, 255, {108, "Передний план"}),
         number("r", 0, 0, 0, 255, {110, "Цвет"}),
         number("g", 255, 0, 0, 255, {110}),
         number("b", 0, 0, 0, 255, {110}),
         number("fe", 0, 0, 0, 100, {109, "Растушевка"}),
         deciding(toggle("enabled")),
         integer("mode", 2, 2),
     }},
    {{EffectTint, "Окрашивание", "tint", 47},
     {
         number("red", 50, 0, 0, 255, {48, "Цвет"}),
         number("green", 100, 0, 0, 255, {48}),
         number("blue", 255, 0, 0, 255, {48}),
         number("intensity", 50, 0, 0, 100, {49, "Интенсивность"}),
     }},
    {{EffectRotate, "Поворот"},
     {
         number("x", 0, 0, 0, 360),
         number("y", 0, 0, 0, 360),
         number("z", 0, 0, 0, 360),
         integer("xpath", 0),
         integer("ypath", 0),
         integer("zpath", 0),
     }},
    {{EffectScale, "Масштаб"},
     {
         number("x", 1, 1, 0, 3),
         number("y", 1, 1, 0, 3),
         flag("lockaspect", true, true),
         number("originx", 0, 0, -100, 100),
         number("originy", 0, 0, -100, 100),
         number("offsetx", 0, 0, -100, 100),
         number("offsety", 0, 0, -100, 100),
     },
     Type::AlwaysActive},
    {{EffectPosition, "Позиция"},
     {number("x", 0, 0, -100, 100), number("y", 0, 0, -100, 100), flag("adaptAR")},
     Type::AlwaysActive},
    {{EffectMirror, "Отражение"}, {toggle("enabled"), integer("mirrordirection", 0)}},
    {{EffectTwoTone, "Два-тона", "twotone", 50},
     {
         number("ra", 0, 0, 0, 255, {51, "Цвет А"}),
         number("ga", 0, 0, 0, 255, {51}),
         number("ba", 0, 0, 0, 255, {51}),
         number("rb", 255, 0, 0, 255, {52, "Цвет B"}),
         number("gb", 255, 0, 0, 255, {52}),
         number("bb", 255, 0, 0, 255, {52}),
     },
     Type::AlwaysActive},
    {{EffectBorder, "Окантовка"},
     {
         number("w", 0.1, 0, 0, 0.2),
         number("r", 50, 0, 0, 255),
         number("g", 100, 0, 0, 255),
         number("b", 255, 0, 0, 255),
     }},
    {{EffectVignette, "Виньетирование"},
     {
         number("w", 0.2, 0, 0, 0.5),
         number("s", 0.5, 0, 0, 3),
         number("r", 0, 0, 0, 255),
         number("g", 0, 0, 0, 255),
         number("b", 0, 0, 0, 255),
     }},
    {{EffectTiles, "Плитка", "tiles", 53},
     {
         number("c", 20, 0, 1, 100, {54, "Размер", Field::Range{5, 0, 100}}),
         number("p", 0, 0, 0, 0.5, {55, "Заполнение"}),
         integer("s", 0),
     }},
    {{EffectCartoon, "Мультик"}, {number("cc", 11, 0, 1, 64), number("et", 58, 0, 1, 256), number("br", 5, 0, 0, 8)}},
    {{EffectColorCurves, "Цветовые кривые"}, {}, Type::AlwaysActive, create<MVEffectParamsColorCurves>},
    {{EffectExposure, "Экспозиция"}, {number("", 0.25, 0, -1, 1)}},
    {{EffectShadow, "Тень"},
     {
         number("angle", 45, 0, 0, 360),
         number("r", 0, 0, 0, 255),
         number("g", 0, 0, 0, 255),
         number("b", 0, 0, 0, 255),
         number("opacity", 0.5, 0, 0, 1),
         number("distance", 0, 0, 0, 1),
         number("blurriness", 10, 0, 0, 100),
     }},
    {{EffectZoom, "Приближение"},
     {
         number("x1", 0, 0, 0, 100),
         number("y1", 0, 0, 0, 100),
         number("x2", 100, 100, 0, 100),
         number("y2", 100, 100, 0, 100),
         integer("restraint2", 0),
         flag("maintainaspect"),
     }},
    {{EffectFishEye, "Рыбий глаз"}, {number("strength", 5, 0, -10, 10), number("scale", 0.8, 1, 0.4, 1)}},
    {{EffectGlow, "Свечение"}, {number("", 20, 0, 0, 100)}},
    {{EffectView360, "Просмотр в 360"},
     {
         deciding(toggle("enabled")),
         number("horizontal", 0, 1000, -180, 180),
         number("vertical", 0, 1000, -180, 180),
     }},
    {{EffectFadeIn, "Плавное нарастание"}, {integer("fadeduration", 1000)}, Type::AlwaysActive | Type::ChangesByItself},
    {{EffectCrossfade, "Кроссфейд"}, {}, Type::HasNoParams},
    {{EffectSpotlight, "Прожектор"},
     {
         number("x", 0, 0, -100, 100),
         number("y", 0, 0, -100, 100),
         number("ra", 50, 0, 0, 200),
         number("s", 1, 0, 1, 10),
         number("r", 0, 0, 0, 255),
         number("g", 0, 0, 0, 255),
         number("b", 0, 0, 0, 255),
         number("rx", 100, 0, 1, 100),
         number("ry", 100, 0, 1, 100),
         number("o", 1, 1, 0, 1),
     }},
    {{EffectFlip, "Разворот"}, {toggle("horzflip", false), toggle("vertflip", false)}, Type::AlwaysActive},
    {{EffectNoiseReduction, "Погашение шума"}, {number("strength", 0.5, 0, 0, 1), number("smoothing", 0.5, 0, 0, 1)}},
    {{EffectBalloons, "Воздушные шары", "", 89},
     {
         integer("pf", 5, 0, 1, {111, "Воздушный шар (в сек)"}),
         integer("lt", 3000, 0, 0, {112, "Экранное время (мс)"}),
         flag("randsize"),
         number("r", 255, 0, 0, 255, {92, "Цвет"}),
         number("g", 0, 0, 0, 255, {92}),
         number("b", 0, 0, 0, 255, {92}),
         number("scale", 1, 0, 0, 1, {93, "Масштаб"}),
         number("opacity", 0.9, 0, 0, 1, {94, "Прозрачность"}),
         flag("usedefaultcolor", true),
         integer("c0", kRed, kRed),
         integer("c1", kRed, kRed),
         integer("c2", kRed, kRed),
         integer("c3", kRed, kRed),
         integer("c4", kRed, kRed),
         integer("c5", kRed, kRed),
         number("wa", 4, 0, 0, 10, {90, "Амплитуда колебаний"}),
         number("wf", 1, 0, 0, 10, {91, "Частота колебаний"}),
         flag("ftb"),
     },
     Type::AlwaysActive | Type::ChangesByItself},
    {{EffectSnowflakes, "Снежинки", "", 99},
     {
         integer("pf", 5, 0, 1, {115, "Снежинка (в сек)"}),
         integer("lt", 3000, 0, 0, {116, "Экранное время (мс)"}),
         number("scale", 1, 0, 0, 1),
         number("opacity", 1, 0, 0, 1),
         number("sf", 1.7, 0, 0, 5, {100, "Частота колебаний"}),
         number("sa", 10, 0, 0, 15, {101, "Амплитуда колебаний"}),
         number("ss", 0.2, 0, 0, 1, {102, "Скорость вращения"}),
         number("gl", 0, 0, 0, 40, {104, "Свечение"}),
         number("dv", 0.25, 0, 0, 0.8, {105, "Отклонение расстояния"}),
         number("ssv", 0.2, 0, 0, 0.5, {103, "Отклонение скорости вращения"}),
     },
     Type::AlwaysActive | Type::ChangesByItself},
    {{EffectSnow, "Снег", "", 95},
     {
         integer("pf", 25, 0, 1, {113, "Снег (в сек)"}),
         integer("lt", 2300, 0, 0, {114, "Экранное время (мс)"}),
         number("scale", 0.5, 0, 0, 1),
         number("opacity", 1, 0, 0, 1),
         number("dv", 0.25, 0, 0, 0.7, {96, "Отклонение расстояния"}),
         number("f", 0, 0, 0, 1, {97, "Расплывчатость"}),
         number("g", 0, 0, 0, 70, {98, "Свечение"}),
     },
     Type::AlwaysActive | Type::ChangesByItself},

    {{EffectAmplify, "Усиление", "amplify", 56},
     {number("amplify", 100, 100, 0, 400, {57, "Усиление"})},
     Type::AlwaysActive},
    {{EffectChorus, "Хор", "chorus", 58},
     {
         number("delay", 100, -1, 10, 100, {59, "Время задержки (мс)"}),
         number("modulation", 50, -1, 0, 2000, {60, "Модуляция (мГц)"}),
         number("depth", 30, -1, 0, 30, {61, "Глубина (%)"}),
         number("gain", 50, -1, 0, 100, {62, "Усиление (%)"}),
     },
     kSound},
    {{EffectCompressor, "Компрессор", "compressor", 63},
     {
         number("threshold", 0, 0, -40, 0, {64, "Порог (db)"}),
         number("ratio", 0, 0, 0, 6, {65, "Соотношение"}),
         number("limit", 0, 0, 0, 12, {66, "Предел (db)"}),
     },
     kSound},
    {{EffectDistortion, "Искажение", "distortion", 67},
     {
         number("degree", 100, 0, 0, 100, {68, "Степень (%)"}),
         number("level", 0, 0, -20, 3, {69, "Верхний уровень (db)"}),
     },
     kSound},
    {{EffectEcho, "Эхо", "echo", 70},
     {
         number("gain", 50, 0, 1, 99, {71, "Усиление (%)"}),
         number("time", 100, -1, 10, 2999, {72, "Длительность (мс)"}),
     },
     kSound},
    {{EffectFlanger, "Фланжер", "flanger", 73},
     {
         number("delay", 10, -1, 0, 10, {74, "Время задержки (мс)"}),
         number("modulation", 50, -1, 0, 5000, {75, "Модуляция (мГц)"}),
         number("depth", 50, -1, 0, 100, {76, "Глубина (%)"}),
         number("gain", 50, -1, 0, 100, {77, "Усиление (%)"}),
     },
     kSound},
    {{EffectHighPass, "ФВЧ", "highpass", 78}, {number("frequency", 2000, -1, 1, 20000, {79, "Частота (Гц)"})}, kSound},
    {{EffectReverb, "Реверберация", "reverb", 82},
     {
         number("decay", 1000, -1, 1, 5000, {83, "Время затухания (ms)"}),
         number("diffusion", 50, -1, 1, 100, {84, "Диффузия (%)"}),
         number("wetgain", 0, -1, -36, 12, {85, "Усиление обработанного сигнала (db)"}),
         number("drygain", 0, -1, -36, 12, {86, "Усиление исходного сигнала (db)"}),
     },
     kSound},
    {{EffectPan, "Панорама", "pan", 80}, {number("", 0, 0, -100, 100, {81, "Панорама"})}},
    {{EffectEqualizer, "Эквалайзер", "equalizer", 117}, {}, kSound, create<MVEffectParamsEqualizer>},
    {{EffectLowPass, "ФНЧ", "lowpass", 118}, {number("frequency", 1600, -1, 1, 20000, {119, "Частота (Гц)"})}, kSound},
    {{EffectNoiseRemoval, "Удаление шума", "noiserem", 118},
     {number("level", -20, 0, -40, 0, {121, "Пропускной уровень шума"})},
     kSound},
    {{EffectSurround, "Объемный звук", "surround", 122}, {}, kSound, create<MVEffectParamsSurround>},
    {{EffectNormalize, "Нормализация", "normalize", 118},
     {
         number("PeakLevelPercent", 100, -1, 1, 100, {124, "Пик уровня в процентах"}),
         integer("iGainPercent", 100, 100),
         flag("bInitialized"),
     },
     kSound},
};

}  // namespace

const MVEffectType* FindEffectType(int effectId) {
    const auto found = std::ranges::find(kEffectTypes, effectId, &Type::id);
    return found != std::end(kEffectTypes) ? found : nullptr;
}

bool IsKnownEffectId(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type && type->property;
}

const char* GetEffectName(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type ? type->name : "";
}

const char* GetEffectKeyName(int effectId) {
    const Type* const type = FindEffectType(effectId);
    return type ? type->keyName : "";
}

const char* GetEffectParameterCaption(MVPropertyId parameter) {
    for (const Type& type : kEffectTypes) {
        for (const Field& field : type.fields) {
            if (parameter == MVPropertyId{field.parameter.property} && *field.parameter.caption)
                return field.parameter.caption;
        }
    }
    return "";
}
