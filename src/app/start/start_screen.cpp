/*
 * Paints the welcome screen, turns clicks and keys into an answer, and runs the window around it.
 * ShowRecentFiles fills files_, then OnSize lays out whatever can be clicked as places_; painting,
 * hit testing and the keyboard share that list, so they agree on what is where. The places hold
 * indexes into files_, so the files must be set before the layout. A choice goes through onAnswer
 * to the window, which stores it and queues its own closing; EndDialog then saves the check box,
 * closes the window and passes the answer on.
 */
#include "app/start/start_screen.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "corelib/files/path.h"
#include "gui/paint/pictures.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
using platform::Size;
namespace look = platform::look;

namespace {

constexpr int kScreen = 9997;

constexpr Size kWindowSize{UnitX(160), UnitY(47.15)};
constexpr double kLeastGapX = UnitX(1.25), kLeastGapY = kRowGap;  // to the edges of the window below

constexpr LGuiColor kGroundTop{52, 57, 79}, kGroundBottom{18, 20, 32};
constexpr LGuiColor kHeaderTop{180, 180, 180}, kHeaderBottom{128, 128, 128};
constexpr platform::Colour kHeaderText = look::rgb(0x1B1E2C), kTitle = look::rgb(0xF2F4FA), kNote = look::rgb(0x9AA3BA);
constexpr platform::Colour kSeparator = look::rgb(0xFFFFFF, 0.14F);
constexpr platform::Colour kBoxTop = look::rgb(0xFFFFFF), kBoxBottom = look::rgb(0xD3DAE8),
                           kBoxHovered = look::rgb(0xB4B4B4);

constexpr double kMargin = UnitX(5), kBox = UnitY(3.6), kTextGap = UnitX(2), kCloseBox = UnitY(2);
constexpr double kTileHeight = 170;  // the height if there is enough room
constexpr double kTileIcon = 40;
constexpr double kFileIcon = UnitY(3.1), kFileGap = UnitY(1), kFileIconGrowth = 1.15;
constexpr double kCheckBoxHeight = UnitY(2.25);

constexpr double kNameSize = 30, kTitleSize = 22, kSmallTitleSize = 17, kNoteSize = 14, kLabelSize = 13;
constexpr double kFileNameSize = 15, kFileTimeSize = 12;

// The index of a Tile spot is an index into kTiles, so painting and choosing read the same row.
struct TileText {
    MVWelcomeAction action;
    int picture;
    const char *title, *note;
};
// The order here is the order on the screen, from left to right and then down. OnSize can leave
// out a tile just at the end, so the one that depends on HasVideoLessons has to stay last.
constexpr TileText kTiles[] = {
    // The last tile needs a web address.
    {MVWelcomeAction::NewProject, LPicture::NewProject, "Новый проект", "Создать новый проект"},
    {MVWelcomeAction::OpenProject, LPicture::OpenProject, "Открыть проект", "Открыть существующий проект с диска"},
    {MVWelcomeAction::OpenSample, LPicture::SampleProject, "Открыть пример проекта", "Открыть пример проекта"},
    {MVWelcomeAction::ShowGuide, LPicture::Help, "Краткое руководство пользователя",
     "Открыть руководство по началу работы"},
    {MVWelcomeAction::ShowVideos, LPicture::Lessons, "Видео-уроки", "Посмотреть полезные видео-уроки онлайн"},
};
constexpr size_t kColumns = 2;

}  // namespace

// Compares formatted dates rather than seconds, so the calendar day decides: at 00:01, a change
// made at 23:59 was yesterday, though it is two minutes old. The first five characters of the time
// are the hours and minutes.
std::string DescribeTimeOfChange(LDateTime changed, LDateTime now) {
    constexpr LDateTime kDay = 86400;
    const std::string date = FormatDate(changed), time = FormatTime(changed).substr(0, 5);
    if (date == FormatDate(now)) return "Сегодня в " + time;
    if (date == FormatDate(now - kDay)) return "Вчера в " + time;
    return date;
}

// The control

MVStartScreen::MVStartScreen() {
    // Paint covers the view with its two gradients, so nothing behind it shows through.
    SetViewOpaque(true);
    isTabStop_ = true;
}

void MVStartScreen::ShowRecentFiles(const LRecentFileList& files) {
    files_.clear();
    for (const std::string& path : files.GetFiles()) {
        const std::optional<LDateTime> changed = AskForTimeOfChange(path);
        // An empty optional is not equal to 0, so a file whose time can't be told stays in the
        // list, with an empty text for the time. A time of 0 stands for a file that is gone.
        if (changed != 0) files_.push_back({path, changed ? DescribeTimeOfChange(*changed, std::time(nullptr)) : ""});
    }
}

