// The controls with which a dialog or a page edits a fill: a choice between none, one colour and a gradient, and the
// gradient's kind, direction and colours.
//
//   MVFillEditor fill_{fill};
//
//   fill_.Create(*this, kFill, {.title = "Заливка:"});     // in Build; its ids are kFill and the following ones
//   fill_.AddTo(rows);                                     // of the layout
//   fill_.UpdateControls();                                // in UpdateControls
//   if (fill_.OnCommand(id)) return;                       // in OnCommand
//
// What the user leaves alone stays exactly as it was.
#pragma once

#include <string>

#include "controls/painted/two_point_picker.h"
#include "editor_dialogs/fill/fill_button.h"
#include "editor_dialogs/fill/gradient_stop_bar.h"

class LGUILayoutTable;

class MVFillEditor {
public:
    explicit MVFillEditor(MVFill fill) : fill_(std::move(fill)) {}

    std::function<void()> onChange;  // called after the user has changed the fill

    struct Texts {
        std::string title;
        std::string none = {};  // caption of the choice "no fill"; empty: this choice isn't offered
        std::string remove = "Удалить";
    };
    void Create(LWindow& window, int firstId, const Texts& texts);
    void AddTo(LGUILayoutTable& rows);
    void FocusChoice();  // moves the keyboard focus to the selected choice
    void UpdateControls();
    bool OnCommand(int id);  // false for commands of other controls

    const MVFill& GetFill() const { return fill_; }
    void SetKind(int32_t kind);  // kinds that MVFill doesn't have deselect all choices

    enum Control {  // behind the first id
        kTitle,
        kNone,
        kSolid,
        kSolidSwatch,
        kGradient,
        kGradientSwatch,
        kType,
        kDirectionLabel,
        kDirection,
        kStopsLabel,
        kStops,
        kStopLabel,
        kStopSwatch,
        kRemoveStop,
        kControlCount,
    };

    int IdOf(Control control) const { return firstId_ + control; }

private:
    void CreateGradientControls(const Texts& texts);
    void AddChoices(LGUILayoutTable& table);
    void AddGradientControls(LGUILayoutTable& table);

    void ChooseSolidColor();
    void ChooseStopColor();
    void ChooseType();
    void Tell() const;
    void ShowGradient();
    void ShowStop();
    void StopsChanged();

    MVFill fill_;
    LWindow* window_ = nullptr;
    int firstId_ = 0;
    bool offersNone_ = false;

    MVFillButton solid_, gradient_{MVFillButton::Shows}, stop_;
    LTwoPointPicker direction_;
    MVGradientStopBar stops_;
};
