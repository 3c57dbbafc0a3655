// Mail by way of other programs on this machine. The user has been told about a failure.
#pragma once

#include "net/mail/message.h"

LResult SendMailWithSendmail(LTaskContext& task, const LMailRequest& request);

// Opens the user's mail program with the message, which the user sends.
LResult SendMailWithMailApp(LTaskContext& task, const LMailRequest& request);
