// Property lists: the XML files in which programs of other systems keep their settings.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/parsers/xml.h"

class LPropertyList {
public:
    bool Load(const std::string& path);  // false: it isn't one, and what was loaded before stays
    bool Read(std::string_view text);    // likewise
    bool Has(const std::string& key) const { return values_.contains(key); }
    std::optional<std::string> GetText(const std::string& key) const;  // nothing: absent, or of another kind
    std::optional<double> GetNumber(const std::string& key) const;
    std::vector<double> GetNumbers(const std::string& key) const;  // of an array

private:
    bool Take(const LXmlNode& document);

    std::map<std::string, LXmlNode> values_;
};
