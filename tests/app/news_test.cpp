// New versions and notifications from the download server.
#include <ctime>

#include "app/news/push_notifications.h"
#include "app/news/update_check.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "platform/desktop.h"
#include "tests/app/editor.h"
#include "tests/net/server.h"

using platform::Driver;
using testing::HasSubstr;

namespace {

constexpr char kVersionFile[] = "/versions/morvane_mac_ru.txt";

// Settings and the URL opener are shared by the whole test process. The constructor clears old
// notification records and names this fixture's server as the download host, and the destructor
// takes both host settings away again.
class News : public EditorTest {
protected:
    News() {
        DeleteSettingSection("PushNotifications");
        WriteSetting("ServiceHosts", "MakerDownloads", server_.Host());
        WriteSetting("ServiceHosts", "MakerSite", "maker.example");
        platform::setUrlOpener([this](const std::string& url) {
            opened_ = url;
            return true;
        });
    }
    // The opener captures this and writes to opened_, so it is replaced before the fixture is
    // gone.
    ~News() override {
        platform::setUrlOpener({});
        DeleteSettingSection("ServiceHosts");
    }

    // Builds the complete HTTP answer by hand. Content-Length counts bytes, so a body such as
    // "id=a&body=b" is announced with 11.
    void Publish(const std::string& path, const std::string& text) {
        server_.Reply(path, FormatString("HTTP/1.1 200 OK\r\nContent-Length: %d\r\n\r\n%s", text.size(), text));
    }

    const RawServer server_;
    std::string opened_;
};

class NotificationTest : public News {
protected:
    // Polls until a notification appears, and returns its text.
    std::string Poll(LPushNotificationClient& client) {
        std::string shown;
        // Stands in for the info bar and joins the text and the button titles with bars, so a
        // notification with two buttons reads "News|Look|Later". An empty result means that
        // nothing came within three seconds.
        client.show = [&](const std::string& text, const std::vector<LInfoBar::Button>& buttons, int) {
            shown = text;
            for (const LInfoBar::Button& button : buttons) shown += "|" + button.title;
            return true;
        };
        EXPECT_EQ(platform::runDriven([&](Driver& user) {
                      user.onMain([&] { client.Start(0); });
                      user.waitFor([&] { return !shown.empty(); }, 3000);
                      user.onMain([&] { client.Stop(); });
                  }),
                  0);
        return shown;
    }
    // Runs a button's command through a table that holds the client's own commands, the way a
    // click on the bar would reach it.
    void Press(LPushNotificationClient& client, int id) {
        MVCommandTable commands;
        commands.Add(client.ListCommands());
        EXPECT_TRUE(commands.Run(session_, id));
    }

    MVEditorSession session_;
};

}  // namespace

// For each case, the file is published, the menu is used, the message is compared with told and
// then answered with Return. The cases show that a field before version does no harm, that an
// address without a scheme gets https, that a file address isn't opened, and that an empty
// download field counts as no answer.
TEST_F(News, TellOfANewVersionWhoeverAsks) {
    const struct {
        const char *file, *told, *opened;
    } cases[] = {
        {"x&version=7.60&info=https://maker.example/new&download=a", "Новая версия Morvane",
         "https://maker.example/new"},
        {"version=7.60&info=maker.example/new&download=a", "Новая версия Morvane", "https://maker.example/new"},
        {"version=7.60&info=file:///etc/passwd&download=a", "Новая версия Morvane", ""},
        {"version=7.55&info=x&download=a", "самую свежую версию", "https://maker.example/software/newsletter.html"},
        {"version=7.60&info=x&download=", "не доступна в сети", ""},
        {"<html>Log in, please</html>", "не доступна в сети", ""},
    };
    Run({}, [&](Driver& user) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.file);
            // Otherwise the address opened by the case before could satisfy this one.
            opened_.clear();
            Publish(kVersionFile, c.file);
            user.pick("Справка/Проверить, есть ли новая версия");
            EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find(c.told) != std::string::npos; }, 5000));
            user.key("Return");
            EXPECT_THAT(opened_, testing::StartsWith(c.opened));
            // Any text starts with an empty string, so the cases that must open nothing need a
            // check of their own.
            if (!*c.opened) EXPECT_EQ(opened_, "");
        }
        DeleteSetting("ServiceHosts", "MakerDownloads");
        user.pick("Справка/Проверить, есть ли новая версия");
        EXPECT_THAT(user.tree({}), HasSubstr("не настроен"));
        user.key("Return");
    });
    // The six cases made requests 0 to 5. A request with index 6 could come from the last pick
    // alone, which had no host.
    EXPECT_EQ(server_.Request(std::size(cases)), "") << "the last one had no server";
}

