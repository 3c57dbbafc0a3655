/*
 * Tests SMTP sending against a Python server that stores messages as JSON and their attachments as
 * files. MailServer picks the server's mode, accident and certificate and reads those files back,
 * so the tests compare what really arrived. SendMailSmtp takes those who were served off the
 * request, and whoever is left can be tried again. The last test needs no server and reads a DNS
 * answer held in memory.
 */
#include "net/mail/smtp.h"

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/parsers/json.h"
#include "net/mail/exchangers.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The server writes message n to the file n of its folder. The base is constructed before folder_,
// so it has to get the parameter folder instead.
class MailServer : public Server {
public:
    explicit MailServer(const std::string& mode, const std::string& accident = "none",
                        Identity identity = Identity::Good, const std::string& folder = ScratchFolder())
        : Server("mail_server.py", {folder, mode, accident}, identity), folder_(folder) {}

    LJsonValue Message(int number) const {
        LJsonValue message;
        message.ParseQuietly(ReadWholeFile(JoinPath(folder_, std::to_string(number))).value_or(""));
        return message;
    }
    std::string Attachment(const std::string& name) const {
        // "none" stands for a missing file, since an attachment that arrived may be empty. Only
        // message 0 is looked at.
        return ReadWholeFile(JoinPath(folder_, "0.files/" + name)).value_or("none");
    }
    bool KnowsPassword() const { return FileExists(folder_ + "/password"); }

private:
    const std::string folder_;
};

const std::string kPassword = "päss" + std::string(60, 'w');

}  // namespace

TEST(Smtp, MessagesArriveAsTheyWereWritten) {
    const MailServer server("TLS", "again");
    TellingTask task;
    const std::string sound = MakeBytes(100'000), subject = "Привет, \"мир\" = ? _ 😀 " + std::string(120, 'x') + " ж";
    LMailRequest request{
        .recipients = {"a@example.org", "b@example.org"},
        .sender = "me@example.org",
        .subject = subject + "\r\nBcc: c@example.org",
        .body = ".\n..two\r\nЖ" + std::string(2000, 'y') + "\n.\r\nend gc0p4Jq0M2Yt08jU534c0\n",
        .attachments = {MakeFile(sound, "Звук \"1\".MP3"), MakeFile(sound.substr(0, 57), "a.bin"), "/no/such/file"}};
    const LSmtpSettings settings{
        .relay = server.Host(), .userName = "user", .password = kPassword, .sendsDirectly = false, .usesTls = true};
    ASSERT_EQ(SendMailSmtp(task, request, settings), LResult::Done) << task.told;
    EXPECT_TRUE(request.recipients.empty());

    const LJsonValue message = server.Message(0);
    // The \r and the \n in the subject each become a space, so Bcc stays part of the text and
    // makes no header or recipient.
    EXPECT_EQ(message["subject"].Text(), subject + "  Bcc: c@example.org");
    // Long lines are split at 700 bytes. Ж takes 2, so 698 y fit on the first line, 700 on the
    // second and the last 602 on the third, 2000 in all.
    const std::string y(700, 'y');
    EXPECT_EQ(message["body"].Text(),
              ".\n..two\nЖ" + y.substr(2) + "\n" + y + "\n" + y.substr(98) + "\n.\nend gc0p4Jq0M2Yt08jU534c0\n");
    EXPECT_EQ(message["recipients"].Size(), 2u);
    EXPECT_EQ(message["headers"].Size(), 7u);
    EXPECT_LT(message["longest"].Integer(), 998);
    EXPECT_TRUE(server.Attachment("Звук \"1\".MP3") == sound);
    EXPECT_TRUE(server.Attachment("a.bin") == sound.substr(0, 57));
    // A file that does not exist is sent as an empty attachment under its own name; "none" would
    // mean that it was left out.
    EXPECT_EQ(server.Attachment("file"), "");
    EXPECT_EQ(EncodeMailHeaderText("Привет"), "=?utf-8?q?=D0=9F=D1=80=D0=B8=D0=B2=D0=B5=D1=82?=");
}

TEST(Smtp, TellsWhoDidNotGetIt) {
    const MailServer server("PLAIN"), busy("PLAIN", "busy"), safe("TLS"), stranger("TLS", "none", Identity::SelfSigned);
    const struct {
        const char* what;
        const MailServer& server;
        LSmtpSettings settings;
        LRecipientList recipients;
        size_t left;
        const char* told;
    } cases[] = {
        {"fine", server, {}, {"a@example.org"}, 0, ""},
        {"one is refused", server, {}, {"a@example.org", "stranger@example.org"}, 1, "(550): stranger@example.org"},
        {"all are", server, {}, {"stranger@example.org"}, 1, "(550): stranger@example.org"},
        {"busy", busy, {}, {"a@example.org"}, 1, "error: 451"},
        {"no TLS", server, {.userName = "user", .password = "secret", .usesTls = true}, {"a@b.org"}, 1, "защищенное"},
        {"wrong TLS",
         stranger,
         {.userName = "user", .password = kPassword, .usesTls = true},
         {"a@b.org"},
         1,
         "защищенное"},
        {"wrong password",
         safe,
         {.userName = "user", .password = "x", .usesTls = true},
         {"a@b.org"},
         1,
         "(535): a@b.org"},
        {"commands", server, {}, {"a@b.org>\r\nRCPT TO:<c@b.org"}, 1, "Неверный электронный адрес"},
        {"nobody", server, {}, {}, 0, "Не введено получателей"},
    };
    // An empty told means that success is expected. left counts those still on the list, so it can
    // be 0 in a failure too, as when there is nobody to send to.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TellingTask task;
        LSmtpSettings settings = c.settings;
        settings.relay = c.server.Host();
        settings.sendsDirectly = false;
        LMailRequest request{.recipients = c.recipients, .sender = "me@b.org", .subject = "a", .body = "b"};
        EXPECT_EQ(SendMailSmtp(task, request, settings) == LResult::Done, !*c.told);
        EXPECT_THAT(task.told, HasSubstr(c.told));
        EXPECT_EQ(task.told.empty(), !*c.told);
        EXPECT_EQ(request.recipients.size(), c.left);
    }
    // Of the cases with this server only "no TLS" sets a password, and there the mail must stop
    // before the login.
    EXPECT_FALSE(server.KnowsPassword());
    EXPECT_FALSE(server.Message(2).Exists()) << "only two messages had somebody to go to";
}

