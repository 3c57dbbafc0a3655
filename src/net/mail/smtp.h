// Sends mail by SMTP, to the user's own server or directly to those of the recipients.
#pragma once

#include <string>

#include "net/mail/message.h"

struct LSmtpSettings {
    std::string relay;               // "smtp.example.org", perhaps with a port; "": there is none
    std::string userName, password;  // for the relay; may be empty
    bool sendsDirectly = true;       // to the recipients' servers if the relay can't be reached
    bool usesTls = false;            // required; without it mail may be sent unencrypted
};

// Done: all recipients get it. Otherwise the others are left in the request, and the user has been told the reason.
LResult SendMailSmtp(LTaskContext& task, LMailRequest& request, const LSmtpSettings& settings);
