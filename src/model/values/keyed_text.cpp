/*
 * Turns a keyed value into one line of name=value pairs and reads it back. WriteText and
 * WriteRichText lead to WriteKeyed, which writes the constant and then each key, with its index at
 * the end of the field names; the AppendValue overloads give the values their form. For reading,
 * PairReader cuts the line and splits off the index, ParseKeyed collects the keys, and ParseValue
 * reads single values. Gradients and vertices are such lines themselves, escaped once more as a
 * value of the outer one, so PairReader works at both levels.
 */
#include "model/values/keyed_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/param_map.h"

namespace {

constexpr std::string_view kBlank = "%20";
constexpr size_t kShortestKey = 100;  // the approximate number of bytes of a written key

void AppendInteger(std::string& to, int64_t value) {
    char digits[24];
    const char* const end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    to.append(digits, static_cast<size_t>(end - digits));
}

// Numbered names, as texts are sorted: 0, 1, 10, 11, 2, ...
template <class Action>
void ForEachInTextOrder(size_t count, Action action) {
    if (count > 0) action(size_t{0});
    // Walks the numbers like a tree: one digit deeper if possible, else to the next sibling,
    // climbing while the last digit is 9 or the next number is out of range. With a count of 12, 1
    // leads to 10 and 11; then 11 + 1 reaches the count, 11 / 10 is 1 again, and 2 follows.
    for (size_t number = 1, done = 1; done < count; ++done) {
        action(number);
        if (number * 10 < count) {
            number *= 10;
            continue;
        }
        while (number % 10 == 9 || number + 1 >= count) number /= 10;
        ++number;
    }
}

// Reads "name=value" pairs. A number at the end of the name, as in "value12", is returned separately.
class PairReader {
public:
    // Larger than the size of a text, so the check `number >= text.size()` rejects names without a
    // number as well.
    static constexpr size_t kNone = SIZE_MAX;

    std::string_view name, value;  // valid until the next pair
    size_t number = kNone;

    explicit PairReader(std::string_view text) : rest_(text), hasEscapes_(HasEscapes(text)) {}

    bool Next() {
        do {
            if (rest_.empty()) return false;
            ReadPair();
        } while (name.empty());
        SplitNumber();
        return true;
    }

private:
    void ReadPair() {
        // Splits at the separators before it decodes: an escaped & or = belongs to the value,
        // which lets a value hold a whole nested line. Without a = the value is empty.
        const std::string_view pair = rest_.substr(0, rest_.find('&'));
        const size_t equals = std::min(pair.find('='), pair.size());
        name = pair.substr(0, equals);
        value = pair.substr(std::min(equals + 1, pair.size()));
        rest_.remove_prefix(std::min(pair.size() + 1, rest_.size()));
        // Only pairs with escapes are copied into the buffers; the views of others point into the
        // text itself.
        if (hasEscapes_ && HasEscapes(pair)) {
            name = Decode(name, nameBuffer_);
            value = Decode(value, valueBuffer_);
        }
    }

    static bool HasEscapes(std::string_view text) {
        return text.find('%') != std::string_view::npos || text.find('+') != std::string_view::npos;
    }

    static std::string_view Decode(std::string_view text, std::string& buffer) {
        buffer.clear();
        UrlDecodeAppend(buffer, text);
        return buffer;
    }

    void SplitNumber() {
        number = kNone;
        size_t start = name.size();
        while (start > 0 && name[start - 1] >= '0' && name[start - 1] <= '9') --start;
        const std::string_view digits = name.substr(start);
        // Digits count as a number only in the form that the writers use: "value012" keeps them as
        // part of the name. So do names with more than 9 digits, which also keeps the sum below
        // from overflowing.
        if (digits.empty() || digits.size() > 9 || (digits.size() > 1 && digits.front() == '0')) return;
        number = 0;
        for (const char digit : digits) number = number * 10 + static_cast<size_t>(digit - '0');
        name = name.substr(0, start);
    }

