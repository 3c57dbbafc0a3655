#include "corelib/parsers/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>
#include <vector>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"

// Values are stored in the order of the text: containers before their contents, and the names of members before their
// values. So neither reading nor freeing them needs recursion.
struct LJsonValue::Node {
    Type type = Type::None;
    bool named = false;    // true for members, whose name is in the previous node
    bool escaped = false;  // true for texts with backslash sequences, until Parse has replaced them
    uint32_t next = 0;     // index of the next node that isn't inside this one
    union {
        int64_t integer = 0;  // the number of values in a container
        double real;
        struct {
            uint32_t at, length;
        } text;
    };
};

struct LJsonValue::Document {
    std::string text;  // the source text; backslash sequences have been replaced in it
    std::vector<Node> nodes;

    std::string_view TextOf(const Node& node) const {
        return std::string_view(text).substr(node.text.at, node.text.length);
    }
};

namespace {

constexpr std::string_view kOpenText = "Строка не лимитирована двойными кавычками.";
constexpr std::string_view kBadDigit = "Символ за пределами [0; F]";
constexpr std::string_view kNoValue = "Не удалось интерпретировать значение.";
constexpr std::string_view kNoQuotes = "Текст не окружен двойными кавычками.";
constexpr std::string_view kNoSingleRoot = "Должно быть точно одно значение корня.";

constexpr ptrdiff_t kBytesBetweenStopTests = 4 << 20;  // about 20 ms

bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
bool EndsToken(char c) { return IsBlank(c) || c == ',' || c == ']' || c == '}'; }

// Reads the four digits after a "\u". Returns -1 if they aren't valid.
int HexUnit(std::string_view text) {
    if (text.size() < 4) return -1;
    unsigned unit = 0;
    const char* end = text.data() + 4;
    return std::from_chars(text.data(), end, unit, 16).ptr == end ? static_cast<int>(unit) : -1;
}

std::string UnescapeJsonString(std::string_view text) {
    std::string plain;
    while (!text.empty()) {
        const size_t run = std::min(text.find('\\'), text.size());
        plain.append(text, 0, run);
        text.remove_prefix(run);
        if (text.size() < 2) break;
        const char c = text[1];
        text.remove_prefix(2);
        constexpr std::string_view kCodes = "\"/\\bfnrt", kCharacters = "\"/\\\b\f\n\r\t";
        if (const size_t code = kCodes.find(c); code != kCodes.npos) {
            plain += kCharacters[code];
        } else if (c == 'u') {
            auto character = static_cast<char32_t>(HexUnit(text));
            text.remove_prefix(4);
            const int second = text.starts_with("\\u") ? HexUnit(text.substr(2)) : -1;
            if (character >= 0xD800 && character < 0xDC00 && second >= 0xDC00 && second < 0xE000) {
                character = 0x10000 + ((character - 0xD800) << 10) + static_cast<char32_t>(second - 0xDC00);
                text.remove_prefix(6);
            }
            AppendUtf8(plain, character);
        }
    }
    return plain;
}

}  // namespace

class LJsonValue::Parser {
public:
    Parser(LTaskContext& task, Document& document)
        : task_(task), nodes_(document.nodes), begin_(document.text.data()), end_(begin_ + document.text.size()) {}

    LResult Read() {
        while (SkipBlanks()) {
            if (at_ - begin_ >= nextStopTest_) {
                if (task_.ShouldStop()) return LResult::Cancelled;
                nextStopTest_ = at_ - begin_ + kBytesBetweenStopTests;
            }
            if (!ReadNext()) return Fail();
        }
        if (!open_.empty()) error_ = kNoValue;
        if (roots_ != 1) error_ = kNoSingleRoot;
        return error_.empty() ? LResult::Done : Fail();
    }

private:
    bool SkipBlanks() {
        while (at_ != end_ && IsBlank(*at_)) ++at_;
        return at_ != end_;
    }

    // Commas after values are optional.
    void SkipComma() {
        if (SkipBlanks() && *at_ == ',') ++at_;
    }

