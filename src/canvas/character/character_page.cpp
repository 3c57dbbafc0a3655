/*
 * Runs a wizard page on which each row changes one proportion with a slider or one colour with a
 * swatch. Build creates the controls from rows_, and OnPageEntered fills them from character_ and
 * lays them out anew. From then on OnCommand and ChooseColor write each change back to character_
 * and have the view repainted. The position in rows_ ties everything together: it gives the
 * control ids and the index in swatches_.
 */
#include "canvas/character/character_page.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "editor_dialogs/color/color_picker.h"
#include "gui/layout/layout.h"
#include "gui/units.h"
#include "platform/look.h"

namespace {

enum Id { kView = 100, kFirstRow = 200 };
// kIdsPerRow must stay last, as its value is the number of ids before it.
enum RowId { kGroup, kCaption, kControl, kValue, kIdsPerRow };
// Row 2 has the ids 208 to 211, with its slider or swatch at 210. OnCommand reverses this
// calculation.
int IdOf(size_t row, RowId which) { return kFirstRow + kIdsPerRow * static_cast<int>(row) + which; }

// The middle stands for a factor of 1, the original drawing.
constexpr int kMiddle = 50, kLast = 100;  // positions of the slider
constexpr double kRowHeight = platform::look::kHeight, kGroupGap = UnitY(0.35), kSwatchGap = UnitY(0.6);
constexpr double kControlsWidth = UnitX(50);

}  // namespace

void LCharacterPage::Build() {
    // Without this, a second call would append to the old swatches and the indices would no longer
    // match the rows.
    swatches_.clear();
    for (size_t i = 0; i < rows_.size(); ++i) {
        const LCharacterRow& row = rows_[i];
        // A group starts where the title differs from that of the row before; an empty title
        // starts none. The string_view makes this a comparison of text, not of pointers.
        const bool startsGroup = *row.group && (i == 0 || std::string_view(row.group) != rows_[i - 1].group);
        if (startsGroup) CreateGroupBox(IdOf(i, kGroup), row.group);
        CreateStaticText(IdOf(i, kCaption), row.caption);
        // Slider rows get an entry as well, which stays null. The other methods tell the two kinds
        // of row apart by it.
        auto& swatch = swatches_.emplace_back();
        if (row.proportion == LProportion::None) {
            swatch = std::make_unique<MVFillButton>();
            swatch->Attach(*this, IdOf(i, kControl));
            // The row is captured by value, since the button is clicked long after the loop has
            // ended.
            swatch->onClick = [this, i] { ChooseColor(i); };
        } else {
            CreateTrackBar(IdOf(i, kControl));
            SetTrackBarRange(IdOf(i, kControl), 0, kLast);
            CreateStaticText(IdOf(i, kValue), std::to_string(kLast), {.align = LStaticTextFormat::Right});
        }
    }
    view_.Attach(*this, kView);
}

// Each figure has its own colours, and choosing a figure resets all changes.
void LCharacterPage::OnPageEntered() {
    // Comes first because the figure may have changed since the last visit, and with it the rows
    // that are shown.
    BuildLayout();
    for (size_t i = 0; i < rows_.size(); ++i) {
        const LCharacterRow& row = rows_[i];
        if (swatches_[i]) {
            swatches_[i]->SetColor(MVColor::FromGuiColor(character_.GetColor(row.color)));
            continue;
        }
        // With 100 steps, a factor of 1.1 gives position 60. Rounding is needed because a factor
        // such as 1.29 isn't exact and could otherwise end up one position too low.
        const long position = std::lround((character_.Get(row.proportion) - 1) * row.steps) + kMiddle;
        SetTrackBarPos(IdOf(i, kControl), static_cast<int>(position));
        SetStaticText(IdOf(i, kValue), std::to_string(position));
    }
    view_.Invalidate();
}

// Only the woman has a separate colour for the back of the hair; the man's follows his hair colour
// in SetColor.
bool LCharacterPage::IsShown(const LCharacterRow& row) const {
    return row.color != LCharacterColor::BackHair || character_.GetBody() == LCharacterBody::Woman;
}

