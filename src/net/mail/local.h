// Sends mail with other programs on this machine. Failures have been shown to the user.
#pragma once

#include "net/mail/message.h"

LResult SendMailWithSendmail(LTaskContext& task, const LMailRequest& request);

// Opens the user's mail program with the message, which the user sends.
LResult SendMailWithMailApp(LTaskContext& task, const LMailRequest& request);