// Without a relay, mail goes to the server of each recipient. The second one's server is busy.
TEST(Smtp, NeedsNoRelay) {
    const MailServer server("PLAIN"), busy("PLAIN", "busy");
    TellingTask task;
    const std::string first = "a@" + server.Host(), second = "b@" + busy.Host(), third = "c@" + server.Host();
    LMailRequest request{.recipients = {first, second, third}, .body = "b"};
    EXPECT_EQ(SendMailSmtp(task, request, {}), LResult::Failed);
    EXPECT_THAT(request.recipients, ElementsAre(second));
    EXPECT_EQ(server.Message(0)["sender"].Text(), "Morvane@127.0.0.1");
    // a and c share a server, yet they arrive as two messages.
    EXPECT_TRUE(server.Message(1).Exists());

    // The time is over at once, so the task is cancelled and b stays on the list for a later try.
    ImpatientTask impatient(0);
    EXPECT_EQ(SendMailSmtp(impatient, request, {}), LResult::Cancelled);
    EXPECT_THAT(request.recipients, ElementsAre(second));
}

TEST(MailExchangers, TakesTheBestFirstAndNoDamage) {
    // The lengths are given because the strings contain zero bytes, at which a plain literal would
    // end.
    const std::string name("\3far\7example\3org\0", 17), record("\xc0\x0c\0\x0f\0\1\0\0\1\0", 10);
    const std::string answer = std::string("\1\2\x81\x80\0\1\0\2\0\0\0\0", 12) + std::string("\7example\3org\0", 13) +
                               std::string("\0\x0f\0\1", 4) + record + std::string("\0\x13\0\x14", 4) + name + record +
                               std::string("\0\7\0\x0a\2mx\xc0\x0c", 9);
    // far comes first in the answer but last in the result. The record of mx does not spell out
    // example.org, so the reader has to take it from an earlier place in the answer.
    EXPECT_THAT(ReadMailExchangers(answer), ElementsAre("mx.example.org", "far.example.org"));
    // Both names need the whole answer: each shorter piece, the empty one included, gives at most
    // one.
    for (size_t size = 0; size < answer.size(); ++size) {
        EXPECT_LT(ReadMailExchangers(answer.substr(0, size)).size(), 2u) << size;
    }
}
