/*
 * Prepares menus for the encoder and completes them afterwards. RenderMenu draws the picture,
 * works out where each button lies in the stored video, and makes a still clip with a subtitle
 * image of the buttons. Once encoding has filled the units, UpdateMenuVobHighlights writes the
 * same areas, with neighbours and commands, into the navigation pack of each unit. The two steps
 * are linked by the `highlight` of the buttons, so RenderMenu must come first and the buttons must
 * stay unchanged in between.
 */
#include "disc/dvd/menus.h"

#include <algorithm>
#include <utility>

#include "corelib/files/file.h"
#include "media/nav_packs.h"
#include "media/nodes.h"
#include "media/output/output_settings.h"
#include "paint/image_painter.h"

namespace {

constexpr int kFrameWidth = 2;  // in pixels; the width of the frame around each button
constexpr double kPalRate = 25;
// The pixel values of the button image. WriteHighlights stores one set of colours for a chosen
// button and one for an activated button.
enum Color : uint8_t { kNothing, kInside, kFrame };

// Converts an area of the menu from square pixels to pixels of the video. Returns an empty area if it lies outside.
LRectangle GetStoredArea(const LRectangle& area, LSize menu) {
    // Only the horizontal direction is scaled, as the heights are equal. In a menu 1024 wide, left
    // 512 becomes 360 and width 256 becomes 180. Scaling the width instead of the right edge keeps
    // buttons of equal width equal after rounding.
    const int left = area.left * kDvdWidth / menu.width, width = area.Width() * kDvdWidth / menu.width;
    const LRectangle stored =
        LRectangle{left, area.top, left + width, area.bottom}.Intersected({0, 0, kDvdWidth, menu.height});
    return stored.IsEmpty() ? LRectangle() : stored;
}

// Draws all buttons as one subtitle image. Players use other colours for the selected button.
LSubtitleEntry DrawButtons(const std::deque<LDvdMenuButton>& buttons, int height) {
    constexpr int64_t kDuration = 5000;
    // Starts upside down, so that the first visible button sets both edges. Buttons at 400-440 and
    // 450-490 give a band of 90 rows from 400. If no button is visible, the band stays inverted,
    // the entry is returned without an image, and RenderMenu fails.
    LRectangle band = {0, height, kDvdWidth, 0};
    for (const LDvdMenuButton& button : buttons) {
        if (button.highlight.IsEmpty()) continue;
        band.top = std::min(band.top, button.highlight.top);
        band.bottom = std::max(band.bottom, button.highlight.bottom);
    }
    const auto image = std::make_shared<LImageBuffer>(PixelIndex8, band.Width(), band.Height());
    if (!image->HasPixels()) return {};
    image->Fill(kNothing);
    for (const LDvdMenuButton& button : buttons) {
        if (button.highlight.IsEmpty()) continue;
        // The image contains only the band, so the areas are moved up by its top; the position of
        // the entry moves them back.
        const LRectangle area = button.highlight.Moved(0, -band.top);
        image->Part(area).Fill(kFrame);
        const LRectangle inside = {area.left + kFrameWidth, area.top + kFrameWidth, area.right - kFrameWidth,
                                   area.bottom - kFrameWidth};
        // Filling the inside over the frame leaves an edge of 2 pixels. A button too small for
        // that consists of the frame alone.
        if (!inside.IsEmpty()) image->Part(inside).Fill(kInside);
    }
    return {.duration = kDuration, .image = image, .position = {0, band.top}};
}

// Writes the position, the neighbours and the command of a button into a navigation pack.
void WriteButton(LNavPack& pack, size_t at, const LDvdMenuButton& button, size_t count) {
    constexpr uint32_t kFirstColors = 1;
    const auto range = [](uint32_t flags, int first, int end) {  // uses 2, 10, 2 and 10 bits
        // Stores the last pixel, not the end behind it; the maximum keeps it from falling before
        // the first one. Flags 1 with the range from 100 to 300 give 0x46412B, where 0x64 is 100
        // and 0x12B is 299. Coordinates must stay below 1024 to fit into 10 bits.
        return flags << 22 | static_cast<uint32_t>(first) << 12 | static_cast<uint32_t>(std::max(end - 1, first));
    };
    const LRectangle& area = button.highlight;
    pack.SetPci(at, range(kFirstColors, area.left, area.right), 3);
    pack.SetPci(at + 3, range(0, area.top, area.bottom), 3);
    at += 6;
    // Only the first buttons up to the limit are written, so a neighbour beyond them is replaced
    // by the last one: with 40 buttons, the first one leads up to 36 instead of 40.
    for (const int neighbour : {button.up, button.down, button.left, button.right})
        pack.SetPci(at++, static_cast<uint32_t>(std::min(neighbour, static_cast<int>(count))), 1);
    for (const uint8_t byte : button.command.bytes) pack.SetPci(at++, byte, 1);
}

void WriteHighlights(LNavPack& pack, const LDvdMenuPgc& menu, const LVobUnit& unit) {
    constexpr uint32_t kNew = 1, kForEver = 0xFFFF'FFFF, kOneGroup = 0x1000;
    // The colours, followed by their opacity.
    constexpr uint32_t kChosen[] = {0x1023, 0x04F0}, kActivated[] = {0x3201, 0x04F0};
    // Positions within the pack. Between the colours and the buttons is room for three groups of 8
    // bytes; only the first is filled, and WriteButton refers to that one.
    constexpr size_t kColors = 118, kButtons = 142, kButton = 18;
    const size_t count = std::min(menu.buttons.size(), LDvdMenuPgc::kMostButtons);
    pack.SetPci(96, kNew, 2);
    // Every unit gets the complete data, with its own start as the time from which the buttons
    // apply.
    pack.SetPci(98, static_cast<uint32_t>(unit.start));
    pack.SetPci(102, kForEver);  // the end of the time in which the buttons are shown
    pack.SetPci(106, kForEver);  // the end of the time in which they can be selected
    pack.SetPci(110, kOneGroup, 2);
    pack.SetPci(112, 0, 1);
    pack.SetPci(113, static_cast<uint32_t>(count), 1);
    // The number of buttons that can be selected with the number keys of the remote control.
    pack.SetPci(114, static_cast<uint32_t>(count), 1);
    pack.SetPci(117, 0, 1);  // no button is activated automatically
    size_t at = kColors;
    for (const uint32_t half : {kChosen[0], kChosen[1], kActivated[0], kActivated[1]}) {
        pack.SetPci(at, half, 2);
        at += 2;
    }
    for (size_t i = 0; i < count; ++i) WriteButton(pack, kButtons + i * kButton, menu.buttons[i], count);
}

}  // namespace