    bool ReadNext() {
        const char c = *at_;
        if ((c == ']' || c == '}') && !open_.empty()) {
            ++at_;
            nodes_[open_.back()].next = Count();
            open_.pop_back();
            SkipComma();
            return true;
        }
        const bool named = !open_.empty() && nodes_[open_.back()].type == Type::Object;
        return (!named || ReadName()) && ReadValue(named);
    }

    bool ReadName() {
        if (*at_ != '"') return Error(kNoQuotes);
        if (!ReadText(Add(Type::Text))) return false;
        if (!SkipBlanks() || *at_ != ':') return Error(kNoValue);
        ++at_;
        return SkipBlanks() || Error(kNoValue);
    }

    bool ReadValue(bool named) {
        if (open_.empty()) {
            ++roots_;
        } else {
            ++nodes_[open_.back()].integer;
        }
        const char c = *at_;
        if (c == '[' || c == '{') {
            ++at_;
            open_.push_back(Count());
            Add(c == '[' ? Type::Array : Type::Object).named = named;
            return true;
        }
        Node& node = Add(Type::Text);
        node.named = named;
        if (!(c == '"' ? ReadText(node) : ReadToken(node))) return false;
        // A text alone isn't a valid document.
        if (c == '"' && open_.empty()) return Error(kNoSingleRoot);
        SkipComma();
        return true;
    }

    bool ReadText(Node& node) {
        const char* const first = at_ + 1;
        const char* p = first;
        bool digitsRight = true;
        for (; p != end_ && *p != '"'; ++p) {
            if (*p != '\\') continue;
            node.escaped = true;
            if (++p == end_) break;
            if (*p == 'u' && HexUnit({p + 1, end_}) < 0) digitsRight = false;
        }
        if (p == end_) return Error(kOpenText);
        node.text.at = static_cast<uint32_t>(first - begin_);
        node.text.length = static_cast<uint32_t>(p - first);
        at_ = p + 1;
        return digitsRight || Error(kBadDigit);
    }

    bool ReadToken(Node& node) {
        const char* const first = at_;
        while (at_ != end_ && !EndsToken(*at_)) ++at_;
        const std::string_view token(first, at_);
        if (token == "true" || token == "false") {
            node.type = Type::Boolean;
            node.integer = token == "true";
        } else if (token == "null") {
            node.type = Type::Null;
        } else if (!token.empty() && token.find_first_not_of("0123456789") == token.npos) {
            node.type = Type::Integer;
            node.integer = ParseInt64(token);
        } else {
            node.type = Type::Real;
            const auto [end, error] = std::from_chars(first, at_, node.real);
            if (end != at_ || error == std::errc::invalid_argument) return Error(kNoValue);
            const bool tooLargeOrSmall = error != std::errc();  // the number becomes infinity or 0
            if (tooLargeOrSmall) node.real = std::strtod(std::string(token).c_str(), nullptr);
        }
        return true;
    }

    Node& Add(Type type) {
        Node& node = nodes_.emplace_back();
        node.type = type;
        node.next = Count();
        return node;
    }
    uint32_t Count() const { return static_cast<uint32_t>(nodes_.size()); }

    bool Error(std::string_view text) {
        error_ = text;
        return false;
    }

    LResult Fail() {
        int line = 1;
        const char* lineStart = begin_;
        for (const char* p = begin_; p != at_; ++p) {
            const bool isPair = *p == '\r' && p + 1 != at_ && p[1] == '\n';
            if ((*p != '\r' && *p != '\n') || isPair) continue;
            ++line;
            lineStart = p + 1;
        }
        task_.SetStatus(FormatString("Error near(%d:%d): %s", line, at_ - lineStart, error_));
        return LResult::Failed;
    }

    LTaskContext& task_;
    std::vector<Node>& nodes_;
    const char *const begin_, *const end_;
    const char* at_ = begin_;
    ptrdiff_t nextStopTest_ = 0;
    std::vector<uint32_t> open_;  // the containers around the current position
    int roots_ = 0;
    std::string_view error_;
};

