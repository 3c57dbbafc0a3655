/*
 * Shows a floating window with tabs: a first page with pictures, names and a link, and further
 * pages that share one read-only text field. Build creates the controls of all pages at once and
 * ends with ShowPage(0); later, a change of tab reaches ShowPage through OnCommand. ShowPage
 * switches visibility and window size and then has Layout run, which places hidden controls as
 * well. The tabs and texts_ are filled together, so the page with index n shows texts_[n - 1].
 */
#include "app/program/about_box.h"

#include <cmath>

#include "app/program/web_links.h"
#include "controls/lists/tab_view.h"
#include "corelib/os/components.h"
#include "corelib/os/program.h"
#include "corelib/settings/xml_settings.h"
#include "corelib/text/format.h"
#include "gui/paint/picture_ids.h"
#include "paint/brush.h"
#include "paint/font.h"
#include "platform/look.h"

using platform::Rect;
using platform::Size;

namespace {

// The order matters: ShowPage shows or hides the ids from kBouncesImage to kLink as one range, 100
// to 107. Controls of the first page must lie inside it, and kTabs and kText outside.
enum Control {
    kBouncesImage = 100,
    kIcon = 101,
    kName,
    kVersion,
    kDistributor,
    kLink = 107,
    kTabs,
    kText = 110,
};

constexpr double kIconSize = 64;
constexpr Size kBounces{320, 88};  // the icon is in the centre of this image
constexpr Size kSmallSize{UnitX(42.5), UnitY(15)}, kTextSize{UnitX(62.5), UnitY(35.3)};
constexpr double kMargin = UnitX(1.25);
constexpr double kNameSize = 20, kVersionSize = 11;  // in points
constexpr double kTabHeight = UnitY(1.2) + kRowGap;

constexpr char kAgreement[] =
    "Лицензионное соглашение Morvane\n\n"
    "1. Проекты, фильмы и звуки, которые вы создаете в программе, принадлежат вам.\n"
    "2. Программа предоставляется «как есть», без каких-либо гарантий. Ее распространитель не отвечает за убытки, "
    "возникшие из-за ее использования.\n"
    "3. Перечисленные ниже компоненты принадлежат их авторам и распространяются на условиях этих авторов.";

}  // namespace

void LAboutBox::ShowAboutBox(LWindow& owner) {
    // Remembered before the window is created, since afterwards a new window could no longer be
    // told from one that was already open. Only a new one has its focus cleared; an open one keeps
    // it.
    const bool isOpen = IsCreated();
    if (!isOpen && !CreateFloating(owner)) return;
    ShowWindow(true);
    if (!isOpen) GetNativeWindow()->setFocus(nullptr);  // hides the focus frame
}

void LAboutBox::Build() {
    SetTitle("О программе Morvane");
    std::string licence = kAgreement, credits;
    JoinNotices(licence, credits);

    LTabView* const tabs = CreateTabView(kTabs);
    SetControlCommandId(kTabs, kTabs);
    tabs->AddTab("О программе");
    // The object can outlive its window and build it again. Texts left from the previous time
    // would shift the indexes that ShowPage uses.
    texts_.clear();
    for (const auto& [title, text] : {std::pair{"Условия лицензии", licence}, {"Создатели", credits}}) {
        // An empty text gets neither a tab nor an entry, which keeps both in step: without credits
        // there are two tabs and one text.
        if (text.empty()) continue;
        tabs->AddTab(title);
        texts_.push_back(text);
    }

    const LStaticTextFormat centred{.align = LStaticTextFormat::Centre};
    CreateImageControl(kBouncesImage, LPicture::IconBounces);
    CreateImageControl(kIcon, LPicture::ProgramIcon);
    CreateStaticText(kName, kProgramName, centred);
    SetControlFont(kName, LGuiFont::System(kNameSize, true));
    CreateStaticText(kVersion, FormatString("Версия %s", kProgramVersion), centred);
    SetControlFont(kVersion, LGuiFont::System(kVersionSize));
    CreateStaticText(kDistributor, "Распространяется " + ReadSharedSetting("Distributor", "Name", "Tessaly Software"),
                     centred);
    for (const int id : {kVersion, kDistributor}) {
        SetStaticTextColor(id, FromNativeColor(platform::look::kQuietText));
    }
    std::string page = ReadSharedSetting("Distributor", "URL");
    if (page.empty()) page = BuildProductUrl();
    // An address without a scheme gets one. An empty address stays empty instead of becoming a
    // bare scheme, and then has no tooltip either.
    if (!page.empty() && page.find("://") == page.npos) page = "http://" + page;
    CreateHyperLink(kLink, "Morvane Веб страница", page);
    if (!page.empty()) SetToolTip(kLink, page);
    CreateEditView(kText, {.readOnly = true});
    ShowPage(0);
}

void LAboutBox::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kTabs: return ShowPage(FindControl<LTabView>(kTabs)->selected());
        case kLink: return OpenAddress("");
        default: LModelessDialog::OnCommand(id, notifyCode);
    }
}

void LAboutBox::ShowPage(int page) {
    // Index 0 is the first page, which has no entry in texts_; the subtraction below is done only
    // for higher indexes.
    const bool isText = page > 0;
    if (isText) SetControlText(kText, texts_[static_cast<size_t>(page - 1)]);
    ShowControl(kText, isText);
    ShowControlRange(kBouncesImage, kLink, !isText);
    // The size is set before Relayout, so that the controls are placed for the new page's area.
    SetClientSize(isText ? kTextSize : kSmallSize);
    Relayout();
}

void LAboutBox::Layout(Rect area) {
    const Rect inside{area.x + kMargin, area.y + kRowGap, area.w - 2 * kMargin, area.h - 2 * kRowGap};
    SetControlRect(kTabs, inside);
    const double top = inside.y + kTabHeight;
    SetControlRect(kText,
                   {inside.x + kMargin, top + kRowGap, inside.w - 2 * kMargin, inside.bottom() - top - 2 * kRowGap});

    double y = top + UnitY(1);
    const auto place = [&](int id, Size size) {
        // Rounding down keeps the left edge on a whole unit: an image 320 wide in an area of 501
        // starts at 90, not at 90.5.
        SetControlRect(id, {std::floor(area.x + (area.w - size.w) / 2), y, size.w, size.h});
    };
    place(kBouncesImage, kBounces);
    // Moves down by (88 - 64) / 2 = 12, which centres the icon vertically on the image behind it.
    // The texts then follow the bottom of the icon, not that of the image.
    y += (kBounces.h - kIconSize) / 2;
    place(kIcon, {kIconSize, kIconSize});
    y += kIconSize + kRowGap;
    // Each pair holds a control and the gap below it. The widths are rounded up, so that a
    // fraction of a unit can't cut off the end of a text.
    for (const auto& [id, gap] : {std::pair{kName, 0.0}, {kVersion, kRowGap}, {kDistributor, 2.0}, {kLink, 0.0}}) {
        const Size size{std::ceil(GetControlTextWidth(id)), GetControlTextHeight(id, inside.w)};
        place(id, size);
        y += size.h + gap;
    }
}
