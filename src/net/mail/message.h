// Builds mail messages: headers, text and attachments.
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

// False, with a message to the user, if there are no recipients, or if an address could be read as a command.
bool CheckMailAddresses(LTaskContext& task, const LMailRequest& request);

// Passes the message piece by piece to `write`. Lines end with CR LF, and long ones are broken. An unreadable
// attachment is empty.
using LMailSink = std::function<LResult(std::string_view piece)>;
LResult SendMailMessage(LTaskContext& task, const LMailRequest& request, const LMailSink& write);

// A header's text on one line, or folded when it isn't plain ASCII.
std::string EncodeMailHeaderText(std::string_view text);
