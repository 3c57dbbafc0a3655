// Sends mail by SMTP, either to the user's own mail server (the relay) or directly to the recipients' servers.
#pragma once

#include <string>

#include "net/mail/message.h"

struct LSmtpSettings {
    std::string relay;               // for example "smtp.example.org"; may contain a port; "" if there is no relay
    std::string userName, password;  // for the relay; may be empty
    bool sendsDirectly = true;       // if the relay can't be reached, sends to the recipients' servers
    bool usesTls = false;            // requires encryption; if false, mail may be sent unencrypted
};

// Returns Done if the mail was accepted for all recipients. Otherwise, `request` contains only the remaining
// recipients, and the user has been told the reason.
LResult SendMailSmtp(LTaskContext& task, LMailRequest& request, const LSmtpSettings& settings);
