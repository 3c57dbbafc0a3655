// A window's controls, by id. Dialogs keep no pointers to their controls: each is a view inside the window's content
// whose tag is its id, and every operation finds it there. When there is no such control, or it is of another kind,
// setters do nothing and getters give 0 or an empty text; where an index is asked for, -1.
//
//   CreateStaticText(kSpeedLabel, "Скорость:");
//   CreateUpDownInput(kSpeed);
//   SetSpinRange(kSpeed, 1, 400);
//   SetSpinValue(kSpeed, speed);
//   ...
//   speed = GetSpinValue(kSpeed);
//
// A control sends its id as a command when it is used; SetControlCommandId binds other commands and other events. What
// the program sets sends nothing.
//
// This is a part of LWindow, so dialogs call these as their own. What belongs to a kind of control is declared here and
// defined in controls/, beside that control. There are the rarer operations, too: FindControl<LEditView>(id)->...
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "corelib/base/color.h"
#include "gui/commands.h"
#include "gui/keys.h"
#include "gui/windows/window_view.h"
#include "platform/image.h"
#include "platform/view.h"

class LEditView;
class LGuiFont;
class LListView;
class LMenu;
class LPaintContext;
class LTabView;
class LTreeView;
struct LListItem;

// The frame of a new control: out of sight until the layout gives it a place. Dialogs without a layout name the place
// when they create the control; like SetControlRect they mean the rectangle that the eye sees.
inline constexpr platform::Rect kUnplacedControl{0, -300, 500, 30};

struct LButtonFlags {
    enum Text { Left, Centred, BelowImage };

    int image = 0;        // the number of a picture, beside the title or alone
    bool toggle = false;  // stays down until it is pressed again
    bool flat = false;    // shows its frame only under the pointer; buttons with nothing but a picture always do
    Text text = Centred;
};

struct LStaticTextFormat {
    enum Align { Left, Centre, Right };
    enum VAlign { Top, Middle, Bottom };  // Top: in line with the text of a field beside it
    enum Cut { Wrap, CutMiddle, CutEnd };

    Align align = Left;
    VAlign valign = Top;
    Cut cut = Wrap;      // what doesn't fit goes to the next line, or gives way to dots
    bool bezel = false;  // looks like a field
};

struct LInputFlags {
    bool password = false, numberOnly = false, readOnly = false;
    LStaticTextFormat::Align align = LStaticTextFormat::Left;
};

struct LEditFlags {
    bool singleLine = false;  // line breaks become spaces
    bool readOnly = false, upperCase = false, lowerCase = false, digitsOnly = false;
    bool border = true, wrap = true;
    bool richText = false;      // what is pasted from another text keeps its styles
    bool detectsLinks = false;  // web addresses that are typed open at a click
    LStaticTextFormat::Align align = LStaticTextFormat::Left;
};

// A control with a field inside, which answers to the id that follows the control's unless another one has that.
class LFieldHolder {
public:
    virtual platform::View* GetFieldView() const = 0;

protected:
    ~LFieldHolder() = default;
};

struct LListColumn {
    enum Cell { Text, PullDown, Button };

    std::string title;
    int width = 10;  // in characters
    LStaticTextFormat::Align align = LStaticTextFormat::Left;
    bool stretches = false;  // shares what room is left over
    bool editable = false;
    Cell cell = Text;
};

struct LListFlags {
    bool checkBoxes = false;       // before the first column
    bool sortable = false;         // by a click on the header
    bool singleSelection = false;  // one row at most ...
    bool keepsSelection = false;   // ... and one at least, as far as the user goes
};

struct LTreeFlags {
    bool checkBoxes = false, editable = false;
};

class LWindowControls {
public:
    // All controls

    platform::View* FindControl(int id) const;
    template <class Kind>
    Kind* FindControl(int id) const {
        return dynamic_cast<Kind*>(FindControl(id));
    }
    void AddControl(int id, platform::Ref<platform::View> control);  // on top of the others
    void AddControl(int id, platform::Ref<platform::View> control, platform::Rect at);

