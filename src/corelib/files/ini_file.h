// Writes INI files for other programs: "[section]" and lines of "key=value", closed with CR LF.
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

    [[nodiscard]] bool Write(const std::string& path) const;  // line breaks inside a text become spaces
};
