/*
 * Creates, arranges and runs the controls that edit a fill. The member fill_ is the state, and the
 * swatches, direction picker and stop bar show parts of it. User actions arrive either as
 * commands, whose ids count from the first id, or through callbacks of the painted controls. An
 * edit changes fill_, updates the controls that depend on it and ends in Tell, whereas SetKind
 * alone doesn't notify the owner. Create has to run before the other methods that use the window,
 * because it stores the window and the first id.
 */
#include "editor_dialogs/fill/fill_editor.h"

#include <algorithm>

#include "dialogs/file_panels.h"
#include "gui/layout/layout.h"
#include "gui/units.h"
#include "gui/windows/window.h"
#include "platform/look.h"

namespace {

constexpr double kRowHeight = platform::look::kHeight, kLineGap = UnitY(0.47);
constexpr double kSwatchWidth = 60, kTypeWidth = 120;

// Both controls have margins for their handles. These are subtracted, so that the square and the bar align with each
// other and with the controls beside them.
constexpr double kPickerMargin = 6, kStopsMargin = 8, kSquare = 130;
// The direction picker is 130 + 2 * 6 = 142 on each side, and the stop bar is 130 + 2 * 8 = 146
// high. Without their margins both measure 130.
constexpr double kPickerSize = kSquare + 2 * kPickerMargin, kStopsWidth = 44;
constexpr platform::Point kLinearStart{0, 0.5}, kRadialStart{0.5, 0.5};

// Returns true if the user has chosen another colour.
bool ChooseOther(LWindow* window, MVColor& color) {
    LGuiColor chosen = color.ToGuiColor();
    // The colours are compared in the form that the colour dialog uses. If the user cancels or
    // confirms the same colour, the stored value isn't written, so converting it back and forth
    // can't alter it.
    if (!ChooseColor(window, chosen) || chosen == color.ToGuiColor()) return false;
    color = MVColor::FromGuiColor(chosen);
    return true;
}

}  // namespace

// Building

void MVFillEditor::Create(LWindow& window, int firstId, const Texts& texts) {
    // Set first, because IdOf and the methods called below depend on these members.
    window_ = &window;
    firstId_ = firstId;
    offersNone_ = !texts.none.empty();
    window.CreateStaticText(IdOf(kTitle), texts.title);
    window.BeginRadioGroup();
    if (offersNone_) window.CreateRadioButton(IdOf(kNone), texts.none);
    window.CreateRadioButton(IdOf(kSolid), "Сплошная");
    window.CreateRadioButton(IdOf(kGradient), "Градиент");

    // The callbacks capture this, so the editor must stay at the same address and live as long as
    // its controls can call them.
    solid_.onClick = [this] { ChooseSolidColor(); };
    solid_.SetColor(fill_.color);
    solid_.Attach(window, IdOf(kSolidSwatch));
    gradient_.onClick = [this] {
        SetKind(MVFill::Gradient);
        Tell();
    };
    gradient_.Attach(window, IdOf(kGradientSwatch));
    CreateGradientControls(texts);
    window.SetToolTip(IdOf(kSolidSwatch), "Цвет заливки");
    window.SetToolTip(IdOf(kGradientSwatch), "Цвет градиента");
    window.SetToolTip(IdOf(kStopSwatch), "Цвет заливки");
    // Needs all controls to exist, as it checks the radio buttons and enables or disables the
    // rest.
    SetKind(fill_.kind);
}

void MVFillEditor::CreateGradientControls(const Texts& texts) {
    LWindow& window = *window_;
    const MVGradient& gradient = fill_.gradient;
    window.CreatePullDownList(IdOf(kType));
    window.AddPullDownItems(IdOf(kType), {"Линейн.", "Радиальная"});
    // Any type other than 0 is shown as radial, without changing the stored number.
    window.SetPullDownSelection(IdOf(kType), gradient.type == 0 ? 0 : 1);

    window.CreateStaticText(IdOf(kDirectionLabel), "Направление:");
    // The callback is still empty here, so showing the stored points can't count as an edit and
    // overwrite them.
    direction_.SetPoints({gradient.fromX, gradient.fromY}, {gradient.toX, gradient.toY});
    direction_.onChange = [this] {
        MVGradient& changed = fill_.gradient;
        const platform::Point from = direction_.GetStart(), to = direction_.GetEnd();
        changed.fromX = static_cast<float>(from.x);
        changed.fromY = static_cast<float>(from.y);
        changed.toX = static_cast<float>(to.x);
        changed.toY = static_cast<float>(to.y);
        // The side values are dropped with the old direction. A gradient whose direction and type
        // the user leaves alone keeps them.
        changed.sideX = changed.sideY = 0;
        ShowGradient();
        Tell();
    };
    direction_.Attach(window, IdOf(kDirection));

    window.CreateStaticText(IdOf(kStopsLabel), "Точки:");
    stops_.SetGradientStops(gradient.stops);
    // Selecting a stop only changes what is shown. Changing or removing one also writes the stops
    // to the fill and notifies the owner.
    stops_.onSelect = [this] { ShowStop(); };
    stops_.onChange = stops_.onRemove = [this] { StopsChanged(); };
    stops_.onOpen = [this] { ChooseStopColor(); };
    stops_.Attach(window, IdOf(kStops));

    window.CreateStaticText(IdOf(kStopLabel), "Точка:");
    stop_.onClick = [this] { ChooseStopColor(); };
    stop_.Attach(window, IdOf(kStopSwatch));
    window.CreateButton(IdOf(kRemoveStop), texts.remove);
    // These come last: ShowStop fills the stop's swatch and updates the enabled state of controls
    // up to the remove button, which has just been created.
    ShowGradient();
    ShowStop();
}

