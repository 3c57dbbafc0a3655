// What to do when there is no room left for a file: the user makes some, or saves elsewhere.
#pragma once

#include <string>

class LWindow;

enum class LLowDiskAnswer { GiveUp, TryAgain, ChooseOtherPlace };
LLowDiskAnswer HandleLowDiskSpace(
    LWindow& window, const std::string& folder, const std::string& message = "Не удалось сохранить",
    const std::string& detail = "Сохранение не сработало из-за недостатка свободного места");
