/*
 * Runs the dialog for choosing a colour and returns the choice. The field, the bars, the numbers,
 * the hex text, the eyedropper and the swatches lead to Show, which stores the colour and
 * refreshes the controls that depend on it; alpha_ is kept apart, because LAdjustedColor has none.
 * The palette writes to the settings as soon as a swatch is stored, so Cancel doesn't undo that.
 * OnOK also puts the final colour into the palette, unless it is there already or the user has
 * declined.
 */
#include "editor_dialogs/color/color_picker.h"

#include <algorithm>
#include <array>

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/eyedropper.h"
#include "dialogs/message_box.h"
#include "editor_dialogs/color/color_bar.h"
#include "editor_dialogs/color/color_field.h"
#include "editor_dialogs/color/color_palette.h"
#include "editor_dialogs/color/color_swatch.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

enum Control {
    kField = 2001,
    kPreview = 2038,
    kEyedropper,
    kAlpha,
    kAlphaLabel,
    kHex = 2043,
    kHexLabel,
    // The swatches take twelve ids in a row from here, and kStore follows them, so kStore - 1 is
    // the last swatch.
    kFirstSwatch,
    kStore = kFirstSwatch + LColorPalette::kSize,
};

// A radio button, followed by the bar and the number field of its channel.
struct ChannelRow {
    LColorChannel channel;
    int radio;
    const char* name;
    const char *radioTip, *valueTip;
    // Each row has its own range of ids: hue has 2002 for the radio button, 2003 for the bar and
    // 2005 for the number field, and saturation starts at 2008.
    constexpr int Bar() const { return radio + 1; }
    constexpr int Number() const { return radio + 3; }
};
// In the order of LColorChannel, because NameOf uses the channel as an index. The uses of bars_[0]
// and bars_[1] also count on hue and saturation being first.
constexpr ChannelRow kRows[] = {
    {LColorChannel::Hue, 2002, "Оттенок",
     "Выберите это, чтобы настраивать оттенок независимо от насыщенности и значения", "Определенный оттенок цвета"},
    {LColorChannel::Saturation, 2008, "Насыщенность",
     "Выберите это, чтобы настраивать насыщенность независимо от оттенка и значения",
     "Насколько сочными или интенсивными кажутся цвета"},
    {LColorChannel::Value, 2014, "Значение",
     "Выберите это, чтобы настраивать значение независимо от оттенка и насыщенности",
     "Насколько светлыми или темными кажутся цвета"},
    {LColorChannel::Red, 2020, "Красный", "Выберите это, чтобы настраивать красный канал отдельно от синего и зеленого",
     "Сколько красного оттенка в этом цвете"},
    {LColorChannel::Green, 2026, "Зеленый",
     "Выберите это, чтобы настраивать зеленый канал отдельно от красного и синего",
     "Сколько зеленого оттенка в этом цвете"},
    {LColorChannel::Blue, 2032, "Синий", "Выберите это, чтобы настраивать синий канал отдельно от красного и зеленого",
     "Сколько синего оттенка в этом цвете"},
};
constexpr size_t kChannels = std::size(kRows);

const char* NameOf(LColorChannel channel) { return kRows[static_cast<size_t>(channel)].name; }

constexpr LWindowControls::ToolTip kToolTips[] = {
    {kPreview, "Это показывает выбранный цвет рядом с текущим цветом, который вы заменяете."},
    {kEyedropper, "Использовать пипетку для забора цвета из любого места на экране"},
    {kAlpha, "Насколько прозрачным будет цвет"},
    {kAlphaLabel, "Насколько прозрачным будет цвет"},
    {kHex, "Шестнадцатеричное значение выбранного цвета"},
    {kHexLabel, "Шестнадцатеричное значение выбранного цвета"},
    {kStore, "Сохранить выбранный цвет в палитре"},
};
constexpr char kSwatchTip[] = "Палитры можно использовать для хранения и применения часто используемых цветов";

// kReplace holds the answer that applies while kDoNotAsk is set.
constexpr char kSettings[] = "Settings", kDoNotAsk[] = "SwatchesFullDoNotWarn", kReplace[] = "SwatchesFullReplace";

