// Requests to the desktop's services, tested with a separate bus and fake services.
#include <QUrl>
#include <csignal>

#include <QtDBus/QtDBus>
#include <gmock/gmock.h>
#include <poll.h>
#include <stdlib.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "platform/desktop.h"
#include "platform/loop.h"
#include "platform/panels.h"
#include "platform/testing.h"
#include "platform/window.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// Replaces the login service, the file manager and the file panel of the desktop. Records all requests.
class Services : public QDBusVirtualObject {
public:
    // The fake has its own connection, so requests reach it over the bus, as they would from
    // another process. The pipe stands for the login service's lock: ends_[1] is lent to whoever
    // asks to inhibit, and ends_[0] is watched for a hang-up.
    Services() : bus_(QDBusConnection::connectToBus(QDBusConnection::SessionBus, "services")) {
        // SubPath lets this one object answer for the paths below "/" too, so the services need no
        // objects of their own.
        EXPECT_TRUE(bus_.registerVirtualObject("/", this, QDBusConnection::SubPath));
        EXPECT_EQ(pipe(ends_), 0);
    }
    ~Services() override {
        for (const int end : ends_) close(end);
        bus_.unregisterObject("/");
        QDBusConnection::disconnectFromBus("services");
    }

    void offer(const char* name) { EXPECT_TRUE(bus_.registerService(name)); }
    // The pipe hangs up once its last writing end is closed, so our own copy has to go first.
    // Nobody writes to it, so poll() with no timeout returns 0 while a borrowed copy is open and 1
    // after the hang-up. Since the first call gives up our end, later Inhibit requests get a reply
    // without a descriptor.
    bool isLockHeld() {  // true if another process still holds the writing end of the pipe
        if (ends_[1] >= 0) close(std::exchange(ends_[1], -1));
        pollfd end{ends_[0], POLLIN, 0};
        return poll(&end, 1, 0) == 0;
    }

    // The member name of each request, followed by its text arguments in one flat list. Arguments
    // that aren't text, such as numbers, leave no entry.
    std::vector<std::string> asked;
    std::vector<std::string> chosen;  // the answers of the file panel, in order; "" cancels it
    QVariantMap panel;                // the options that the file panel got

private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        asked.push_back(message.member().toStdString());
        for (const QVariant& argument : message.arguments()) {
            for (const QString& text : argument.toStringList()) asked.push_back(text.toStdString());
        }
        QDBusMessage reply = message.createReply();
        if (message.interface() == "org.freedesktop.portal.FileChooser") return choose(message, connection);
        // QDBusUnixFileDescriptor duplicates the descriptor, so the caller gets a copy that stays
        // open after ours is closed.
        if (message.member() == "Inhibit" && ends_[1] >= 0)
            reply << QVariant::fromValue(QDBusUnixFileDescriptor(ends_[1]));
        return connection.send(reply);
    }

    // Answers as the portal does, in two messages: the reply names a request object, and a
    // Response signal from that object brings the result. The path is built from the caller's
    // unique name and its token, so ":1.42" with token "t" gives ".../request/1_42/t". Each call
    // uses up one entry of chosen, which must not be empty.
    bool choose(const QDBusMessage& message, const QDBusConnection& connection) {
        panel = qdbus_cast<QVariantMap>(message.arguments()[2]);
        const QString path = "/org/freedesktop/portal/desktop/request/" + message.service().mid(1).replace('.', '_') +
                             '/' + panel["handle_token"].toString();
        QDBusMessage answer = QDBusMessage::createSignal(path, "org.freedesktop.portal.Request", "Response");
        const std::string file = chosen.front();
        chosen.erase(chosen.begin());
        const QStringList uris(QUrl::fromLocalFile(QString::fromStdString(file)).toString(QUrl::FullyEncoded));
        // Response code 0 comes with the chosen addresses, and 1 means that the user cancelled.
        answer << (file.empty() ? 1u : 0u) << (file.empty() ? QVariantMap() : QVariantMap{{"uris", uris}});
        return connection.send(message.createReply(QVariant::fromValue(QDBusObjectPath(path)))) &&
               connection.send(answer);
    }

    QDBusConnection bus_;
    int ends_[2] = {-1, -1};
};

// These rules prevent the bus from starting services that are installed on this machine.
constexpr char kBusRules[] = R"(<busconfig>
    <type>session</type>
    <listen>unix:tmpdir=/tmp</listen>
    <policy context="default"><allow own="*"/><allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/></policy>
</busconfig>)";

// One bus daemon serves the whole suite. Its address must be in the environment before Qt first
// looks for the session bus, because Qt keeps that connection for the rest of the process. That is
// why it starts in SetUpTestSuite(), before the first App is made.
struct Bus : testing::Test {
    static void SetUpTestSuite() {
        const std::string rules = ScratchFolder() + "/bus.conf";
        ASSERT_TRUE(WriteWholeFile(rules, kBusRules));
        const std::string address =
            RunTool("dbus-daemon --config-file=" + rules + " --fork --print-address=1 --print-pid=1 2>&1");
        // The daemon prints its address on the first line and its process number on the second.
        const std::string line = address.substr(0, address.find('\n'));
        daemon = static_cast<pid_t>(std::stol(address.substr(address.find('\n') + 1)));
        setenv("DBUS_SESSION_BUS_ADDRESS", line.c_str(), 1);
        // The login service belongs to the system bus. With both variables pointing to one daemon,
        // a single Services object can play the services of both buses.
        setenv("DBUS_SYSTEM_BUS_ADDRESS", line.c_str(), 1);
    }
    static void TearDownTestSuite() { kill(daemon, SIGTERM); }
    void SetUp() override {
        if (!QDBusConnection::sessionBus().isConnected())
            GTEST_SKIP() << "an earlier test in this process has looked for the bus, and won't look again";
    }

