/*
 * Translates platform key events into LKey values, and these into names and commands. An LKey
 * holds a character in its low 16 bits or a key code in its top byte, with the modifier bits
 * between them. LKeyHandler::HandleKey builds the LKey and passes it to the handler's virtual
 * methods. Shortcuts are compared only after GetPressedKey has brought both sides to the same
 * form, so a table may name a key by its shifted character.
 */
#include "gui/keys.h"

#include <algorithm>

#include "corelib/text/format.h"
#include "corelib/text/unicode.h"
#include "gui/windows/window.h"

namespace {

struct KeyName {
    uint32_t code;
    const char* name;
};

// In the order in which they are written.
#ifdef __APPLE__
constexpr const char* kBetweenKeys = "";
constexpr KeyName kModifierNames[] = {
    {LKey::Control, "⌃"}, {LKey::Option, "⌥"}, {LKey::Shift, "⇧"}, {LKey::Command, "⌘"}};
#else
constexpr const char* kBetweenKeys = "+";
// Command is written as Ctrl here and Control as Super, so the same shortcut tables serve both
// platforms.
constexpr KeyName kModifierNames[] = {
    {LKey::Control, "Super"}, {LKey::Command, "Ctrl"}, {LKey::Option, "Alt"}, {LKey::Shift, "Shift"}};
#endif

constexpr KeyName kSpecialNames[] = {
#ifdef __APPLE__
    {LKey::Return, "↩"},   {LKey::Tab, "⇥"},         {LKey::Backspace, "⌫"},
    {LKey::Escape, "⎋"},   {LKey::Enter, "⌤"},       {LKey::Home, "↖"},
    {LKey::PageUp, "⇞"},   {LKey::Delete, "⌦"},      {LKey::End, "↘"},
    {LKey::PageDown, "⇟"},
#else  // as they are written on the keys
    {LKey::Return, "Enter"},  {LKey::Tab, "Tab"},         {LKey::Backspace, "Backspace"},
    {LKey::Escape, "Esc"},    {LKey::Enter, "Num Enter"}, {LKey::Home, "Home"},
    {LKey::PageUp, "PgUp"},   {LKey::Delete, "Delete"},   {LKey::End, "End"},
    {LKey::PageDown, "PgDn"},
#endif
    {LKey::Left, "←"},     {LKey::Right, "→"},       {LKey::Down, "↓"},
    {LKey::Up, "↑"},       {57U << 24, "Caps Lock"}, {71U << 24, "Num Lock"},
    {72U << 24, "Громче"}, {73U << 24, "Тише"},      {74U << 24, "Выключение звука"},
    {110U << 24, "Меню"},  {114U << 24, "Справка"},
};

// The place in this table gives the number in the name: 99 is at index 2, so it is F3. The codes
// themselves are in no usable order.
constexpr uint32_t kFunctionKeys[] = {122, 120, 99,  118, 96,  97,  98, 100, 101, 109,
                                      103, 111, 105, 107, 113, 106, 64, 79,  80,  90};  // F1 to F20

constexpr uint8_t kUnknownKey = 0xFF;

// Every window knows these shortcuts. All commands but kCommandCancel are for the main window.
constexpr LKeyToCommandMap kWindowShortcuts[] = {
    {LKey::Command | ',', CommandCode("pref")},
    {LKey::Command | 'M', CommandCode("mini")},
    {LKey::Command | 'Q', CommandCode("quit")},
    {LKey::Command | 'W', kCommandCancel},
    {LKey::Command | LKey::Option | 'M', CommandCode("mini")},  // our other windows go with the main window
};
constexpr LKey kHelpKeys[] = {LKey::F1, LKey::Command | LKey::Shift | '/'};

// Changes only the letters a to z; other characters, such as Cyrillic ones, are returned as they
// are.
char16_t UpperCase(char16_t c) { return c >= 'a' && c <= 'z' ? static_cast<char16_t>(c - 'a' + 'A') : c; }

// Finds the key that carries the character, then the character which that key gives with or
// without Shift. For '+' on a US keyboard, this is '=' without Shift and '+' with it.
char16_t Typed(char16_t character, bool shift) {
    return UpperCase(platform::translateKey(platform::keyCodeFor(character), shift, false));
}

// Letters come out in upper case both ways and so count as unchanged. That keeps Shift in their
// names: Ctrl+Shift+Z must not be shown as Ctrl+Z.
bool ShiftChangesCharacter(char16_t character) { return Typed(character, false) != Typed(character, true); }

uint32_t ModifierOf(uint8_t keyCode) {
    switch (keyCode) {
        case 55: return LKey::Command;
        case 56: return LKey::Shift;
        case 58: return LKey::Option;
        case 59: return LKey::Control;
        default: return 0;
    }
}

struct Modifier {
    uint32_t ours;
    unsigned native;
};
constexpr Modifier kModifiers[] = {{LKey::Command, platform::Command},
                                   {LKey::Shift, platform::Shift},
                                   {LKey::Option, platform::Option},
                                   {LKey::Control, platform::ControlKey}};

// Native bits without a row in kModifiers are dropped, so they can't keep a key from matching its
// shortcut.
uint32_t ModifiersOf(unsigned native) {
    uint32_t result = 0;
    for (const Modifier& modifier : kModifiers) {
        if (native & modifier.native) result |= modifier.ours;
    }
    return result;
}

std::string NameOfSpecialKey(uint8_t keyCode) {
    const auto* function = std::find(std::begin(kFunctionKeys), std::end(kFunctionKeys), keyCode);
    if (function != std::end(kFunctionKeys)) return FormatString("F%d", function - kFunctionKeys + 1);
    for (const KeyName& key : kSpecialNames) {
        if (key.code >> 24 == keyCode) return key.name;
    }
    return "Неизвестно";
}

}  // namespace

