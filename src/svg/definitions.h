// Finds what belongs to an element of a drawing: the elements that it refers to by their ids, and its properties, also
// those from style sheets. The XML tree has to exist as long as this object.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "corelib/parsers/xml.h"

class LSvgDefinitions {
public:
    void Read(const LXmlNode& tree);

    const LXmlNode* FindElement(std::string_view id) const;  // the first one with this id, or null

    // The value of "filter": a reference, or functions such as "blur(5px)", for which an element is made. Null if it
    // names no filter.
    const LXmlNode* FindFilter(std::string_view value) const;

    std::vector<const LXmlNode*> ListParents(const LXmlNode& element) const;  // the outermost first

    // Visits the element's own properties; later ones override earlier ones. These are its attributes, then the rules
    // of style sheets that apply to it, and then the declarations in its "style". Variables are replaced by their
    // values, which exist as long as this object.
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
    const LXmlNode* FindNeighbour(const LXmlNode& element, int step) const;  // `step`: 1 or -1; null if there is none
    int CountUpTo(const LXmlNode& element) const;                            // 1 for the first child
    bool IsSelected(const LXmlNode& element, std::string_view part) const;
    bool Applies(std::string_view selector, const LXmlNode* element) const;
    std::vector<Rule> FindRules(const LXmlNode& element) const;
    void VisitWritten(const LXmlNode& element, const Visitor& visit) const;  // the properties as they are in the file

    using Variables = std::unordered_map<std::string_view, std::string_view>;
    const Variables& GetVariables(const LXmlNode& element) const;  // those that the element itself sets
    std::string ReplaceVariables(const LXmlNode& element, std::string_view value, int depth = 0) const;

    std::deque<std::string> sheets_;  // those of the drawing, without comments
    std::unordered_map<std::string_view, const LXmlNode*> elements_;
    std::unordered_map<std::string_view, std::vector<Rule>>
        rules_;  // by what their last part selects: "*", "name", ".class" or "#id"
    std::unordered_map<const LXmlNode*, const LXmlNode*> parents_;
    size_t ruleCount_ = 0;
    mutable std::map<std::string, LXmlNode, std::less<>> madeFilters_;
    mutable std::unordered_map<const LXmlNode*, Variables> variables_;
    mutable std::unordered_set<std::string> replaced_;  // values that contained variables
    mutable int variablesLeft_ = 200'000;               // limits the time for hostile files
};

bool IsSvgPaint(std::string_view elementName);
std::string_view GetXmlAttribute(const LXmlNode& element, std::string_view name);  // "" if there is none
std::string_view GetSvgAddress(const LXmlNode& element);    // the value of "href" or, in older files, "xlink:href"
std::string_view GetSvgReference(const LXmlNode& element);  // the id in the address, or ""