    std::string_view rest_;
    const bool hasEscapes_;  // true if any pair has escapes; most texts have none
    std::string nameBuffer_, valueBuffer_;
};

// Reads numbers separated by blanks. Missing ones stay 0.
void ScanNumbers(std::string_view text, std::initializer_list<double*> numbers) {
    // The callers have set the numbers to 0 beforehand, so a text of zeros, such as "0.000000
    // 0.000000", needs no parsing.
    const auto isZero = [](char c) { return c == '0' || c == '.' || c == ' '; };
    if (std::ranges::all_of(text, isZero)) return;  // true for most handles
    for (double* number : numbers) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n+"), text.size()));
        double value;
        const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
        // Stops at the first number that can't be read, so the ones after it stay 0 too: "5 x 7"
        // gives 5, 0, 0.
        if (result.ec != std::errc() || !std::isfinite(value)) return;
        *number = value;
        text.remove_prefix(static_cast<size_t>(result.ptr - text.data()));
    }
}

size_t ParseCount(std::string_view text) { return static_cast<size_t>(std::max<int64_t>(0, ParseInt64(text))); }

// Flags are written with a sign, but may also be stored without one.
uint64_t ParseBits(std::string_view text) {
    uint64_t bits = 0;
    const bool negative = text.starts_with('-');
    if (negative) text.remove_prefix(1);
    std::from_chars(text.data(), text.data() + text.size(), bits);
    // Unsigned subtraction wraps, which restores the bits of a negative number: "-1" sets all 64
    // of them.
    return negative ? 0 - bits : bits;
}

// These append values as text that needs no further escaping.
void AppendValue(std::string& to, double value) { AppendDecimal6(to, value); }
void AppendValue(std::string& to, int32_t value) { AppendInteger(to, value); }
void AppendValue(std::string& to, MVPoint value) {
    AppendDecimal6(to, value.x);
    to += kBlank;
    AppendDecimal6(to, value.y);
}
void AppendValue(std::string& to, const MVColor& value) {
    AppendDecimal6(to, value.red);
    to += kBlank;
    AppendDecimal6(to, value.green);
    to += kBlank;
    AppendDecimal6(to, value.blue);
}
void AppendValue(std::string& to, const MVString& value) { AppendUrlEncoded(to, value.GetText()); }
void AppendValue(std::string& to, const MVVertices& value) {
    std::string text;
    WriteVertexArrayText(value, text);
    // The nested line holds escapes of its own, so the % of a blank is escaped again: "%20"
    // becomes "%2520". Reading undoes one level in the PairReader of ParseKeyed and the other in
    // that of ParseVertexArrayText.
    AppendUrlEncoded(to, text);
}
void AppendValue(std::string& to, const MVGradient& value) {
    std::string text;
    WriteGradientText(value, text);
    AppendUrlEncoded(to, text);
}

void ParseValue(std::string_view text, double& value) { value = ParseDecimal(text); }
void ParseValue(std::string_view text, int32_t& value) {
    value = static_cast<int32_t>(std::clamp<int64_t>(ParseInt64(text), INT32_MIN, INT32_MAX));
}
void ParseValue(std::string_view text, MVPoint& value) {
    value = {};
    ScanNumbers(text, {&value.x, &value.y});
}
void ParseValue(std::string_view text, MVColor& value) {
    value = {};
    ScanNumbers(text, {&value.red, &value.green, &value.blue});
}
void ParseValue(std::string_view text, MVString& value) {
    // Formatting that begins at the end of the old text doesn't apply to added text.
    if (!value.IsEmpty()) value.RemoveCommandsFrom(value.GetText().size());
    value.SetText(text);
}
void ParseValue(std::string_view text, MVVertices& value) { ParseVertexArrayText(text, value); }
void ParseValue(std::string_view text, MVGradient& value) { ParseGradientText(text, value); }

// `constant` is passed separately because WriteRichText may replace it. `append` writes only the
// constant and the values of keys; the handles use AppendValue, so even in rich text their values
// are written as plain text.
template <class T, class Append>
void WriteKeyed(const MVKeyedValue<T>& keyed, const T& constant, Append append, std::string& text) {
    text = "value=";
    append(text, constant);
    text += "&userdata=";
    AppendInteger(text, static_cast<int64_t>(keyed.userData));
    text += "&keys=";
    AppendInteger(text, static_cast<int64_t>(keyed.Keys().size()));

    for (size_t i = 0; i < keyed.Keys().size(); ++i) {
        const MVAnimationKey<T>& key = keyed.Keys()[i];
        const auto name = [&, ending = std::to_string(i) + '='](std::string_view field) {
            text += field;
            text += ending;
        };
        name("&position");
        AppendDecimal6(text, key.time);
        name("&value");
        append(text, key.value);
        name("&userdata");
        AppendInteger(text, static_cast<int64_t>(key.flags));
        name("&prevcpposition");
        AppendDecimal6(text, key.previous.time);
        name("&prevcpvalue");
        AppendValue(text, key.previous.value);
        name("&nextcpposition");
        AppendDecimal6(text, key.next.time);
        name("&nextcpvalue");
        AppendValue(text, key.next.value);
    }
}