constexpr double kWidth = UnitX(65.5), kHeight = UnitY(37);
constexpr double kRowHeight = platform::look::kHeight, kGrid = platform::look::kGrid;
constexpr double kBarWidth = UnitX(14), kNumberWidth = UnitX(9), kHexWidth = UnitX(10);
constexpr double kPreviewHeight = UnitY(4), kEyedropperSize = UnitX(5);
constexpr int kSwatchesInRow = 7;

class LColorPickerDialogAdvanced : public LDialog {
public:
    // Without alpha, the alpha passed in is ignored and 255 is used. The first free swatch starts
    // out selected, or none if the palette is full.
    LColorPickerDialogAdvanced(LGuiColorAlpha color, bool withAlpha)
        : withAlpha_(withAlpha),
          former_(color, withAlpha ? color.alpha : uint8_t{255}),
          alpha_(former_.alpha),
          color_(color),
          palette_(withAlpha),
          selected_(palette_.FindFree()) {}

    LGuiColorAlpha GetColor() const { return {color_.GetColor(), alpha_}; }

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void CreateChannels();
    void CreatePalette();
    void BuildLayout();
    void AddChannelRows(LGUILayoutTable& table);
    void AddSideColumn(LGUILayoutTable& table);
    void AddPaletteRows(LGUILayoutTable& table);

    void Show(const LAdjustedColor& color, int typedInto = 0);
    void ShowSwatches();
    void NumberChanged(const ChannelRow& row);
    void HexChanged();
    void ChooseSwatch(int index);
    void StoreInPalette();
    void AddToFullPalette();

    // The order of these members matters: alpha_ is initialised from former_, and selected_ from
    // palette_.
    const bool withAlpha_;
    const LGuiColorAlpha former_;
    uint8_t alpha_;
    LAdjustedColor color_;
    LColorChannel strip_ = LColorChannel::Hue;

    LColorPalette palette_;
    int selected_;  // index of the selected swatch, or -1
    // Set once the user has stored a colour; OnOK then updates the selected swatch instead of
    // looking for a free one.
    bool hasStored_ = false;

    LColorPickerBox field_;
    std::array<LColorTrackBar, kChannels> bars_;
    LColorSwatchControl preview_;
    std::array<LColorSwatchControl, LColorPalette::kSize> swatches_;
};

// Building

void LColorPickerDialogAdvanced::Build() {
    // Show passes the same colour back to the field, which ignores it.
    field_.onChange = [this] { Show(field_.GetColor()); };
    field_.Attach(*this, kField);
    CreateChannels();
    CreateStaticText(kHexLabel, "Значение Hex:");
    CreateEdit(kHex);
    SetMaxTextLength(kHex, 7);  // with "#"
    preview_.Attach(*this, kPreview);
    CreateButton(kEyedropper, {}, {.image = LPicture::Eyedropper});
    // These controls exist only with alpha, so other code must test withAlpha_ before it uses
    // them.
    if (withAlpha_) {
        CreateStaticText(kAlphaLabel, "Альфа:");
        CreateTrackBar(kAlpha, true);
        SetTrackBarRange(kAlpha, 0, 255);
        SetTrackBarPos(kAlpha, alpha_);
    }
    CreatePalette();
    CreateOkCancelButtons();
    SetToolTips(kToolTips);
    // Needs the controls to exist, since it fills them; the layout comes last because it measures
    // their texts.
    Show(color_);
    BuildLayout();
}

void LColorPickerDialogAdvanced::CreateChannels() {
    BeginRadioGroup();
    for (size_t i = 0; i < kChannels; ++i) {
        const ChannelRow& row = kRows[i];
        CreateRadioButton(row.radio, row.name);
        LColorTrackBar& bar = bars_[i];
        bar.SetRange(0, MaximumOf(row.channel));
        // The references stay valid: the bars are members of the dialog and the rows are
        // constants. Changing a copy of color_ keeps the other channels as the user has set them.
        bar.onChange = [this, &bar, &row] {
            LAdjustedColor color = color_;
            color.SetChannel(row.channel, static_cast<int>(bar.GetValue()));
            Show(color);
        };
        bar.Attach(*this, row.Bar());
        CreateUpDownInput(row.Number());
        SetSpinRange(row.Number(), 0, MaximumOf(row.channel));
        SetToolTip(row.radio, row.radioTip);
        for (const int id : {row.Bar(), row.Number()}) SetToolTip(id, row.valueTip);

        // From black to the full channel: this suits value, red, green and blue. Black with a full
        // hue or saturation is still black, so the hue bar gets its stops below and the saturation
        // bar in Show.
        LAdjustedColor full;
        full.SetChannel(row.channel, MaximumOf(row.channel));
        bar.SetStops({{LGuiColor{}, 0}, {full.GetColor(), 1}});
    }
    bars_[0].SetStops(GetHueStops());
    // Must agree with the initial strip_.
    SetCheck(kRows[0].radio, true);
}

