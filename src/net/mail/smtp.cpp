#include "net/mail/smtp.h"

#include <algorithm>

#include <arpa/inet.h>
#include <unistd.h>

#include "corelib/crypto/base64.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "net/mail/exchangers.h"
#include "net/transport/secure_socket.h"

namespace {

constexpr int kConnectTimeout = 60'000, kReplyTimeout = 60'000, kSendTimeout = 20'000;
constexpr uint32_t kPauseBeforeSecondTry = 5'000;
constexpr int kMostReplyLines = 1'000;
constexpr uint16_t kRelayPort = 587, kTlsPort = 465, kMailPort = 25;

enum SmtpCode {  // the reply codes of servers
    ServiceReady = 220,
    SignedIn = 235,
    Accepted = 250,
    WillForward = 251,
    GoOn = 334,
    WaitsForText = 354,
    BadSequence = 503,
    NotImplemented = 504,
    EncryptionRequired = 530,
    MailboxRefused = 550,
    TooLarge = 552,
    Refused = 554,
};

struct SmtpReply {
    int code = 0;
    std::string text;  // the text of all lines
};

// Returns the name of this computer for the greeting. If it has no full name, returns its address.
std::string GetHeloName() {
    char name[256] = {};
    if (gethostname(name, sizeof name - 1) == 0 && std::string_view(name).find('.') != std::string_view::npos) {
        return name;
    }
    in_addr address = GetLocalLanAddress().value_or(in_addr{htonl(INADDR_LOOPBACK)});
    char text[INET_ADDRSTRLEN];
    return FormatString("[%s]", inet_ntop(AF_INET, &address, text, sizeof text));
}

// Doubles each period at the start of a line. Otherwise a line with only a period would end the message.
class DotStuffer {
public:
    std::string Stuff(std::string_view text) {
        std::string stuffed;
        stuffed.reserve(text.size() + 16);
        for (const char c : text) {
            if (c == '.' && isLineStart_) stuffed += '.';
            stuffed += c;
            isLineStart_ = c == '\n';
        }
        return stuffed;
    }
    bool IsLineStart() const { return isLineStart_; }

private:
    bool isLineStart_ = true;
};

class Delivery {
public:
    Delivery(LTaskContext& task, LMailRequest& request, const LSmtpSettings& settings)
        : task_(task), request_(request), settings_(settings), everybody_(Join(request.recipients)) {}

    LResult Run() {
        task_.SetStatusLine("Кому: " + everybody_, 0);
        task_.SetStatusLine("Соединение с сервером", 1);
        task_.SetProgress(0);
        if (settings_.relay.empty()) return SendDirectly();
        const LResult result = ConnectToRelay();
        if (result == LResult::Cancelled) return result;
        if (result == LResult::Done) return Talk(request_.recipients, true);
        if (settings_.sendsDirectly) return SendDirectly();
        return Fail("Невозможно присоединиться к почтовому серверу \"%s\" при отправке письма на \"%s\".",
                    settings_.relay, everybody_);
    }

private:
    static std::string Join(const LRecipientList& recipients) {
        std::string all;
        for (const std::string& address : recipients) AppendFormat(all, all.empty() ? "%s" : ", %s", address);
        return all;
    }

    template <class... Args>
    LResult Fail(const char* message, const Args&... args) {
        task_.SetStatus(FormatString(message, args...));
        return LResult::Failed;
    }

    // Connecting

    LResult ConnectToRelay() {
        const bool namesPort = settings_.relay.find(':') != std::string::npos;
        startsWithTls_ = ParseHostPort(settings_.relay, kRelayPort).port == kTlsPort;
        LResult result = socket_.Connect(task_, settings_.relay, kRelayPort, kConnectTimeout);
        if (result == LResult::Failed && !namesPort) {
            result = socket_.Connect(task_, settings_.relay, kMailPort, kConnectTimeout);
        }
        return result;
    }

    // Sends the mail to the server of each recipient.
    LResult SendDirectly() {
        startsWithTls_ = false;
        LResult all = LResult::Done;
        for (const std::string& address : LRecipientList(request_.recipients)) {
            const std::string domain = address.substr(address.rfind('@') + 1);
            const bool hasDomain = address.find('@') != address.npos && !domain.empty();
            LResult result =
                hasDomain ? ConnectToDomain(domain) : Fail("Неверный электронный адрес назначения: %s", address);
            if (result == LResult::Done) result = Talk({address}, false);
            if (result == LResult::Cancelled) return result;
            if (result == LResult::Failed) all = result;
        }
        return all;
    }

