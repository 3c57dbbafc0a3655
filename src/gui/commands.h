// The commands and control ids that every window knows. A command is an int: a control sends its own id, a menu item
// that of its entry, and LWindow::OnCommand takes it. Four letters make one, too.
#pragma once

consteval int CommandCode(const char (&letters)[5]) {
    return letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];
}

inline constexpr int kNoCommand = -1;  // only has the window refresh its controls

// Also the ids of a dialog's buttons, and the codes with which it ends.
inline constexpr int kCommandOK = CommandCode("ok  ");
inline constexpr int kCommandCancel = CommandCode("not!");
inline constexpr int kCommandHelp = CommandCode("ahlp");

inline constexpr int kCommandReady = CommandCode("wrdy");  // a window's own, once it stands on the screen

inline constexpr int kButtonRowLine = 9501;  // separates a dialog's buttons from what is above them
inline constexpr int kBottomBar = 800;       // a frame window's status bar

// What a control tells its window. A press and a change send the control's id until SetControlCommandId names another
// command; the rest is told only where a command is bound to it.
enum class LControlEvent {
    Action,            // pressed, moved, chosen, checked, typed into
    Press,             // a button or a slider goes down ...
    Release,           // ... and is let go, wherever the pointer is by then
    Click,             // in a text that can be edited, and on a row of a list
    DoubleClick,       // in place of the second Click
    RightClick,        // no context menu opens then
    HeaderRightClick,  // above the columns of a list
    FocusGained,       //
    FocusLost,         // and the end of typing, by Return, too; text fields send their id
    SelectionChange,   // in a text or a list; another row of a combo box
    DragStart,         // rows of a list are to leave it: StartDrag them
    MenuOpen,          // before the list of a pull-down list or a combo box shows
    MenuClose,         //
    TextTooLong,       // what was typed has been refused
    Paste,             // into a field, which takes nothing then
    Commit,            // Return, which presses no default button then; a click elsewhere during in-place editing
    Cancel,            // Escape during in-place editing
};
