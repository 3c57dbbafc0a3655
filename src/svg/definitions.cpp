#include "svg/definitions.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <ranges>

#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "svg/filter_functions.h"
#include "svg/values.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kCombinators = " \t\r\n>+~";  // between the parts of a selector
// These limit the time for each element, which reads all of its rules.
constexpr size_t kMaxClasses = 32;
constexpr size_t kMaxRules = 32;        // for a selector, and for an element
constexpr int kMaxSteps = 300;          // from element to element, for a part of a selector
constexpr size_t kMaxRuleBytes = 1000;  // longer rules are left out
constexpr std::string_view kVariable = "var(";
constexpr int kMaxVariableDepth = 16;  // of variables whose values contain others; they could form a circle

void SkipComments(std::string_view& text) {  // and blanks, at the start
    text = TrimWhitespace(text);
    while (text.starts_with("/*")) {
        const size_t end = text.find("*/", 2);
        text = end == std::string_view::npos ? std::string_view() : TrimWhitespace(text.substr(end + 2));
    }
}

// Visits only those that are marked with "!important", or only the others.
void VisitDeclarations(std::string_view text, bool important, const LSvgDefinitions::Visitor& visit) {
    if (important && text.find('!') == std::string_view::npos) return;
    for (SkipComments(text); !text.empty(); SkipComments(text)) {
        const std::string_view declaration = TakeUntil(text, ";");
        if (!text.empty()) text.remove_prefix(1);
        const size_t colon = declaration.find(':');
        if (colon == std::string_view::npos) continue;
        const std::string_view value = declaration.substr(colon + 1);
        const size_t mark = value.find('!');
        if ((mark != std::string_view::npos) != important) continue;
        const std::string_view name = TrimWhitespace(declaration.substr(0, colon));
        const bool isVariable = name.starts_with("--");
        visit(isVariable ? name : MakeLowerCase(std::string(name)),
              TrimWhitespace(value.substr(0, std::min(mark, value.find("/*")))));
    }
}

// Collects the text of an element without comments, and without the signs that hide it from old browsers.
void CollectSheet(const LXmlNode& element, std::string& sheet) {
    sheet += element.text;
    for (const LXmlNode& child : element.children) {
        if (child.name.empty() || child.name == "![CDATA[") CollectSheet(child, sheet);
    }
}

std::string ReadSheet(const LXmlNode& element) {
    std::string all, sheet;
    CollectSheet(element, all);
    for (std::string_view text = all; !text.empty();) {
        size_t length = 0;
        if (text.starts_with("/*")) {
            const size_t end = text.find("*/", 2);
            length = end == std::string_view::npos ? text.size() : end + 2;
        } else if (text.starts_with("<!--") || text.starts_with("-->")) {
            length = text.find("--") + 2 + text.starts_with('-');
        }
        sheet += length ? ' ' : text.front();
        text.remove_prefix(std::max<size_t>(length, 1));
    }
    return sheet;
}

bool IsForScreens(std::string_view media) {
    const auto has = [&](std::string_view word) { return FindNoCase(media, word) != std::string_view::npos; };
    return !has("print") && !has("not ") && (!has("(") || has("scheme: light") || has("scheme:light"));
}

// Removes an instruction such as "@import" or "@media", with its block. Returns the rules in it, if they apply.
std::string_view TakeInstruction(std::string_view& sheet) {
    int depth = 0;
    size_t end = 0;
    for (bool isOver = false; end < sheet.size() && !isOver; ++end) {
        const char c = sheet[end];
        depth += c == '{' || c == '(' ? 1 : c == '}' || c == ')' ? -1 : 0;
        isOver = depth <= 0 && (c == ';' || c == '}');
    }
    const std::string_view whole = sheet.substr(0, end);
    sheet.remove_prefix(end);
    constexpr std::string_view media = "@media";
    const size_t open = whole.find('{');
    if (!whole.starts_with(media) || open == std::string_view::npos) return {};
    const bool applies = IsForScreens(whole.substr(media.size(), open - media.size()));
    return applies ? whole.substr(open + 1, whole.rfind('}') - open - 1) : std::string_view();
}

