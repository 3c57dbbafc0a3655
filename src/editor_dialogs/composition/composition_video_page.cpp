/*
 * Edits the name, aspect ratio, frame rate and duration of a composition. Build fills the controls
 * and records what they then display in the "shown" members. OnOK compares the controls with
 * these, so a value that the display rounds isn't overwritten unless the user edits it. It
 * validates first, then writes to the settings, and finally records the displayed values anew. The
 * rate has to be settled before the duration, because the timecode fields are converted with it.
 */
#include "editor_dialogs/composition/composition_video_page.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "corelib/os/help.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "editor_dialogs/composition/aspect_ratio_dialog.h"
#include "editor_dialogs/time_dialogs.h"
#include "media/output/video_plan.h"
#include "model/editor_presets.h"
#include "model/time_math.h"
#include "model/timecode.h"
#include "platform/look.h"

namespace {

enum Control {
    kNameLabel = 100,
    kName,
    kRatioLabel,
    kRateLabel = 104,
    kDurationLabel,
    kRatio = 107,
    kRate,
    kFirstDuration = 209,
};

constexpr double kSlowest = 1, kFastest = 60;  // frames per second
constexpr char kOtherRatio[] = "Другое";
constexpr LAspectRatio kWidescreen{16, 9};

struct DurationField {
    int id, unitId;
    int maximum;
    const char* unit;
    int separatorId;  // the id of the separator after the field; 0 for none
    const char* separator;
};
// Ordered as hours, minutes, seconds, frames. ShowDuration, ReadDuration and ToMilliseconds match
// the parts by position, so the order must not change. The limit for frames is fixed and doesn't
// follow the frame rate.
constexpr DurationField kDurationFields[] = {
    {kFirstDuration, 211, std::numeric_limits<int32_t>::max(), "Час", 222, ":"},
    {212, 214, 59, "Мин", 223, ":"},
    {215, 217, 59, "Сек", 224, "."},
    {218, 220, 999, "Кадр", 0, ""},
};

constexpr double kRowHeight = platform::look::kHeight, kLineGap = UnitY(0.7);
constexpr double kRateWidth = UnitX(11), kHoursWidth = UnitX(9), kPartWidth = UnitX(8), kSeparatorWidth = UnitX(2);

std::string TextOf(LAspectRatio ratio) { return FormatString("%i : %i", ratio.width, ratio.height); }

bool IsPreset(LAspectRatio ratio) {
    return std::ranges::any_of(AspectRatioPresets, [&](const auto& each) { return IsSameRatio(each.ratio, ratio); });
}

bool IsLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

// Removes a number from the start of the text. Returns 0 if there is none, or if it is too large.
int TakeNumber(std::string_view& text) {
    // Text made up of digits alone gives npos, which min turns into the full length. For "16:9"
    // the length is 2, the result is 16, and ":9" remains.
    const size_t length = std::min(text.find_first_not_of("0123456789"), text.size());
    const int64_t number = ParseInt64(text.substr(0, length));
    text.remove_prefix(length);
    return number > std::numeric_limits<int32_t>::max() ? 0 : static_cast<int>(number);
}

}  // namespace

// Spaces are dropped first, so "16:10" and "16 : 10" give the same result. The text needs exactly
// one colon, directly after the first number. A missing or zero side gives no ratio.
std::optional<LAspectRatio> ParseAspectRatio(std::string text) {
    std::erase(text, ' ');
    if (std::ranges::count(text, ':') != 1) return {};
    std::string_view rest = text;
    LAspectRatio ratio;
    ratio.width = TakeNumber(rest);
    if (!rest.starts_with(':')) return {};
    rest.remove_prefix(1);
    ratio.height = TakeNumber(rest);
    if (ratio.width <= 0 || ratio.height <= 0) return {};
    // The text of a preset may contain words beside its numbers, so letters are accepted if the
    // ratio is that of a preset and refused otherwise.
    if (!IsPreset(ratio) && std::ranges::any_of(text, IsLetter)) return {};
    return ratio;
}

// Building

void LCompositionVideoPage::Build() {
    CreateStaticText(kNameLabel, "Имя:");
    CreateEdit(kName);
    SetControlText(kName, settings_.name);
    // Read back from the control and not taken from the settings, so that a difference caused by
    // the control itself doesn't count as an edit.
    shownName_ = GetEditText(kName);

    CreateStaticText(kRatioLabel, "Соотношение:");
    CreateComboBox(kRatio);
    FillRatios();

    CreateStaticText(kRateLabel, "Частота кадров:");
    CreateUpDownInput(kRate);
    SetSpinRange(kRate, kSlowest, kFastest, 1, 2);
    SetSpinValue(kRate, settings_.frameRate);
    // A rate of 24000/1001 is displayed as 23.98. Keeping the displayed number lets OnOK see that
    // the user hasn't changed it.
    shownRate_ = GetDecimalValue(kRate);

    CreateStaticText(kDurationLabel, "Длительность:");
    for (const DurationField& field : kDurationFields) {
        CreateUpDownInput(field.id);
        SetSpinRange(field.id, 0, field.maximum);
        CreateStaticText(field.unitId, field.unit);
        SetStaticTextColor(field.unitId, FromNativeColor(platform::look::kQuietText));
        if (field.separatorId) {
            CreateStaticText(field.separatorId, field.separator, {.align = LStaticTextFormat::Centre});
        }
    }
    ShowDuration();
    BuildLayout();
}