void MVFillEditor::AddTo(LGUILayoutTable& rows) {
    AddChoices(rows.AddTable({.verticalWeight = 0}));
    rows.AddSpacer({.height = UnitY(0.94), .verticalWeight = 0});
    AddGradientControls(rows.AddTable({.verticalWeight = 0}));
}

// The title is to the left of the first choice.
void MVFillEditor::AddChoices(LGUILayoutTable& table) {
    const LLayoutSize title{window_->GetControlTextWidth(IdOf(kTitle)), kRowHeight, 0, 0};
    // The radio buttons share the largest width, so that the swatches behind them line up.
    double radioWidth = 0;
    for (const Control choice : {kNone, kSolid, kGradient}) {
        radioWidth = std::max(radioWidth, window_->GetButtonWidth(IdOf(choice)));
    }
    const LLayoutSize radio{radioWidth, kRowHeight, 0, 0}, swatch{kSwatchWidth, kRowHeight, 0, 0};
    const LLayoutSize gap{kButtonGap, 0, 0, 0}, rest{.verticalWeight = 0};
    const auto addRow = [&](Control choice, bool isFirst) {
        if (!isFirst) {
            table.NewRow();
            table.AddSpacer({.height = kLineGap, .verticalWeight = 0});
            table.NewRow();
        }
        // Rows without the title get a spacer of the same size, which keeps the columns aligned.
        // AddSpacer returns nothing, and the cast makes both branches void, as the conditional
        // operator requires here.
        isFirst ? (void)table.AddControl(IdOf(kTitle), title) : table.AddSpacer(title);
        table.AddSpacer(gap);
        table.AddControl(IdOf(choice), radio);
        table.AddSpacer(gap);
    };
    // Exactly one row is the first and carries the title: "no fill" if it is offered, otherwise
    // the solid colour.
    if (offersNone_) addRow(kNone, true);
    addRow(kSolid, !offersNone_);
    table.AddControl(IdOf(kSolidSwatch), swatch);
    addRow(kGradient, false);
    table.AddControl(IdOf(kGradientSwatch), swatch);
    table.AddSpacer(gap);
    table.AddControl(IdOf(kType), {kTypeWidth, kRowHeight, 0, 0});
    table.AddSpacer(rest);
}

// Two columns with labels above, and the controls of the selected colour beside them.
void MVFillEditor::AddGradientControls(LGUILayoutTable& table) {
    const auto label = [&](Control control) {
        return LLayoutSize{window_->GetControlTextWidth(IdOf(control)), kRowHeight, 0, 0, LLayoutSize::Start};
    };
    const LLayoutSize gap{2 * kButtonGap, 0, 0, 0};
    // Moves the picker 6 to the left, so that its square rather than its handle margin meets the
    // edge. The label above it is moved back by the same 6.
    table.margins.l = -kPickerMargin;
    LGUILayoutTable& direction =
        table.AddTable({.horizontalWeight = 0, .verticalWeight = 0, .horizontalAlign = LLayoutSize::Start});
    direction.margins.l = kPickerMargin;
    direction.AddControl(IdOf(kDirectionLabel), label(kDirectionLabel));
    table.AddSpacer(gap);
    table.AddControl(IdOf(kStopsLabel), label(kStopsLabel));
    table.AddSpacer(gap);
    table.AddControl(IdOf(kStopLabel), label(kStopLabel));
    table.AddSpacer({.verticalWeight = 0});
    table.NewRow();
    table.AddControl(IdOf(kDirection), {kPickerSize, kPickerSize, 0, 0});
    table.AddSpacer(gap);
    table.AddControl(IdOf(kStops), {kStopsWidth, kSquare + 2 * kStopsMargin, 0, 0, LLayoutSize::Start});
    table.AddSpacer(gap);
    LGUILayoutTable& stop = table.AddChildBox({.horizontalWeight = 0, .verticalWeight = 0});
    // The stop bar has the same 8 above it for its handles, so the swatch starts level with the
    // bar itself.
    stop.margins.t = kStopsMargin;
    stop.AddControl(IdOf(kStopSwatch), {kSwatchWidth, kRowHeight, 0, 0, LLayoutSize::Start});
    stop.AddSpacer({.height = kLineGap, .verticalWeight = 0});
    stop.AddControl(IdOf(kRemoveStop), {std::max(kSwatchWidth, window_->GetButtonWidth(IdOf(kRemoveStop))), kRowHeight,
                                        0, 0, LLayoutSize::Start});
    stop.AddSpacer({});
}

