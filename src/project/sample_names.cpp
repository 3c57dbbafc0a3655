#include "project/sample_names.h"

#include <string_view>
#include <unordered_map>

#include "corelib/text/format.h"
#include "model/project.h"

namespace {

// The views point to string literals, which live as long as the program, so the table needs no
// storage of its own.
struct SampleName {
    std::string_view english, russian;
};
constexpr SampleName kNames[] = {
    {"Logo", "Логотип"},
    {"Composition 1", "Композиция 1"},
    {"Corner", "Угол"},
    {"Diagonal line", "Диагональная линия"},
    {"Created by", "Создан"},
    {"Divider", "Разделитель"},
    {"Text mask", "Маска текста"},
    {"Art Director", "Арт-директор"},
    {"Diamond", "Ромб"},
    {"Line", "Линия"},
    {"Special Guest", "Специальный гость"},
    {"Divider mask", "Маска разделителя"},
    {"Clouds", "Облака"},
    {"This text appears", "Появится этот текст"},
    {"Sun", "Вск"},
    {"Main Composition", "Главная композиция"},
    {"Clouds Composition", "Композиция облаков"},
    {"Rays", "Лучи"},
    {"Big clouds", "Большие облака"},
    {"Small clouds", "Маленькие облака"},
    {"Business man", "Бизнесмен"},
    {"Eye reflection left", "Зрачок левого глаза"},
    {"Eye reflection right", "Зрачок правого глаза"},
    {"Iris left", "Левая роговица"},
    {"Iris right", "Правая роговица"},
    {"Eye left", "Левый глаз"},
    {"Eye right", "Правый глаз"},
    {"Eyebrow left", "Левая бровь"},
    {"Eyebrow right", "Правая бровь"},
    {"Lapel left", "Левый лацкан"},
    {"Lapel right", "Правый лацкан"},
    {"Shoulder left", "Левое плечо"},
    {"Shoulder right", "Правое плечо"},
    {"Arm left", "Левая рука"},
    {"Arm right", "Правая рука"},
    {"Hand left", "Левая ладонь"},
    {"Hand right", "Правая ладонь"},
    {"Teeth", "Зубы"},
    {"Mouth", "Рот"},
    {"Nose", "Нос"},
    {"Tie", "Галстук"},
    {"Collar", "Воротник"},
    {"Hair", "Волосы"},
    {"Face", "Лицо"},
    {"Neck", "Шея"},
    {"Torso", "Торс"},
    {"Belt buckle", "Пряжка ремня"},
    {"Belt", "Ремень"},
    {"Shirt", "Рубашка"},
    {"Hips", "Бедра"},
    {"Thigh left", "Левое бедро"},
    {"Thigh right", "Правое бедро"},
    {"Calf left", "Левая голень"},
    {"Calf right", "Правая голень"},
    {"Shoe left", "Левый ботинок"},
    {"Shoe right", "Правый ботинок"},
};

// Numbered names.
constexpr struct {
    // The number follows the name directly and starts at 1, so the first row stands for "cloud1"
    // to "cloud14".
    std::string_view english, russian;
    int count;
} kNumberedNames[] = {
    {"cloud", "облако", 14},
    {"small cloud", "маленькое облако", 10},
};

// Keys and values are copied into strings, so that a lookup can use the caller's std::string as it
// is. If an English name occurred twice, emplace would keep the first translation.
std::unordered_map<std::string, std::string> MakeDictionary() {
    std::unordered_map<std::string, std::string> names;
    for (const auto& [english, russian] : kNames) names.emplace(english, russian);
    for (const auto& [english, russian, count] : kNumberedNames) {
        for (int i = 1; i <= count; ++i) {
            // For "small cloud" and i = 10 this adds "small cloud10" with "маленькое облако10".
            names.emplace(FormatString("%s%d", english, i), FormatString("%s%d", russian, i));
        }
    }
    return names;
}

}  // namespace

std::string TranslateSampleName(const std::string& name) {
    // Initialised once, at the first call, even if several threads make it at the same time.
    static const auto dictionary = MakeDictionary();
    const auto found = dictionary.find(name);
    return found == dictionary.end() ? name : found->second;
}

void TranslateSampleNames(MVProject& project) {
    for (const auto& composition : project.compositions) {
        // A name that isn't in the dictionary is assigned back unchanged, so compositions need no
        // check.
        composition->name = TranslateSampleName(composition->name);
        for (MVObject& object : composition->Objects()) {
            // Text objects without their own name stay named after their text.
            const std::string name = TranslateSampleName(object.GetName());
            // The comparison avoids SetName for untranslated names, which would turn a name taken
            // from the text into one of the object's own.
            if (name != object.GetName()) object.SetName(name);
        }
    }
}
