/*
 * Turns an XML property list into a map from key to value element, and answers typed look-ups from
 * that map. Load and Read both end in Take, which finds the first "dict" inside "plist" and pairs
 * each key with the element after it. Values stay XML nodes until a getter asks for them, so a
 * wrong type shows up there, as an empty result.
 */
#include "corelib/parsers/property_list.h"

#include "corelib/text/numbers.h"
#include "corelib/threads/task_context.h"

namespace {

std::string TextOf(const LXmlNode& element) { return element.children.empty() ? "" : element.children[0].text; }

std::optional<double> NumberOf(const LXmlNode& element) {
    if (element.name != "integer" && element.name != "real") return {};
    return ParseNumber(TextOf(element));
}

}  // namespace

bool LPropertyList::Load(const std::string& path) {
    LXmlNode document;
    LPlainTaskContext task;
    std::string error;
    // Malformed XML still gives Done and is reported in the text alone, so both have to be
    // checked.
    return LoadXmlFile(document, task, path, error) == LResult::Done && error.empty() && Take(document);
}

bool LPropertyList::Read(std::string_view text) {
    LXmlNode document;
    return document.ParseChildren(text).empty() && Take(document);
}

bool LPropertyList::Take(const LXmlNode& document) {
    const LXmlNode* const list = document.FindChild("plist");
    const LXmlNode* const entries = list ? list->FindChild("dict") : nullptr;
    if (!entries) return false;

    values_.clear();
    std::optional<std::string> key;  // comes before its value
    for (const LXmlNode& entry : entries->children) {
        // Blanks between elements can arrive as nameless text nodes.
        if (entry.name.empty() || entry.name == "!--") continue;
        if (entry.name == "key") {
            // Of two keys in a row, the second replaces the first.
            key = TextOf(entry);
        } else if (key) {
            values_[*key] = entry;
            key.reset();
        }
    }
    return true;
}

std::optional<std::string> LPropertyList::GetText(const std::string& key) const {
    const auto value = values_.find(key);
    if (value == values_.end() || value->second.name != "string") return {};
    return TextOf(value->second);
}

std::optional<double> LPropertyList::GetNumber(const std::string& key) const {
    const auto value = values_.find(key);
    return value == values_.end() ? std::nullopt : NumberOf(value->second);
}

std::vector<double> LPropertyList::GetNumbers(const std::string& key) const {
    std::vector<double> numbers;
    const auto value = values_.find(key);
    if (value == values_.end() || value->second.name != "array") return numbers;
    for (const LXmlNode& element : value->second.children)
        if (const auto number = NumberOf(element)) numbers.push_back(*number);
    return numbers;
}