// Removes the last part of a selector, such as "rect[x='1']", and the sign before it: '>', '+', '~' or ' '.
std::string_view TakeLastPart(std::string_view& selector, char& sign) {
    size_t start = selector.size();
    for (int depth = 0; start > 0; --start) {
        const char c = selector[start - 1];
        depth += c == ']' || c == ')' ? 1 : c == '[' || c == '(' ? -1 : 0;
        if (depth == 0 && kCombinators.find(c) != std::string_view::npos) break;
    }
    const std::string_view part = selector.substr(start);
    selector = TrimWhitespace(selector.substr(0, start));
    sign = ' ';
    if (!selector.empty() && kCombinators.find(selector.back()) != std::string_view::npos) {
        sign = selector.back();
        selector = TrimWhitespace(selector.substr(0, selector.size() - 1));
    }
    return part;
}

// The last part of a selector decides which elements it is looked up for: by an id, a class or a name, or "*".
std::string_view GetSelectorKey(std::string_view selector) {
    char sign = 0;
    selector = TakeLastPart(selector, sign);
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

// `test` is the content of "[x]", "[x='1']" or, for parts of the value, "[x^='1']".
bool HasAttribute(const LXmlNode& element, std::string_view test) {
    std::string_view name = TakeUntil(test, "=");
    const char sign = !test.empty() && !name.empty() ? name.back() : 0;
    const bool isPart = std::string_view("~|^$*").find(sign) != std::string_view::npos;
    const std::string* found = element.attributes.Find(TrimWhitespace(name.substr(0, name.size() - isPart)));
    if (!found || test.empty()) return found;
    constexpr std::string_view quotes = "='\" ";
    const size_t first = test.find_first_not_of(quotes), last = test.find_last_not_of(quotes);
    const std::string_view value = *found,
                           wanted = first == test.npos ? std::string_view() : test.substr(first, last + 1 - first);
    if (!isPart || sign == '|') return value == wanted || (isPart && value.starts_with(std::string(wanted) + '-'));
    if (wanted.empty()) return false;
    if (sign == '^') return value.starts_with(wanted);
    if (sign == '$') return value.ends_with(wanted);
    if (sign == '*') return value.find(wanted) != value.npos;
    return (' ' + *found + ' ').find(' ' + std::string(wanted) + ' ') != value.npos;
}

// `formula`: "odd", "even", "3" or "2n+1", for every second one from the first one on.
bool IsCounted(int position, std::string_view formula) {
    if (formula == "odd") formula = "2n+1";
    if (formula == "even") formula = "2n";
    int step = 0;
    if (const size_t n = formula.find('n'); n != std::string_view::npos) {
        const std::string_view factor = TrimWhitespace(formula.substr(0, n));
        step = factor.empty() || factor == "+" ? 1 : factor == "-" ? -1 : ParseInt(factor);
        formula.remove_prefix(n + 1);
    }
    std::string first(formula);
    std::erase(first, ' ');
    const int64_t distance = int64_t{position} - ParseInt(first);
    return step ? distance % step == 0 && distance / step >= 0 : distance == 0;
}

bool IsElement(const LXmlNode& node) { return !node.name.empty() && node.name[0] != '!' && node.name[0] != '?'; }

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
    if ((!type.empty() && type != "text/css") || !IsForScreens(GetXmlAttribute(element, "media"))) return;
    AddRules(sheets_.emplace_back(ReadSheet(element)));
}