    LResult ConnectToDomain(const std::string& domain) {
        std::vector<std::string> hosts;
        if (LookupMailExchangers(task_, domain, kConnectTimeout, hosts) == LResult::Cancelled) {
            return LResult::Cancelled;
        }
        for (const bool isSecondTry : {false, true}) {
            if (isSecondTry && task_.Sleep(kPauseBeforeSecondTry)) return LResult::Cancelled;
            for (const std::string& host : hosts) {
                const LResult result = socket_.Connect(task_, host, kMailPort, kConnectTimeout);
                if (result != LResult::Failed) return result;
            }
        }
        if (settings_.relay.empty()) return Fail("Невозможно соединиться с почтовым сервером \"%s\".", domain);
        return Fail("Невозможно соединиться ни с почтовым сервером \"%s\" ни с почтовым сервером \"%s\".",
                    settings_.relay, domain);
    }

    // Commands

    LResult ReadReply(SmtpReply& reply) {
        reply = {};
        std::string line;
        socket_.SetTimeout(kReplyTimeout);
        for (int lines = 0; lines < kMostReplyLines; ++lines) {
            const LResult result = socket_.ReceiveLine(task_, line);
            if (result != LResult::Done) return result;
            reply.code = ParseInt(line);
            AppendFormat(reply.text, reply.text.empty() ? "%s" : " %s", line.substr(std::min<size_t>(4, line.size())));
            if (line.size() < 4 || line[3] != '-') return LResult::Done;
        }
        return LResult::Failed;
    }

    // Without an answer, the reply code is 0, which counts as an error everywhere.
    LResult Command(const std::string& command, SmtpReply& reply) {
        reply = {};
        socket_.SetTimeout(kSendTimeout);
        const LResult result = socket_.SendAll(task_, command + "\r\n");
        return result == LResult::Done ? ReadReply(reply) : result;
    }

    LResult Greet(SmtpReply& reply) {
        const bool wantsToKnow = !settings_.userName.empty() || settings_.usesTls || startsWithTls_;
        return Command((wantsToKnow ? "EHLO " : "HELO ") + GetHeloName(), reply);
    }

    // Sends the mail to the given recipients over the current connection.
    LResult Talk(const LRecipientList& recipients, bool isRelay) {
        task_.SetProgress(0.1);
        task_.SetStatusLine("Подключился к серверу", 1);
        LResult result = Open();
        if (result == LResult::Done && isRelay && !settings_.userName.empty()) result = SignIn();
        if (result == LResult::Done) result = Send(recipients);
        socket_.Disconnect();
        return result;
    }

    LResult Open() {
        if (startsWithTls_ && socket_.StartTls(task_, kConnectTimeout) != LResult::Done) return FailInsecure();
        SmtpReply reply;
        if (ReadReply(reply) == LResult::Cancelled) return LResult::Cancelled;
        if (reply.code != ServiceReady) {
            return Fail("Почтовый сервер не отвечает: %s (%d)", everybody_, reply.code);
        }
        if (Greet(reply) == LResult::Cancelled) return LResult::Cancelled;
        if (reply.code == NotImplemented) {
            return Fail(
                "Ошибка почтового сервера (HELO не принято, код ошибка 504) для адреса %s - обычно это значит, что "
                "адрес электронной почты неверный.",
                everybody_);
        }
        if (reply.code != Accepted) {
            return Fail("Ошибка сервера мэйл-хоста (команда HELO не принята): %d emailto: %s", reply.code, everybody_);
        }
        if (!settings_.usesTls || startsWithTls_) return LResult::Done;
        if (FindNoCase(reply.text, "STARTTLS") == std::string::npos) return FailInsecure();
        if (Command("STARTTLS", reply) == LResult::Cancelled) return LResult::Cancelled;
        if (reply.code != ServiceReady || socket_.StartTls(task_, kConnectTimeout) != LResult::Done) {
            return FailInsecure();
        }
        return Greet(reply);
    }

    // Called if the connection must be encrypted, but TLS can't be started.
    LResult FailInsecure() {
        if (task_.ShouldStop()) return LResult::Cancelled;
        return Fail("Не удалось установить защищенное соединение с почтовым сервером для %s. %s", everybody_,
                    socket_.Error());
    }

    LResult SignIn() {
        SmtpReply reply;
        LResult result = Command("AUTH LOGIN", reply);
        if (reply.code == BadSequence) {  // the server expects the other greeting
            result = Greet(reply);
            if (reply.code == Accepted) result = Command("AUTH LOGIN", reply);
        }
        if (result == LResult::Cancelled) return result;
        if (reply.code == EncryptionRequired) {
            return Fail(
                "Требуется шифровка для запрашиваемого почтового сервера. Пожалуйста, проверьте свои почтовые "
                "настройки.");
        }
        if (reply.code != GoOn) return LResult::Done;  // the server may accept the message without authentication
        result = Command(Base64Encode(settings_.userName, kBase64OneLine), reply);
        if (result == LResult::Done && reply.code == GoOn) {
            result = Command(Base64Encode(settings_.password, kBase64OneLine), reply);
        }
        if (result == LResult::Cancelled || reply.code == SignedIn) return result;
        return Fail("Имя пользователя или пароль не приняты. (%d): %s", reply.code, everybody_);
    }

