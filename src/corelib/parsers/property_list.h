// Reads property lists: XML files in which programs on other systems store their settings.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/parsers/xml.h"

class LPropertyList {
public:
    bool Load(const std::string& path);  // false if it isn't a property list; the loaded values are kept
    bool Read(std::string_view text);    // false if it isn't a property list; the loaded values are kept
    bool Has(const std::string& key) const { return values_.contains(key); }
    // Nothing if the key is missing, or if its value isn't a text.
    std::optional<std::string> GetText(const std::string& key) const;
    std::optional<double> GetNumber(const std::string& key) const;
    std::vector<double> GetNumbers(const std::string& key) const;  // the numbers of an array

private:
    bool Take(const LXmlNode& document);

    std::map<std::string, LXmlNode> values_;
};
