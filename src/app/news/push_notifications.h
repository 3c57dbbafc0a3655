// Short news of the maker, one a run: a text in the information bar, which the user follows, puts off or closes. The
// list comes from the maker's download server once a week, if the settings name one.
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
        std::string title, page;  // without a page it puts the notification off
    };
    std::string id, body;
    std::vector<Button> buttons;
    LDateTime from = 0, until = 0;  // 0: no limit

    bool IsDue(LDateTime now) const;  // false also while the user has put it off, or has seen it
};

// A line of the list. Nothing: it is meant for another program or system, or needs keys that this version doesn't
// know.
std::optional<LPushNotificationData> ParseNotificationRecord(std::string_view line);

class LPushNotificationClient {
public:
    // Shows one. False: it can't be shown now.
    std::function<bool(const std::string& text, const std::vector<LInfoBar::Button>& buttons, int closeCommand)> show;

    void Start(double seconds = 300);  // until the list is requested; never in the program's first run
    void Stop();
    std::vector<MVCommand> ListCommands();  // of the buttons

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