void LColorPickerDialogAdvanced::CreatePalette() {
    for (int i = 0; i < LColorPalette::kSize; ++i) {
        LColorSwatchControl& swatch = swatches_[static_cast<size_t>(i)];
        swatch.onClick = [this, i] { ChooseSwatch(i); };
        swatch.Attach(*this, kFirstSwatch + i);
        SetToolTip(kFirstSwatch + i, kSwatchTip);
    }
    CreateButton(kStore, "В палитру");
    ShowSwatches();
}

void LColorPickerDialogAdvanced::BuildLayout() {
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins.t = kButtonRowMargin - kColorMarkSize / 2;
    // The field and the swatches need room for marks or rings around their visible edges. The
    // inset widens such a row by that room, so that the visible edges line up with the other rows.
    const auto addRow = [&](double inset, const LLayoutSize& size = {.verticalWeight = 0}) -> LGUILayoutTable& {
        LGUILayoutTable& row = rows.AddTable(size);
        row.margins = {kDialogMargin - inset, 0, kDialogMargin - inset, 0};
        return row;
    };
    addRow(kColorMarkSize / 2, {}).AddControl(kField, {.height = UnitY(6)});
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    LGUILayoutTable& columns = addRow(0);
    AddChannelRows(columns.AddChildBox({.verticalWeight = 0}));
    columns.AddSpacer({kDialogMargin, 0, 0, 0});
    AddSideColumn(columns.AddChildBox({.horizontalWeight = 0}));
    rows.AddSpacer({.height = UnitY(0.94), .verticalWeight = 0});
    AddPaletteRows(addRow(LColorSwatchControl::kRoomForRing));
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
}

void LColorPickerDialogAdvanced::AddChannelRows(LGUILayoutTable& table) {
    // The widest text sets the width of all radio buttons, so the bars start at the same place.
    double radioWidth = 0;
    for (const ChannelRow& row : kRows) radioWidth = std::max(radioWidth, GetButtonWidth(row.radio));
    for (const ChannelRow& row : kRows) {
        if (row.channel == LColorChannel::Red) table.AddSpacer({.height = 2 * kRowGap, .verticalWeight = 0});
        table.AddTable({.verticalWeight = 0})
            .AddLayoutItemsWithGaps({{row.radio, {radioWidth, kRowHeight, 0, 0}},
                                     {row.Bar(), {kBarWidth, kRowHeight, 100, 0}},
                                     {row.Number(), {kNumberWidth, kRowHeight, 0, 0}}});
        table.AddSpacer({.height = kGrid, .verticalWeight = 0});
    }
}

void LColorPickerDialogAdvanced::AddSideColumn(LGUILayoutTable& table) {
    const LLayoutSize field{.height = kRowHeight, .verticalWeight = 0};
    table.AddTable({.verticalWeight = 0})
        .AddLayoutItemsWithGaps(
            {{kHexLabel, {GetControlTextWidth(kHexLabel), kRowHeight, 0, 0}}, {kHex, {kHexWidth, kRowHeight, 100, 0}}});
    table.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    table.AddTable({.verticalWeight = 0})
        .AddLayoutItemsWithGaps({{kPreview, {.height = kPreviewHeight, .verticalWeight = 0}},
                                 {kEyedropper, {kEyedropperSize, kEyedropperSize, 0, 0}}});
    if (withAlpha_) {
        table.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        table.AddTable({.verticalWeight = 0})
            .AddLayoutItemsWithGaps(
                {{kAlphaLabel, {GetControlTextWidth(kAlphaLabel), kRowHeight, 0, 0}}, {kAlpha, field}});
    }
    table.AddSpacer({});
}