// Finds the fields of a key by name. They are nearly always in this order, so one comparison is usually enough.
class KeyFields {
public:
    // The order must match kNames, and None is also the number of names.
    enum Field { Time, Value, Flags, PreviousTime, PreviousValue, NextTime, NextValue, None };

    int Find(std::string_view name) {
        // Begins after the last match and wraps around, so a single missing field costs one more
        // comparison. An unknown name takes seven steps, which bring next_ back to where it was,
        // and the search stays in step.
        for (int tried = 0; tried < None; ++tried) {
            const int field = next_;
            next_ = (next_ + 1) % None;
            if (kNames[field] == name) return field;
        }
        return None;
    }

private:
    static constexpr std::string_view kNames[] = {"position",    "value",          "userdata",   "prevcpposition",
                                                  "prevcpvalue", "nextcpposition", "nextcpvalue"};
    int next_ = 0;
};

template <class T, class Parse>
void ParseKeyed(std::string_view text, MVKeyedValue<T>& keyed, Parse parse) {
    if (text.empty()) return;
    std::string constant;
    size_t count = 0;
    keyed.userData = 0;
    std::vector<MVAnimationKey<T>> keys;
    KeyFields fields;

    // Pairs may be in any order, and the last of equal names counts. The number of keys is limited by the text's
    // length.
    for (PairReader pair(text); pair.Next();) {
        if (pair.number == PairReader::kNone) {
            if (pair.name == "value") constant = pair.value;
            if (pair.name == "userdata") keyed.userData = ParseBits(pair.value);
            if (pair.name == "keys") {
                count = std::min(ParseCount(pair.value), text.size());
                // The count comes from the text and may be far too high, so the memory reserved
                // depends on the length: a text of 5000 bytes that announces 4000 keys reserves
                // room for 50.
                keys.reserve(std::min(count, text.size() / kShortestKey));
            }
            continue;
        }
        // Without this limit, one short pair such as "value999999999=1" would create a billion
        // keys.
        if (pair.number >= text.size()) continue;
        if (pair.number >= keys.size()) keys.resize(pair.number + 1);
        MVAnimationKey<T>& key = keys[pair.number];
        switch (fields.Find(pair.name)) {
            case KeyFields::Time: key.time = ParseDecimal(pair.value); break;
            case KeyFields::Value:
                // Some parsers leave a value unchanged when the text has nothing for them, so a
                // repeated name must start from an empty value for the last one to count.
                key.value = {};
                parse(pair.value, key.value);
                break;
            case KeyFields::Flags: key.flags = ParseBits(pair.value); break;
            case KeyFields::PreviousTime: key.previous.time = ParseDecimal(pair.value); break;
            case KeyFields::PreviousValue:
                key.previous.value = {};
                ParseValue(pair.value, key.previous.value);
                break;
            case KeyFields::NextTime: key.next.time = ParseDecimal(pair.value); break;
            case KeyFields::NextValue:
                key.next.value = {};
                ParseValue(pair.value, key.next.value);
                break;
        }
    }
    // Parsed into the existing constant rather than an empty one: a gradient without stops or a
    // list without vertices leaves the old value there. It waits until the loop is done, as a
    // later pair may still replace the text.
    parse(constant, keyed.constant);
    // The announced number decides: keys beyond it are dropped, and missing ones are added with
    // time 0 and an empty value.
    keys.resize(count);
    keyed.ReplaceKeys(std::move(keys));
}

// The handles of gradients are differences of colours, and the text has no negative ones. Automatic handles can be
// computed again, unless they were outdated: files keep these as they are.
void RestoreHandles(MVKeyedValue<MVGradient>& gradient) {
    // Only times are compared, since the stored values may have lost their negative channels. If
    // both differ by less than a millisecond, the computed handles are kept; otherwise the stored
    // key comes back whole.
    const auto isSame = [](const auto& a, const auto& b) { return std::abs(a.time - b.time) < 1; };
    for (auto& key : gradient.Keys()) {
        const auto stored = key;
        gradient.SmoothKeyHandles(key);
        if (!isSame(key.previous, stored.previous) || !isSame(key.next, stored.next)) key = stored;
    }
}