std::string LKey::GetName() const {
    char16_t character = Character();
    uint32_t modifiers = Modifiers();
    if (modifiers & Shift && ShiftChangesCharacter(character)) {  // Ctrl+Shift+3 is Ctrl+#
        character = Typed(character, true);
        // The character now implies Shift, which would otherwise be named as well.
        modifiers &= ~uint32_t{Shift};
    }

    std::string name;
    const auto add = [&name](const std::string& part) {
        if (!name.empty()) name += kBetweenKeys;
        name += part;
    };
    for (const KeyName& modifier : kModifierNames) {
        if (modifiers & modifier.code) add(modifier.name);
    }
    if (character == ' ') {
        add("Пробел");
    } else if (character) {
        add(Utf16ToUtf8({&character, 1}));
    } else if (SpecialKey()) {
        add(NameOfSpecialKey(SpecialKey()));
    }
    return name;
}

// A key that has a character is known by it, and others by their code in the top byte. When a
// modifier itself changes, the result has only the modifiers that the event reports, without a
// key.
LKey MakeKeyFromEvent(const platform::KeyEvent& event) {
    const uint32_t modifiers = ModifiersOf(event.mods);
    if (event.kind == platform::KeyEvent::Modifiers) return modifiers;
    return modifiers | (event.ch ? event.ch : uint32_t{event.code} << 24);
}

unsigned ToNativeModifiers(uint32_t modifiers) {
    unsigned result = 0;
    for (const Modifier& modifier : kModifiers) {
        if (modifiers & modifier.ours) result |= modifier.native;
    }
    return result;
}

LKey GetPressedKey(LKey key) {
    const char16_t character = key.Character(), plain = Typed(character, false);
    // A character that needs no Shift, or for which no plain one is found, leaves the key as it
    // is. Special keys depend on this, since the line below would lose their code.
    if (!plain || plain == character) return key;
    return key.Modifiers() | LKey::Shift | plain;
}

