// The controls of a window. Dialogs don't keep pointers to them: every operation finds the control by its id. If there
// is no such control, or it is of another kind, setters do nothing, and getters return 0, an empty text, or -1 instead
// of an index.
//
//   CreateStaticText(kSpeedLabel, "Скорость:");
//   CreateUpDownInput(kSpeed);
//   SetSpinRange(kSpeed, 1, 400);
//   SetSpinValue(kSpeed, speed);
//   ...
//   speed = GetSpinValue(kSpeed);
//
// When the user changes or presses a control, it sends its id as a command. SetControlCommandId sets another command,
// or commands for other events. Changes by the program send nothing.
//
// LWindow derives from this class. The operations for a kind of control are defined in controls/, beside that control.
// Its own class has more of them, which dialogs rarely need: FindControl<LEditView>(id)->...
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

// The place of a new control, outside the window until the layout moves it. Dialogs without a layout give the place
// when they create the control. It is the visible rectangle, as for SetControlRect.
inline constexpr platform::Rect kUnplacedControl{0, -300, 500, 30};

struct LButtonFlags {
    enum Text { Left, Centred, BelowImage };

    int image = 0;        // the number of a picture, beside the title or alone
    bool toggle = false;  // stays down until it is pressed again
    bool flat = false;    // has a frame only under the pointer, like all buttons without a title
    Text text = Centred;
};

struct LStaticTextFormat {
    enum Align { Left, Centre, Right };
    enum VAlign { Top, Middle, Bottom };  // Top: on the same line as the text of a field beside it
    enum Cut { Wrap, CutMiddle, CutEnd };

    Align align = Left;
    VAlign valign = Top;
    Cut cut = Wrap;      // long texts are wrapped, or cut with dots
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
    bool richText = false;      // pasted texts keep their styles
    bool detectsLinks = false;  // makes links of typed web addresses
    LStaticTextFormat::Align align = LStaticTextFormat::Left;
};

// A control that contains a field. The field has the next id, unless another control uses that.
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
    bool stretches = false;  // takes a share of the free width
    bool editable = false;
    Cell cell = Text;
};

struct LListFlags {
    bool checkBoxes = false;       // before the first column
    bool sortable = false;         // by a click on the header
    bool singleSelection = false;  // at most one row
    bool keepsSelection = false;   // the user can't deselect the last row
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
    void SetDefaultControl(int id);                // gives it the focus; a button is pressed by Return instead
    int HitTestControl(platform::Point at) const;  // 0 if there is none

    // The visible rectangle. The frame of some controls is larger than that.
    void SetControlRect(int id, platform::Rect rect);
    platform::Rect GetControlRect(int id) const;

    // The sizes of texts in the control's font; 0 stands for the font of labels. GetButtonWidth returns the width that
    // a button needs for its title.
    double GetButtonWidth(int id) const;
    double MeasurePushButtonWidth(const std::string& title) const;
    double MeasureLabelText(const std::string& text) const { return MeasureTextWidth(0, text); }
    double MeasureTextWidth(int id, const std::string& text) const;
    double MeasureTextHeight(int id, const std::string& text, double width) const;  // wrapped at the width
    double GetControlTextWidth(int id) const;
    double GetControlTextHeight(int id, double width) const;
    std::string FitTextWithEllipsis(int id, const std::string& text, platform::Size room, bool wrap = false) const;
    void SetControlFont(int id, const LGuiFont& font);

    // The tool tip also shows the shortcut of the command with the control's id.
    void SetToolTip(int id, const std::string& text, LShortcuts shortcuts = {});
    struct ToolTip {
        int id;
        const char* text;
    };
    void SetToolTips(std::span<const ToolTip> toolTips, LShortcuts shortcuts = {});

