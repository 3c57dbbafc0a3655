#include "gui/windows/corrected_field.h"

#include <memory>
#include <utility>

#include "platform/events.h"

namespace {

// Watches for the next press while there is a corrected field.
struct Correction {
    platform::Weak<platform::View> field;
    std::unique_ptr<platform::EventFilter> nextPress;
};

Correction& GetLast() {
    static auto* const last = new Correction;  // never deleted, since events are gone earlier when the program ends
    return *last;
}

template <class Event>
bool ForgetAtPress(const Event& event) {
    if (event.kind == Event::Down) GetLast() = {};
    return false;
}

}  // namespace

void TypingWasCorrected(platform::View& field) {
    GetLast() = {&field, std::make_unique<platform::EventFilter>(ForgetAtPress<platform::MouseEvent>,
                                                                 ForgetAtPress<platform::KeyEvent>)};
}

platform::Ref<platform::View> TakeCorrectedField() { return std::exchange(GetLast(), {}).field.get(); }
