// E-mail addresses, before anything is sent to them.
#pragma once

#include <string_view>

bool IsValidEmailAddress(std::string_view address);  // plain ASCII ones: "name@example.org"
