/*
 * Provides a date field that reports changes as an Action event, and lets windows set and read it
 * by id in Unix seconds.
 */
#include "controls/command_control.h"
#include "gui/windows/window_controls.h"
#include "platform/controls.h"

namespace {

class LDateTime : public LCommandControl<platform::DateField> {
public:
    LDateTime() : LCommandControl(kUnplacedControl) {}

protected:
    ~LDateTime() override = default;
    void changed() override { Send(LControlEvent::Action); }
};

}  // namespace

void LWindowControls::CreateDateTime(int id, platform::Rect at) { AddControl(id, platform::makeRef<LDateTime>(), at); }

void LWindowControls::SetDateTime(int id, int64_t unixSeconds) {
    if (auto* date = FindControl<LDateTime>(id)) date->setValue(unixSeconds);
}

int64_t LWindowControls::GetDateTime(int id) const {
    const auto* date = FindControl<LDateTime>(id);
    // A missing control also gives 0, the same as the start of 1970.
    return date ? date->value() : 0;
}
