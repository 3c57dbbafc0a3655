#include "corelib/os/help.h"

#include <utility>

#include "corelib/settings/settings.h"

namespace {

std::function<void(LHelpPage, const std::string&)> opener;

void Open(LHelpPage kind, const std::string& name) {
    if (opener) opener(kind, name);
}

}  // namespace

void SetHelpOpener(std::function<void(LHelpPage, const std::string&)> newOpener) { opener = std::move(newOpener); }

void OpenHelpTopic(const std::string& topic) {
    WriteSettingNumber("Software", "HelpOpens", ReadSettingNumber("Software", "HelpOpens", 0) + 1);
    Open(LHelpPage::Topic, topic);
}

void OpenKnowledgeBaseArticle(int number) { Open(LHelpPage::Article, std::to_string(number)); }
void OpenPage(const std::string& path) { Open(LHelpPage::Site, path); }
