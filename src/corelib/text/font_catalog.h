// The font families of this machine. Stored texts name single fonts ("Arial-BoldMT"), the program works with
// families ("Arial").
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct LFontFamily {
    std::string name;
    std::vector<std::string> fonts;  // by their own names, the plain one first
};

class LFontFamilyCatalog {
public:
    explicit LFontFamilyCatalog(const std::vector<LFontFamily>& families = {});

    // The machine's catalogue. The desktop sets the source when it starts; it is read once, at the first use.
    static void SetSource(std::function<std::vector<LFontFamily>()> source);
    static std::shared_ptr<const LFontFamilyCatalog> Get();  // any thread

    // Of a font or a family. Also knows the families that desktops have a stand-in of the same widths for, such as
    // "Times New Roman", and the usual ways to write a name: "TimesNewRomanPSMT". "" when there is none.
    std::string FindFamilyOfFont(std::string_view font) const;

    std::string GetFirstFontOfFamily(std::string_view family) const;  // "" when the family isn't installed

private:
    std::map<std::string, std::string, std::less<>> firstFonts_;  // by family
    std::map<std::string, std::string, std::less<>> families_;    // by the name of a font, and by plain names
};
