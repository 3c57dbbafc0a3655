// Asks the user what to do if the disk is too full to save a file: free some space, or save it elsewhere.
#pragma once

#include <string>

class LWindow;

enum class LLowDiskAnswer { GiveUp, TryAgain, ChooseOtherPlace };
LLowDiskAnswer HandleLowDiskSpace(
    LWindow& window, const std::string& folder, const std::string& message = "Не удалось сохранить",
    const std::string& detail = "Сохранение не сработало из-за недостатка свободного места");
