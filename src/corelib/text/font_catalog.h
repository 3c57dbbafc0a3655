// The font families on this machine. Stored texts contain names of single fonts ("Arial-BoldMT"), while the program
// works with families ("Arial").
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct LFontFamily {
    std::string name;
    std::vector<std::string> fonts;  // full font names, the regular font first
};

class LFontFamilyCatalog {
public:
    explicit LFontFamilyCatalog(const std::vector<LFontFamily>& families = {});

    // The catalogue of this machine. The desktop sets the source when it starts; it is read once, on first use.
    static void SetSource(std::function<std::vector<LFontFamily>()> source);
    static std::shared_ptr<const LFontFamilyCatalog> Get();  // may be called on any thread

    // Finds the family of a font or family name. Also finds replacements with the same widths for common families such
    // as "Times New Roman", and accepts other spellings: "TimesNewRomanPSMT". Returns "" if there is none.
    std::string FindFamilyOfFont(std::string_view font) const;

    std::string GetFirstFontOfFamily(std::string_view family) const;  // "" if the family isn't installed

private:
    std::map<std::string, std::string, std::less<>> firstFonts_;  // the first font of each family
    std::map<std::string, std::string, std::less<>> families_;    // families by full font name, and by simplified names
};
