// Keys for shortcut tables and key handlers. They are named as on a US keyboard, so that Ctrl+C is the same key on a
// Russian one.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "platform/events.h"

class LWindow;

// A character (letters in upper case) or a special key, with the modifiers that are held: LKey::Command | 'Z',
// LKey::Shift | LKey::F2.
struct LKey {
    enum Code : uint32_t {
        // Ctrl, Shift, Alt and Super on a PC keyboard.
        Command = 0x10000,
        Shift = 0x20000,
        Option = 0x80000,
        Control = 0x100000,
        AllModifiers = Command | Shift | Option | Control,

        Return = 36U << 24,
        Tab = 48U << 24,
        Backspace = 51U << 24,
        Escape = 53U << 24,
        Enter = 76U << 24,
        Home = 115U << 24,
        PageUp = 116U << 24,
        Delete = 117U << 24,
        End = 119U << 24,
        PageDown = 121U << 24,
        Left = 123U << 24,
        Right = 124U << 24,
        Down = 125U << 24,
        Up = 126U << 24,
        F1 = 122U << 24,
        F2 = 120U << 24,
        F3 = 99U << 24,
        F4 = 118U << 24,
        F5 = 96U << 24,
        F6 = 97U << 24,
        F7 = 98U << 24,
        F8 = 100U << 24,
        F9 = 101U << 24,
        F10 = 109U << 24,
        F11 = 103U << 24,
        F12 = 111U << 24,
    };

    constexpr LKey() = default;
    constexpr explicit(false) LKey(uint32_t keyCode) : code(keyCode) {}

    uint32_t code = 0;

    constexpr char16_t Character() const { return static_cast<char16_t>(code & 0xFFFF); }  // 0 for special keys
    constexpr uint8_t SpecialKey() const { return static_cast<uint8_t>(code >> 24); }
    constexpr uint32_t Modifiers() const { return code & AllModifiers; }

    std::string GetName() const;  // for tool tips and menus: "Ctrl+Z"
    bool operator==(const LKey&) const = default;
};

LKey MakeKeyFromEvent(const platform::KeyEvent& event);

unsigned ToNativeModifiers(uint32_t modifiers);
LKey GetPressedKey(LKey key);  // the key that is really pressed: Shift and '=' for '+'

// True if a modifier such as LKey::Shift, or any other key such as ' ', is pressed now.
bool IsModifierKeyDown(LKey key);

// A row of a shortcut table. If a key or a command has several rows, the first one is used.
struct LKeyToCommandMap {
    LKey key;
    int command = 0;
};
using LShortcuts = std::span<const LKeyToCommandMap>;

int FindCommandOfKey(LShortcuts shortcuts, LKey key);  // 0 if there is none
LKey FindKeyOfCommand(LShortcuts shortcuts, int command);

// Sends the key's command to the window, from the table or a standard one, such as Ctrl+W. Returns false if the key has
// no command.
bool HandleStandardShortcut(LWindow& window, LKey key, LShortcuts shortcuts = {});

// Gets the keys of a window or a painted control. If a function returns false, the key goes to the window around.
class LKeyHandler {
public:
    bool HandleKey(const platform::KeyEvent& event);

protected:
    ~LKeyHandler() = default;

    virtual bool OnKeyDown(LKey) { return false; }  // also called for modifiers
    virtual bool OnKeyRepeat(LKey) { return false; }
    virtual bool OnKeyUp(LKey) { return false; }
    virtual bool OnChar(const std::string& /*text*/) { return false; }  // typed text, if OnKeyDown hasn't used the key
};