// The last cells contain the button.
void LColorPickerDialogAdvanced::AddPaletteRows(LGUILayoutTable& table) {
    const double height = kRowHeight + 2 * LColorSwatchControl::kRoomForRing;
    for (int i = 0; i < LColorPalette::kSize; ++i) {
        if (i % kSwatchesInRow == 0) table.NewRow();
        table.AddControl(kFirstSwatch + i, {.height = height, .verticalWeight = 0});
    }
    // Twelve swatches fill one row of seven and five cells of the next; the button spans the two
    // left over. Other counts need another span.
    LGUILayoutTable& rest = table.AddTable({.verticalWeight = 0, .columnSpan = 2});
    rest.margins.l = rest.margins.r = LColorSwatchControl::kRoomForRing;
    rest.AddControl(kStore, {.height = kRowHeight, .verticalWeight = 0});
}

// Updates all controls except the field in which the user is typing.
void LColorPickerDialogAdvanced::Show(const LAdjustedColor& color, int typedInto) {
    // Comes first, because GetColor below reads it and the handlers compare new input with it.
    color_ = color;
    for (size_t i = 0; i < kChannels; ++i) {
        const int value = color.GetChannel(kRows[i].channel);
        bars_[i].SetValue(value);
        if (kRows[i].Number() != typedInto) SetSpinValue(kRows[i].Number(), value);
    }
    const double hue = color.GetShare(LColorChannel::Hue), value = color.GetShare(LColorChannel::Value);
    // Unlike the other bars, this one depends on the colour, so its stops are set each time: from
    // a grey of the same value to the pure hue.
    bars_[1].SetStops({{HSVToRGB({0, 0, value}), 0}, {HSVToRGB({hue, 1, 1}), 1}});
    if (typedInto != kHex) SetControlText(kHex, FormatHexColor(color.GetColor()));
    field_.Show(color, strip_);
    preview_.SetColors(GetColor(), former_);
}

void LColorPickerDialogAdvanced::ShowSwatches() {
    for (int i = 0; i < LColorPalette::kSize; ++i) {
        LColorSwatchControl& swatch = swatches_[static_cast<size_t>(i)];
        swatch.SetColor(palette_[i].color);
        swatch.Select(i == selected_);
    }
}

// Commands

void LColorPickerDialogAdvanced::OnCommand(int id, int notifyCode) {
    for (const ChannelRow& row : kRows) {
        if (id == row.Number()) return NumberChanged(row);
        // A radio button that isn't checked is ignored, so only the new choice changes the strip.
        if (id != row.radio || !IsChecked(id)) continue;
        strip_ = row.channel;
        return field_.Show(color_, strip_);
    }
    switch (id) {
        case kHex: return HexChanged();
        case kStore: return StoreInPalette();
        case kAlpha:
            // Apart from the slider itself, only the preview shows alpha.
            alpha_ = static_cast<uint8_t>(GetTrackBarPos(kAlpha));
            return preview_.SetColors(GetColor(), former_);
        case kEyedropper: {
            // The dialog may be gone when picking ends, so its id is copied first and looked up
            // before any member is used.
            const LWindowId self = Id();
            const std::optional<LGuiColor> picked = PickScreenColor(GetNativeWindow());
            if (FindWindow(self) && picked) Show(LAdjustedColor(*picked));
            return;
        }
        default: LDialog::OnCommand(id, notifyCode);
    }
}

// Fields send their command again when typing ends. The colour must not change then, since the numbers are rounded.
void LColorPickerDialogAdvanced::NumberChanged(const ChannelRow& row) {
    const int value = GetSpinValue(row.Number());
    // For example, ff8100 has a hue of about 30.35, shown as 30; setting 30 again would turn it
    // into ff8000.
    if (value == color_.GetChannel(row.channel)) return;
    LAdjustedColor color = color_;
    color.SetChannel(row.channel, value);
    Show(color, row.Number());
}

void LColorPickerDialogAdvanced::HexChanged() {
    LGuiColor color;
    const std::string error = ParseHexColor(GetEditText(kHex), color);
    if (!error.empty()) {
        // Discards the typed text: the field goes back to the current colour before the tip
        // explains the error.
        SetControlText(kHex, FormatHexColor(color_.GetColor()));
        return ShowBubbleTip(kHex, error);
    }
    // The test keeps hue and saturation when the text means the same colour; a new LAdjustedColor
    // would compute them again, with a hue of 0 for greys.
    if (color != color_.GetColor()) Show(LAdjustedColor(color), kHex);
}