// State

void MVFillEditor::SetKind(int32_t kind) {
    fill_.kind = kind;
    window_->SetCheck(IdOf(kNone), kind == MVFill::None);
    window_->SetCheck(IdOf(kSolid), kind == MVFill::Solid);
    window_->SetCheck(IdOf(kGradient), kind == MVFill::Gradient);
    UpdateControls();
}

void MVFillEditor::FocusChoice() {
    for (const Control choice : {kNone, kSolid, kGradient}) {
        const int id = IdOf(choice);
        // Does nothing if no choice is checked.
        if (window_->IsChecked(id)) window_->GetNativeWindow()->setFocus(window_->FindControl(id));
    }
}

void MVFillEditor::UpdateControls() {
    window_->EnableControl(IdOf(kSolidSwatch), fill_.kind == MVFill::Solid);
    const bool isGradient = fill_.kind == MVFill::Gradient;
    // Relies on the order of Control: everything from kGradientSwatch to kRemoveStop belongs to
    // the gradient. A control for another purpose must not be placed between them.
    for (int id = IdOf(kGradientSwatch); id <= IdOf(kRemoveStop); ++id) window_->EnableControl(id, isGradient);
    // Has to follow the loop, which enables this button too. With two stops it stays enabled, and
    // with one it is disabled, so the button can't remove the last stop.
    window_->EnableControl(IdOf(kRemoveStop), isGradient && stops_.GetMarkers().size() > 1);
}

bool MVFillEditor::OnCommand(int id) {
    // With a first id of 100, the command 102 gives 2, which is kSolid. Ids outside the editor's
    // range reach the default case.
    switch (id - firstId_) {
        case kNone: SetKind(MVFill::None); break;
        case kSolid: SetKind(MVFill::Solid); break;
        case kGradient: SetKind(MVFill::Gradient); break;
        case kType: ChooseType(); break;
        case kRemoveStop:
            stops_.RemoveMarker();
            StopsChanged();
            // Returns at once because StopsChanged has already notified the owner; a break would
            // do so twice.
            return true;
        default: return false;
    }
    Tell();
    return true;
}

void MVFillEditor::Tell() const {
    if (onChange) onChange();
}

void MVFillEditor::ChooseSolidColor() {
    if (!ChooseOther(window_, fill_.color)) return;
    solid_.SetColor(fill_.color);
    Tell();
}

void MVFillEditor::ChooseStopColor() {
    // The swatch holds the colour of the selected stop, because ShowStop copies it there.
    MVColor color = stop_.GetFill().color;
    if (!ChooseOther(window_, color)) return;
    // The picked colour carries no transparency of its own here. The alpha comes from newColor,
    // which ShowStop has set to the full colour of the selected stop.
    stops_.SetMarkerColor({color.ToGuiColor(), stops_.newColor.alpha});  // imported stops can be transparent
    StopsChanged();
}

// Moves the start to the usual place for the new type, and keeps the end.
void MVFillEditor::ChooseType() {
    const int type = window_->GetPullDownSelection(IdOf(kType));
    // Choosing the current type again returns here, so a start that the user has moved isn't
    // reset.
    if (type == fill_.gradient.type) return;
    const platform::Point start = type == 0 ? kLinearStart : kRadialStart;
    fill_.gradient.type = type;
    fill_.gradient.fromX = static_cast<float>(start.x);
    fill_.gradient.fromY = static_cast<float>(start.y);
    fill_.gradient.sideX = fill_.gradient.sideY = 0;
    // A linear gradient from (0, 0.5) to (1, 0.5) that becomes radial runs from (0.5, 0.5) to (1,
    // 0.5). The owner is notified by OnCommand, after this method.
    direction_.SetPoints(start, direction_.GetEnd());
    ShowGradient();
}

// The kind is given explicitly, so the swatch shows the gradient even while the fill itself is
// solid or none.
void MVFillEditor::ShowGradient() { gradient_.SetFill({.kind = MVFill::Gradient, .gradient = fill_.gradient}); }

void MVFillEditor::ShowStop() {
    const int selected = stops_.GetSelectedMarker();
    // Without a selection the swatch keeps its last colour, and the enabled state isn't updated.
    if (selected < 0) return;
    const LGuiColorAlpha color = stops_.GetMarkers()[static_cast<size_t>(selected)].color;
    stop_.SetColor(MVColor::FromGuiColor(color));
    stops_.newColor = color;
    UpdateControls();
}

// Takes the whole list of stops from the bar instead of tracking single changes. ShowStop comes
// after that, since a removal can change the selection and the number of stops on which the remove
// button depends. The owner is told last, when the fill and the controls agree.
void MVFillEditor::StopsChanged() {
    fill_.gradient.stops = stops_.ToGradientStops();
    ShowGradient();
    ShowStop();
    Tell();
}
