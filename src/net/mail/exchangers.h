// Finds the mail servers of a domain.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// The preferred server comes first. If the domain has no mail servers, or contains a port as in "example.org:2525", the
// domain itself is returned.
LResult LookupMailExchangers(LTaskContext& task, const std::string& domain, int timeoutMs,
                             std::vector<std::string>& hosts);

std::vector<std::string> ReadMailExchangers(std::string_view answer);  // `answer` is the reply of a name server