void LCharacterPage::BuildLayout() {
    // Measures hidden rows too, so the columns keep their widths when the figure changes.
    double captionWidth = 0;
    for (size_t i = 0; i < rows_.size(); ++i) {
        captionWidth = std::max(captionWidth, GetControlTextWidth(IdOf(i, kCaption)));
    }
    const double valueWidth = MeasureLabelText(std::to_string(kLast));

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& columns = table->AddHBox();
    LGUILayoutTable& controls = columns.AddChildBox({.width = kControlsWidth, .horizontalWeight = 0});
    columns.AddSpacer({.width = kDialogMargin, .horizontalWeight = 0});
    columns.AddControl(kView, {});

    // Rows before the first group go straight into the column.
    LGUILayoutTable* box = &controls;
    for (size_t i = 0; i < rows_.size(); ++i) {
        const int group = IdOf(i, kGroup);
        // Build made this control only for rows that start a group, so its existence is the test.
        // It comes before hidden rows are skipped, so a group keeps its box even if its first row
        // is hidden.
        if (FindControl(group)) {
            if (i > 0) controls.AddSpacer({.height = kGroupGap, .verticalWeight = 0});
            box = &controls.AddGroupBox(group).AddChildBox({.verticalWeight = 0});
        }
        const bool isShown = IsShown(rows_[i]);
        // Has to show as well as hide, because a row hidden for one figure may be needed for the
        // next.
        for (const RowId which : {kCaption, kControl, kValue}) ShowControl(IdOf(i, which), isShown);
        if (!isShown) continue;
        LGUILayoutTable& line = box->AddHBox({.verticalWeight = 0});
        line.AddControl(IdOf(i, kCaption), {captionWidth, kRowHeight, 0, 0});
        line.AddSpacer({kButtonGap, 0, 0, 0});
        line.AddControl(IdOf(i, kControl), {.height = kRowHeight, .verticalWeight = 0});
        if (swatches_[i]) {
            box->AddSpacer({.height = kSwatchGap, .verticalWeight = 0});
        } else {
            line.AddSpacer({kButtonGap, 0, 0, 0});
            line.AddControl(IdOf(i, kValue), {valueWidth, kRowHeight, 0, 0});
        }
    }
    controls.AddSpacer({});
    SetLayout(std::move(table));
}

void LCharacterPage::OnCommand(int id, int notifyCode) {
    // For id 210 this gives row 2. Ids just below kFirstRow also come out as row 0, since the
    // division rounds towards zero, and lower ones wrap to huge values; hence both range checks
    // below.
    const auto row = static_cast<size_t>((id - kFirstRow) / kIdsPerRow);
    // The row must be checked before swatches_ is indexed. Commands from anything but a slider go
    // to the base class.
    if (id < kFirstRow || row >= rows_.size() || id != IdOf(row, kControl) || swatches_[row]) {
        return LPagedDialog::OnCommand(id, notifyCode);
    }
    const int position = GetTrackBarPos(id);
    // The inverse of the formula in OnPageEntered; the middle position gives exactly 1. The steps
    // must not be 0.
    character_.Set(rows_[row].proportion, 1 + (position - kMiddle) / rows_[row].steps);
    SetStaticText(IdOf(row, kValue), std::to_string(position));
    view_.Invalidate();
}

void LCharacterPage::ChooseColor(size_t row) {
    const LCharacterColor color = rows_[row].color;
    const auto chosen = RunColorPickerDialog(this, character_.GetColor(color));
    // The page may have been closed while the picker was open, and then there is no swatch left to
    // update.
    if (!chosen || !IsCreated()) return;
    // Can change derived colours as well, such as the shade of the shirt. These have no swatch to
    // refresh, but the view shows them.
    character_.SetColor(color, *chosen);
    swatches_[row]->SetColor(MVColor::FromGuiColor(*chosen));
    view_.Invalidate();
}
