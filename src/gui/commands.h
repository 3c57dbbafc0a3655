// The commands and control ids of all windows. A command is an int: controls and menu items send theirs to
// LWindow::OnCommand. Some are written as four letters.
#pragma once

consteval int CommandCode(const char (&letters)[5]) {
    return letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];
}

inline constexpr int kNoCommand = -1;  // only updates the window's controls

// Also the ids of a dialog's buttons, and the codes with which it ends.
inline constexpr int kCommandOK = CommandCode("ok  ");
inline constexpr int kCommandCancel = CommandCode("not!");
inline constexpr int kCommandHelp = CommandCode("ahlp");

inline constexpr int kCommandReady = CommandCode("wrdy");  // sent by the window itself after it was opened

inline constexpr int kButtonRowLine = 9501;  // the line above a dialog's buttons
inline constexpr int kBottomBar = 800;       // a frame window's status bar

// Events of a control. Action and Press send the control's id, unless SetControlCommandId has set another command. All
// other events are sent only if a command was set for them.
enum class LControlEvent {
    Action,            // the control was pressed, moved, chosen, checked or typed into
    Press,             // a button or a slider was pressed
    Release,           // the mouse button was released, also outside of the control
    Click,             // on a text that can be edited, or on a row of a list
    DoubleClick,       // instead of the second Click
    RightClick,        // no context menu opens then
    HeaderRightClick,  // above the columns of a list
    FocusGained,       //
    FocusLost,         // also sent when Return ends typing; text fields then send their id
    SelectionChange,   // in a text or a list; another row of a combo box
    DragStart,         // the user drags rows of a list: call StartDrag
    MenuOpen,          // before a pull-down list or a combo box opens
    MenuClose,         //
    TextTooLong,       // the field has refused typed text
    Paste,             // the field leaves the text to the window
    Commit,            // Return, instead of the default button; also a click elsewhere during in-place editing
    Cancel,            // Escape during in-place editing
};
