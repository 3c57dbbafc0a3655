// What the elements of a drawing refer to by name: the classes of its style sheets, and elements with an id. Keeps
// references into the XML tree, which must outlive it.
#pragma once

#include <functional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "corelib/parsers/xml.h"

class LSvgDefinitions {
public:
    void ReadStyleSheet(const LXmlNode& element);  // only rules for classes count
    void AddElement(const LXmlNode& element);      // under its id; the first one of an id keeps it
    void AddPaints(const LXmlNode& parent);        // all gradients and patterns in it, at any depth

    const LXmlNode* FindElement(std::string_view id) const;  // null: unknown, or not read yet

    // The element's own properties, the one that wins last: attributes in the order of their names, with the rules of
    // its class where "class" stands and its declarations where "style" does.
    using Visitor = std::function<void(std::string_view name, std::string_view value)>;
    void VisitProperties(const LXmlNode& element, const Visitor& visit) const;

private:
    void AddRules(std::string_view sheet);

    std::unordered_map<std::string_view, const LXmlNode*> elements_;
    std::unordered_map<std::string_view, std::vector<std::string_view>> rules_;  // declarations by class
};

bool IsSvgPaint(std::string_view elementName);
std::string_view GetXmlAttribute(const LXmlNode& element, std::string_view name);  // "" when absent
std::string_view GetSvgAddress(const LXmlNode& element);    // "xlink:href", in newer files "href"
std::string_view GetSvgReference(const LXmlNode& element);  // the id in the address, or ""