LDvdMenuButton& LDvdMenuPgc::AddButton(const LRectangle& area, const std::string& text, LImageBuffer image) {
    constexpr int kTop = 2;
    LDvdMenuButton& added = buttons.emplace_back();
    // Moves a button that starts too high down without changing its size: a top of -3 becomes 2.
    added.area = area.Moved(0, std::max(kTop - area.top, 0));
    added.text = text;
    added.image = std::move(image);
    const int count = static_cast<int>(buttons.size());
    // Links all buttons again as a ring, which replaces neighbours set by hand before. Numbers
    // count from 1 while `i` counts from 0, so `i` is the previous button and `i + 2` the next. Of
    // three buttons, the first leads up to 3 and the third down to 1; a single button leads to
    // itself.
    for (int i = 0; i < count; ++i) {
        LDvdMenuButton& button = buttons[static_cast<size_t>(i)];
        button.up = button.left = i > 0 ? i : count;
        button.down = button.right = i + 1 < count ? i + 2 : 1;
    }
    return added;
}

bool LDvdMenuPgc::Render(LImageBuffer& target, LSize size) const {
    if (!RenderPreview(target, size)) return false;
    LImagePainter painter(target);
    if (!painter.IsValid()) return false;
    for (const LDvdMenuButton& button : buttons) button.Draw(painter);
    return painter.Flush();
}