// The answer to a question in one run is told at the next start.
TEST_F(News, NeverHoldUpAStart) {
    // It starts as true, so that the first call has to clear it.
    bool asksServer = true;
    // Plays one start of the program. A negative time turns the check after a crash off, and any
    // other value is stored as the time of the last check. The key answers a message if one is
    // expected.
    const auto start = [&](int64_t lastCrashCheck, const char* key) {
        bool mayStart = false;
        WriteSetting("Settings", "VersionCheckAfterCrash", lastCrashCheck >= 0 ? "1" : "");
        WriteSettingNumber("Settings", "LastCrashCheck", lastCrashCheck);
        EXPECT_EQ(platform::runDriven([&](Driver& user) {
                      // The check is posted, so onMain returns at once and the driver can press a
                      // key while a message is still open.
                      user.onMain([&] { platform::post([&] { mayStart = StartupVersionCheck(asksServer); }); });
                      user.settle();
                      if (*key) user.key(key);
                  }),
                  0);
        return mayStart;
    };
    constexpr int kNoCrash = -1, kDay = 24 * 3600;
    const int64_t now = time(nullptr);
    EXPECT_TRUE(start(kNoCrash, ""));
    EXPECT_FALSE(asksServer) << "the program is new";
    // The pause between checks lies between these two values: after 10 days the server isn't
    // asked, after 30 days it is.
    EXPECT_TRUE(start(now - 10 * kDay, ""));
    EXPECT_FALSE(asksServer) << "checked lately";
    EXPECT_TRUE(start(now - 30 * kDay, ""));
    EXPECT_TRUE(asksServer);
    EXPECT_GE(ReadSettingNumber("Settings", "LastCrashCheck", 0), now);
    EXPECT_EQ(server_.Request(0), "") << "nothing was asked yet";

    LPlainTaskContext task;
    Publish(kVersionFile, "version=7.60&info=x&download=a");
    // Fetches the file at once and keeps the result. The starts below tell it without another
    // request.
    LookForNewVersion(task);
    EXPECT_TRUE(start(kNoCrash, "Escape")) << "told once";
    EXPECT_TRUE(start(kNoCrash, ""));
    // Zero is a check long ago, which would normally call for a new one. The known version is told
    // instead, and Return opens the page and ends the start.
    EXPECT_FALSE(start(0, "Return")) << "the user gets the new version";
    EXPECT_EQ(opened_, "https://maker.example/animation/ru/index.html");
    EXPECT_FALSE(asksServer) << "what is known isn't asked again";
}

TEST_F(NotificationTest, ComeOnceAndAreNotRepeated) {
    // Each line is one record with percent-encoded values, so the id a%2Fb means a/b. The first
    // record has expired by its datemax, and the one with the id c has an install button, which
    // isn't shown.
    Publish("/components/ru/notifications/morvane.txt",
            "id=old&body=Old&datemax=2020-01-01\n"
            "id=a%2Fb&body=News&btn1act=webpage&btn1label=Look&btn1data=https%3A%2F%2Fmaker.example%2Fa"
            "&btn2act=later&btn2label=Later\n"
            "id=c&body=More&btn1act=install&btn1label=Install&btn1data=key%3Dsh\n");
    LPushNotificationClient first, second, third;
    EXPECT_EQ(Poll(first), "News|Look|Later");
    Press(first, 812);
    EXPECT_EQ(Poll(second), "More") << "the first one was put off; nobody installs by a notification";
    Press(second, 813);
    // Sets the reminder back by 13 hours, which makes the notification due. Its section keeps the
    // encoded id, as the slash would otherwise split the name.
    WriteSettingNumber("PushNotifications/a%2Fb", "RemindLater", time(nullptr) - 13 * 3600);
    EXPECT_EQ(Poll(third), "News|Look|Later");
    Press(third, 811);
    EXPECT_EQ(opened_, "https://maker.example/a");
    EXPECT_EQ(server_.Request(1), "") << "one request a week";
    // Pressing the button removes RemindLater and leaves the mark that keeps the notification from
    // coming back.
    EXPECT_EQ(SettingChildren("PushNotifications/a%2Fb"), std::vector<std::string>{"Viewed"});
}

// The pairs enclose the values of this program: appmax=755 passes and appmin=756 fails,
// svnmax=100001 passes and svnmin=100002 fails. A field named in vital matters when the record has
// it: screen=2 is refused, while a record without screen passes.
TEST(NotificationRecords, AreForThisProgramAndSystem) {
    const struct {
        const char* line;
        bool isForUs;
    } cases[] = {
        {"id=a&body=b", true},
        {"id=a", false},
        {"id=a&body=b&os=win", false},
        {"id=a&body=b&os=mac&osmin=1013&osmax=1300", true},
        {"id=a&body=b&osmax=1013", false},
        {"id=a&body=b&appmin=756", false},
        {"id=a&body=b&appmax=755&svnmax=100001", true},
        {"id=a&body=b&svnmin=100002", false},
        {"id=a&body=b&vital=body,os", true},
        {"id=a&body=b&vital=body,screen", true},
        {"id=a&body=b&vital=body,screen&screen=2", false},
        {"<html>", false},
    };
    for (const auto& c : cases) EXPECT_EQ(ParseNotificationRecord(c.line).has_value(), c.isForUs) << c.line;
}
