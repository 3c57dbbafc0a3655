/*
 * Parses XML text into a tree of LXmlNode, writes such trees back, and expands entities that the
 * text itself declares. A node without a name is a run of text; comments, character data and
 * document types have names starting with "!" and hold their content as one text child. Parser
 * moves a single position forward: ParseContent collects text and children, and ParseElement calls
 * it again for the content of each element. An error doesn't unwind this recursion; the first
 * message is kept and parsing goes on from there. Entity expansion is a separate pass, to be run
 * on the text before parsing.
 */
#include "corelib/parsers/xml.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <filesystem>
#include <map>
#include <type_traits>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/memory.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"

namespace {

constexpr int kMaxDepth = 1000;         // more than any drawing has; keeps malicious files from using up the stack
constexpr size_t kMaxEntityBytes = 23;  // between "&" and ";"
constexpr size_t kBytesPerQuestion = 64 << 10;  // parsed before the task is asked again

constexpr uint64_t kMemoryPerByte = 20;  // bytes that the tree needs for each byte of the file

constexpr std::string_view kEntityDeclaration = "<!ENTITY";
constexpr int kMaxEntityDepth = 16;            // of entities inside other entities
constexpr int64_t kMaxEntityGrowth = 8 << 20;  // bytes that all entities together may add

constexpr std::string_view kComment = "!--";
constexpr std::string_view kCharacterData = "![CDATA[";
constexpr std::string_view kDocumentType = "!DOCTYPE";

constexpr std::string_view kNoEndTag =
    "(EOF) Element <%s> should be terminated with </%s>. Check you have terminated your element properly.";
constexpr std::string_view kOtherEndTag =
    "Element <%s> should be terminated with </%s>, was with %s. Check you have terminated your element properly.";
constexpr std::string_view kMisplacedEndTag = "Misplaced </%s> which does not match a <%s>.";
constexpr std::string_view kOpenTag = "Тег <%s> не имеет закрывающей '>'";
constexpr std::string_view kStrayLess = "Потерявшаяся < без имени. Используйте &lt; вместо <, если нужно.";
constexpr std::string_view kOpenEntity =
    "Строки, начинающиеся с амперсанда (&) должны заканчиваться точкой и запятой (;). Либо замените '&' на '&amp;' "
    "либо добавьте ';' в конце контрольной строки.";

constexpr struct {
    std::string_view name;
    char character;
} kEntities[] = {{"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};

auto FindKnownEntity(std::string_view name) {
    return std::find_if(std::begin(kEntities), std::end(kEntities), [&](auto& entity) { return entity.name == name; });
}

// A set of bytes with fast look-ups.
class ByteSet {
public:
    explicit constexpr ByteSet(std::string_view bytes) {
        // Plain char may be signed, so without the cast a UTF-8 byte such as 0xD0 could become a
        // negative index.
        for (const char c : bytes) contains_[static_cast<unsigned char>(c)] = true;
    }
    constexpr bool operator()(char c) const { return contains_[static_cast<unsigned char>(c)]; }

private:
    std::array<bool, 256> contains_{};
};
// Line ends stop text and quoted values so that Take can merge their two bytes. kEndsWord also
// serves as the set of characters that a written name must not contain.
constexpr ByteSet kEndsText("<&\r\n"), kEndsWord(" \t\r\n/=>\"'&"), kEndsQuoted("\"'&\r\n");

// The cast keeps the bytes of UTF-8 characters, 128 and above, from counting as negative and so as
// control characters.
bool IsControl(char c) { return static_cast<unsigned char>(c) < 32; }
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

static_assert(std::is_nothrow_move_constructible_v<LXmlNode>, "lists of children would copy whole trees as they grow");

std::string_view ClosingSequence(std::string_view name) {
    return name == kComment ? "-->" : name == kCharacterData ? "]]>" : ">";
}

// Trims line ends and tabs but not spaces: "\n\ta b \n" becomes "a b ". A run of nothing but line
// ends and tabs adds no child, while one that contains spaces does.
void AddTextRun(LXmlNode& node, std::string_view run) {
    while (!node.preserve && !run.empty() && IsControl(run.front())) run.remove_prefix(1);
    while (!node.preserve && !run.empty() && IsControl(run.back())) run.remove_suffix(1);
    if (run.empty()) return;
    LXmlNode& child = node.children.emplace_back();
    child.text = run;
    child.preserve = node.preserve;
}

class Parser {
public:
    // Take returns 0 for the end, so a zero byte inside the text has to end it too; otherwise Take
    // and AtEnd would disagree. The text is only viewed and must outlive the parser.
    Parser(std::string_view text, LTaskContext* task) : text_(text.substr(0, text.find('\0'))), task_(task) {}

    void ParseContent(LXmlNode& node, int depth);
    const std::string& Error() const { return error_; }

private:
    bool AtEnd() const { return at_ == text_.size(); }
    char Take();
    std::string_view TakeUntilOneOf(const ByteSet& ends);
    char TakeWord(std::string& word);
    char TakeName(std::string& name);
    void TakeEntity(std::string& to);

    void ParseElement(LXmlNode& node, char end, int depth);
    bool ParseAttributes(LXmlNode& node, char end);
    void ParseRaw(LXmlNode& node);
    void ParseEndTag(const LXmlNode& node);

    void SetError(const std::string& message);
    void AskTask();

    std::string_view text_;
    size_t at_ = 0, askAt_ = kBytesPerQuestion;
    LTaskContext* task_;
    std::string error_;
};

// Returns 0 at the end of the text, and a single "\n" for both bytes of a line end.
char Parser::Take() {
    if (AtEnd()) return '\0';
    const char c = text_[at_++];
    if (c != '\r' && c != '\n') return c;
    // Only two different characters form a pair: "\r\n" is one line end, "\n\n" is two.
    if (!AtEnd() && text_[at_] == (c == '\r' ? '\n' : '\r')) ++at_;
    return '\n';
}

std::string_view Parser::TakeUntilOneOf(const ByteSet& ends) {
    const size_t start = at_;
    while (at_ < text_.size() && !ends(text_[at_])) ++at_;
    return text_.substr(start, at_ - start);
}

// Reads a name or an attribute's value, without its quotes. Returns the character that ended it.
char Parser::TakeWord(std::string& word) {
    char quote = 0;
    while (true) {
        // Quotes may open and close in the middle of a word and are dropped: a"b c"d gives "ab
        // cd". Outside quotes a blank, "/", "=" or ">" ends the word; inside them these are
        // ordinary characters.
        word += TakeUntilOneOf(quote ? kEndsQuoted : kEndsWord);
        const char c = Take();
        if (c == '\0') return c;
        if (c == '&') {
            TakeEntity(word);
        } else if (c == quote) {
            quote = 0;
        } else if (quote) {
            word += c;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else {
            return c;
        }
    }
}

// Call it after reading the "&".
void Parser::TakeEntity(std::string& to) {
    std::string_view entity = text_.substr(at_, kMaxEntityBytes + 1);
    const size_t end = entity.find_first_of("; \t\r\n");
    // Skips the terminator as well: for "amp;" end is 3 and at_ moves by 4. If there is none, the
    // whole window is skipped; adding 1 to npos would wrap to 0 and skip nothing.
    at_ += std::min(entity.size(), end == std::string_view::npos ? end : end + 1);
    if (end == std::string_view::npos || entity[end] != ';') {
        SetError(std::string(kOpenEntity));
        return;
    }
    entity = entity.substr(0, end);
    if (entity.starts_with('#')) {
        const bool isHex = entity.starts_with("#x") || entity.starts_with("#X");
        uint32_t character = 0;
        entity.remove_prefix(isHex ? 2 : 1);
        // The number stays 0 if there are no digits or too many, and then nothing is appended. For
        // "#x41" the prefix of two is removed, and "41" read as hexadecimal is 65, the letter A.
        std::from_chars(entity.data(), entity.data() + entity.size(), character, isHex ? 16 : 10);
        if (character) AppendUtf8(to, character);
        return;
    }
    const auto known = FindKnownEntity(entity);
    to += known == std::end(kEntities) ? '&' : known->character;
}

char Parser::TakeName(std::string& name) {
    // These names have to be tried before TakeWord, which would read on into the content: a
    // comment "!--note" would get all of that as its name. The 0 returned for them says that no
    // character after the name has been read.
    for (const std::string_view raw : {kComment, kCharacterData, kDocumentType}) {
        if (!EqualNoCase(text_.substr(at_, raw.size()), raw)) continue;
        at_ += raw.size();
        name = raw;
        return '\0';
    }
    return TakeWord(name);
}

// Reads up to the end tag of the node, the end of the text, or a "<" without a name. The run grows
// across entities and line ends, and becomes a text child when the next element starts or the loop
// ends.
void Parser::ParseContent(LXmlNode& node, int depth) {
    std::string run;
    while (true) {
        AskTask();
        run += TakeUntilOneOf(kEndsText);
        const char c = Take();
        if (c == '&') {
            TakeEntity(run);
        } else if (c == '\n') {
            run += c;
        } else if (c != '<') {
            if (!node.name.empty()) SetError(FormatString(kNoEndTag, node.name, node.name));
            break;
        } else {
            std::string name;
            const char end = TakeName(name);
            if (name.empty()) {
                end == '/' ? ParseEndTag(node) : SetError(std::string(kStrayLess));
                break;
            }
            AddTextRun(node, run);
            run.clear();
            // The reference survives the recursive call, because that adds only to the child's own
            // lists; this list grows again later. The preserve flag must be set before the call,
            // since the child's content inherits it.
            LXmlNode& child = node.children.emplace_back();
            child.name = std::move(name);
            child.preserve = node.preserve;
            ParseElement(child, end, depth + 1);
        }
    }
    AddTextRun(node, run);
}

void Parser::ParseElement(LXmlNode& node, char end, int depth) {
    if (node.name.starts_with('!')) {
        // A name like "!X" was ended by a character already taken. It goes back, because if it is
        // the closing ">", ParseRaw would miss it and read past the end.
        if (end) --at_;  // belongs to the text
        ParseRaw(node);
        return;
    }
    // Every open level then finds the end of the text and returns by itself, and the innermost one
    // sets the error.
    if (depth == kMaxDepth) at_ = text_.size();  // stops here, as if the text had ended
    if (ParseAttributes(node, end)) ParseContent(node, depth);
}

// Returns true if content follows.
bool Parser::ParseAttributes(LXmlNode& node, char end) {
    const bool isDeclaration = node.name.starts_with('?');
    bool isEmpty = isDeclaration;
    while (end != '>') {
        if (end == '/') isEmpty = true;
        if (end == '\0') {
            SetError(FormatString(kOpenTag, node.name));
            return false;
        }
        std::string name, value;
        end = TakeWord(name);
        // One blank is accepted on each side of "=". In a = "1" the name ends at the blank, Take
        // reads the "=", and the second blank is skipped before the value.
        if (end == ' ' && text_.substr(at_).starts_with('=')) end = Take();
        if (end == '=') {
            if (text_.substr(at_).starts_with(' ')) ++at_;
            end = TakeWord(value);
        }
        if (isDeclaration && end == '>') {  // declarations end with "?>"
            // The "?" ends up in the last word: version="1.0"?> gives the value "1.0?", while a
            // blank before the "?" makes it a name of its own, which becomes empty and is skipped
            // below.
            std::string& last = value.empty() ? name : value;
            if (last.ends_with('?')) last.pop_back();
        }
        if (EqualNoCase(name, "xml:space")) {
            // Kept as a flag instead of an attribute, whatever the value is.
            node.preserve = true;
        } else if (!name.empty()) {
            node.attributes.Set(name, value);
        }
    }
    return !isEmpty;
}

// Reads comments, character data and document types: everything up to the closing sequence is one text.
void Parser::ParseRaw(LXmlNode& node) {
    const std::string_view closing = ClosingSequence(node.name);
    std::string content;
    bool inBrackets = false;  // true inside the declarations of a document type
    bool closed = false;
    while (!AtEnd() && !closed) {
        const char c = Take();
        content += c;
        // Declarations between the brackets of a document type have their own ">", which must not
        // close it.
        if (closing == ">" && (c == '[' || c == ']')) inBrackets = c == '[';
        closed = c == '>' && !inBrackets && content.ends_with(closing);
    }
    if (!closed) {
        SetError(FormatString(kNoEndTag, node.name, node.name));
        return;  // without the text: written again, it would hide all that follows
    }
    // Write adds the closing sequence again, so it can't stay in the text.
    content.resize(content.size() - closing.size());
    node.children.emplace_back().text = std::move(content);
}

void Parser::ParseEndTag(const LXmlNode& node) {
    std::string name;
    // A wrong name is reported but still ends the node, so the levels above go on with what
    // follows. Anything between the name and ">" is skipped.
    char end = TakeWord(name);
    if (name != node.name) {
        SetError(node.name.empty() ? FormatString(kMisplacedEndTag, name, name)
                                   : FormatString(kOtherEndTag, node.name, node.name, name));
    }
    while (end != '>' && end != '\0') end = Take();
}

void Parser::SetError(const std::string& message) {
    if (!error_.empty()) return;
    int line = 1, column = 1;
    for (Parser before(text_.substr(0, at_), nullptr); !before.AtEnd();) {
        const char c = before.Take();
        if (c == '\n') {
            ++line;
            column = 1;
        } else if ((c & 0xC0) != 0x80) {  // counts only the first byte of a character
            ++column;
        }
    }
    error_ = FormatString("Ln %d, Col %d: %s", line, column, message);
}

void Parser::AskTask() {
    if (!task_ || at_ < askAt_) return;
    askAt_ = at_ + kBytesPerQuestion;
    // Moving to the end makes all loops finish as if the text were over. This usually leaves an
    // error about a missing end tag, so LoadXmlFile asks the task again.
    if (task_->ShouldStop()) at_ = text_.size();
}

class EntityExpander {
public:
    explicit EntityExpander(std::string_view text);

    bool IsNeeded() const { return !values_.empty(); }
    bool Append(std::string& to, std::string_view text, int depth = 0);

private:
    // Names and values are views into the text given to the constructor, which must outlive this
    // object.
    std::map<std::string_view, std::string_view> values_;
    int64_t room_ = kMaxEntityGrowth;
};

// Skips entities that refer to other files, and those that only the document type can use ("% name").
EntityExpander::EntityExpander(std::string_view text) {
    for (size_t at; (at = text.find(kEntityDeclaration)) != std::string_view::npos;) {
        text.remove_prefix(at + kEntityDeclaration.size());
        const auto skipBlanks = [&] { text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size())); };
        skipBlanks();
        const std::string_view name = TakeUntil(text, " \t\r\n");
        skipBlanks();
        if (!text.starts_with('"') && !text.starts_with('\'')) continue;
        const std::string_view quote = text.substr(0, 1);
        text.remove_prefix(1);
        const std::string_view value = TakeUntil(text, quote);
        // The first declaration of a name wins. The built-in names are left to Parser: replacing
        // "&lt;" here would put a real "<" into the text.
        if (FindKnownEntity(name) == std::end(kEntities)) values_.emplace(name, value);
    }
}

bool EntityExpander::Append(std::string& to, std::string_view text, int depth) {
    // A value without elements may be used in an attribute, so its quotes have to be escaped.
    const bool isPlain = depth > 0 && text.find('<') == std::string_view::npos;
    while (true) {
        const size_t at = std::min(text.find_first_of(isPlain ? "&\"'" : "&"), text.size());
        to += text.substr(0, at);
        text.remove_prefix(at);
        if (text.empty()) return true;
        // The search starts behind the "&". Meeting a blank, a quote or another "&" before the ";"
        // means that this isn't an entity.
        const size_t end = text.find_first_of("; \t\r\n<&\"'", 1);
        const auto entity = text[0] == '&' && end != std::string_view::npos && text[end] == ';'
                                ? values_.find(text.substr(1, end - 1))
                                : values_.end();
        if (entity == values_.end()) {
            // Only this one character is consumed, so "&lt;" and unknown entities pass through
            // unchanged, their remaining letters copied as text.
            text[0] == '&' ? to += '&' : to += text[0] == '"' ? "&quot;" : "&apos;";
            text.remove_prefix(1);
            continue;
        }
        // The room is shared by all levels. The extra 1 makes empty values cost something too, so
        // a value of 10 bytes uses up 11. The depth limit also ends entities that contain
        // themselves. After a false result the output is incomplete.
        room_ -= 1 + static_cast<int64_t>(entity->second.size());
        if (room_ < 0 || depth == kMaxEntityDepth || !Append(to, entity->second, depth + 1)) return false;
        text.remove_prefix(end + 1);
    }
}

// Writes all kinds of line breaks as "\n".
void AppendTextLines(std::string& to, std::string_view text) {
    while (true) {
        AppendXmlEscaped(to, TakeUntil(text, "\r\n"));
        if (text.empty()) return;
        to += '\n';
        // The same pairs as in Take, so "\r\n" doesn't turn into two lines.
        const bool isPair = text.starts_with("\r\n") || text.starts_with("\n\r");
        text.remove_prefix(isPair ? 2 : 1);
    }
}

// Names that were read may contain anything, since quotes and entities are allowed in them. Nobody could read the file
// again behind such a name.
bool IsWritableName(std::string_view name) { return std::none_of(name.begin(), name.end(), kEndsWord); }

void AppendAttribute(std::string& to, std::string_view name, std::string_view value) {
    if (!IsWritableName(name)) return;
    AppendFormat(to, " %s=\"", name);
    while (true) {
        AppendXmlEscaped(to, TakeUntil(value, "\t\r\n"));
        if (value.empty()) break;
        AppendFormat(to, "&#%d;", value.front());  // other readers replace the plain character by a blank
        value.remove_prefix(1);
    }
    to += '"';
}

void AppendAttributes(std::string& to, const LXmlNode& node) {
    const bool isXml = node.name == "?xml";  // the version has to be the first attribute
    const std::string version = isXml ? node.attributes.GetString("version") : std::string();
    if (!version.empty()) AppendAttribute(to, "version", version);
    for (const auto& [name, value] : node.attributes) {
        if (!isXml || !EqualNoCase(name, "version")) AppendAttribute(to, name, value);
    }
}

}  // namespace

// Looks at direct children only and returns the first match. The pointer is good until the list of
// children changes.
const LXmlNode* LXmlNode::FindChild(std::string_view childName) const {
    const auto found =
        std::find_if(children.begin(), children.end(), [&](auto& child) { return child.name == childName; });
    return found == children.end() ? nullptr : &*found;
}

LXmlNode& LXmlNode::FindOrAddChild(std::string_view childName) {
    // Casting const away is fine here, as the child belongs to this node, which isn't const in
    // this method.
    if (const LXmlNode* found = FindChild(childName)) return const_cast<LXmlNode&>(*found);
    LXmlNode& child = children.emplace_back();
    child.name = childName;
    child.preserve = preserve;
    return child;
}

// The node's own name matters: with a name, the text has to contain its end tag; without one, it
// just has to end. After an error the children read so far remain.
std::string LXmlNode::ParseChildren(std::string_view source, LTaskContext* task) {
    children.clear();
    Parser parser(source, task);
    parser.ParseContent(*this, 0);
    return parser.Error();
}

bool LXmlNode::Write(std::string& to, int indent) const {
    if (name.empty()) {
        // Blank text is mostly indentation, which is written anew.
        if (std::all_of(text.begin(), text.end(), IsBlank)) return false;
        AppendTextLines(to, text);
        return true;
    }
    if (!IsWritableName(name)) return false;
    const std::string_view lineEnd = indent < 0 ? "" : "\n";
    // Without the lower limit, a negative indent would become a huge size_t.
    const std::string tabs(static_cast<size_t>(std::max(indent, 0)), '\t');
    to += tabs;
    to += '<';
    to += name;
    if (name.starts_with('!')) {
        // Not escaped, because ParseRaw doesn't resolve entities either.
        for (const LXmlNode& child : children) to += child.text;
        to += ClosingSequence(name);
        to += lineEnd;
        return true;
    }
    AppendAttributes(to, *this);

    const auto isElement = [](const LXmlNode& child) { return !child.name.empty(); };
    if (std::any_of(children.begin(), children.end(), isElement)) {
        to += '>';
        to += lineEnd;
        for (const LXmlNode& child : children) child.Write(to, indent < 0 ? indent : indent + 1);
        to += tabs;
    } else {
        // Text alone stays on the line of its tags, so that no blanks are added to it. It is
        // collected separately because the tag can be closed only once it's known whether anything
        // was written; blank text gives an empty element.
        std::string content;
        for (const LXmlNode& child : children) child.Write(content, indent);
        if (content.empty()) {
            to += name.starts_with('?') ? "?>" : "/>";
            to += lineEnd;
            return true;
        }
        to += '>';
        to += content;
    }
    AppendFormat(to, "</%s>\n", name);
    return true;
}

std::string LXmlNode::WriteChildren() const {
    std::string text;
    for (const LXmlNode& child : children) child.Write(text);
    return text;
}

LResult LoadXmlFile(LXmlNode& document, LTaskContext& task, const std::string& path, std::string& message) {
    message.clear();
    document.children.clear();
    if (!FileExists(path)) {
        message = FormatString("Файл не существует: %s", path);
        return LResult::Failed;
    }
    std::error_code error;
    // If the size can't be read, file_size returns the largest number and sets the error, so the
    // error has to be tested after the call; ReadTextFile then reports the problem. A file of 100
    // MB needs more than 2000 MB of available memory.
    if (std::filesystem::file_size(path, error) >= GetAvailableMemory() / kMemoryPerByte && !error) {
        message = FormatString("Недостаточно памяти для загрузки %s", path);
        return LResult::Failed;
    }
    if (task.ShouldStop()) return LResult::Cancelled;
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) {
        message = FormatString("Не удается открыть xml файл: %s", path);
        return LResult::Failed;
    }
    // Errors in the XML appear only in the message; the result is still Done, so callers have to
    // look at both.
    message = document.ParseChildren(*text, &task);
    return task.ShouldStop() ? LResult::Cancelled : LResult::Done;
}

bool ExpandXmlEntities(std::string_view text, std::string& expanded) {
    // Cleared before the text is read, so the text must not be a view of this string.
    expanded.clear();
    EntityExpander entities(text);
    if (entities.IsNeeded()) return entities.Append(expanded, text);
    expanded = text;
    return true;
}

// Apostrophes can stay as they are, because attributes are written in double quotes.
void AppendXmlEscaped(std::string& to, std::string_view text) {
    for (const char c : text) {
        switch (c) {
            case '&': to += "&amp;"; break;
            case '<': to += "&lt;"; break;
            case '>': to += "&gt;"; break;
            case '"': to += "&quot;"; break;
            default:
                if (!IsControl(c) || IsBlank(c)) to += c;  // XML doesn't allow other control characters
        }
    }
}