// Lists the presets, the user's own ratios and, if it isn't among them, the composition's ratio.
void LCompositionVideoPage::FillRatios() {
    const bool isShort = IsVariantOn("Aspectratiotexts");
    const LAspectRatio own = settings_.aspect;
    int selected = -1;
    for (const AspectRatioPreset& preset : AspectRatioPresets) {
        const int index = AddComboItem(kRatio, isShort ? preset.shortText : preset.text);
        if (IsSameRatio(preset.ratio, own)) selected = index;
    }
    RecentAspectRatioList recent;
    recent.Load();
    for (const LAspectRatio ratio : recent.GetRatios()) {
        const int index = AddComboItem(kRatio, TextOf(ratio));
        // Recent ratios must match exactly, while presets are compared with IsSameRatio. An exact
        // match here replaces a preset found before.
        if (ratio == own) selected = index;
    }
    // A ratio found in neither list gets an item of its own. If a side isn't positive, no item is
    // added and the selection stays at -1.
    if (selected < 0 && own.width > 0 && own.height > 0) selected = AddComboItem(kRatio, TextOf(own));
    if (IsVariantOn("Customaspectratio")) {
        AddComboItem(kRatio, kOtherRatio);
    }
    SetComboSelection(kRatio, selected);
    // The two texts part ways later: ratioText_ follows the user's choices, so that a cancelled
    // custom ratio can be undone, while shownRatio_ stays until OnOK has stored the values.
    ratioText_ = shownRatio_ = GetEditText(kRatio);
}

void LCompositionVideoPage::ShowDuration() {
    // The time goes through a frame number: at 25 frames per second 2200 ms is frame 55, shown as
    // 2 seconds and 5 frames. A negative duration is shown as zero.
    const MVTimecode time =
        FramesToTimecode(FrameAt(static_cast<double>(std::max<int64_t>(settings_.duration, 0)), settings_.frameRate),
                         settings_.frameRate);
    const int parts[] = {time.hours, time.minutes, time.seconds, time.frames};
    for (size_t i = 0; i < std::size(parts); ++i) SetSpinValue(kDurationFields[i].id, parts[i]);
    // Whatever part of a frame the fields can't show remains in the settings as long as they still
    // read the same.
    shownDuration_ = ReadDuration();
}