    // A tip that points at a control or a position until the user clicks or types. A window has only one at a time.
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
                                 platform::Rect at = kUnplacedControl);  // a large button with an explanation
    platform::Size GetCommandLinkButtonSize(int id) const;
    void CreateCheckBox(int id, const std::string& title, platform::Rect at = kUnplacedControl);
    void BeginRadioGroup();  // for the following radio buttons; a group box begins one, too
    void CreateRadioButton(int id, const std::string& title, platform::Rect at = kUnplacedControl);

    void SetDefaultButton(int id);  // Return presses the button
    void SetCancelButton(int id);   // Escape presses the button
    void SetButtonText(int id, const std::string& title);
    void SetButtonImage(int id, int picture);
    void SetButtonImage(int id, const platform::Image& image);
    void SetCheck(int id, bool on);
    bool IsChecked(int id) const;
    // Replaces the usual painting of the button. Positions are in points from its top left.
    void SetButtonPainter(int id, std::function<void(LPaintContext& context, int id)> paint);

    // Texts, links, images, frames

    void CreateStaticText(int id, const std::string& text, const LStaticTextFormat& format = {},
                          platform::Rect at = kUnplacedControl);
    void CreateHyperLink(int id, const std::string& text, const std::string& url = {},
                         platform::Rect at = kUnplacedControl);  // without an address it sends its id as a command
    void SetStaticText(int id, const std::string& text);         // of links, too
    std::string GetLabelText(int id) const;                      // of texts, links and buttons
    void SetStaticTextColor(int id, LGuiColor color);
    void SetStaticTextBackground(int id, LGuiColorAlpha color);  // alpha 0 removes the background
    void SetHyperLinkUrl(int id, const std::string& url);

    // Without a size in `at`, the control is as large as the picture.
    void CreateImageControl(int id, int picture, platform::Rect at = kUnplacedControl);
    void SetImage(int id, const platform::Image& image);
    // Placed below the other controls.
    void CreateGroupBox(int id, const std::string& title, platform::Rect at = kUnplacedControl);
    void CreateSeparator(int id, platform::Rect at = kUnplacedControl);

    // Fields. Most of these operations also work for combo boxes, numbers with arrows and text views.

    void CreateEdit(int id, const LInputFlags& flags = {}, platform::Rect at = kUnplacedControl);
    void SetControlText(int id, const std::string& text);
    std::string GetEditText(int id) const;
    bool IsTextInput(int id) const;   // true if the user can type into the control
    bool IsFocusRichText() const;     // true if the user is typing into a text with styles
    int GetEditNumber(int id) const;  // 0 if the text doesn't begin with a number
    void SetInputPrompt(int id, const std::string& text);
    void SetMaxTextLength(int id, int characters);
    // Called for every change by the user.
    void SetEditFilter(int id, std::function<bool(const std::string& text)> accepts);
    void SelectAllText(int id);
    void SelectEditText(int id, int first, int last);     // `first` and `last` are included
    void PasteEditText(int id, const std::string& text);  // replaces the selection, and selects the new text

    void CreateEditView(int id, const LEditFlags& flags = {}, platform::Rect at = kUnplacedControl);
    LEditView* GetEditView(int id) const;  // for more operations; null if there is no such control

    // Numbers with arrows

    void CreateUpDownInput(int id, const LInputFlags& flags = {}, platform::Rect at = kUnplacedControl);
    void SetSpinRange(int id, double minimum, double maximum, double step = 1, int decimalPlaces = 0);
    void SetSpinValue(int id, double value);
    int GetSpinValue(int id) const;  // limited to the range
    double GetDecimalValue(int id) const;
    bool IsSpinValueInRange(int id) const;

    // Pull-down lists. Items are counted from 0, separators aren't.

    void CreatePullDownList(int id, platform::Rect at = kUnplacedControl);
    int AddPullDownListItem(int id, const std::string& title, int64_t data = -1);
    void AddPullDownItems(int id, const std::vector<std::string>& titles);
    void AddPullDownSeparator(int id);
    void InsertPullDownSeparator(int id, int index);  // after the item
    void ClearPullDownSeparators(int id);
    void DeletePullDownItem(int id, int index);
    void ClearPullDownList(int id);
    int GetPullDownItemCount(int id) const;
    void SetPullDownSelection(int id, int index);
    int GetPullDownSelection(int id) const;
    void SelectPullDownText(int id, const std::string& title);  // selects the first item if none has this title
    std::string GetPullDownText(int id) const;                  // of the chosen item
    int GetPullDownNumber(int id) const;
    std::string GetPullDownItemText(int id, int index) const;
    int64_t GetPullDownItemData(int id, int index) const;
    int FindPullDownItem(int id, const std::string& title) const;
    int FindPullDownItemByData(int id, int64_t data) const;
    bool IsPullDownMenuOpen(int id) const;
    void FillFontFamilyList(int id);  // each name in its own font

    // Combo boxes: fields with a list. Typed texts are added to the list.

    void CreateComboBox(int id, platform::Rect at = kUnplacedControl);
    void SetComboNumeric(int id);
    int AddComboItem(int id, const std::string& text, int64_t data = 0);  // unless it is there already
    void AddComboItems(int id, const std::vector<std::string>& texts);
    int AddComboItemWithImage(int id, const std::string& text, int picture, int pictureWhileChosen = 0,
                              int64_t data = 0);  // the pictures are given by their numbers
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
    void SetScrollBarThumbSize(int id, int size);  // the visible part of the range
    void SetScrollBarPos(int id, int position);
    int GetScrollBarPos(int id) const;

    void CreateProgressBar(int id, platform::Rect at = kUnplacedControl);
    void SetProgressPos(int id, double fraction);
    void SetProgressIndeterminate(int id, bool on);  // shows that work goes on, without a percentage

    // Pages and dates

    LTabView* CreateTabView(int id, platform::Rect at = kUnplacedControl);  // null if the window was closed
    void CreateDateTime(int id, platform::Rect at = kUnplacedControl);      // initially shows the current time
    void SetDateTime(int id, int64_t unixSeconds);
    int64_t GetDateTime(int id) const;

    // Lists. Rows are counted from 0 in their visible order, columns in the order in which they were created. Lists and
    // trees also send SelectionChange if the program changes the selection.

    void CreateListView(int id, const std::vector<LListColumn>& columns, const LListFlags& flags = {},
                        platform::Rect at = kUnplacedControl);
    LListView* GetListView(int id) const;  // for more operations; null if there is no such control
    void SetListViewDefaultText(int id, const std::string& text);  // visible while there are no rows
    void SetListViewImages(int id, const std::vector<int>& pictures);
    int AddListViewRow(int id, std::vector<std::string> texts, int64_t data = 0, int image = -1);
    void SetListItemText(int id, int row, int column, const std::string& text);
    std::string GetListItemText(int id, int row, int column = 0) const;
    int64_t GetListViewItemData(int id, int row) const;
    int GetListViewRowCount(int id) const;
    void DeleteListViewRow(int id, int row);
    void DeleteAllListViewRows(int id);

    void SelectListRow(int id, int row);  // selects only this row, and scrolls to it; -1 selects none
    void SetListViewRowSelected(int id, int row, bool select);
    void SelectAllListViewRows(int id);
    int GetListViewSelection(int id) const;  // the first selected row
    std::vector<int> GetSelectedListRows(int id) const;
    bool IsListViewRowSelected(int id, int row) const;

    // Trees. Items are sorted by name. An item without a parent is on the top level.

    void CreateTreeView(int id, const LTreeFlags& flags = {}, platform::Rect at = kUnplacedControl);
    LTreeView* GetTreeView(int id) const;
    void SetTreeViewImages(int id, const std::vector<int>& pictures);
    LListItem* AddTreeItem(int id, LListItem* parent, const std::string& text, int64_t data = 0, int image = -1);
    bool DeleteTreeItem(int id, LListItem* item);
    void DeleteAllTreeItems(int id);
    int GetTreeItemCount(int id) const;        // includes the items inside collapsed ones
    LListItem* GetTreeViewRoot(int id) const;  // the first item
    LListItem* GetSelectedTreeItem(int id) const;
    void SelectTreeItem(int id, LListItem* item);  // expands the items around it, and scrolls to it
    void ExpandTreeItem(int id, LListItem* item);

    // A field for renaming something in place. While it is visible, the rest of the window and the menu are disabled.
    // Return or a click elsewhere sends its Commit command, and Escape sends its Cancel command. In both cases call
    // EndInPlaceEdit.

    void PrepareInPlaceEdit(int id);  // hides it
    void BeginInPlaceEdit(int id);
    void EndInPlaceEdit(int id);
    void DisableInPlaceEdit(int id);  // ends it; the next one needs PrepareInPlaceEdit first

protected:
    LWindowControls() = default;
    ~LWindowControls() = default;

    platform::Ref<LWindowView> view_;  // the content; null while the window is closed

private:
    int radioGroup_ = 0;  // of the next radio button
};

// The first control with that id: among the view's children, then among its siblings.
platform::View* FindControlById(const platform::View& view, int id);
