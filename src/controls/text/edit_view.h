// A text of many lines, plain or rich. CreateEditView makes one, GetEditView gives it back; what platform::TextView can
// do, it can. Positions count UTF-16 units.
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

    int maximumLength;  // the text stays shorter; TextTooLong is sent for what would make it longer

    void SetText(const std::string& text);
    void PasteText(const std::string& text);  // over the selection, and selects it
    void SetFormattedText(const LFormattedText& text);
    LFormattedText GetFormattedText() const;
    // RTF holds the forms of the paragraphs, too, which an LFormattedText leaves to whoever shows it.
    bool SetRtfText(const std::string& rtf);  // false: damaged, and only the part before the damage is there
    std::string GetRtfText() const;
    bool LoadText(const std::string& path);  // false: the file can't be read, and the text stays
    bool LoadRtfText(const std::string& path);

    // What the user has selected, or will type next. Where the selection holds several families or sizes, the answer
    // has none: "" and 0; bold and its kin are told of only when all of it is. `parts` is of TextView::Part.
    platform::TextStyle GetSelectionStyle() const;
    void SetSelectionStyle(unsigned parts, const platform::TextStyle& style);
    int GetAlignment() const { return paraAt(selection().start).align; }  // TextBox::Align
    void SetAlignment(int align);

    int GetLineCount() const;               // as the text has them, at least 1
    int GetLineLength(int position) const;  // of the line that it lies in, with its break
    bool isChanged = false;                 // by the user, since somebody set this back

    void SetBackgroundColor(LGuiColor color);  // the caret takes the opposite one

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
    platform::Range FindLink(int position) const;  // the web address there; its length is 0: there is none
    void ShowText(const LFormattedText& text, bool withParagraphs);
    LFormattedText CollectText(bool withParagraphs) const;

    const LEditFlags flags_;
    std::optional<platform::Range> keptSelection_;  // while the keyboard is elsewhere, until a click after the way back
    bool comesBack_ = false;
};
