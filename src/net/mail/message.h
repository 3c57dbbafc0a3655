// A message as mail programs read it: its headers, a text, and files beside it.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

using LRecipientList = std::vector<std::string>;
LRecipientList ParseRecipients(std::string_view text);  // "a@example.org, b@example.org"

struct LMailRequest {
    LRecipientList recipients;
    std::string sender;
    std::string subject, body;
    std::vector<std::string> attachments;  // paths
};

// False, and the user has been told, when there are no recipients, or when an address could be taken for a command.
bool CheckMailAddresses(LTaskContext& task, const LMailRequest& request);

// Gives the message to `write`, piece by piece. Lines end with CR LF, and none is long. A file that can't be read is
// there, but empty.
using LMailSink = std::function<LResult(std::string_view piece)>;
LResult SendMailMessage(LTaskContext& task, const LMailRequest& request, const LMailSink& write);

// A header's text on one line, or folded when it isn't plain ASCII.
std::string EncodeMailHeaderText(std::string_view text);
