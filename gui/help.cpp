/*
 * Hands help requests to the function set at start-up; until one is set, they do nothing.
 */
#include "gui/help.h"

#include <utility>

namespace {
std::function<void(LWindow&, const std::string&)> opener;
}

void SetHelpOpener(std::function<void(LWindow&, const std::string&)> newOpener) { opener = std::move(newOpener); }

void OpenHelpTopic(LWindow& from, const std::string& topic) {
    if (opener) opener(from, topic);
}