LDvdMenuPgc& LDvdVtsWriter::AddMenu() {
    LDvdMenuPgc& menu = menus.emplace_back();
    // This is a copy, so a palette that the set gets later doesn't reach menus that already exist.
    menu.palette = palette;
    return menu;
}

LResult RenderMenu(LTaskContext& task, LDvdMenuPgc& menu, const std::string& profile) {
    if (!menu.background.HasPixels() || menu.buttons.empty()) return LResult::Done;
    if (task.ShouldStop()) return LResult::Cancelled;
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::Dvd, profile);
    const LSize size = GetDvdFrameSize(settings.dvd.pal, settings.dvd.wideScreen);
    LImageBuffer image;
    if (!menu.Render(image, size)) return LResult::Failed;

    // The commands are appended, not replaced, so call this function only once for each menu.
    menu.commands.after.push_back(LDvdCommand::ShowFirstMenu());
    for (size_t i = 0; i < menu.buttons.size(); ++i) {
        LDvdMenuButton& button = menu.buttons[i];
        button.highlight = GetStoredArea(button.area, size);
        if (!button.isDefault) continue;
        // The number must be kept before the next command can choose it, so the order of the two
        // matters.
        menu.commands.before.push_back(LDvdCommand::KeepButton(static_cast<int>(i) + 1));
        menu.commands.before.push_back(LDvdCommand::ChooseKeptButton());
    }
    LSubtitleTrack track{.language = "en"};
    track.Insert(DrawButtons(menu.buttons, size.height));
    if (!track.entries[0].image) return LResult::Failed;

    constexpr int64_t kDuration = 500;  // in milliseconds; short enough for a single unit
    LDiscClip clip;
    clip.video = MapFrameRate(MakeStillImageSource(std::move(image), kDuration), kPalRate);
    clip.chapters.Insert(0);
    clip.subtitles.push_back(std::move(track));
    // The new clip must be the first one, because the IFO tables take the language and the number
    // of subtitles from clips[0].
    menu.clips.clear();
    menu.clips.push_back(std::move(clip));
    return LResult::Done;
}

LResult UpdateMenuVobHighlights(LTaskContext& task, const std::string& folder, const LDvdVtsWriter& set) {
    task.SetStatusLine("Обновление меню VOB", 1);
    task.SetProgress(0);
    const auto hasButtons = [](const LDvdMenuPgc& menu) { return !menu.units.empty() && !menu.buttons.empty(); };
    // Checked before the file is opened, so a set without buttons doesn't need a menu VOB.
    if (std::ranges::none_of(set.menus, hasButtons)) return LResult::Done;
    LFile file;
    if (!file.Open(LVobFiles{folder, set.number, true}.GetPath(0), LFile::Update)) return LResult::Failed;
    double done = 0;
    for (const LDvdMenuPgc& menu : set.menus) {
        for (const LVobUnit& unit : menu.units) {
            if (task.ShouldStop()) return LResult::Cancelled;
            // Leaves only the loop over the units; the menu still counts for the progress.
            if (!hasButtons(menu)) break;
            LNavPack pack;
            // Reads the pack first, so that what the encoder stored beside the highlights is kept.
            if (!pack.Read(file, unit.fileOffset)) return LResult::Failed;
            WriteHighlights(pack, menu, unit);
            if (!pack.Write(file)) return LResult::Failed;
        }
        task.SetProgress(++done / static_cast<double>(set.menus.size()));
    }
    // An error that shows up only on closing must not be reported as success.
    return file.Close() ? LResult::Done : LResult::Failed;
}