void LCompositionVideoPage::BuildLayout() {
    // Each row is a table of its own, so the widest label sets the width for all four; otherwise
    // the fields wouldn't line up.
    double labelWidth = 0;
    for (const int id : {kNameLabel, kRatioLabel, kRateLabel, kDurationLabel}) {
        labelWidth = std::max(labelWidth, GetControlTextWidth(id));
    }
    const LLayoutSize label{labelWidth, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kDialogMargin, kDialogMargin, kDialogMargin};
    const auto addGap = [&] { rows.AddSpacer({.height = kLineGap, .verticalWeight = 0}); };
    rows.AddTable({.verticalWeight = 0}).AddLayoutItemsWithGaps({{kNameLabel, label}, {kName, field}});
    addGap();
    rows.AddTable({.verticalWeight = 0}).AddLayoutItemsWithGaps({{kRatioLabel, label}, {kRatio, field}});
    addGap();
    LGUILayoutTable& rate = rows.AddTable({.verticalWeight = 0});
    rate.AddLayoutItemsWithGaps({{kRateLabel, label}, {kRate, {kRateWidth, kRowHeight, 0, 0}}});
    rate.AddSpacer({.verticalWeight = 0});
    addGap();

    // The name of each unit is below its field.
    LGUILayoutTable& duration = rows.AddTable({.verticalWeight = 0});
    duration.AddControl(kDurationLabel, label);
    duration.AddSpacer({kButtonGap, 0, 0, 0});
    for (const DurationField& part : kDurationFields) {
        duration.AddControl(part.id, {part.id == kFirstDuration ? kHoursWidth : kPartWidth, kRowHeight, 0, 0});
        if (part.separatorId) duration.AddControl(part.separatorId, {kSeparatorWidth, kRowHeight, 0, 0});
    }
    duration.AddSpacer({.verticalWeight = 0});
    duration.NewRow();
    // Skips the label and the gap after it, so that the first unit is below the first field.
    duration.AddSpacer({.verticalWeight = 0, .columnSpan = 2});
    for (const DurationField& part : kDurationFields) {
        duration.AddControl(part.unitId, {GetControlTextWidth(part.unitId), kCellHeight + 2, 0, 0, LLayoutSize::Start});
        // An empty cell below each separator keeps the following units under their own fields.
        if (part.separatorId) duration.AddSpacer({.horizontalWeight = 0, .verticalWeight = 0});
    }
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

// Commands

void LCompositionVideoPage::ShowHelp() { OpenHelpTopic("videoproperties"); }

void LCompositionVideoPage::OnCommand(int id, int notifyCode) {
    if (id != kRatio) return LDialogPage::OnCommand(id, notifyCode);
    // This item acts as a command and is recognised by its text. It must not reach ratioText_,
    // which is what a cancelled dialog restores.
    if (GetEditText(kRatio) == kOtherRatio) return AskForRatio();
    ratioText_ = GetEditText(kRatio);
}

// Inserts a custom ratio before the last item, which asks for another one.
void LCompositionVideoPage::AskForRatio() {
    // The page may be closed while the modal dialog runs, so its controls are used only if the
    // window can still be found.
    const LWindowId self = Id();
    const std::optional<LAspectRatio> ratio = RunCustomAspectRatioDialog(this, kWidescreen);
    if (!FindWindow(self)) return;
    if (ratio && IsSameRatio(*ratio, kWidescreen)) {
        // Relies on the first item of the list being 16:9, so that preset has to stay at the
        // front.
        SetComboSelection(kRatio, 0);
    } else if (ratio) {
        // An item with the same text is reused, so entering 17 : 9 twice doesn't list it twice.
        const int last = FindComboItem(kRatio, kOtherRatio), same = FindComboItem(kRatio, TextOf(*ratio));
        SetComboSelection(kRatio, same >= 0 ? same : InsertComboItem(kRatio, last, TextOf(*ratio)));
    } else {
        // Cancelling puts back the previous text in place of the item that opened the dialog.
        SetControlText(kRatio, ratioText_);
    }
    ratioText_ = GetEditText(kRatio);
}

LCompositionVideoPage::Duration LCompositionVideoPage::ReadDuration() const {
    Duration duration{};
    for (size_t i = 0; i < duration.size(); ++i) duration[i] = GetSpinValue(kDurationFields[i].id);
    return duration;
}

// The result depends on the rate: 2 seconds and 5 frames are frame 55 or 2200 ms at 25 frames per
// second, but frame 105 or 2100 ms at 50.
int64_t LCompositionVideoPage::ToMilliseconds(const Duration& duration, double frameRate) const {
    return TimeOfFrame(TimecodeToFrames({duration[0], duration[1], duration[2], duration[3]}, frameRate), frameRate);
}

// Checks all fields before storing anything.
bool LCompositionVideoPage::OnOK() {
    // Trimming comes first, so a name made up of spaces counts as empty.
    const std::string name(TrimWhitespace(GetEditText(kName)));
    if (name.empty()) {
        ShowBubbleTip(kName, "Пожалуйста, введите название композиции");
        return false;
    }
    const std::string ratioText = GetEditText(kRatio);
    const bool isOtherRatio = ratioText != shownRatio_;
    const std::optional<LAspectRatio> ratio = ParseAspectRatio(ratioText);
    // A ratio that the user hasn't touched isn't checked, so an existing one that can't be parsed
    // doesn't block the OK button.
    if (isOtherRatio && !ratio) {
        ShowBubbleTip(kRatio, "Введите формат 16:10 или 16 : 10 для собственного соотношения сторон",
                      "Недопустимый символ");
        return false;
    }

    const bool isOtherRate = GetDecimalValue(kRate) != shownRate_;
    // 23.98 stands for 24000/1001. Recordings with this rate would get out of step with a composition of exactly 23.98.
    const double rate = isOtherRate ? GetExactFrameRate(GetDecimalValue(kRate)).ToDouble() : settings_.frameRate;
    const Duration shown = ReadDuration();
    const bool isOtherDuration = shown != shownDuration_;  // another rate alone keeps the length of the film
    // Edited fields are converted with the new rate, not with the one they were filled with. An
    // untouched duration bypasses both the conversion and the limit.
    const int64_t duration = isOtherDuration ? LimitTime(ToMilliseconds(shown, rate)) : settings_.duration;
    if (isOtherDuration && duration <= 0) {
        ShowBubbleTip(kFirstDuration, kNoDuration);
        return false;
    }

    // Compares the untrimmed texts, so an old name with spaces around it is kept if the user
    // didn't edit it.
    if (GetEditText(kName) != shownName_) settings_.name = name;
    if (isOtherRatio && !IsSameRatio(*ratio, settings_.aspect)) {
        // 32:18 has the divisor 2 and is stored as 16:9. The divisor is at least 1, because
        // ParseAspectRatio lets only positive sides through.
        const int divisor = std::gcd(ratio->width, ratio->height);
        settings_.aspect = {ratio->width / divisor, ratio->height / divisor};
        RecentAspectRatioList recent;
        recent.Load();
        // Presets are left out, since FillRatios lists them anyway.
        if (!IsPreset(*ratio)) recent.Add(*ratio);
    }
    settings_.frameRate = rate;
    settings_.duration = duration;
    // Another page may refuse its values, and the user may then change these back.
    shownName_ = GetEditText(kName);
    shownRatio_ = ratioText;
    shownRate_ = GetDecimalValue(kRate);
    shownDuration_ = shown;
    return true;
}