constexpr struct {
    std::string_view name;
    float MVGradient::*coordinate;
} kGradientCoordinates[] = {
    {"from_x", &MVGradient::fromX}, {"from_y", &MVGradient::fromY}, {"side_x", &MVGradient::sideX},
    {"side_y", &MVGradient::sideY}, {"to_x", &MVGradient::toX},     {"to_y", &MVGradient::toY},
};

float ParseReal(std::string_view text) { return static_cast<float>(ParseDecimal(text)); }

// Stops without a position (NAN) are ignored in the end.
void ParseGradientStop(const PairReader& pair, MVGradientStopColor& stop) {
    const auto channel = [&] { return static_cast<uint8_t>(ParseInt64(pair.value)) / 255.0; };
    if (pair.name == "pos") stop.position = pair.value.empty() ? NAN : ParseReal(pair.value);
    if (pair.name == "alpha") stop.opacity = ParseReal(pair.value);
    if (pair.name == "color_r") stop.color.red = channel();
    if (pair.name == "color_g") stop.color.green = channel();
    if (pair.name == "color_b") stop.color.blue = channel();
}

}  // namespace

template <class T>
void WriteText(const MVKeyedValue<T>& keyed, std::string& text) {
    WriteKeyed(
        keyed, keyed.constant, [](std::string& to, const T& value) { AppendValue(to, value); }, text);
}

template <class T>
void ParseText(std::string_view text, MVKeyedValue<T>& keyed) {
    ParseKeyed(text, keyed, [](std::string_view from, T& value) { ParseValue(from, value); });
    // Runs after ParseKeyed, since automatic handles depend on the neighbouring keys, which must
    // be in place by then.
    if constexpr (std::is_same_v<T, MVGradient>) RestoreHandles(keyed);
}

// The templates are defined only here, so a further type of value needs its two lines in this
// list, and overloads of AppendValue and ParseValue.
template void WriteText(const MVKeyedValue<double>&, std::string&);
template void WriteText(const MVKeyedValue<int32_t>&, std::string&);
template void WriteText(const MVKeyedValue<MVPoint>&, std::string&);
template void WriteText(const MVKeyedValue<MVColor>&, std::string&);
template void WriteText(const MVKeyedValue<MVString>&, std::string&);
template void WriteText(const MVKeyedValue<MVVertices>&, std::string&);
template void WriteText(const MVKeyedValue<MVGradient>&, std::string&);
template void ParseText(std::string_view, MVKeyedValue<double>&);
template void ParseText(std::string_view, MVKeyedValue<int32_t>&);
template void ParseText(std::string_view, MVKeyedValue<MVPoint>&);
template void ParseText(std::string_view, MVKeyedValue<MVColor>&);
template void ParseText(std::string_view, MVKeyedValue<MVString>&);
template void ParseText(std::string_view, MVKeyedValue<MVVertices>&);
template void ParseText(std::string_view, MVKeyedValue<MVGradient>&);

void WriteRichText(const MVKeyedValue<MVString>& keyed, std::string& text) {
    const bool hasBegun = keyed.HasKeys() && keyed.Keys()[0].time <= 0;
    // When the first key lies at or before 0, the line begins with the value at time 0 instead of
    // the constant, which isn't used while there are keys. The reference keeps the temporary
    // result alive.
    const MVString& first = hasBegun ? keyed.GetValueAtTime(0) : keyed.constant;
    WriteKeyed(
        keyed, first, [](std::string& to, const MVString& value) { AppendUrlEncoded(to, value.WriteRtf()); }, text);
}

void ParseRichText(std::string_view text, MVKeyedValue<MVString>& keyed) {
    ParseKeyed(text, keyed, [](std::string_view rtf, MVString& value) {
        value = {};
        value.ReadRtf(rtf);
    });
}

