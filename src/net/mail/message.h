// Builds mail messages: headers, text and attachments.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

using LRecipientList = std::vector<std::string>;
LRecipientList ParseRecipients(std::string_view text);  // splits texts such as "a@example.org, b@example.org"

struct LMailRequest {
    LRecipientList recipients;
    std::string sender;
    std::string subject, body;
    std::vector<std::string> attachments;  // paths
};

// Returns false and tells the user if there are no recipients, or if an address could be misread as a command.
bool CheckMailAddresses(LTaskContext& task, const LMailRequest& request);

// Passes the message to `write` in pieces. Lines end with CR LF, and long lines are broken. Attachments that can't be
// read are sent empty.
using LMailSink = std::function<LResult(std::string_view piece)>;
LResult SendMailMessage(LTaskContext& task, const LMailRequest& request, const LMailSink& write);

// Encodes the text of a header. Plain ASCII stays on one line; other texts may need several lines.
std::string EncodeMailHeaderText(std::string_view text);