// Builds the places anew for each size. They are added as tiles, files, check box and close box,
// which is also the order in which the keys go through them.
void MVStartScreen::OnSize(Size size) {
    places_.clear();
    // The header takes an eighth of the height, rounded down. Paint computes the same with
    // integers, so both must change together.
    const double header = std::floor(size.h / 8), bottom = size.h - kCheckBoxHeight - UnitY(1);
    // Recent files take the left third of the window. Without them, the tiles get the full width.
    const double left = files_.empty() ? 0 : std::floor(size.w / 3);
    const double column = std::floor((size.w - left - kMargin) / kColumns);
    // HasVideoLessons decides between 5 and 4 tiles. Adding 1 rounds the rows up, to 3 or 2; this
    // works because there are two columns.
    const size_t tiles = std::size(kTiles) - !HasVideoLessons(), rows = (tiles + 1) / kColumns;
    // Rows move closer together in a low window: 480 points for 3 rows give a step of 160 instead
    // of 170.
    const double step = std::min(kTileHeight, std::floor((bottom - header) / static_cast<double>(rows)));
    const double below = header + UnitY(5);  // leaves room for the headline of the recent files
    // Centres the block from the top of the first box to the bottom of the last one. The last row
    // counts with the height of its box, not with a full step.
    const double middle = header + std::floor((bottom - header - step * static_cast<double>(rows - 1) - kBox) / 2);
    double top = files_.empty() ? middle : below;
    for (size_t i = 0; i < tiles; ++i) {
        // Tile 3, for example, goes to column 3 % 2 = 1 and row 3 / 2 = 1.
        const Rect box{left + kMargin + static_cast<double>(i % kColumns) * column,
                       top + static_cast<double>(i / kColumns) * step, kBox, kBox};
        const double textLeft = box.right() + kTextGap;
        places_.push_back({{Tile, i}, box, {textLeft, box.y, box.x + column - UnitX(1) - textLeft, kBox}});
    }
    top = below;
    // Files that don't fit above the check box get no place, so they are neither painted nor
    // reachable by pointer or keys.
    for (size_t i = 0; i < files_.size() && top + kFileIcon < bottom; ++i) {
        const Rect icon{UnitX(3), top, kFileIcon, kFileIcon};
        const double textLeft = icon.right() + UnitX(1);
        places_.push_back({{File, i}, icon, {textLeft, top, left - UnitX(2) - textLeft, kFileIcon}});
        top += kFileIcon + kFileGap;
    }
    const Rect check{UnitX(3), size.h - kCheckBoxHeight - UnitY(0.5), kCheckBoxHeight, kCheckBoxHeight};
    places_.push_back({{CheckBox}, check, {check.right(), check.y, UnitX(40), check.h}});
    // The close box has no text area, so it is hit by its icon alone.
    places_.push_back({{CloseBox}, {size.w - UnitY(2.5), std::floor((header - kCloseBox) / 2), kCloseBox, kCloseBox}});
}

void MVStartScreen::Paint(LPaintContext& context) {
    const auto width = static_cast<int>(GetWidth()), height = static_cast<int>(GetHeight()), header = height / 8;
    context.FillGradientRect(kGroundTop, kGroundBottom, true, {0, header, width, height});
    context.FillGradientRect(kHeaderTop, kHeaderBottom, true, {0, 0, width, header});
    platform::Painter& painter = context.Native();
    look::drawText(painter, "Morvane", {UnitX(3), 0, width / 2.0, 1.0 * header},
                   platform::Font::system(kNameSize, true), kHeaderText);
    // Drawn before the places, so that tiles and files lie on top of it where they overlap.
    const platform::Image decoration = LoadResourceImage(LPicture::StartScreenDecoration);
    if (decoration) {
        context.DrawImage(decoration, width - decoration.size().w - UnitX(2),
                          height - decoration.size().h - UnitY(0.5));
    }
    if (!files_.empty()) {
        // The line stands at the third of the width where OnSize ends the column of files.
        const double line = std::floor(width / 3.0), top = header + UnitY(1.5);
        painter.fill({line, top, 1, height - top - UnitY(1.5)}, platform::Brush::solid(kSeparator));
        look::drawText(painter, "Недавние проекты", {UnitX(3), header + UnitY(2.5), line - UnitX(4), UnitY(1.5)},
                       platform::Font::system(kSmallTitleSize), kTitle);
    }
    for (const Place& place : places_) {
        const bool isHovered = place.spot == hovered_;
        switch (place.spot.kind) {
            case Tile: PaintTile(context, place); break;
            case File: PaintFile(context, place); break;
            case CheckBox:
                look::drawCheckBox(painter, {place.icon.x + place.icon.w / 2, place.icon.y + place.icon.h / 2},
                                   showsAtStart, {.hovered = isHovered});
                look::drawText(painter, "Показывать этот диалог при запуске", place.text,
                               platform::Font::system(kLabelSize), kTitle);
                break;
            case CloseBox:
                context.DrawImage(
                    LoadResourceImage(isHovered ? LPicture::CloseStartScreenHovered : LPicture::CloseStartScreen),
                    place.icon.x, place.icon.y);
                break;
            case Nowhere: break;
        }
    }
}

