// Sends mail with other programs on this computer. Shows errors to the user.
#pragma once

#include "net/mail/message.h"

LResult SendMailWithSendmail(LTaskContext& task, const LMailRequest& request);

// Opens the message in the user's mail program, from which the user can send it.
LResult SendMailWithMailApp(LTaskContext& task, const LMailRequest& request);