LResult LJsonValue::Parse(LTaskContext& task, std::string text) {
    *this = {};
    if (text.size() > std::numeric_limits<uint32_t>::max()) return LResult::Failed;
    const auto document = std::make_shared<Document>();
    document->text = std::move(text);
    const LResult result = Parser(task, *document).Read();
    if (result != LResult::Done) return result;

    // Replaces backslash sequences. This only makes texts shorter, so they stay in their places.
    for (Node& node : document->nodes) {
        if (!node.escaped) continue;
        const std::string plain = UnescapeJsonString(document->TextOf(node));
        std::memcpy(document->text.data() + node.text.at, plain.data(), plain.size());
        node.text.length = static_cast<uint32_t>(plain.size());
    }
    document_ = document;
    return result;
}

void LJsonValue::ParseQuietly(std::string_view text) {
    const size_t start = std::min(text.find('{'), text.size());
    size_t end = start, open = 0;
    bool isText = false;
    for (; end < text.size(); ++end) {
        const char c = text[end];
        if (isText && c == '\\') {
            ++end;
        } else if (c == '"') {
            isText = !isText;
        } else if (!isText && (c == '{' || c == '}')) {
            open += c == '{' ? 1 : -1;
            if (!open) break;
        }
    }
    LPlainTaskContext task;
    (void)Parse(task, std::string(text.substr(start, end + 1 - start)));  // stays empty if the text is damaged
}

LJsonValue LJsonValue::Find(std::string_view path) const {
    LJsonValue found = *this;
    while (!path.empty() && found.Exists()) {
        found = found[TakeUntil(path, "/[")];
        if (path.starts_with('[')) {
            path.remove_prefix(1);
            const int index = ParseInt(TakeUntil(path, "]"));
            found = index < 0 ? LJsonValue() : found[static_cast<size_t>(index)];
            path.remove_prefix(!path.empty());
        }
        path.remove_prefix(path.starts_with('/'));
    }
    return found;
}

const LJsonValue::Node& LJsonValue::Self() const {
    static constexpr Node kNone{};
    return document_ ? document_->nodes[node_] : kNone;
}

LJsonValue::Type LJsonValue::GetType() const { return Self().type; }

std::string LJsonValue::Text() const {
    const Node& self = Self();
    switch (self.type) {
        case Type::Text: return std::string(document_->TextOf(self));
        case Type::Boolean: return self.integer ? "true" : "false";
        case Type::Integer: return FormatString("%d", self.integer);
        case Type::Real: return FormatShortest(self.real);
        default: return "";
    }
}

int64_t LJsonValue::Integer() const {
    const Node& self = Self();
    if (self.type == Type::Integer) return self.integer;
    constexpr double kLimit = 9.2e18;  // fits into an int64_t
    return self.type == Type::Real && !std::isnan(self.real)
               ? static_cast<int64_t>(std::clamp(self.real, -kLimit, kLimit))
               : 0;
}

double LJsonValue::Number() const {
    const Node& self = Self();
    return self.type == Type::Real ? self.real : static_cast<double>(Integer());
}

bool LJsonValue::Boolean() const { return Self().type == Type::Boolean && Self().integer; }

std::string LJsonValue::Name() const {
    return Self().named ? std::string(document_->TextOf(document_->nodes[node_ - 1])) : "";
}

size_t LJsonValue::Size() const {
    const bool isContainer = Self().type == Type::Array || Self().type == Type::Object;
    return isContainer ? static_cast<size_t>(Self().integer) : 0;
}

LJsonValue LJsonValue::operator[](std::string_view name) const {
    LJsonValue found;
    for (const LJsonValue& member : *this) {
        if (member.Self().named && document_->TextOf(document_->nodes[member.node_ - 1]) == name) found = member;
    }
    return found;
}

LJsonValue LJsonValue::operator[](size_t index) const {
    for (const LJsonValue& value : *this) {
        if (index-- == 0) return value;
    }
    return {};
}

LJsonValue::Iterator LJsonValue::begin() const {
    if (Size() == 0) return end();
    return Iterator(LJsonValue(document_, node_ + 1 + (Self().type == Type::Object)));
}

LJsonValue::Iterator LJsonValue::end() const {
    return Iterator(LJsonValue(document_, Self().next + (Self().type == Type::Object)));
}

LJsonValue::Iterator& LJsonValue::Iterator::operator++() {
    const Node& node = value_.Self();
    value_.node_ = node.next + node.named;
    return *this;
}
