// Converts Qt's key events. Keys are identified by their place on a US keyboard, so that Ctrl+C is the same key under
// every layout.
#include <QKeyEvent>
#include <algorithm>
#include <iterator>

#include "platform/windows/input.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

// Two constant tables tie key codes to Qt's key values, to scan codes and to the characters of a
// US keyboard. For an event, keyEvent searches the special keys first; only if that fails does it
// ask placeOf for a row of the typing table, and it then derives the code and the character from
// that row and Qt's key value. translateKey and keyCodeFor use the typing table without an event,
// from code to character and back. Nothing here keeps state between calls.
constexpr uint8_t kUnknown = 0xFF;

struct TypingKey {
    uint8_t code;
    uint8_t scan;  // the scan code of X11 and Wayland: the kernel's code plus 8
    // Letters must be lower case in `plain`, since translateKey recognizes them by that.
    char plain, shifted;
};
constexpr TypingKey kTypingKeys[] = {
    {0, 38, 'a', 'A'},   {1, 39, 's', 'S'},  {2, 40, 'd', 'D'},   {3, 41, 'f', 'F'},  {4, 43, 'h', 'H'},
    {5, 42, 'g', 'G'},   {6, 52, 'z', 'Z'},  {7, 53, 'x', 'X'},   {8, 54, 'c', 'C'},  {9, 55, 'v', 'V'},
    {11, 56, 'b', 'B'},  {12, 24, 'q', 'Q'}, {13, 25, 'w', 'W'},  {14, 26, 'e', 'E'}, {15, 27, 'r', 'R'},
    {16, 29, 'y', 'Y'},  {17, 28, 't', 'T'}, {18, 10, '1', '!'},  {19, 11, '2', '@'}, {20, 12, '3', '#'},
    {21, 13, '4', '$'},  {22, 15, '6', '^'}, {23, 14, '5', '%'},  {24, 21, '=', '+'}, {25, 18, '9', '('},
    {26, 16, '7', '&'},  {27, 20, '-', '_'}, {28, 17, '8', '*'},  {29, 19, '0', ')'}, {30, 35, ']', '}'},
    {31, 32, 'o', 'O'},  {32, 30, 'u', 'U'}, {33, 34, '[', '{'},  {34, 31, 'i', 'I'}, {35, 33, 'p', 'P'},
    {37, 46, 'l', 'L'},  {38, 44, 'j', 'J'}, {39, 48, '\'', '"'}, {40, 45, 'k', 'K'}, {41, 47, ';', ':'},
    {42, 51, '\\', '|'}, {43, 59, ',', '<'}, {44, 61, '/', '?'},  {45, 57, 'n', 'N'}, {46, 58, 'm', 'M'},
    {47, 60, '.', '>'},  {49, 65, ' ', ' '}, {50, 49, '`', '~'},
};

struct SpecialKey {
    int qt;
    uint8_t code;
};
// Searched by Qt's value only, so several values may share a code: Qt reports Shift+Tab as
// Key_Backtab, which gets 48 like Tab.
constexpr SpecialKey kSpecialKeys[] = {
    {Qt::Key_Return, 36},     {Qt::Key_Tab, 48},     {Qt::Key_Backtab, 48},  {Qt::Key_Backspace, 51},
    {Qt::Key_Escape, 53},     {Qt::Key_Control, 55}, {Qt::Key_Shift, 56},    {Qt::Key_CapsLock, 57},
    {Qt::Key_Alt, 58},        {Qt::Key_Meta, 59},    {Qt::Key_Super_L, 59},  {Qt::Key_Super_R, 59},
    {Qt::Key_F17, 64},        {Qt::Key_NumLock, 71}, {Qt::Key_VolumeUp, 72}, {Qt::Key_VolumeDown, 73},
    {Qt::Key_VolumeMute, 74}, {Qt::Key_Enter, 76},   {Qt::Key_F18, 79},      {Qt::Key_F19, 80},
    {Qt::Key_F20, 90},        {Qt::Key_F5, 96},      {Qt::Key_F6, 97},       {Qt::Key_F7, 98},
    {Qt::Key_F3, 99},         {Qt::Key_F8, 100},     {Qt::Key_F9, 101},      {Qt::Key_F11, 103},
    {Qt::Key_F13, 105},       {Qt::Key_F16, 106},    {Qt::Key_F14, 107},     {Qt::Key_F10, 109},
    {Qt::Key_Menu, 110},      {Qt::Key_F12, 111},    {Qt::Key_F15, 113},     {Qt::Key_Insert, 114},
    {Qt::Key_Help, 114},      {Qt::Key_Home, 115},   {Qt::Key_PageUp, 116},  {Qt::Key_Delete, 117},
    {Qt::Key_F4, 118},        {Qt::Key_End, 119},    {Qt::Key_F2, 120},      {Qt::Key_PageDown, 121},
    {Qt::Key_F1, 122},        {Qt::Key_Left, 123},   {Qt::Key_Right, 124},   {Qt::Key_Down, 125},
    {Qt::Key_Up, 126},
};

// Covers the codes that kSpecialKeys gives to Control, Shift, Caps Lock, Alt and Meta, so no other
// key may get a code from 55 to 59.
constexpr bool isModifier(uint8_t code) { return code >= 55 && code <= 59; }