void LSvgDefinitions::AddRules(std::string_view sheet) {
    while (true) {
        sheet = TrimWhitespace(sheet);
        if (sheet.starts_with('@')) {
            AddRules(TakeInstruction(sheet));
            continue;
        }
        const size_t open = sheet.find('{');
        if (open == std::string_view::npos) return;
        const size_t close = std::min(sheet.find('}', open), sheet.size());
        std::string_view selectors = TrimWhitespace(sheet.substr(0, open));
        const std::string_view declarations = sheet.substr(open + 1, close - open - 1);
        sheet.remove_prefix(std::min(close + 1, sheet.size()));
        if (declarations.size() > kMaxRuleBytes) continue;

        while (!selectors.empty()) {
            const std::string_view selector = TrimWhitespace(TakeUntil(selectors, ","));
            if (!selectors.empty()) selectors.remove_prefix(1);
            const auto isCombinator = [](char c) { return kCombinators.find(c) != std::string_view::npos; };
            if (selector.empty() || isCombinator(selector.front()) || isCombinator(selector.back())) continue;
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

const LXmlNode* LSvgDefinitions::FindFilter(std::string_view value) const {
    if (value.starts_with("url")) return FindElement(ParseUrlReference(value));
    const auto made = madeFilters_.find(value);
    if (made != madeFilters_.end()) return made->second.FindChild("filter");
    LXmlNode& tree = madeFilters_[std::string(value)];
    tree.ParseChildren(WriteSvgFilter(value));
    return tree.FindChild("filter");
}

std::vector<const LXmlNode*> LSvgDefinitions::ListParents(const LXmlNode& element) const {
    std::vector<const LXmlNode*> parents;
    for (auto parent = parents_.find(&element); parent != parents_.end(); parent = parents_.find(parent->second)) {
        parents.push_back(parent->second);
    }
    std::ranges::reverse(parents);
    return parents;
}

const LXmlNode* LSvgDefinitions::FindNeighbour(const LXmlNode& element, int step) const {
    const auto parent = parents_.find(&element);
    if (parent == parents_.end()) return nullptr;
    const std::vector<LXmlNode>& children = parent->second->children;
    for (std::ptrdiff_t i = &element - children.data() + step; i >= 0 && i < std::ssize(children); i += step) {
        if (IsElement(children[static_cast<size_t>(i)])) return &children[static_cast<size_t>(i)];
    }
    return nullptr;
}

int LSvgDefinitions::CountUpTo(const LXmlNode& element) const {
    int count = 1;
    for (const LXmlNode* at = &element; count < kMaxSteps && (at = FindNeighbour(*at, -1));) ++count;
    return count;
}

// `part` is a selector without blanks, such as "rect.small[x='1']". States such as ":hover" never apply. ":root" is the
// whole drawing.
bool LSvgDefinitions::IsSelected(const LXmlNode& element, std::string_view part) const {
    constexpr std::string_view starts = ".#[:(";
    const std::string_view name = TakeUntil(part, starts);
    if (!name.empty() && name != "*" && name != element.name) return false;
    while (!part.empty()) {
        const char kind = part.front();
        part.remove_prefix(1);
        const std::string_view word = TakeUntil(part, kind == '[' ? "]" : starts);
        std::string_view other;  // in parentheses
        if (part.starts_with('(')) other = TakeUntil(part, ")").substr(1);
        if (part.starts_with(']') || part.starts_with(')')) part.remove_prefix(1);
        const bool fits = kind == '['                       ? HasAttribute(element, word)
                          : kind == '.'                     ? HasClass(element, word)
                          : kind == '#'                     ? GetXmlAttribute(element, "id") == word
                          : word == "root"                  ? element.name == "svg"
                          : word == "first-child"           ? !FindNeighbour(element, -1)
                          : word == "last-child"            ? !FindNeighbour(element, 1)
                          : word == "not"                   ? !IsSelected(element, other)
                          : word == "is" || word == "where" ? IsSelected(element, other)
                          : word == "nth-child"             ? IsCounted(CountUpTo(element), other)
                                                            : false;
        if (!fits) return false;
    }
    return true;
}

// Each part but the last one selects the next element that it fits, outwards or backwards.
bool LSvgDefinitions::Applies(std::string_view selector, const LXmlNode* element) const {
    char sign = 0;
    if (!IsSelected(*element, TakeLastPart(selector, sign))) return false;
    while (!selector.empty()) {
        const char way = sign;
        const std::string_view part = TakeLastPart(selector, sign);
        bool isFound = false;
        for (int i = 0; i < kMaxSteps && !isFound; ++i) {
            if (way == '+' || way == '~') {
                element = FindNeighbour(*element, -1);
            } else {
                const auto parent = parents_.find(element);
                element = parent == parents_.end() ? nullptr : parent->second;
            }
            if (!element) return false;
            isFound = IsSelected(*element, part);
            if (!isFound && way != ' ' && way != '~') return false;
        }
        if (!isFound) return false;
    }
    return true;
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
        if (name != "class" && name != "style" && name != "marker") visit(name, value);  // only styles have "marker"
    }
    const std::vector<Rule> rules = FindRules(element);
    for (const bool important : {false, true}) {
        for (const Rule& rule : rules) VisitDeclarations(rule.declarations, important, visit);
        VisitDeclarations(GetXmlAttribute(element, "style"), important, visit);
    }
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
