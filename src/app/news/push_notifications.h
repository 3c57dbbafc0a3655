// Short messages from the maker, at most one in each run. The information bar shows the message; the user can open its
// web page, postpone it or close it. The list of messages is downloaded from the maker's server once a week, if the
// settings name that server.
//
//   notifications_.show = [this](const std::string& text, const auto& buttons, int closeCommand) { ... };
//   notifications_.Start();
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/info_bar.h"
#include "corelib/text/dates.h"
#include "corelib/threads/thread.h"
#include "editor/command_table.h"
#include "platform/loop.h"

struct LPushNotificationData {
    struct Button {
        std::string title, page;  // the address to open; if it is empty, the button postpones the message
    };
    std::string id, body;
    std::vector<Button> buttons;
    LDateTime from = 0, until = 0;  // 0 if there is no limit

    bool IsDue(LDateTime now) const;  // also false if the user has postponed or already seen the message
};

// Reads a line of the list. Returns nothing if the message is for another program or system, or needs keys that this
// version doesn't know.
std::optional<LPushNotificationData> ParseNotificationRecord(std::string_view line);

class LPushNotificationClient {
public:
    // Shows a message; false if that isn't possible now. Set it before Start.
    std::function<bool(const std::string& text, const std::vector<LInfoBar::Button>& buttons, int closeCommand)> show;

    // Requests the list after `seconds`. Does nothing in the first runs of the program.
    void Start(double seconds = 300);
    void Stop();
    std::vector<MVCommand> ListCommands();  // the commands of the buttons

private:
    void LoadList(LTaskContext& task);
    void ShowNext();
    void OnButton(size_t index);
    void Remember(const char* answer);

    std::vector<LPushNotificationData> notifications_;
    LPushNotificationData current_;
    platform::Timer load_{[this] { thread_.StartThread([this](LTaskContext& task) { LoadList(task); }); }};
    platform::Timer next_{[this] { ShowNext(); }};
    LThread thread_;
};