    void ShowControl(int id, bool show);
    void ShowControlRange(int firstId, int lastId, bool show);
    void EnableControl(int id, bool enable);
    bool IsControlEnabled(int id) const;
    void SetControlCommandId(int id, int command, LControlEvent event = LControlEvent::Action);
    void SetDefaultControl(int id);                // has the keyboard; a button that acts answers Return
    int HitTestControl(platform::Point at) const;  // 0: none

    // The rectangle is the one that the eye sees: controls that draw inside their frame get a wider frame.
    void SetControlRect(int id, platform::Rect rect);
    platform::Rect GetControlRect(int id) const;

    // Sizes that texts take in the control's font; id 0: in that of labels. GetButtonWidth: as its title wants it.
    double GetButtonWidth(int id) const;
    double MeasurePushButtonWidth(const std::string& title) const;
    double MeasureLabelText(const std::string& text) const { return MeasureTextWidth(0, text); }
    double MeasureTextWidth(int id, const std::string& text) const;
    double MeasureTextHeight(int id, const std::string& text, double width) const;  // in lines of that width
    double GetControlTextWidth(int id) const;
    double GetControlTextHeight(int id, double width) const;
    std::string FitTextWithEllipsis(int id, const std::string& text, platform::Size room, bool wrap = false) const;
    void SetControlFont(int id, const LGuiFont& font);

    // With the key of the command that has the control's id.
    void SetToolTip(int id, const std::string& text, LShortcuts shortcuts = {});
    struct ToolTip {
        int id;
        const char* text;
    };
    void SetToolTips(std::span<const ToolTip> toolTips, LShortcuts shortcuts = {});

    // A tip that points at the control or the place, until the user presses or types something. One a window.
    void ShowBubbleTip(int id, const std::string& text, const std::string& title = {});
    void ShowWindowBubbleTip(const std::string& text, platform::Point onScreen);
    void HideBubbleTip();

    void ShowPopupMenuBelowControl(const LMenu& menu, int id);

    // Buttons

    void CreateButton(int id, const std::string& title, const LButtonFlags& flags = {},
                      platform::Rect at = kUnplacedControl);
    void CreateDropDownButton(int id, int arrowCommand, const std::string& title, const LButtonFlags& flags = {},
                              platform::Rect at = kUnplacedControl);  // with an arrow that opens a menu
    void CreateOkCancelButtons(bool help = true);
    void CreateOkButton(const std::string& title = "OK", platform::Rect at = kUnplacedControl);
    void CreateCancelButton(const std::string& title = "Отмена", platform::Rect at = kUnplacedControl);
    void CreateHelpButton(platform::Rect at = kUnplacedControl);
    void CreateCommandLinkButton(int id, const std::string& title, const std::string& note,
                                 platform::Rect at = kUnplacedControl);  // a choice that explains itself
    platform::Size GetCommandLinkButtonSize(int id) const;
    void CreateCheckBox(int id, const std::string& title, platform::Rect at = kUnplacedControl);
    void BeginRadioGroup();  // those that follow exclude one another; a group box begins one, too
    void CreateRadioButton(int id, const std::string& title, platform::Rect at = kUnplacedControl);

    void SetDefaultButton(int id);  // answers Return
    void SetCancelButton(int id);   // answers Escape
    void SetButtonText(int id, const std::string& title);
    void SetButtonImage(int id, int picture);
    void SetButtonImage(int id, const platform::Image& image);
    void SetCheck(int id, bool on);
    bool IsChecked(int id) const;
    // Paints the whole button in place of the usual looks, in points from its top left.
    void SetButtonPainter(int id, std::function<void(LPaintContext& context, int id)> paint);

    // Texts, links, images, frames

    void CreateStaticText(int id, const std::string& text, const LStaticTextFormat& format = {},
                          platform::Rect at = kUnplacedControl);
    void CreateHyperLink(int id, const std::string& text, const std::string& url = {},
                         platform::Rect at = kUnplacedControl);  // without an address it sends its id
    void SetStaticText(int id, const std::string& text);         // of links, too
    std::string GetLabelText(int id) const;                      // of texts, links and buttons
    void SetStaticTextColor(int id, LGuiColor color);
    void SetStaticTextBackground(int id, LGuiColorAlpha color);  // alpha 0: none
    void SetHyperLinkUrl(int id, const std::string& url);

