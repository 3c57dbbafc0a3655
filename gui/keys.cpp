#include "gui/keys.h"

#include <algorithm>

#include "corelib/text/unicode.h"
#include "gui/window.h"

namespace {

struct KeyName {
    uint32_t code;
    const char* name;
};

// In the order in which they are told.
#ifdef __APPLE__
constexpr const char* kBetweenKeys = "";
constexpr KeyName kModifierNames[] = {{LKey::Control, "⌃"}, {LKey::Option, "⌥"}, {LKey::Shift, "⇧"}, {LKey::Command, "⌘"}};
#else
constexpr const char* kBetweenKeys = "+";
constexpr KeyName kModifierNames[] = {
    {LKey::Control, "Super"}, {LKey::Command, "Ctrl"}, {LKey::Option, "Alt"}, {LKey::Shift, "Shift"}};
#endif

constexpr KeyName kSpecialNames[] = {
    {LKey::Return, "↩"},
    {LKey::Tab, "⇥"},
    {LKey::Backspace, "⌫"},
    {LKey::Escape, "⎋"},
    {57U << 24, "Caps Lock"},
    {71U << 24, "Num Lock"},
    {72U << 24, "Громче"},
    {73U << 24, "Тише"},
    {74U << 24, "Выключение звука"},
    {LKey::Enter, "⌤"},
    {110U << 24, "Меню"},
    {114U << 24, "Справка"},
    {LKey::Home, "↖"},
    {LKey::PageUp, "⇞"},
    {LKey::Delete, "⌦"},
    {LKey::End, "↘"},
    {LKey::PageDown, "⇟"},
    {LKey::Left, "←"},
    {LKey::Right, "→"},
    {LKey::Down, "↓"},
    {LKey::Up, "↑"},
};
