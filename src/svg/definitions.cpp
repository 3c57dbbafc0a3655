#include "svg/definitions.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <ranges>

#include "corelib/text/strings.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kCombinators = " \t\r\n>+~";  // between the parts of a selector
// These limit the time for each element, which reads all of its rules.
constexpr size_t kMaxClasses = 32;
constexpr size_t kMaxRules = 32;        // for a selector, and for an element
constexpr size_t kMaxRuleBytes = 1000;  // longer rules are left out
constexpr std::string_view kVariable = "var(";
constexpr int kMaxVariableDepth = 16;  // of variables whose values contain others; they could form a circle

// And blanks, at the start. The comments around "<![CDATA[" and "]]>" are cut in two.
void SkipComments(std::string_view& text) {
    text = TrimWhitespace(text);
    if (text.starts_with("*/")) text = TrimWhitespace(text.substr(2));
    while (text.starts_with("/*")) {
        const size_t end = text.find("*/", 2);
        text = end == std::string_view::npos ? std::string_view() : TrimWhitespace(text.substr(end + 2));
    }
}

void VisitDeclarations(std::string_view text, const LSvgDefinitions::Visitor& visit) {
    for (SkipComments(text); !text.empty(); SkipComments(text)) {
        const std::string_view declaration = TakeUntil(text, ";");
        if (!text.empty()) text.remove_prefix(1);
        const size_t colon = declaration.find(':');
        if (colon == std::string_view::npos) continue;
        std::string_view value = declaration.substr(colon + 1);
        value = value.substr(0, std::min(value.find('!'), value.find("/*")));  // without "!important"
        visit(TrimWhitespace(declaration.substr(0, colon)), TrimWhitespace(value));
    }
}

// Removes an instruction such as "@import" or "@media", with its block.
void SkipInstruction(std::string_view& sheet) {
    int depth = 0;
    for (size_t i = 0; i < sheet.size(); ++i) {
        if (sheet[i] == '{' || sheet[i] == '(') ++depth;
        if (sheet[i] == '}' || sheet[i] == ')') --depth;
        if (depth <= 0 && (sheet[i] == ';' || sheet[i] == '}')) return sheet.remove_prefix(i + 1);
    }
    sheet = {};
}

// The last part of a selector decides which elements it is looked up for: by an id, a class or a name, or "*".
std::string_view GetSelectorKey(std::string_view selector) {
    selector.remove_prefix(selector.find_last_of(kCombinators) + 1);
    selector = selector.substr(0, selector.find_first_of("[:"));
    const size_t id = selector.find('#'), start = id == std::string_view::npos ? selector.find('.') : id;
    if (start != std::string_view::npos) selector.remove_prefix(start);
    selector = selector.substr(0, selector.find_first_of(".#", 1));
    return selector.empty() ? "*" : selector;
}

int RankSelector(std::string_view selector) {
    int rank = 0;
    bool isStart = true;  // of a part
    for (const char c : selector) {
        rank += c == '#'                                                 ? 10'000
                : c == '.' || c == '['                                   ? 100
                : isStart && std::isalpha(static_cast<unsigned char>(c)) ? 1
                                                                         : 0;
        isStart = kCombinators.find(c) != std::string_view::npos;
    }
    return rank;
}

bool HasClass(const LXmlNode& element, std::string_view name) {
    std::string_view classes = TrimWhitespace(GetXmlAttribute(element, "class"));
    for (size_t i = 0; i < kMaxClasses && !classes.empty(); ++i) {
        if (TakeUntil(classes, kBlanks) == name) return true;
        classes = TrimWhitespace(classes);
    }
    return false;
}

// `part` is a selector without blanks, such as "rect.small[x='1']". States such as ":hover" never apply. ":root" is the
// whole drawing.
bool IsSelected(const LXmlNode& element, std::string_view part) {
    constexpr std::string_view starts = ".#[:";
    const std::string_view name = TakeUntil(part, starts);
    if (!name.empty() && name != "*" && name != element.name) return false;
    while (!part.empty()) {
        const char kind = part.front();
        part.remove_prefix(1);
        std::string_view word = TakeUntil(part, kind == '[' ? "]" : starts);
        if (kind == '[') {
            part.remove_prefix(std::min<size_t>(1, part.size()));
            const std::string* value = element.attributes.Find(TakeUntil(word, "="));
            if (!value) return false;
            constexpr std::string_view quotes = "='\"";
            const size_t first = word.find_first_not_of(quotes), last = word.find_last_not_of(quotes);
            if (!word.empty() && *value != (first == word.npos ? "" : word.substr(first, last + 1 - first)))
                return false;
        } else if (kind == ':' && word == "root" && element.name == "svg") {
            continue;
        } else if (kind == ':' || (kind == '#' ? GetXmlAttribute(element, "id") != word : !HasClass(element, word))) {
            return false;
        }
    }
    return true;
}

}  // namespace

