/*
 * Tests the queue that sends mail in the background, sending through other programs, and the check
 * of addresses. The queue gets a lambda as its sender, which takes at most one recipient off the
 * request per call. The program test lets SendMail choose a script by the settings and compares
 * what the script wrote to the file got. It changes the environment and settings of the whole
 * process, so it puts them back at the end.
 */
#include "net/mail/background_mail.h"

#include <map>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "net/mail/address.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

TEST(BackgroundMail, TriesAgainForThoseWhoDidNotGetIt) {
    const std::string file = MakeFile("a");
    // The sender fills this map without a lock, so the test reads it only before Start and after
    // the block has destroyed mail. It is declared outside the block, like lastTry, to outlive the
    // lambda's last call.
    std::map<std::string, int> tries;
    LSignalObject lastTry;
    const auto sender = [&](LTaskContext&, LMailRequest& request) {
        const std::string last = request.recipients.back();
        if (++tries[last] == 16) lastTry.Set();
        if (last == "never") return LResult::Failed;
        // Whoever is served leaves the list, so the next try is for the rest. {"b", "a"} first
        // counts a and fails with b left, then counts b and is done; with the whole list sent
        // again, a would be counted more than once.
        request.recipients.pop_back();
        return request.recipients.empty() ? LResult::Done : LResult::Failed;
    };
    {
        LBackgroundEmailThread mail(sender);
        mail.pause = std::chrono::milliseconds(1);
        mail.Send({.request = {.recipients = {"b", "a"}, .attachments = {file}}, .deletesFiles = true});
        mail.Send({.request = {.recipients = {"never"}}});
        EXPECT_TRUE(tries.empty());
        mail.Start();
        EXPECT_TRUE(lastTry.Wait(10'000));
        // "never" has failed 16 times by now. This message shows that the queue still works, and
        // the final count of exactly 16 shows that it gave up on the other.
        mail.Send({.request = {.recipients = {"c"}}});
        EXPECT_TRUE(mail.Idle().Wait(5000));
        EXPECT_FALSE(FileExists(file));
    }
    EXPECT_THAT(tries, ElementsAre(Pair("a", 1), Pair("b", 1), Pair("c", 1), Pair("never", 16)));
}

// Scripts take the place of sendmail and xdg-email, and write their arguments and input to a file.
TEST(Mail, GoesByOtherPrograms) {
    const std::string folder = ScratchFolder(), got = folder + "/got";
    const std::string script = "#!/bin/sh\nfor word; do printf '%s|' \"$word\"; done > " + got;
    ASSERT_TRUE(
        WriteWholeFile(folder + "/sendmail", script + "\ncat >> " + got + "\nexit $(cat " + folder + "/code)\n", 0700));
    ASSERT_TRUE(WriteWholeFile(folder + "/xdg-email", script + "\n", 0700));
    EXPECT_TRUE(WriteWholeFile(folder + "/code", "0"));
    const std::string path = getenv("PATH");
    // The folder goes first, so the scripts are found before installed programs, while cat still
    // comes from the old PATH. The ASSERTs stand above this line, because a return after it would
    // skip the restoring at the end.
    setenv("PATH", (folder + ":" + path).c_str(), 1);

    WriteSetting("Email", "UseAppleMail", "0");
    WriteSetting("Email", "UseSendMail", "1");
    const std::string file = MakeFile(MakeBytes(200'000), "a.bin");
    LMailRequest request{.recipients = ParseRecipients(" a@b.org,c@b.org"),
                         .sender = "me\"; rm@b.org",
                         .subject = "Тема",
                         .body = "one\n.\ntwo",
                         .attachments = {file}};
    TellingTask task;
    EXPECT_EQ(SendMail(task, request), LResult::Failed) << "no address";
    // Without the space the sender is accepted, quote and semicolon included. It has to arrive as
    // one argument with $HOME unexpanded.
    request.sender = "me\";$HOME@b.org";
    EXPECT_EQ(SendMail(task, request), LResult::Done) << task.told;
    const std::string message = ReadWholeFile(got).value_or("");
    // With -oi sendmail does not take a line with a single dot for the end, so the body's dot goes
    // out undoubled. After -- no address can be read as an option.
    EXPECT_THAT(message, testing::StartsWith("-oi|-f|me\";$HOME@b.org|--|a@b.org|c@b.org|MIME-Version: 1.0\n"));
    EXPECT_THAT(message, HasSubstr("\n\none\n.\ntwo\n--"));
    EXPECT_THAT(message, testing::EndsWith("--\n"));
    EXPECT_TRUE(WriteWholeFile(folder + "/code", "75"));
    EXPECT_EQ(SendMail(task, request), LResult::Failed);
    EXPECT_THAT(task.told, HasSubstr("\"sendmail\""));

    DeleteSettingSection("Email");
    setenv("SMTPSERVER", "smtp.example.org", 1);
    EXPECT_EQ(SendMail(task, request), LResult::Done) << task.told;
    // This script does not copy its input, and its > empties got first, so nothing of the sendmail
    // run remains.
    EXPECT_EQ(ReadWholeFile(got), "--utf8|--subject|Тема|--body|one\n.\ntwo|--attach|" + file + "|a@b.org|c@b.org|");
    request.attachments = {"/no/such/file"};
    EXPECT_EQ(SendMail(task, request), LResult::Failed);
    EXPECT_THAT(task.told, HasSubstr("Приложение \"/no/such/file\" не существует"));
    EXPECT_EQ(ReadSetting("Email", "MailSMTPHost"), "smtp.example.org");
    unsetenv("SMTPSERVER");
    DeleteSettingSection("Email");
    setenv("PATH", path.c_str(), 1);
}

TEST(Mail, KnowsAddresses) {
    for (const char* good : {"a@b.org", "a.b+c!#$%&'*/=?^_`{|}~-@x-y.example.org", "1@2.3"}) {
        EXPECT_TRUE(IsValidEmailAddress(good)) << good;
    }
    // One more than the 64 characters that SMTP allows before the @.
    const std::string longName = std::string(65, 'a') + "@b.org";
    for (const std::string& bad :
         {std::string(""), std::string("a"), std::string("a@b"), std::string("a..b@c.org"), std::string(".a@b.org"),
          std::string("a.@b.org"), std::string("a@-b.org"), std::string("a@b@c.org"), std::string("ж@b.org"),
          std::string("a b@c.org"), std::string("a@b.org\r\n"), longName}) {
        EXPECT_FALSE(IsValidEmailAddress(bad)) << bad;
    }
}