    // The message

    std::string Sender(const std::string& recipient) const {
        if (!request_.sender.empty()) return request_.sender;
        const std::string host = settings_.relay.empty() ? recipient.substr(recipient.rfind('@') + 1) : settings_.relay;
        return "Morvane@" + ParseHostPort(host, kMailPort).host;
    }

    LResult Send(const LRecipientList& recipients) {
        SmtpReply reply;
        LMailRequest message = request_;
        message.sender = Sender(recipients.front());
        if (Command("MAIL FROM:<" + message.sender + ">", reply) == LResult::Cancelled) return LResult::Cancelled;
        if (reply.code != Accepted) {
            return Fail(
                "Ошибка мэйл-хоста (не принят исходящий адрес). Пожалуйста, проверьте настройки своего Email. %s - "
                "(%d - %s)",
                message.sender, reply.code, reply.text);
        }
        LRecipientList accepted, refused;
        int refusal = 0;
        for (const std::string& address : recipients) {
            if (Command("RCPT TO:<" + address + ">", reply) == LResult::Cancelled) return LResult::Cancelled;
            const bool isAccepted = reply.code == Accepted || reply.code == WillForward;
            (isAccepted ? accepted : refused).push_back(address);
            if (!isAccepted) refusal = reply.code;
        }
        if (!accepted.empty()) {
            const LResult result = SendText(message);
            if (result != LResult::Done) return result;
            std::erase_if(request_.recipients,
                          [&](const std::string& address) { return std::ranges::count(accepted, address) > 0; });
        }
        if (refused.empty()) return LResult::Done;
        return Fail(
            "Ошибка при попытке отправить письмо. Возможно, адрес электронной почты указан неверно, либо ваш SMTP "
            "сервер требует имя пользователя или пароль. Пожалуйста, еще раз проверьте адрес и настройки электронной "
            "почты. (%d): %s",
            refusal, Join(refused));
    }

    LResult SendText(const LMailRequest& message) {
        SmtpReply reply;
        if (Command("DATA", reply) == LResult::Cancelled) return LResult::Cancelled;
        if (reply.code != WaitsForText) return Fail("Ошибка мэйл-хоста (команда DATA не принята)");
        reply = {};
        DotStuffer stuffer;
        socket_.SetTimeout(kSendTimeout);
        LResult result = SendMailMessage(
            task_, message, [&](std::string_view piece) { return socket_.SendAll(task_, stuffer.Stuff(piece)); });
        if (result == LResult::Done) result = Command(stuffer.IsLineStart() ? "." : "\r\n.", reply);
        if (result == LResult::Cancelled) return result;
        if (reply.code != Accepted) return FailText(reply);
        task_.SetProgress(0.95);
        task_.SetStatusLine("Электронное письмо отправлено", 1);
        (void)Command("QUIT", reply);  // the message was accepted, so errors no longer matter
        return LResult::Done;
    }

    LResult FailText(const SmtpReply& reply) {
        switch (reply.code) {
            case Refused:
                return Fail(
                    "Email сервер получателя не принял письмо по неуказанной причине. Попробуйте использовать SMTP "
                    "аккаунт для отправки писем на этот адрес.");
            case TooLarge: return Fail("Письмо превышает ограничения по размеру, установленные для этого аккаунта.");
            case MailboxRefused:
                return Fail(
                    "Email сервер получателя не позволяет получать письма таким образом. Пожалуйста, используйте SMTP "
                    "аккаунт, чтобы посылать письма на этот адрес. emailto: %s mailhost: %s error: %s",
                    everybody_, settings_.relay, reply.text);
            default:
                return Fail(
                    "Ошибка сервера мэйл-хоста (терминатор данных не был принят) emailto: %s mailhost: %s error: %d",
                    everybody_, settings_.relay, reply.code);
        }
    }

    LTaskContext& task_;
    LMailRequest& request_;
    const LSmtpSettings& settings_;
    const std::string everybody_;
    LSecureSocket socket_;
    bool startsWithTls_ = false;
};

}  // namespace

LResult SendMailSmtp(LTaskContext& task, LMailRequest& request, const LSmtpSettings& settings) {
    if (!CheckMailAddresses(task, request)) return LResult::Failed;
    return Delivery(task, request, settings).Run();
}
