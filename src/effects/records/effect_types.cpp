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
    {{1, "Черно-белый", "blackwhite", 21}, {number("", 100, 0, 0, 100, {22, "Интенсивность"})}},
    {{2, "Сепия", "sepia", 23}, {number("", 100, 0, 0, 100, {24, "Интенсивность"})}, Type::AlwaysActive},
    {{3, "Негатив", "negative", 25}, {number("", 100, 0, 0, 100, {26, "Интенсивность"})}},
    {{4, "Старая пленка"},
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
    {{5, "Шум", "noise", 31},
     {
         deciding(number("intensity", 25, 0, 0, 100, {32, "Интенсивность"})),
         number("saturation", 0, 0, 0, 100),
         number("coverage", 100, 0, 0, 100),
     },
     Type::ChangesByItself},
    {{6, "Регулировка цвета", "brightness", 33},
     {
         number("brightness", 128, 0, -255, 255, {34, "Яркость"}),
         number("contrast", 25, 0, -100, 100, {35, "Контраст"}),
         number("gamma", 1, 1, 0.1, 5, {36, "Гамма"}),
     }},
    {{7, "Определение границ", "edgedetect", 27}, {number("", 100, 0, 0, 100, {28, "Интенсивность"})}},
    {{8, "Постеризация", "posterize", 29}, {number("", 100, 0, 0, 100, {30, "Интенсивность"})}},
    {{9, "Картина маслом"}, {number("", 3, 0, 3, 21)}, Type::AlwaysActive},
    {{10, "Волны"},
     {
         deciding(toggle("enabled")),
         number("horizontalwavecount", 1, 0, 1, 10),
         number("horizontalwaveamplitude", 0, 0, 0, 20),
         number("verticalwavecount", 1, 0, 1, 10),
         number("verticalwaveamplitude", 15, 0, 0, 20),
         number("speed", 1, 0, -5, 5),
     },
     Type::ChangesByItself},
    {{11, "Рябь на воде"}, {deciding(toggle("enabled")), number("intensity", 50, 0, 0, 100)}, Type::ChangesByItself},
    {{14, "Цветовая растяжка"}, {toggle("")}, Type::ChangesByItself},
    {{15, "Пикселизация", "pixelate", 37}, {number("", 5, 0, 0, 100, {38, "Размер пикселя"})}},
    {{16, "Размытие / Резкость", "smoothness", 39},
     {number("", 12.5, 0, -50, 50, {40, "Сила", Field::Range{10, -100, 100}})}},
    {{17, "Кадрирование"},
     {
         number("x1", 0, 0, 0, 100),
         number("y1", 0, 0, 0, 100),
         number("x2", 100, 100, 0, 100),
         number("y2", 100, 100, 0, 100),
         integer("restraint2", 0),
     }},
    {{20, "Изменение скорости видео"}, {}, Type::HasNoParams},
    {{24, "Насыщенность", "saturation", 41}, {number("", 25, 0, -100, 100, {42, "Радиус"})}},
    {{25, "Оттенок", "hue", 43}, {number("", 90, 0, 0, 360, {44, "Оттенок (°)"})}},
    {{26, "Температура", "temp", 45}, {number("", 64, 0, -128, 128, {46, "Сдвиг"})}},
    {{28, "Прозрачность"}, {number("", 50, 100, 0, 100)}},
    {{29, "Авто уровни"}, {toggle("")}},
    {{30, "Движение"},
     {
         number("positionx", 0, 0, -100, 100),
         number("positiony", 0, 0, -100, 100),
         number("scale", 1, 1, 0, 3),
         number("rotation", 0, 0, 0, 360),
         resetIfAbsent(number("originx", 0, 0, -100, 100)),
         resetIfAbsent(number("originy", 0, 0, -100, 100)),
     },
     Type::AlwaysActive},
    {{31, "Зеленый экран", "greenscrn", 106},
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
    {{32, "Окрашивание", "tint", 47},
     {
         number("red", 50, 0, 0, 255, {48, "Цвет"}),
         number("green", 100, 0, 0, 255, {48}),
         number("blue", 255, 0, 0, 255, {48}),
         number("intensity", 50, 0, 0, 100, {49, "Интенсивность"}),
     }},
    {{33, "Поворот"},
     {
         number("x", 0, 0, 0, 360),
         number("y", 0, 0, 0, 360),
         number("z", 0, 0, 0, 360),
         integer("xpath", 0),
         integer("ypath", 0),
         integer("zpath", 0),
     }},
    {{34, "Масштаб"},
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
    {{35, "Позиция"},
     {number("x", 0, 0, -100, 100), number("y", 0, 0, -100, 100), flag("adaptAR")},
     Type::AlwaysActive},
    {{36, "Отражение"}, {toggle("enabled"), integer("mirrordirection", 0)}},
    {{37, "Два-тона", "twotone", 50},
     {
         number("ra", 0, 0, 0, 255, {51, "Цвет А"}),
         number("ga", 0, 0, 0, 255, {51}),
         number("ba", 0, 0, 0, 255, {51}),
         number("rb", 255, 0, 0, 255, {52, "Цвет B"}),
         number("gb", 255, 0, 0, 255, {52}),
         number("bb", 255, 0, 0, 255, {52}),
     },
     Type::AlwaysActive},
    {{38, "Окантовка"},
     {
         number("w", 0.1, 0, 0, 0.2),
         number("r", 50, 0, 0, 255),
         number("g", 100, 0, 0, 255),
         number("b", 255, 0, 0, 255),
     }},
    {{39, "Виньетирование"},
     {
         number("w", 0.2, 0, 0, 0.5),
         number("s", 0.5, 0, 0, 3),
         number("r", 0, 0, 0, 255),
         number("g", 0, 0, 0, 255),
         number("b", 0, 0, 0, 255),
     }},
    {{40, "Плитка", "tiles", 53},
     {
         number("c", 20, 0, 1, 100, {54, "Размер", Field::Range{5, 0, 100}}),
         number("p", 0, 0, 0, 0.5, {55, "Заполнение"}),
         integer("s", 0),
     }},
    {{41, "Мультик"}, {number("cc", 11, 0, 1, 64), number("et", 58, 0, 1, 256), number("br", 5, 0, 0, 8)}},
    {{42, "Цветовые кривые"}, {}, Type::AlwaysActive, create<MVEffectParamsColorCurves>},
    {{43, "Экспозиция"}, {number("", 0.25, 0, -1, 1)}},
    {{45, "Тень"},
     {
         number("angle", 45, 0, 0, 360),
         number("r", 0, 0, 0, 255),
         number("g", 0, 0, 0, 255),
         number("b", 0, 0, 0, 255),
         number("opacity", 0.5, 0, 0, 1),
         number("distance", 0, 0, 0, 1),
         number("blurriness", 10, 0, 0, 100),
     }},
    {{46, "Приближение"},
     {
         number("x1", 0, 0, 0, 100),
         number("y1", 0, 0, 0, 100),
         number("x2", 100, 100, 0, 100),
         number("y2", 100, 100, 0, 100),
         integer("restraint2", 0),
         flag("maintainaspect"),
     }},
    {{47, "Рыбий глаз"}, {number("strength", 5, 0, -10, 10), number("scale", 0.8, 1, 0.4, 1)}},
    {{50, "Свечение"}, {number("", 20, 0, 0, 100)}},
    {{64, "Просмотр в 360"},
     {
         deciding(toggle("enabled")),
         number("horizontal", 0, 1000, -180, 180),
         number("vertical", 0, 1000, -180, 180),
     }},
    {{65, "Плавное нарастание"}, {integer("fadeduration", 1000)}, Type::AlwaysActive | Type::ChangesByItself},
    {{67, "Кроссфейд"}, {}, Type::HasNoParams},
    {{68, "Прожектор"},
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
    {{69, "Разворот"}, {toggle("horzflip", false), toggle("vertflip", false)}, Type::AlwaysActive},
    {{72, "Погашение шума"}, {number("strength", 0.5, 0, 0, 1), number("smoothing", 0.5, 0, 0, 1)}},
    {{82, "Воздушные шары", "", 89},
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
    {{83, "Снежинки", "", 99},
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
    {{84, "Снег", "", 95},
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

    {{1001, "Усиление", "amplify", 56}, {number("amplify", 100, 100, 0, 400, {57, "Усиление"})}, Type::AlwaysActive},
    {{1002, "Хор", "chorus", 58},
     {
         number("delay", 100, -1, 10, 100, {59, "Время задержки (мс)"}),
         number("modulation", 50, -1, 0, 2000, {60, "Модуляция (мГц)"}),
         number("depth", 30, -1, 0, 30, {61, "Глубина (%)"}),
         number("gain", 50, -1, 0, 100, {62, "Усиление (%)"}),
     },
     kSound},
    {{1003, "Компрессор", "compressor", 63},
     {
         number("threshold", 0, 0, -40, 0, {64, "Порог (db)"}),
         number("ratio", 0, 0, 0, 6, {65, "Соотношение"}),
         number("limit", 0, 0, 0, 12, {66, "Предел (db)"}),
     },
     kSound},
    {{1004, "Искажение", "distortion", 67},
     {
         number("degree", 100, 0, 0, 100, {68, "Степень (%)"}),
         number("level", 0, 0, -20, 3, {69, "Верхний уровень (db)"}),
     },
     kSound},
    {{1005, "Эхо", "echo", 70},
     {
         number("gain", 50, 0, 1, 99, {71, "Усиление (%)"}),
         number("time", 100, -1, 10, 2999, {72, "Длительность (мс)"}),
     },
     kSound},
    {{1006, "Фланжер", "flanger", 73},
     {
         number("delay", 10, -1, 0, 10, {74, "Время задержки (мс)"}),
         number("modulation", 50, -1, 0, 5000, {75, "Модуляция (мГц)"}),
         number("depth", 50, -1, 0, 100, {76, "Глубина (%)"}),
         number("gain", 50, -1, 0, 100, {77, "Усиление (%)"}),
     },
     kSound},
    {{1007, "ФВЧ", "highpass", 78}, {number("frequency", 2000, -1, 1, 20000, {79, "Частота (Гц)"})}, kSound},
    {{1008, "Реверберация", "reverb", 82},
     {
         number("decay", 1000, -1, 1, 5000, {83, "Время затухания (ms)"}),
         number("diffusion", 50, -1, 1, 100, {84, "Диффузия (%)"}),
         number("wetgain", 0, -1, -36, 12, {85, "Усиление обработанного сигнала (db)"}),
         number("drygain", 0, -1, -36, 12, {86, "Усиление исходного сигнала (db)"}),
     },
     kSound},
    {{1009, "Панорама", "pan", 80}, {number("", 0, 0, -100, 100, {81, "Панорама"})}},
    {{1010, "Эквалайзер", "equalizer", 117}, {}, kSound, create<MVEffectParamsEqualizer>},
    {{1011, "ФНЧ", "lowpass", 118}, {number("frequency", 1600, -1, 1, 20000, {119, "Частота (Гц)"})}, kSound},
    {{1012, "Удаление шума", "noiserem", 118},
     {number("level", -20, 0, -40, 0, {121, "Пропускной уровень шума"})},
     kSound},
    {{1013, "Объемный звук", "surround", 122}, {}, kSound, create<MVEffectParamsSurround>},
    {{1014, "Нормализация", "normalize", 118},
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
