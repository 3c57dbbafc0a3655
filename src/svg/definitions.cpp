#include "svg/definitions.h"

#include <algorithm>
#include <ranges>

#include "corelib/text/strings.h"

namespace {

constexpr size_t kMaxRules = 32;  // the most rules for a class; each element of the class reads them all

void VisitDeclarations(std::string_view text, const LSvgDefinitions::Visitor& visit) {
    while (!text.empty()) {
        const std::string_view declaration = TakeUntil(text, ";");
        if (!text.empty()) text.remove_prefix(1);
        const size_t colon = declaration.find(':');
        if (colon == std::string_view::npos) continue;
        visit(TrimWhitespace(declaration.substr(0, colon)), TrimWhitespace(declaration.substr(colon + 1)));
    }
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
        for (const LXmlNode& child : element.children | std::views::reverse) left.push_back(&child);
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
        const size_t open = sheet.find('{'), close = sheet.find('}', std::min(open, sheet.size()));
        if (close == std::string_view::npos) return;
        std::string_view selectors = TrimWhitespace(sheet.substr(0, open));
        const std::string_view declarations = sheet.substr(open + 1, close - open - 1);
        sheet.remove_prefix(close + 1);

        while (!selectors.empty()) {
            const std::string_view selector = TrimWhitespace(TakeUntil(selectors, ","));
            if (!selectors.empty()) selectors.remove_prefix(1);
            if (!selector.starts_with('.')) continue;
            std::vector<std::string_view>& rules = rules_[selector.substr(1)];
            if (rules.size() < kMaxRules) rules.push_back(declarations);
        }
    }
}

const LXmlNode* LSvgDefinitions::FindElement(std::string_view id) const {
    const auto found = elements_.find(id);
    return found == elements_.end() ? nullptr : found->second;
}

void LSvgDefinitions::VisitProperties(const LXmlNode& element, const Visitor& visit) const {
    for (const auto& [name, value] : element.attributes) {
        if (name == "style") {
            VisitDeclarations(value, visit);
        } else if (name == "class") {
            const auto found = rules_.find(std::string_view(value));
            if (found == rules_.end()) continue;
            // If a class has several rules for a property, the first one wins.
            for (const std::string_view rule : found->second | std::views::reverse) VisitDeclarations(rule, visit);
        } else {
            visit(name, value);
        }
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
    const std::string_view address = GetXmlAttribute(element, "xlink:href");
    return address.empty() ? GetXmlAttribute(element, "href") : address;
}

std::string_view GetSvgReference(const LXmlNode& element) {
    const std::string_view address = GetSvgAddress(element);
    const size_t hash = address.find('#');
    return hash == std::string_view::npos ? std::string_view() : address.substr(hash + 1);
}
