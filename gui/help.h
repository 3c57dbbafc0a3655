// Help topics are pages of the program's manual. Who opens them is decided at start-up.
#pragma once

#include <functional>
#include <string>

class LWindow;

void SetHelpOpener(std::function<void(LWindow& from, const std::string& topic)> opener);
void OpenHelpTopic(LWindow& from, const std::string& topic);
