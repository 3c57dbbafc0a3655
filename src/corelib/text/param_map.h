// Texts under names, and their written form "key=value&key2=value2" with keys and values escaped for URLs: stored
// parameters, record files, XML attributes, the query of a web address.
//
//   LParamMap map("name=%D0%96&size=12");
//   map.GetString("name")  is "Ж",  map.GetInt("size", 10)  is 12
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

class LParamMap {
public:
    using Pairs = std::multimap<std::string, std::string, std::less<>>;

    LParamMap() = default;
    explicit LParamMap(std::string_view text) { ParseQuery(text); }
    LParamMap(const LParamMap& other);  // of equal keys the copy has only the last
    LParamMap(LParamMap&&) = default;
    LParamMap& operator=(LParamMap other) noexcept;

    void ParseQuery(std::string_view text);  // adds every pair; equal keys stay side by side
    std::string ToText() const;

    void Set(std::string_view key, std::string_view value);  // replaces what a lookup finds
    void SetInt(std::string_view key, int64_t value);
    void Insert(std::string_view key, std::string_view value);  // also beside an equal key

    // A lookup finds the last of equal keys. For numbers and GetBool an empty value counts as absent.
    const std::string* Find(std::string_view key) const;  // null when absent; valid until the map changes
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    std::string GetString(std::string_view key, std::string_view defaultValue = {}) const;
    int GetInt(std::string_view key, int defaultValue = 0) const;
    double GetNumber(std::string_view key, double defaultValue = 0) const;
    bool GetBool(std::string_view key, bool defaultValue = false) const;  // true is "1"
    int GetCount(std::string_view key) const;  // of a numbered list; a text can't claim more than it has pairs

    // In the order of the keys' bytes: for (const auto& [key, value] : map)
    Pairs::const_iterator begin() const { return pairs_.begin(); }
    Pairs::const_iterator end() const { return pairs_.end(); }
    bool IsEmpty() const { return pairs_.empty(); }

private:
    Pairs pairs_;
};

// Read the text form piece by piece, for callers that keep the order of its pairs: each removes a key or a value with
// the delimiter behind it from the front of the text.
std::string ReadUrlEncodedKey(std::string_view& text);
std::string ReadUrlEncodedValue(std::string_view& text);

void UrlDecodeAppend(std::string& to, std::string_view text);  // ends at an escape that is cut off
