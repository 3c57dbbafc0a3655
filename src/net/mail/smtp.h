// Sends mail to a server: the user's own, which passes it on, or that of the recipient.
#pragma once

#include <string>

#include "net/mail/message.h"

struct LSmtpSettings {
    std::string relay;               // "smtp.example.org", perhaps with a port; "": there is none
    std::string userName, password;  // for it; may be empty
    bool sendsDirectly = true;       // to the recipients' servers, when the relay can't be reached
    bool usesTls = false;            // else it may go unprotected. Never does when this is on
};

// Done: all of them get it. Else those who don't are left in the request, and the user has been told why.
LResult SendMailSmtp(LTaskContext& task, LMailRequest& request, const LSmtpSettings& settings);
