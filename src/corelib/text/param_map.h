// Texts with names, and their written form "key=value&key2=value2", in which keys and values are escaped as in URLs.
// Used for stored parameters, record files, XML attributes and the queries of web addresses.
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
    LParamMap(const LParamMap& other);  // of several equal keys, only the last one is copied
    LParamMap(LParamMap&&) = default;
    LParamMap& operator=(LParamMap other) noexcept;

    void ParseQuery(std::string_view text);  // adds all pairs, even if keys are equal
    std::string ToText() const;

    void Set(std::string_view key, std::string_view value);  // replaces the value that Find returns
    void SetInt(std::string_view key, int64_t value);
    void Insert(std::string_view key, std::string_view value);  // keeps existing pairs with the same key

    // Of several equal keys, Find returns the last one. For numbers and booleans an empty value counts as missing.
    const std::string* Find(std::string_view key) const;  // null if the key is missing; valid until the map changes
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    std::string GetString(std::string_view key, std::string_view defaultValue = {}) const;
    int GetInt(std::string_view key, int defaultValue = 0) const;
    double GetNumber(std::string_view key, double defaultValue = 0) const;
    bool GetBool(std::string_view key, bool defaultValue = false) const;  // "1" means true
    int GetCount(std::string_view key) const;  // the length of a numbered list, limited by the number of pairs

    // Sorted by key: for (const auto& [key, value] : map)
    Pairs::const_iterator begin() const { return pairs_.begin(); }
    Pairs::const_iterator end() const { return pairs_.end(); }
    bool IsEmpty() const { return pairs_.empty(); }

private:
    Pairs pairs_;
};

// Read the text form step by step, for callers that need the original order. Each call removes a key or a value, with
// the delimiter after it, from the start of the text.
std::string ReadUrlEncodedKey(std::string_view& text);
std::string ReadUrlEncodedValue(std::string_view& text);

void UrlDecodeAppend(std::string& to, std::string_view text);  // stops at an incomplete escape sequence
