// A text of several lines, plain or with styles. Create it by CreateEditView, and find it by GetEditView. See
// platform::TextView for more operations. Positions count UTF-16 units.
#pragma once

#include <optional>
#include <string>

#include "controls/text/text_control.h"
#include "corelib/base/color.h"
#include "gui/windows/window_controls.h"
#include "platform/textcontrols.h"

class LFormattedText;

class LEditView : public LTextControl<platform::TextView> {
public:
    explicit LEditView(const LEditFlags& flags = {});

    int maximumLength;  // TextTooLong is sent for typed text that would exceed it

    void SetText(const std::string& text);
    void PasteText(const std::string& text);  // replaces the selection, and selects the new text
    void SetFormattedText(const LFormattedText& text);
    LFormattedText GetFormattedText() const;
    // RTF also contains the formats of paragraphs, which an LFormattedText doesn't.
    bool SetRtfText(const std::string& rtf);  // false if it is damaged; only its first part is shown then
    std::string GetRtfText() const;
    bool LoadText(const std::string& path);  // false if the file can't be read; keeps the old text
    bool LoadRtfText(const std::string& path);

    // The style of the selection, or of the text that is typed next. If the selection has several font families or
    // sizes, they are "" and 0. Bold and the like are set only if all of it has them. `parts` are of TextView::Part.
    platform::TextStyle GetSelectionStyle() const;
    void SetSelectionStyle(unsigned parts, const platform::TextStyle& style);
    bool IsSelectionSameCharProperties() const;                           // true if the whole selection has one style
    int GetAlignment() const { return paraAt(selection().start).align; }  // a value of TextBox::Align
    void SetAlignment(int align);

    int GetLineCount() const;               // counts lines without wrapping; at least 1
    int GetLineLength(int position) const;  // of the line at that position, with its line break
    bool isChanged = false;                 // set when the user changes the text; reset it yourself

    void SetBackgroundColor(LGuiColor color);  // the caret gets the opposite colour

protected:
    ~LEditView() override;
    bool accepts(platform::Range replaced, std::string& replacement) override;
    void changed() override;
    platform::Range selecting(platform::Range from, platform::Range to) override;
    void selected() override { Send(LControlEvent::SelectionChange); }
    bool command(CommandKey key) override;
    bool mouse(const platform::MouseEvent& event) override;
    bool key(const platform::KeyEvent& event) override;
    void focusGained() override;
    void focusLost() override;

private:
    platform::Range FindLink(int position) const;  // the web address at this position; empty if there is none
    void ShowText(const LFormattedText& text, bool withParagraphs);
    LFormattedText CollectText(bool withParagraphs) const;

    const LEditFlags flags_;
    int fractionStart_ = -1;  // where a decimal point was typed into a whole number: it isn't followed by digits there
    // Kept while another control has the keyboard, and until the next click.
    std::optional<platform::Range> keptSelection_;
    bool comesBack_ = false;
};