    inline static pid_t daemon = 0;
    const App app{"test"};
};

}  // namespace

TEST_F(Bus, KeepsAwakeAndReveals) {
    Services services;
    services.offer("org.freedesktop.login1");
    {
        const KeepAwake awake("Запись звука");
        EXPECT_TRUE(turnUntil([&] { return !services.asked.empty(); }));
        // The four texts are what to inhibit, who asks, why, and the mode.
        EXPECT_THAT(services.asked, ElementsAre("Inhibit", "idle:shutdown", "Morvane", "Запись звука", "block"));
        EXPECT_TRUE(services.isLockHeld());
    }
    // The login service has no call to end the lock. It ends when the descriptor from the reply is
    // closed, which the destructor of KeepAwake has to bring about.
    EXPECT_TRUE(turnUntil([&] { return !services.isLockHeld(); }));

    services.offer("org.freedesktop.portal.Desktop");
    // The object is gone as soon as it is made, yet the request to the portal still has to be
    // closed. Both services are played by the same fake, so both Inhibit requests end up in asked.
    services.asked.clear();
    { const KeepAwake awake("Запись звука"); }
    EXPECT_TRUE(turnUntil([&] { return std::ranges::count(services.asked, "Close") == 1; }));
    EXPECT_EQ(std::ranges::count(services.asked, "Inhibit"), 2) << "the login service, and the session manager";

    const std::string folder = ScratchFolder();
    std::vector<std::string> opened;
    setUrlOpener([&](const std::string& path) { return opened.push_back(path), true; });
    EXPECT_TRUE(reveal(folder)) << "no file manager: the folder opens";
    EXPECT_TRUE(turnUntil([&] { return !opened.empty(); }));
    EXPECT_THAT(opened, ElementsAre(folder));

    services.asked.clear();
    services.offer("org.freedesktop.FileManager1");
    EXPECT_TRUE(reveal(folder));
    EXPECT_TRUE(turnUntil([&] { return !services.asked.empty(); }));
    // ShowItems takes a list of addresses and a startup id, which is empty here.
    EXPECT_THAT(services.asked, ElementsAre("ShowItems", "file://" + folder, ""));
    EXPECT_FALSE(reveal(folder + "/nothing"));
    // The opener refers to the local vector opened, so it has to be removed before the test ends.
    setUrlOpener(nullptr);
}

TEST_F(Bus, FilesAreChosenInTheDesktopsPanel) {
    const std::string folder = ScratchFolder(), video = folder + "/Отпуск №1.mp4", fresh = folder + "/Зима.mov";
    ASSERT_TRUE(WriteWholeFile(video, "old"));
    const struct {
        const char* what;
        FilePanel::Mode mode;
        std::vector<std::string> chosen;  // "" cancels the panel
        int answer;                       // the answer to the question whether to replace a file; 0 if it isn't asked
        std::string path;
    } cases[] = {
        {"opened", FilePanel::OpenMany, {video}, 0, video},
        {"cancelled", FilePanel::Open, {""}, 0, ""},
        {"a folder", FilePanel::Folder, {folder}, 0, folder},
        {"a new name", FilePanel::Save, {fresh}, 0, fresh},
        {"the desktop has asked", FilePanel::Save, {video}, 0, video},
        {"replaced once it has its extension", FilePanel::Save, {folder + "/Отпуск №1"}, 2, video},
        {"not replaced: asked again", FilePanel::Save, {folder + "/Отпуск №1", fresh}, 1, fresh},
    };
    FilePanel ours;
    // This part has to come before Services offers the portal's name: without an owner of that
    // name, the panel falls back to a window of its own. run() waits for the user, so it is
    // posted, which lets the script go on and press Escape.
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.onMain([&] { post([&] { ours.run(nullptr); }); });
                  EXPECT_TRUE(user.waitFor([] { return modalWindow() && modalWindow()->title() == "Открыть файл"; }));
                  user.key("Escape");
              }),
              0)
        << "nobody offers one";

    Services services;
    services.offer("org.freedesktop.portal.Desktop");
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        services.chosen = c.chosen;
        FilePanel panel{.mode = c.mode, .folder = folder, .name = "Фильм.mp4", .filters = {{"Видео", {"mp4", "mov"}}}};
        // Stays -1 until run() returns 0 or 1, which tells the script that the panel is done.
        int accepted = -1;
        EXPECT_EQ(runDriven([&](Driver& user) {
                      user.onMain([&] { post([&] { accepted = panel.run(nullptr); }); });
                      // The desktop asks about the name that the user typed, without the extension
                      // that is added afterwards. If "Отпуск №1" becomes "Отпуск №1.mp4" and that
                      // file exists, the program has to ask itself. Button 2 replaces the file,
                      // and button 1 opens the panel again, which takes the next entry of chosen.
                      if (c.answer) {
                          user.waitFor([] { return modalWindow() && modalWindow()->title() == "Morvane"; });
                          user.click({.tag = c.answer});
                      }
                      EXPECT_TRUE(user.waitFor([&] { return accepted >= 0; }));
                  }),
                  0);
        EXPECT_EQ(accepted, !c.path.empty());
        EXPECT_THAT(panel.paths, ElementsAreArray(c.path.empty() ? std::vector<std::string>() : std::vector{c.path}));
        // The portal wants the folder as bytes with a terminating zero, not as text.
        EXPECT_EQ(services.panel["current_folder"].toByteArray(), QByteArray::fromStdString(folder + '\0'));
        // A list of filters, each with a name and a list of pairs of a number and a pattern.
        EXPECT_EQ(services.panel["filters"].value<QDBusArgument>().currentSignature(), "a(sa(us))");
    }
}
