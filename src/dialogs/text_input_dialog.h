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
    std::string label = {};  // above the field; empty: the title
    std::string placeholder = {};
    std::string okText = "OK";
    std::string helpTopic = {};                                           // empty: there is no help
    std::function<bool(LWindow& dialog, std::string& text)> accept = {};  // false: stays open; may correct the text
};

bool RunTextInputDialog(LWindow* owner, const LTextInputDialog& dialog, std::string& text);  // false: text is as before

bool RenameObjectDialog(LWindow* owner, std::string& name);  // never blank
