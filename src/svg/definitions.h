// Finds what the elements of a drawing refer to by name: classes of its style sheets, and elements with an id. The XML
// tree has to exist as long as this object.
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

    // Visits the element's own properties; later ones override earlier ones. These are its attributes in the order of
    // their names, with the rules of its class in the place of "class", and its declarations in the place of "style".
    using Visitor = std::function<void(std::string_view name, std::string_view value)>;
    void VisitProperties(const LXmlNode& element, const Visitor& visit) const;

private:
    void ReadStyleSheet(const LXmlNode& element);  // only rules for classes count
    void AddRules(std::string_view sheet);

    std::unordered_map<std::string_view, const LXmlNode*> elements_;
    std::unordered_map<std::string_view, std::vector<std::string_view>> rules_;  // declarations by class
};

bool IsSvgPaint(std::string_view elementName);
std::string_view GetXmlAttribute(const LXmlNode& element, std::string_view name);  // "" if there is none
std::string_view GetSvgAddress(const LXmlNode& element);    // the value of "xlink:href" or, in newer files, "href"
std::string_view GetSvgReference(const LXmlNode& element);  // the id in the address, or ""
