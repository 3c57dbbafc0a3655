// Asks for one line of text.
//
//   std::string name = preset.name;
//   if (RunTextInputDialog(this, {.title = "Имя пресета", .placeholder = "Мой пресет"}, name)) preset.name = name;
#pragma once

#include <functional>
#include <string>

class LWindow;

struct LTextInputDialog {
    std::string title;
    std::string label = {};  // above the field; if empty, the title
    std::string placeholder = {};
    std::string okText = "OK";
    std::string helpTopic = {};  // empty if there is no help
    // May correct the text; returns false to keep the dialog open.
    std::function<bool(LWindow& dialog, std::string& text)> accept = {};
};

// If false, `text` hasn't changed.
bool RunTextInputDialog(LWindow* owner, const LTextInputDialog& dialog, std::string& text);

bool RenameObjectDialog(LWindow* owner, std::string& name);  // the name is never blank
