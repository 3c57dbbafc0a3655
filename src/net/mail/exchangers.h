// Finds the mail servers of a domain.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// The preferred one first. A domain without mail servers receives mail itself, as does one with a port:
// "example.org:2525".
LResult LookupMailExchangers(LTaskContext& task, const std::string& domain, int timeoutMs,
                             std::vector<std::string>& hosts);

std::vector<std::string> ReadMailExchangers(std::string_view answer);  // of a name server