    void CreateImageControl(int id, int picture,
                            platform::Rect at = kUnplacedControl);  // without a size: the picture's
    void SetImage(int id, const platform::Image& image);
    void CreateGroupBox(int id, const std::string& title, platform::Rect at = kUnplacedControl);  // below the others
    void CreateSeparator(int id, platform::Rect at = kUnplacedControl);

    // Fields. What these do to them, they do to combo boxes, numbers with arrows and text views, too.

    void CreateEdit(int id, const LInputFlags& flags = {}, platform::Rect at = kUnplacedControl);
    void SetControlText(int id, const std::string& text);
    std::string GetEditText(int id) const;
    bool IsTextInput(int id) const;   // people can type there
    bool IsFocusRichText() const;     // the keyboard is in a text with styles
    int GetEditNumber(int id) const;  // 0: it begins with none
    void SetInputPrompt(int id, const std::string& text);
    void SetMaxTextLength(int id, int characters);
    void SetEditFilter(int id, std::function<bool(const std::string& text)> accepts);  // asked for every change
    void SelectAllText(int id);
    void SelectEditText(int id, int first, int last);     // both included
    void PasteEditText(int id, const std::string& text);  // over the selection, and selects it

    void CreateEditView(int id, const LEditFlags& flags = {}, platform::Rect at = kUnplacedControl);
    LEditView* GetEditView(int id) const;  // what can be done to its text is its own; null: none

    // Numbers with arrows

    void CreateUpDownInput(int id, const LInputFlags& flags = {}, platform::Rect at = kUnplacedControl);
    void SetSpinRange(int id, double minimum, double maximum, double step = 1, int decimalPlaces = 0);
    void SetSpinValue(int id, double value);
    int GetSpinValue(int id) const;  // within the range, whatever has been typed
    double GetDecimalValue(int id) const;
    bool IsSpinValueInRange(int id) const;

    // Pull-down lists. Items are counted from 0, separators aren't.

    void CreatePullDownList(int id, platform::Rect at = kUnplacedControl);
    int AddPullDownListItem(int id, const std::string& title, int64_t data = -1);
    void AddPullDownItems(int id, const std::vector<std::string>& titles);
    void AddPullDownSeparator(int id);
    void InsertPullDownSeparator(int id, int index);  // behind the item
    void ClearPullDownSeparators(int id);
    void DeletePullDownItem(int id, int index);
    void ClearPullDownList(int id);
    int GetPullDownItemCount(int id) const;
    void SetPullDownSelection(int id, int index);
    int GetPullDownSelection(int id) const;
    void SelectPullDownText(int id, const std::string& title);  // the first item when none has it
    std::string GetPullDownText(int id) const;                  // of the chosen item
    int GetPullDownNumber(int id) const;
    std::string GetPullDownItemText(int id, int index) const;
    int64_t GetPullDownItemData(int id, int index) const;
    int FindPullDownItem(int id, const std::string& title) const;
    int FindPullDownItemByData(int id, int64_t data) const;
    bool IsPullDownMenuOpen(int id) const;
    void FillFontFamilyList(int id);  // each in its own letters

    // Combo boxes: fields with a list. What was typed joins the list.

    void CreateComboBox(int id, platform::Rect at = kUnplacedControl);
    void SetComboNumeric(int id);
    int AddComboItem(int id, const std::string& text, int64_t data = 0);  // one that is there already stays
    void AddComboItems(int id, const std::vector<std::string>& texts);
    int AddComboItemWithImage(int id, const std::string& text, int picture, int pictureWhileChosen = 0,
                              int64_t data = 0);  // pictures by number
    int InsertComboItem(int id, int index, const std::string& text);
    void DeleteComboItem(int id, int index);
    int GetComboItemCount(int id) const;
    void SetComboSelection(int id, int index);
    int GetComboSelection(int id) const;
    void SetComboItemData(int id, int index, int64_t data);
    int64_t GetComboItemData(int id, int index) const;
    int FindComboItem(int id, const std::string& text) const;

    // Sliders and bars

    void CreateTrackBar(int id, bool showsValue = false, platform::Rect at = kUnplacedControl);
    void CreateVolumeSlider(int id, int quietPicture, int loudPicture, platform::Rect at = kUnplacedControl);
    void SetTrackBarRange(int id, int minimum, int maximum);
    void SetTrackBarPos(int id, int position);
    int GetTrackBarPos(int id) const;
    void SetTrackBarKnobThickness(int id, double points);