void LSvgDefinitions::Read(const LXmlNode& tree) {
    std::vector<const LXmlNode*> left = {&tree};
    while (!left.empty()) {
        const LXmlNode& element = *left.back();
        left.pop_back();
        const std::string_view id = GetXmlAttribute(element, "id");
        if (!id.empty()) elements_.emplace(id, &element);
        if (element.name == "style") ReadStyleSheet(element);
        for (const LXmlNode& child : element.children | std::views::reverse) {
            parents_.emplace(&child, &element);
            left.push_back(&child);
        }
    }
}

void LSvgDefinitions::ReadStyleSheet(const LXmlNode& element) {
    const std::string_view type = GetXmlAttribute(element, "type");
    if (!type.empty() && type != "text/css") return;
    AddRules(element.text);
    for (const LXmlNode& child : element.children) {
        if (child.name.empty()) AddRules(child.text);
        if (child.name != "![CDATA[") continue;
        AddRules(child.text);
        for (const LXmlNode& text : child.children) AddRules(text.text);
    }
}

void LSvgDefinitions::AddRules(std::string_view sheet) {
    while (true) {
        SkipComments(sheet);
        if (sheet.starts_with('@')) {
            SkipInstruction(sheet);
            continue;
        }
        const size_t open = sheet.find('{'), close = sheet.find('}', std::min(open, sheet.size()));
        if (close == std::string_view::npos) return;
        std::string_view selectors = TrimWhitespace(sheet.substr(0, open));
        const std::string_view declarations = sheet.substr(open + 1, close - open - 1);
        sheet.remove_prefix(close + 1);
        if (declarations.size() > kMaxRuleBytes) continue;

        while (!selectors.empty()) {
            const std::string_view selector = TrimWhitespace(TakeUntil(selectors, ","));
            if (!selectors.empty()) selectors.remove_prefix(1);
            if (selector.empty() || kCombinators.find(selector.back()) != std::string_view::npos) continue;
            std::vector<Rule>& rules = rules_[GetSelectorKey(selector)];
            if (rules.size() < kMaxRules)
                rules.push_back({RankSelector(selector), ruleCount_++, selector, declarations});
        }
    }
}

const LXmlNode* LSvgDefinitions::FindElement(std::string_view id) const {
    const auto found = elements_.find(id);
    return found == elements_.end() ? nullptr : found->second;
}

std::vector<const LXmlNode*> LSvgDefinitions::ListParents(const LXmlNode& element) const {
    std::vector<const LXmlNode*> parents;
    for (auto parent = parents_.find(&element); parent != parents_.end(); parent = parents_.find(parent->second)) {
        parents.push_back(parent->second);
    }
    std::ranges::reverse(parents);
    return parents;
}

// Each part but the last one selects the next outer element that it fits.
bool LSvgDefinitions::Applies(std::string_view selector, const LXmlNode* element) const {
    bool isNext = true;  // false: elements in between may be skipped
    while (true) {
        const size_t start = selector.find_last_of(kCombinators) + 1;
        while (!IsSelected(*element, selector.substr(start))) {
            const auto parent = parents_.find(element);
            if (isNext || parent == parents_.end()) return false;
            element = parent->second;
        }
        selector = TrimWhitespace(selector.substr(0, start));
        if (selector.empty()) return true;
        isNext = selector.ends_with('>');
        if (isNext) selector = TrimWhitespace(selector.substr(0, selector.size() - 1));
        const auto parent = parents_.find(element);
        if (parent == parents_.end() || selector.ends_with('+') || selector.ends_with('~')) return false;
        element = parent->second;
    }
}

