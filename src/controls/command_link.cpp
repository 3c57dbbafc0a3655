/*
 * Draws a large button with a title, an optional note below it, and an image or a round arrow mark
 * on the left. LayOut is the common base: naturalSize, GetHeight and draw use it for a given
 * width, so measuring and painting agree. The Up and Down keys move the focus between such buttons
 * of the same parent.
 */
#include "controls/command_link.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "gui/keys.h"
#include "gui/units.h"
#include "gui/windows/window_controls.h"
#include "platform/look.h"
#include "platform/window.h"

using platform::Brush;
using platform::Rect;
using platform::TextBox;
using platform::TextLayout;
namespace look = platform::look;

namespace {

constexpr double kPadding = 3 * look::kGrid;
constexpr double kMark = 5 * look::kGrid;  // the symbol before the title
constexpr double kLineGap = 2, kNoteGap = look::kGrid;
constexpr double kImageGap = look::kGrid;
constexpr double kWidestText = UnitX(62);
constexpr double kTitleSize = 14, kNoteSize = 12;

}  // namespace

// The result of one layout pass. A noteHeight of 0 stands for a missing note and also drops the
// gap above it.
struct LCommandLinkButton::Texts {
    TextLayout title, note;
    double titleHeight, noteHeight;

    // Rounded up, so that text laid out again at this width still has the room it used.
    double Width() const { return std::ceil(std::max(title.used().w, note.used().w)); }
    double Height() const { return titleHeight + (noteHeight > 0 ? kNoteGap + noteHeight : 0); }
};

LCommandLinkButton::LCommandLinkButton(const std::string& title, std::string note)
    : LButton(kUnplacedControl, Push), note_(std::move(note)) {
    setTitle(title);
    insets = {};
}

LCommandLinkButton::~LCommandLinkButton() = default;

// Both LayOut and draw start the text here. Without an image this is 3 + 5 + 3 = 11 grid units; an
// image replaces the mark by its own width and one more gap.
double LCommandLinkButton::GetTextLeft() const {
    return kPadding + (image ? image.size().w + kImageGap : kMark) + kPadding;
}

LCommandLinkButton::Texts LCommandLinkButton::LayOut(double width) const {
    const std::string& family = font().spec().family;
    // The width is that of the whole button, from which the margins are taken off. The lower bound
    // of 1 keeps the wrapping width positive when the button is narrower than its margins.
    const TextBox box{.width = std::max(1.0, width - GetTextLeft() - kPadding), .wrap = true, .lineSpacing = kLineGap};
    const platform::Colour titleColour = enabled() ? look::kText : look::kDisabledText;
    const platform::Colour noteColour = enabled() ? look::kQuietText : look::kDisabledText;
    const platform::Font bold = platform::Font::make({.family = family, .size = kTitleSize, .weight = 600});
    const platform::Font plain = platform::Font::make({.family = family, .size = kNoteSize});
    Texts texts{TextLayout(title(), bold, box, titleColour), TextLayout(note_, plain, box, noteColour), 0, 0};
    texts.titleHeight = std::ceil(texts.title.used().h);
    texts.noteHeight = note_.empty() ? 0 : std::ceil(texts.note.used().h);
    return texts;
}

platform::Size LCommandLinkButton::naturalSize() const {
    // LayOut subtracts the same margins again, so the text wraps at exactly kWidestText. The
    // returned width follows the space really used, so short texts give a narrower button.
    const Texts texts = LayOut(GetTextLeft() + kWidestText + kPadding);
    return {GetTextLeft() + texts.Width() + kPadding, texts.Height() + 2 * kPadding};
}

// A narrower button can need more lines, so the height has to be asked for again whenever the
// width changes.
double LCommandLinkButton::GetHeight(double width) const { return LayOut(width).Height() + 2 * kPadding; }

void LCommandLinkButton::draw(platform::Painter& painter, Rect) {
    const bool focused = window() && window()->focus() == this && window()->isKey();
    const look::State state{enabled(), hovered(), pressed(), focused};
    look::drawPlate(painter, bounds(), look::Plate::Button, state);

    const Texts texts = LayOut(bounds().w);
    // Title and note are centred as one block, and without a note the title is centred alone.
    const double top = std::floor((bounds().h - texts.Height()) / 2);
    painter.draw(texts.title, {GetTextLeft(), top});
    painter.draw(texts.note, {GetTextLeft(), top + texts.titleHeight + kNoteGap});
    if (image) {
        const platform::Size size = image.size();
        painter.draw(image, {kPadding, std::floor((bounds().h - size.h) / 2), size.w, size.h});
        return;
    }
    const Rect mark{kPadding, top - 1, kMark, kMark};  // in line with the letters of the title
    const platform::Colour colour = !state.enabled  ? look::kDisabledText
                                    : state.hovered ? look::kAccentHover
                                                    : look::kAccent;
    // A radius of half the side turns the square into a disc, on which the arrow is centred.
    painter.fill(look::rounded(mark, kMark / 2), true, Brush::solid(colour));
    look::drawChevron(painter, {mark.x + kMark / 2, mark.y + kMark / 2}, look::Direction::Right, look::kControl);
}

bool LCommandLinkButton::key(const platform::KeyEvent& event) {
    const LKey pressed = MakeKeyFromEvent(event);
    const int way = pressed == LKey::Down ? 1 : pressed == LKey::Up ? -1 : 0;
    if (!way || !parent()) return LButton::key(event);
    // The release of an arrow key is consumed as well, without moving the focus a second time.
    if (event.kind != platform::KeyEvent::Down) return true;
    std::vector<View*> choices;
    for (View* view : parent()->children()) {
        if (dynamic_cast<LCommandLinkButton*>(view) && view->shown() && view->enabled()) choices.push_back(view);
    }
    // The index is signed, so Up on the first button gives -1 and Down on the last of three gives
    // 3. Both fail the range check, and the focus stays where it is instead of wrapping round.
    const auto next = std::ranges::find(choices, this) - choices.begin() + way;
    if (next >= 0 && next < std::ssize(choices)) window()->setFocus(choices[static_cast<size_t>(next)]);
    return true;
}

void LWindowControls::CreateCommandLinkButton(int id, const std::string& title, const std::string& note, Rect at) {
    AddControl(id, platform::makeRef<LCommandLinkButton>(title, note), at);
}

// Returns an empty size if the id isn't found or isn't a command link.
platform::Size LWindowControls::GetCommandLinkButtonSize(int id) const {
    const auto* button = FindControl<LCommandLinkButton>(id);
    return button ? button->naturalSize() : platform::Size();
}