void LColorPickerDialogAdvanced::ChooseSwatch(int index) {
    // A second click on the selected swatch leaves the chosen colour alone, so that it can still
    // be stored there. Swatch 0 is an exception and applies its colour on each click.
    const bool isChosenAgain = index == selected_ && index != 0;
    selected_ = index;
    ShowSwatches();
    if (isChosenAgain) return;
    // Empty swatches give opaque white.
    const LGuiColorAlpha color = palette_[index].color;
    // alpha_ has to change before Show, which passes it to the preview.
    if (withAlpha_) SetTrackBarPos(kAlpha, alpha_ = color.alpha);
    Show(LAdjustedColor(color));
}

void LColorPickerDialogAdvanced::StoreInPalette() {
    const int same = palette_.FindSwatch(GetColor());
    if (same >= 0) return ShowBubbleTip(kFirstSwatch + same, "Выбранный цвет уже задан здесь.");
    if (selected_ < 0) {
        return ShowBubbleTip(kStore - 1, "Пожалуйста, выберите образец, который вы хотите заменить.");
    }
    palette_.StoreSwatch(selected_, GetColor());
    // From here on, selected_ stays a valid index, since ChooseSwatch only sets it to another
    // swatch and nothing sets it back to -1. OnOK relies on that.
    hasStored_ = true;
    ShowSwatches();
}

// Adds the chosen colour to the palette.
bool LColorPickerDialogAdvanced::OnOK() {
    const int free = palette_.FindFree();
    if (palette_.FindSwatch(GetColor()) >= 0) return true;
    const bool asksNot = ReadSettingBool(kSettings, kDoNotAsk, false);
    // The palette is full, and the user has chosen earlier not to replace swatches and not to be
    // asked: the dialog still closes with the colour, but nothing is stored.
    if (free < 0 && asksNot && !ReadSettingBool(kSettings, kReplace, false)) return true;
    if (hasStored_) {
        palette_.StoreSwatch(selected_, GetColor());
    } else if (free >= 0) {
        palette_.StoreSwatch(free, GetColor());
    } else if (asksNot) {
        // Reached only with a full palette and an earlier consent to replacing, as a refusal has
        // returned above.
        palette_.Append(GetColor());
    } else {
        AddToFullPalette();
    }
    return true;
}

void LColorPickerDialogAdvanced::AddToFullPalette() {
    LMessageBox question{.message = "Нет пустых образцов",
                         .detail = "Хотите заменить первый образец?",
                         .buttons = {"Заменить образец", "Не устанавливать образец"},
                         .checkText = "Не спрашивать"};
    // Any result other than 1 leaves the palette alone.
    const bool replaces = question.DoModal(this) == 1;
    WriteSetting(kSettings, kDoNotAsk, question.checked ? "1" : "0");
    // Without the tick, the answer applies only this once and kReplace keeps its old value.
    if (question.checked) WriteSetting(kSettings, kReplace, replaces ? "1" : "0");
    if (replaces) palette_.Append(GetColor());
}

// Shows help about the field while the pointer is over it.
void LColorPickerDialogAdvanced::ShowHelp() {
    const platform::Point at = GetView()->fromScreen(platform::pointer());
    if (HitTestControl(at) != kField) return OpenHelpTopic("colorpickerdlgadvanced");
    // The names follow the strip: for hue, they are hue, saturation and value.
    const LColorAxes axes = GetColorAxes(strip_);
    ShowBubbleTip(kField, FormatString("Ползунок справа позволяет настраивать %s.\n"
                                       "Поле слева имеет %s по горизонтали и %s по вертикали.\n"
                                       "Переключатели снизу определяют, какое значение управляется ползунком.",
                                       NameOf(axes.strip), NameOf(axes.across), NameOf(axes.up)));
}

}  // namespace

std::optional<LGuiColorAlpha> RunColorPickerDialog(LWindow* owner, LGuiColorAlpha color, bool withAlpha) {
    LColorPickerDialogAdvanced dialog(color, withAlpha);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .height = kHeight, .title = "Изменить цвета"});
    // The dialog object is still alive after its window has closed, so the colour can be read from
    // it.
    return accepted ? std::optional(dialog.GetColor()) : std::nullopt;
}