void MVStartScreen::PaintTile(LPaintContext& context, const Place& place) const {
    const TileText& tile = kTiles[place.spot.index];
    const bool isHovered = place.spot == hovered_;
    platform::Painter& painter = context.Native();
    const Rect& box = place.icon;
    const auto brush = isHovered
                           ? platform::Brush::solid(kBoxHovered)
                           : LinearGradientBrush({box.x, box.y}, {box.x, box.bottom()},
                                                 {{FromNativeColor(kBoxTop), 0}, {FromNativeColor(kBoxBottom), 1}});
    context.FillRoundRect(brush, box.x, box.y, box.w, box.h, look::kRadius);
    const platform::Image icon = LoadResourceImage(tile.picture);
    if (icon) {
        context.DrawImageScaled(icon, std::floor(box.x + (box.w - kTileIcon) / 2),
                                std::floor(box.y + (box.h - kTileIcon) / 2), kTileIcon, kTileIcon);
    }
    // The title gets the upper 58 percent and the note the rest: 58 and 42 points of a height of
    // 100.
    const double half = std::floor(place.text.h * 0.58);
    look::drawText(painter, tile.title, {place.text.x, place.text.y, place.text.w, half},
                   platform::Font::system(files_.empty() ? kTitleSize : kSmallTitleSize, isHovered), kTitle);
    look::drawText(painter, tile.note, {place.text.x, place.text.y + half, place.text.w, place.text.h - half},
                   platform::Font::system(kNoteSize), kNote);
}

void MVStartScreen::PaintFile(LPaintContext& context, const Place& place) const {
    const RecentFile& file = files_[place.spot.index];
    const bool isHovered = place.spot == hovered_;
    platform::Painter& painter = context.Native();
    // A hovered icon grows evenly around its centre: 40 points become 46, and the corner moves by
    // 3 to the left and up.
    const double size = std::round(place.icon.w * (isHovered ? kFileIconGrowth : 1)), more = (size - place.icon.w) / 2;
    context.DrawImageScaled(LoadResourceImage(LPicture::RecentProject), place.icon.x - more, place.icon.y - more, size,
                            size);
    const double half = std::floor(place.text.h / 2);
    // The name starts 4 points lower and the time ends 4 points earlier, which brings the two
    // lines closer together.
    look::drawText(painter, GetFileName(file.path), {place.text.x, place.text.y + 4, place.text.w, half - 4},
                   platform::Font::system(kFileNameSize, isHovered), kTitle);
    look::drawText(painter, file.time, {place.text.x, place.text.y + half, place.text.w, half - 4},
                   platform::Font::system(kFileTimeSize), kNote);
}

// Mouse

MVStartScreen::Spot MVStartScreen::HitTest(Point at) const {
    // The gap between an icon and its text belongs to neither, so it counts as background and
    // gives Nowhere.
    const auto found = std::ranges::find_if(
        places_, [&](const Place& place) { return place.icon.contains(at) || place.text.contains(at); });
    return found == places_.end() ? Spot{} : found->spot;
}

void MVStartScreen::SetHovered(const Spot& spot) {
    // The new spot is stored even if there is no view yet. An unchanged spot ends here, which
    // saves a repaint for each movement of the mouse within the same place.
    if (std::exchange(hovered_, spot) == spot || !GetView()) return;
    SetCursor(spot.kind == Nowhere ? platform::Cursor::Arrow : platform::Cursor::Hand);
    // The list shows just the file name, so the tooltip gives the full path.
    GetView()->setToolTip(spot.kind == File ? files_[spot.index].path : "");
    Invalidate();
}

void MVStartScreen::OnLButtonDown(Point at) {
    // With the capture, the movements and the release arrive here even if the pointer leaves the
    // control.
    SetCapture();
    pressedAt_ = at;
}

void MVStartScreen::OnMouseMove(Point at) {
    // A press on the background drags the window. The distance is measured from the pressed point,
    // not from the last position, because the window follows: pressed at x = 50 and moved to 58,
    // the window goes 8 to the right, and the pointer is at 50 in it again.
    if (HasCapture() && hovered_.kind == Nowhere) {
        MoveWindowBy({at.x - pressedAt_.x, at.y - pressedAt_.y});
    } else {
        SetHovered(HitTest(at));
    }
}

