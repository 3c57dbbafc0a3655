// Writes INI files for other programs: "[section]" followed by lines of "key=value". Lines end with CR LF.
#pragma once

#include <string>
#include <utility>
#include <vector>

struct LIniSection {
    std::string name;
    std::vector<std::pair<std::string, std::string>> lines;
};

struct LIniFile {
    std::vector<LIniSection> sections;

    [[nodiscard]] bool Write(const std::string& path) const;  // line breaks within texts are replaced by spaces
};