bool IsModifierKeyDown(LKey key) {
    const uint32_t modifiers = ModifiersOf(platform::modifiersNow());
    const uint8_t held = platform::keyHeld();
    // For modifiers alone, it is enough that those asked for are held, and others may be held too.
    // For another key, the modifiers must match exactly. An empty key is not down.
    if (!(key.code & ~uint32_t{LKey::AllModifiers})) return key.code && (modifiers & key.code) == key.code;
    const uint8_t asked = key.Character() ? platform::keyCodeFor(key.Character()) : key.SpecialKey();
    // Without the first test, a character whose key code is also kUnknownKey would count as held.
    return held != kUnknownKey && held == asked && modifiers == key.Modifiers();
}

// Shortcuts

int FindCommandOfKey(LShortcuts shortcuts, LKey key) {
    const auto found = std::find_if(shortcuts.begin(), shortcuts.end(), [key](const LKeyToCommandMap& row) {
        // A row for Ctrl and '+' is found by Ctrl+Shift+'=', because both become the latter.
        return GetPressedKey(row.key) == GetPressedKey(key);
    });
    // As 0 means that nothing was found, a row with command 0 can't switch off a standard
    // shortcut: the search simply goes on.
    return found == shortcuts.end() ? 0 : found->command;
}

LKey FindKeyOfCommand(LShortcuts shortcuts, int command) {
    const auto found = std::find_if(shortcuts.begin(), shortcuts.end(),
                                    [command](const LKeyToCommandMap& row) { return row.command == command; });
    return found == shortcuts.end() ? LKey() : found->key;
}

bool HandleStandardShortcut(LWindow& window, LKey key, LShortcuts shortcuts) {
    int command = FindCommandOfKey(shortcuts, key);
    // The caller's table comes first, so a window can give a standard shortcut another meaning.
    if (!command) command = FindCommandOfKey(kWindowShortcuts, key);

    // Backspace and Delete send the same command, with and without Ctrl, unless the table has separate rows for them.
    const uint32_t modifiers = key.Modifiers();
    const bool deletes = key.SpecialKey() == LKey::Backspace >> 24 || key.SpecialKey() == LKey::Delete >> 24;
    if (!command && deletes && !(modifiers & ~uint32_t{LKey::Command})) {
        // Only Ctrl or no modifier can be left here, so the exclusive or switches Ctrl on or off.
        // Ctrl+Delete tries Ctrl+Backspace first and then plain Backspace; the same modifiers have
        // priority.
        for (const uint32_t other : {LKey::Backspace | modifiers, LKey::Backspace | (modifiers ^ LKey::Command)}) {
            if (!command) command = FindCommandOfKey(shortcuts, other);
        }
    }

    if (command) {
        window.SendCommand(command);
    } else if (std::ranges::count(kHelpKeys, GetPressedKey(key))) {
        window.ShowHelp();
    } else {
        return false;
    }
    return true;
}

bool LKeyHandler::HandleKey(const platform::KeyEvent& event) {
    const LKey key = MakeKeyFromEvent(event);
    switch (event.kind) {
        case platform::KeyEvent::Modifiers: {
            const uint32_t modifier = ModifierOf(event.code);
            // Pressing and releasing a modifier give the same kind of event. If its bit is among
            // the modifiers now held, it was pressed, otherwise released.
            return modifier & key.code ? OnKeyDown(modifier) : OnKeyUp(modifier);
        }
        case platform::KeyEvent::Up: return OnKeyUp(key);
        case platform::KeyEvent::Down: break;
    }
    if (event.repeat ? OnKeyRepeat(key) : OnKeyDown(key)) return true;
    // Text is typed only if the key wasn't used above and Command isn't held, so an unused
    // shortcut doesn't insert its letter. Repeated keys get here too, which lets a held letter go
    // on typing.
    return !event.text.empty() && !(event.mods & platform::Command) && OnChar(event.text);
}