// Moves the window, but keeps it inside the window below.
void MVStartScreen::MoveWindowBy(Point way) {
    LWindow* const window = GetWindow();
    const LWindow* const below = window ? window->GetOwnerWindow() : nullptr;
    if (!below) return;
    const Rect room = below->GetWindowRect();
    Rect frame = window->GetWindowRect();
    // With a room from 0 to 800 and a frame 300 wide, x stays between 0 and 500. If the frame is
    // wider than the room, max makes both limits equal; std::clamp requires that the upper one
    // isn't below the lower one.
    frame.x = std::clamp(frame.x + way.x, room.x, std::max(room.x, room.right() - frame.w));
    frame.y = std::clamp(frame.y + way.y, room.y, std::max(room.y, room.bottom() - frame.h));
    window->MoveWindow(frame);
}

void MVStartScreen::OnLButtonUp(Point at) {
    if (!HasCapture()) return;
    ReleaseMouseCapture();
    const Spot spot = HitTest(at);
    // A press and release on the background gives Nowhere twice, which Choose ignores.
    if (spot == HitTest(pressedAt_)) Choose(spot);  // otherwise, released elsewhere
}

// Tiles, files and the close box answer, which closes the window. The check box just changes
// showsAtStart and leaves the window open; the value is saved in EndDialog.
void MVStartScreen::Choose(const Spot& spot) {
    switch (spot.kind) {
        case Nowhere: return;
        case Tile: return onAnswer({kTiles[spot.index].action});
        case File: return onAnswer({MVWelcomeAction::OpenProject, files_[spot.index].path});
        case CloseBox: return onAnswer({});
        case CheckBox: showsAtStart = !showsAtStart; return Invalidate();
    }
}

// The arrow keys and Tab go through everything that can be clicked, and highlight it like the pointer.
bool MVStartScreen::OnKeyDown(LKey key) {
    const auto count = static_cast<ptrdiff_t>(places_.size());
    // If nothing is highlighted, the search ends at places_.end(), so the position equals count.
    const ptrdiff_t at = std::ranges::find(places_, hovered_, &Place::spot) - places_.begin();
    switch (key.code) {
        case LKey::Tab:
        case LKey::Right:
        // Goes from the last place back to the first, and starts with the first if nothing is
        // highlighted.
        case LKey::Down: SetHovered(places_[static_cast<size_t>(at < count ? (at + 1) % count : 0)].spot); return true;
        case LKey::Shift | LKey::Tab:
        case LKey::Left:
        // Adding count keeps the value from becoming negative. With 8 places, position 0 leads to
        // 7, and so does 8, when nothing is highlighted. The modulo needs places; OnSize adds at
        // least the check box and the close box.
        case LKey::Up: SetHovered(places_[static_cast<size_t>((at + count - 1) % count)].spot); return true;
        case LKey::Return:
        // With nothing highlighted, Choose does nothing, but the key still counts as handled.
        case ' ': Choose(hovered_); return true;
        default: return false;
    }
}

// The window

void MVStartScreenWindow::ShowOver(LWindow& owner, const LRecentFileList& recentFiles) {
    // Forgets the choice of an earlier showing, so that closing without a choice reports an empty
    // answer.
    answer_ = {};
    // The files come before the window is created, since the layout depends on them.
    screen_.ShowRecentFiles(recentFiles);
    screen_.showsAtStart = IsWelcomeEnabled();
    const Size room = owner.GetSize();
    const Size size{std::min(kWindowSize.w, room.w - 2 * kLeastGapX), std::min(kWindowSize.h, room.h - 2 * kLeastGapY)};
    CreateNativeWindow(size, platform::Window::Plain, panel_, &owner);
    owner.GetNativeWindow()->addChild(*GetNativeWindow());  // keeps it above the owner
    SetAutoClose(true);
    DoModal(&owner, LPlacement::OnOwner);
}

void MVStartScreenWindow::Build() {
    SetTitle("Добро пожаловать в Morvane");
    screen_.Attach(*this, kScreen);
    SetDefaultControl(kScreen);
    // The command is queued, since it destroys the control that is calling.
    screen_.onAnswer = [this](const MVWelcomeAnswer& answer) {
        answer_ = answer;
        QueueCommand(kCommandCancel);
    };
}

void MVStartScreenWindow::Layout(Rect area) { SetControlRect(kScreen, area); }

void MVStartScreenWindow::EndDialog(int code) {
    // Keeps a second call from reporting the answer again after the window has closed.
    if (!IsCreated()) return;
    // Saved here rather than at each click, so whatever way of closing leads through EndDialog
    // keeps the user's setting.
    EnableWelcome(screen_.showsAtStart);
    LModelessDialog::EndDialog(code);
    if (onAnswer) onAnswer(answer_);
}
