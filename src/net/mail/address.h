// Checks e-mail addresses before they are used.
#pragma once

#include <string_view>

bool IsValidEmailAddress(std::string_view address);  // accepts only ASCII addresses such as "name@example.org"
