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

    std::function<void()> onChange;  // by the user

    struct Texts {
        std::string title;
        std::string none = {};  // of that choice; empty: there is none
        std::string remove = "Удалить";
    };
    void Create(LWindow& window, int firstId, const Texts& texts);
    void AddTo(LGUILayoutTable& rows);
    void FocusChoice();  // gives the keyboard to the one that is on
    void UpdateControls();
    bool OnCommand(int id);  // true: it was one of its own

    const MVFill& GetFill() const { return fill_; }
    void SetKind(int32_t kind);  // any other than those of MVFill: none of its choices is on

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
