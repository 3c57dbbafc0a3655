#include "corelib/parsers/property_list.h"

#include "corelib/threads/task_context.h"

namespace {

std::string TextOf(const LXmlNode& element) { return element.children.empty() ? "" : element.children[0].text; }

}  // namespace

bool LPropertyList::Load(const std::string& path) {
    LXmlNode document;
    LPlainTaskContext task;
    std::string error;
    if (LoadXmlFile(document, task, path, error) != LResult::Done || !error.empty()) return false;
    const LXmlNode* const list = document.FindChild("plist");
    const LXmlNode* const entries = list ? list->FindChild("dict") : nullptr;
    if (!entries) return false;

    values_.clear();
    std::optional<std::string> key;  // each stands before its value
    for (const LXmlNode& entry : entries->children) {
        if (entry.name.empty() || entry.name == "!--") continue;
        if (entry.name == "key") {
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