    void CreateDBEdit(int id, platform::Rect at = kUnplacedControl);  // a gain, from -36 to 12 decibels
    void SetDBEditValue(int id, int decibels);
    int GetDBEditValue(int id) const;

    void CreateScrollBar(int id, platform::Rect at = kUnplacedControl);
    void SetScrollBarRange(int id, int minimum, int maximum);
    void SetScrollBarThumbSize(int id, int size);  // how much of the range shows
    void SetScrollBarPos(int id, int position);
    int GetScrollBarPos(int id) const;

    void CreateProgressBar(int id, platform::Rect at = kUnplacedControl);
    void SetProgressPos(int id, double fraction);
    void SetProgressIndeterminate(int id, bool on);  // moves without telling how far it is

    // Pages and dates

    LTabView* CreateTabView(int id, platform::Rect at = kUnplacedControl);  // null: the window is gone
    void CreateDateTime(int id, platform::Rect at = kUnplacedControl);      // now
    void SetDateTime(int id, int64_t unixSeconds);
    int64_t GetDateTime(int id) const;

    // Lists. Rows are counted from 0 as they show, columns from 0 as they are given here, wherever the user moves them.
    // Here and in trees SelectionChange is sent for what the program selects, too.

    void CreateListView(int id, const std::vector<LListColumn>& columns, const LListFlags& flags = {},
                        platform::Rect at = kUnplacedControl);
    LListView* GetListView(int id) const;                          // what else it can do is its own; null: none
    void SetListViewDefaultText(int id, const std::string& text);  // shows while there are no rows
    void SetListViewImages(int id, const std::vector<int>& pictures);
    int AddListViewRow(int id, std::vector<std::string> texts, int64_t data = 0, int image = -1);
    void SetListItemText(int id, int row, int column, const std::string& text);
    std::string GetListItemText(int id, int row, int column = 0) const;
    int64_t GetListViewItemData(int id, int row) const;
    int GetListViewRowCount(int id) const;
    void DeleteListViewRow(int id, int row);
    void DeleteAllListViewRows(int id);

    void SelectListRow(int id, int row);  // alone, and scrolls to it; -1: none
    void SetListViewRowSelected(int id, int row, bool select);
    void SelectAllListViewRows(int id);
    int GetListViewSelection(int id) const;  // the first selected row
    std::vector<int> GetSelectedListRows(int id) const;
    bool IsListViewRowSelected(int id, int row) const;

    // Trees. Items stand in the order of their names, each in its parent or, without one, on the top level.

    void CreateTreeView(int id, const LTreeFlags& flags = {}, platform::Rect at = kUnplacedControl);
    LTreeView* GetTreeView(int id) const;
    void SetTreeViewImages(int id, const std::vector<int>& pictures);
    LListItem* AddTreeItem(int id, LListItem* parent, const std::string& text, int64_t data = 0, int image = -1);
    bool DeleteTreeItem(int id, LListItem* item);
    void DeleteAllTreeItems(int id);
    int GetTreeItemCount(int id) const;        // those in closed items, too
    LListItem* GetTreeViewRoot(int id) const;  // the first item
    LListItem* GetSelectedTreeItem(int id) const;
    void SelectTreeItem(int id, LListItem* item);  // opens what it lies in, and scrolls to it
    void ExpandTreeItem(int id, LListItem* item);

    // A field that shows only while something is renamed in place. Meanwhile the rest of the window and the menu take
    // no input. Return and a click elsewhere send its Commit command, Escape its Cancel command; both are yours to
    // answer with EndInPlaceEdit.

    void PrepareInPlaceEdit(int id);  // hides it
    void BeginInPlaceEdit(int id);
    void EndInPlaceEdit(int id);
    void DisableInPlaceEdit(int id);  // ends it, and no other begins until it is prepared again

protected:
    LWindowControls() = default;
    ~LWindowControls() = default;

    platform::Ref<LWindowView> view_;  // the content; null while the window doesn't exist

private:
    int radioGroup_ = 0;  // of the next radio button
};

// The first control with that id: among the view's children, then among its siblings.
platform::View* FindControlById(const platform::View& view, int id);