// Names are written in alphabetical order, with their numbers as text: "pos10" comes before
// "pos2", and "side_x" before "size". A new field has to go in at its sorted place.
void WriteGradientText(const MVGradient& gradient, std::string& text) {
    const size_t count = gradient.stops.size();
    const auto channels = [&](std::string_view name, uint8_t LGuiColor::*channel) {
        ForEachInTextOrder(count, [&](size_t i) {
            AppendFormat(text, "%s%d=%d&", name, i, gradient.stops[i].color.ToGuiColor().*channel);
        });
    };
    text.clear();
    ForEachInTextOrder(count, [&](size_t i) {
        // Opaque stops get no alpha; for them the reader keeps the opacity that a new stop starts
        // with.
        if (gradient.stops[i].opacity < 1) AppendFormat(text, "alpha%d=%f&", i, gradient.stops[i].opacity);
    });
    channels("color_b", &LGuiColor::blue);
    channels("color_g", &LGuiColor::green);
    channels("color_r", &LGuiColor::red);
    AppendFormat(text, "from_x=%f&from_y=%f&", gradient.fromX, gradient.fromY);
    ForEachInTextOrder(count, [&](size_t i) { AppendFormat(text, "pos%d=%f&", i, gradient.stops[i].position); });
    if (gradient.sideX != 0 || gradient.sideY != 0) {
        AppendFormat(text, "side_x=%f&side_y=%f&", gradient.sideX, gradient.sideY);
    }
    AppendFormat(text, "size=%d&to_x=%f&to_y=%f&type=%d", count, gradient.toX, gradient.toY, gradient.type);
}

void ParseGradientText(std::string_view text, MVGradient& gradient) {
    size_t count = 0;
    // The ends of the gradient become 0 where the text lacks them, whatever a new MVGradient
    // begins with.
    MVGradient parsed{.stops = {}, .fromX = 0, .fromY = 0, .toX = 0, .toY = 0};
    std::vector<MVGradientStopColor>& stops = parsed.stops;
    for (PairReader pair(text); pair.Next();) {
        if (pair.number == PairReader::kNone) {
            if (pair.name == "size") count = ParseCount(pair.value);
            if (pair.name == "type") parsed.type = static_cast<int32_t>(ParseInt64(pair.value));
            for (const auto& [name, coordinate] : kGradientCoordinates) {
                if (pair.name == name) parsed.*coordinate = ParseReal(pair.value);
            }
        } else if (pair.number < text.size()) {
            if (pair.number >= stops.size()) stops.resize(pair.number + 1, {.position = NAN});
            ParseGradientStop(pair, stops[pair.number]);
        }
    }
    // Cuts to the announced size before removing stops, as the size counts numbers: with size=2
    // and positions for 1 and 2 only, just stop 1 remains. Without a size none does, and the
    // gradient stays as it was.
    stops.resize(std::min(count, stops.size()));
    std::erase_if(stops, [](const MVGradientStopColor& stop) { return std::isnan(stop.position); });
    if (!stops.empty()) gradient = std::move(parsed);
}

void WriteVertexArrayText(const MVVertices& vertices, std::string& text) {
    const auto points = [&](std::string_view name, MVPoint MVPathVertex::*point) {
        ForEachInTextOrder(vertices.size(), [&](size_t i) {
            text += name;
            AppendInteger(text, static_cast<int64_t>(i));
            text += '=';
            AppendValue(text, vertices[i].*point);
            text += '&';
        });
    };
    text.clear();
    points("cn", &MVPathVertex::after);
    points("cp", &MVPathVertex::before);
    text += "size=";
    AppendInteger(text, static_cast<int64_t>(vertices.size()));
    text += '&';
    points("v", &MVPathVertex::point);
    // Removes the last &. There is at least "size=0&", so the text isn't empty here.
    text.pop_back();
}

void ParseVertexArrayText(std::string_view text, MVVertices& vertices) {
    MVVertices parsed;
    size_t count = 0;
    for (PairReader pair(text); pair.Next();) {
        if (pair.name == "size") count = ParseCount(pair.value);
        // Also skips `size` itself, whose number is kNone.
        if (pair.number >= text.size()) continue;
        if (pair.number >= parsed.size()) parsed.resize(pair.number + 1);
        MVPathVertex& vertex = parsed[pair.number];
        if (pair.name == "cp") ParseValue(pair.value, vertex.before);
        if (pair.name == "v") ParseValue(pair.value, vertex.point);
        if (pair.name == "cn") ParseValue(pair.value, vertex.after);
    }
    if (count == 0) return;
    // Unlike the stops of a gradient, missing vertices are added, up to the length of the text.
    parsed.resize(std::min(count, text.size()));
    vertices = std::move(parsed);
}
