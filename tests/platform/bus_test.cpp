// What we ask of the desktop's services, with a bus of our own and made-up services on it.
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <csignal>

#include <gmock/gmock.h>
#include <poll.h>
#include <stdlib.h>
#include <unistd.h>

#include "platform/desktop.h"
#include "platform/loop.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;

namespace {

// Stands for the login service and the file manager; writes down what it is asked.
class Services : public QDBusVirtualObject {
public:
    Services() : bus_(QDBusConnection::connectToBus(QDBusConnection::SessionBus, "services")) {
        EXPECT_TRUE(bus_.registerVirtualObject("/", this, QDBusConnection::SubPath));
        EXPECT_EQ(pipe(ends_), 0);
    }
    ~Services() override {
        for (const int end : ends_) close(end);
        bus_.unregisterObject("/");
    }

    void offer(const char* name) { EXPECT_TRUE(bus_.registerService(name)); }
    bool isLockHeld() {  // somebody has the pipe's end for writing that we gave away
        if (ends_[1] >= 0) close(std::exchange(ends_[1], -1));
        pollfd end{ends_[0], POLLIN, 0};
        return poll(&end, 1, 0) == 0;
    }

    std::vector<std::string> asked;

private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        asked.push_back(message.member().toStdString());
        for (const QVariant& argument : message.arguments()) {
            for (const QString& text : argument.toStringList()) asked.push_back(text.toStdString());
        }
        QDBusMessage reply = message.createReply();
        if (message.member() == "Inhibit") reply << QVariant::fromValue(QDBusUnixFileDescriptor(ends_[1]));
        return connection.send(reply);
    }

    QDBusConnection bus_;
    int ends_[2] = {-1, -1};
};

}  // namespace

TEST(Bus, KeepsAwakeAndReveals) {
    const std::string address = RunTool("dbus-daemon --session --fork --print-address=1 --print-pid=1 2>&1");
    const std::string line = address.substr(0, address.find('\n'));
    const pid_t daemon = static_cast<pid_t>(std::stol(address.substr(address.find('\n') + 1)));
    setenv("DBUS_SESSION_BUS_ADDRESS", line.c_str(), 1);
    setenv("DBUS_SYSTEM_BUS_ADDRESS", line.c_str(), 1);
    {
        const App app("test");
        if (!QDBusConnection::sessionBus().isConnected()) {
            kill(daemon, SIGTERM);
            GTEST_SKIP() << "an earlier test in this process has looked for the bus, and won't look again";
        }
        Services services;
        services.offer("org.freedesktop.login1");
        {
            const KeepAwake awake("Запись звука");
            EXPECT_TRUE(turnUntil([&] { return !services.asked.empty(); }));
            EXPECT_THAT(services.asked, ElementsAre("Inhibit", "idle:shutdown", "Morvane", "Запись звука", "block"));
            EXPECT_TRUE(services.isLockHeld());
        }
        EXPECT_TRUE(turnUntil([&] { return !services.isLockHeld(); }));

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
        EXPECT_THAT(services.asked, ElementsAre("ShowItems", "file://" + folder, ""));
        EXPECT_FALSE(reveal(folder + "/nothing"));
        setUrlOpener(nullptr);
    }
    kill(daemon, SIGTERM);
}
