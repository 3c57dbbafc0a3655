// Which servers take the mail of a domain.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// The best one first. A domain that names none takes its mail itself, and so does one with a port: "example.org:2525".
LResult LookupMailExchangers(LTaskContext& task, const std::string& domain, int timeoutMs,
                             std::vector<std::string>& hosts);

std::vector<std::string> ReadMailExchangers(std::string_view answer);  // of a name server
