#include "corelib/text/param_map.h"

#include <algorithm>
#include <utility>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

LParamMap::LParamMap(const LParamMap& other) {
    for (const auto& [key, value] : other) Set(key, value);
}

LParamMap& LParamMap::operator=(LParamMap other) noexcept {
    pairs_.swap(other.pairs_);
    return *this;
}

void LParamMap::ParseQuery(std::string_view text) {
    while (!text.empty()) {
        std::string key = ReadUrlEncodedKey(text);
        std::string value = ReadUrlEncodedValue(text);
        if (!key.empty()) pairs_.emplace(std::move(key), std::move(value));
    }
}

std::string LParamMap::ToText() const {
    std::string text;
    for (const auto& [key, value] : pairs_) AppendFormat(text, text.empty() ? "%U=%U" : "&%U=%U", key, value);
    return text;
}

void LParamMap::Set(std::string_view key, std::string_view value) {
    if (const auto found = const_cast<std::string*>(Find(key))) {
        *found = value;
    } else {
        Insert(key, value);
    }
}

void LParamMap::SetInt(std::string_view key, int64_t value) { Set(key, FormatString("%d", value)); }

void LParamMap::Insert(std::string_view key, std::string_view value) { pairs_.emplace(key, value); }

const std::string* LParamMap::Find(std::string_view key) const {
    auto found = pairs_.upper_bound(key);
    if (found == pairs_.begin() || (--found)->first != key) return nullptr;
    return &found->second;
}

std::string LParamMap::GetString(std::string_view key, std::string_view defaultValue) const {
    const std::string* value = Find(key);
    return value ? *value : std::string(defaultValue);
}

int LParamMap::GetInt(std::string_view key, int defaultValue) const {
    const std::string* value = Find(key);
    return value && !value->empty() ? static_cast<int>(ParseInt64(*value)) : defaultValue;
}

double LParamMap::GetNumber(std::string_view key, double defaultValue) const {
    const std::string* value = Find(key);
    return value && !value->empty() ? ParseDecimal(*value) : defaultValue;
}

bool LParamMap::GetBool(std::string_view key, bool defaultValue) const {
    const std::string* value = Find(key);
    return value && !value->empty() ? value->front() == '1' : defaultValue;
}

int LParamMap::GetCount(std::string_view key) const {
    return static_cast<int>(std::clamp<int64_t>(GetInt(key), 0, std::ssize(pairs_)));
}

std::string ReadUrlEncodedKey(std::string_view& text) {
    std::string key;
    UrlDecodeAppend(key, TakeUntil(text, "=&"));
    if (text.starts_with('=')) text.remove_prefix(1);
    return key;
}

std::string ReadUrlEncodedValue(std::string_view& text) {
    std::string value;
    UrlDecodeAppend(value, TakeUntil(text, "&"));
    if (!text.empty()) text.remove_prefix(1);
    return value;
}

void UrlDecodeAppend(std::string& to, std::string_view text) {
    while (true) {
        const auto escape = std::ranges::find_if(text, [](char c) { return c == '%' || c == '+'; });
        const auto plain = static_cast<size_t>(escape - text.begin());
        to += text.substr(0, plain);
        text.remove_prefix(plain);
        if (text.starts_with('+')) {
            to += ' ';
            text.remove_prefix(1);
            continue;
        }
        if (text.size() < 3) return;
        const int byte = std::max(HexDigitValue(text[1]), 0) << 4 | std::max(HexDigitValue(text[2]), 0);
        if (byte) to += static_cast<char>(byte);
        text.remove_prefix(3);
    }
}
