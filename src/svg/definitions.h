// Finds what belongs to an element of a drawing: the elements that it refers to by their ids, and its properties, also
// those from style sheets. The XML tree has to exist as long as this object.
#pragma once

#include <functional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "corelib/parsers/xml.h"

class LSvgDefinitions {
public:
    void Read(const LXmlNode& tree);

    const LXmlNode* FindElement(std::string_view id) const;  // the first one with this id, or null

    // Visits the element's own properties; later ones override earlier ones. These are its attributes, then the rules
    // of style sheets that apply to it, and then the declarations in its "style".
    using Visitor = std::function<void(std::string_view name, std::string_view value)>;
    void VisitProperties(const LXmlNode& element, const Visitor& visit) const;

private:
    struct Rule {
        int rank;  // of the selector
        size_t number;
        std::string_view selector, declarations;
        auto operator<=>(const Rule&) const = default;
    };

    void ReadStyleSheet(const LXmlNode& element);
    void AddRules(std::string_view sheet);
    bool Applies(std::string_view selector, const LXmlNode* element) const;
    std::vector<Rule> FindRules(const LXmlNode& element) const;

    std::unordered_map<std::string_view, const LXmlNode*> elements_;
    std::unordered_map<std::string_view, std::vector<Rule>>
        rules_;  // by what their last part selects: "*", "name", ".class" or "#id"
    std::unordered_map<const LXmlNode*, const LXmlNode*> parents_;
    size_t ruleCount_ = 0;
};

bool IsSvgPaint(std::string_view elementName);
std::string_view GetXmlAttribute(const LXmlNode& element, std::string_view name);  // "" if there is none
std::string_view GetSvgAddress(const LXmlNode& element);    // the value of "href" or, in older files, "xlink:href"
std::string_view GetSvgReference(const LXmlNode& element);  // the id in the address, or ""