std::vector<LSvgDefinitions::Rule> LSvgDefinitions::FindRules(const LXmlNode& element) const {
    std::vector<Rule> found;
    if (rules_.empty()) return found;
    const auto add = [&](const std::string& selector) {
        const auto rules = rules_.find(selector);
        if (rules == rules_.end()) return;
        std::ranges::copy_if(rules->second, std::back_inserter(found),
                             [&](const Rule& rule) { return Applies(rule.selector, &element); });
    };
    add("*");
    add(element.name);
    add('#' + std::string(GetXmlAttribute(element, "id")));
    std::string_view classes = TrimWhitespace(GetXmlAttribute(element, "class"));
    for (size_t i = 0; i < kMaxClasses && !classes.empty(); ++i) {
        add('.' + std::string(TakeUntil(classes, kBlanks)));
        classes = TrimWhitespace(classes);
    }
    std::ranges::sort(found);
    if (found.size() > kMaxRules) found.erase(found.begin(), found.end() - kMaxRules);
    return found;
}

void LSvgDefinitions::VisitProperties(const LXmlNode& element, const Visitor& visit) const {
    VisitWritten(element, [&](std::string_view name, std::string_view value) {
        if (value.size() < kMaxRuleBytes && value.find(kVariable) != std::string_view::npos) {
            value = *replaced_.insert(ReplaceVariables(element, value)).first;
            if (value.empty()) return;
        }
        visit(name, value);
    });
}

void LSvgDefinitions::VisitWritten(const LXmlNode& element, const Visitor& visit) const {
    for (const auto& [name, value] : element.attributes) {
        if (name != "class" && name != "style") visit(name, value);
    }
    for (const Rule& rule : FindRules(element)) VisitDeclarations(rule.declarations, visit);
    VisitDeclarations(GetXmlAttribute(element, "style"), visit);
}

const LSvgDefinitions::Variables& LSvgDefinitions::GetVariables(const LXmlNode& element) const {
    const auto [entry, isNew] = variables_.try_emplace(&element);
    if (isNew) {
        VisitWritten(element, [&](std::string_view name, std::string_view value) {
            if (name.starts_with("--")) entry->second[name] = value;
        });
    }
    return entry->second;
}

// "var(--name, other)" is the value that the element or the nearest one around it gives to the name, or else `other`.
std::string LSvgDefinitions::ReplaceVariables(const LXmlNode& element, std::string_view value, int depth) const {
    std::string result;
    if (value.size() > kMaxRuleBytes) return result;
    while (true) {
        const size_t start = value.find(kVariable);
        result += value.substr(0, start);
        if (start == std::string_view::npos) return result;
        if (depth == kMaxVariableDepth || result.size() > kMaxRuleBytes || --variablesLeft_ < 0) return {};
        value.remove_prefix(start + kVariable.size());
        size_t end = 0;
        for (int open = 1; end < value.size(); ++end) {
            open += value[end] == '(' ? 1 : value[end] == ')' ? -1 : 0;
            if (!open) break;
        }
        std::string_view other = value.substr(0, end);
        value.remove_prefix(std::min(end + 1, value.size()));
        const std::string_view name = TrimWhitespace(TakeUntil(other, ","));
        if (!other.empty()) other.remove_prefix(1);

        const LXmlNode* owner = &element;
        while (owner && !GetVariables(*owner).contains(name)) {
            const auto parent = parents_.find(owner);
            owner = parent == parents_.end() ? nullptr : parent->second;
        }
        result += owner ? ReplaceVariables(*owner, GetVariables(*owner).at(name), depth + 1)
                        : ReplaceVariables(element, TrimWhitespace(other), depth + 1);
    }
}

bool IsSvgPaint(std::string_view elementName) {
    return elementName == "linearGradient" || elementName == "radialGradient" || elementName == "pattern";
}

std::string_view GetXmlAttribute(const LXmlNode& element, std::string_view name) {
    const std::string* value = element.attributes.Find(name);
    return value ? std::string_view(*value) : std::string_view();
}

std::string_view GetSvgAddress(const LXmlNode& element) {
    for (const auto& [name, value] : element.attributes) {
        if (name == "href" || name.ends_with(":href")) return value;
    }
    return {};
}

std::string_view GetSvgReference(const LXmlNode& element) {
    const std::string_view address = GetSvgAddress(element);
    const size_t hash = address.find('#');
    return hash == std::string_view::npos ? std::string_view() : address.substr(hash + 1);
}