// The Russian layout, for keys that come without a scan code.
constexpr char16_t kRussian[] = u"ЙЦУКЕНГШЩЗХЪФЫВАПРОЛДЖЭЯЧСМИТЬБЮЁ";
constexpr char kRussianPlaces[] = "qwertyuiop[]asdfghjkl;'zxcvbnm,.`";
// placeOf uses an index found in one string to read the other.
static_assert(std::size(kRussian) == std::size(kRussianPlaces));

template <class Match>
const TypingKey* findKey(Match match) {
    const auto* found = std::find_if(std::begin(kTypingKeys), std::end(kTypingKeys), match);
    return found == std::end(kTypingKeys) ? nullptr : found;
}

const TypingKey* findKey(char16_t character) {
    return findKey([character](const TypingKey& key) {
        return character == static_cast<char16_t>(key.plain) || character == static_cast<char16_t>(key.shifted);
    });
}

char16_t upperLatin(char16_t c) { return c >= 'a' && c <= 'z' ? static_cast<char16_t>(c - 'a' + 'A') : c; }

// A scan code settles the result: if no row has it, as with the digits of the numeric pad, this
// returns null without trying the character. Otherwise a Cyrillic letter is mapped by its index: С
// is at 25 in kRussian, kRussianPlaces has 'c' there, and so the row with code 8 is found.
const TypingKey* placeOf(const QKeyEvent& event) {
    if (const quint32 scan = event.nativeScanCode()) {
        return findKey([scan](const TypingKey& key) { return key.scan == scan; });
    }
    const auto character = static_cast<char16_t>(event.key());
    const size_t russian = std::u16string_view(kRussian).find(character);
    // The cast keeps the argument a char16_t; with an int, the call would choose the template,
    // which needs a predicate.
    return findKey(russian == std::u16string_view::npos ? character : static_cast<char16_t>(kRussianPlaces[russian]));
}

}  // namespace

// Caps Lock affects letters only, and Shift cancels it: with both, code 0 gives 'a', but code 18
// gives '!'. Returns 0 if the code has no row, such as 36 for Return.
char16_t translateKey(uint8_t code, bool shift, bool capsLock) {
    const TypingKey* key = findKey([code](const TypingKey& k) { return k.code == code; });
    if (!key) return 0;
    const bool letter = key->plain >= 'a' && key->plain <= 'z';
    return static_cast<char16_t>(shift != (capsLock && letter) ? key->shifted : key->plain);
}

// Either character of a key will do: 'c' and 'C' both give 8. Failure can't be reported as 0,
// which is the code of the A key.
uint8_t keyCodeFor(char16_t character) {
    const TypingKey* key = findKey(character);
    return key ? key->code : kUnknown;
}

// Caps Lock is absent because Qt's modifiers have no flag for it; keyEvent adds it from the native
// ones.
unsigned input::modifiers(int qt) {
    unsigned result = 0;
    if (qt & Qt::ControlModifier) result |= Command;
    if (qt & Qt::ShiftModifier) result |= Shift;
    if (qt & Qt::AltModifier) result |= Option;
    if (qt & Qt::MetaModifier) result |= ControlKey;
    return result;
}

KeyEvent input::keyEvent(const QKeyEvent& event) {
    constexpr quint32 kNativeCapsLock = 2;  // the same under X11 and Wayland
    KeyEvent result;
    result.kind = event.type() == QEvent::KeyPress ? KeyEvent::Down : KeyEvent::Up;
    result.repeat = event.isAutoRepeat();
    result.mods = modifiers(static_cast<int>(event.modifiers()));
    if (event.nativeModifiers() & kNativeCapsLock) result.mods |= CapsLock;

    const auto* special = std::find_if(std::begin(kSpecialKeys), std::end(kSpecialKeys),
                                       [&](const SpecialKey& key) { return key.qt == event.key(); });
    // Special keys return here, before `text` and `ch` are set.
    if (special != std::end(kSpecialKeys)) {
        result.code = special->code;
        // Replaces Down and Up alike, so a modifier's press and release have the same kind.
        if (isModifier(result.code)) result.kind = KeyEvent::Modifiers;
        return result;
    }

    // Ctrl+C, for example, comes with the control character 0x03 as its text, which is left out
    // here.
    const QString text = event.text();
    if (!text.isEmpty() && text.at(0).isPrint()) result.text = fromQt(text);

    // With a Latin layout, the event contains the character on the key. With Shift, however, it contains the upper one
    // of two signs; then the place of the key decides.
    const TypingKey* place = placeOf(event);
    if (place) result.code = place->code;
    const int own = event.key();
    const bool letter = (own >= 'A' && own <= 'Z') || (own >= 0xC0 && own <= 0xDE);
    // Shift+1 on a US keyboard arrives as '!', fails all three tests and gets '1' from its place.
    // Without a place, Qt's value is all there is, and the other branch would dereference null.
    if (letter || (own > ' ' && own < 0x7F && !(result.mods & Shift)) || !place) {
        // Qt's values for keys without a character start at 0x01000000; cut to 16 bits, they could
        // look like some unrelated character.
        result.ch = own < 0x10000 ? static_cast<char16_t>(own) : 0;
    } else {
        // Upper case matches what Qt reports for Latin letters, so a Cyrillic С on the C key gives
        // 'C', too.
        result.ch = upperLatin(static_cast<char16_t>(place->plain));
    }
    return result;
}

}  // namespace platform
