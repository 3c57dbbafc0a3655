/*
 * Lays out a message box and runs it until the user answers. Alert::run first builds the view,
 * because the window is made with the view's finished size. The view's constructor makes the
 * buttons to learn how wide their row is, fixes the width, and then adds texts, check box and
 * buttons from top to bottom. These steps share height_, which tells each where to begin, so their
 * order matters. A click travels as a number from 1 to 3 through the `answer` callback to the
 * window's end(), and run returns it.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

#include "platform/look.h"
#include "platform/panels.h"
#include "platform/widgets/panel_parts.h"

namespace platform {

namespace {

using look::kGap;
using look::kMargin;

constexpr double kCheckHeight = 20;
constexpr double kSign = 40;                  // the sign's width and height
constexpr double kNarrow = 440, kWide = 600;  // of the window
constexpr size_t kLongText = 400;             // in bytes; longer texts get the wide window
// Limits the height of the detail text to this share of the main screen's visible area, which
// leaves room for the buttons below.
constexpr double kMostOfScreen = 0.7;
constexpr double kTextLeft = kMargin + kSign + 2 * kGap;
constexpr int kCheckTag = 4;  // the buttons have 1, 2 and 3

// The stroke reaches 3 points beyond the lines, so the corners are inset by 3. In a 40 point
// square, the shape spans 0 to 40 across and ends at 38 below.
Path triangle(Rect r) {
    Path path;
    path.moveTo({r.x + r.w / 2, r.y + 3});
    path.lineTo({r.right() - 3, r.bottom() - 5});
    path.lineTo({r.x + 3, r.bottom() - 5});
    path.close();
    Path round = path.stroked({.width = 6, .join = Stroke::RoundJoin});  // round corners
    // The stroke covers only a band along the edges; the triangle itself fills the middle.
    round.add(path);
    return round;
}

void drawSign(Painter& painter, Rect area, Alert::Style style) {
    const Colour colour = style == Alert::Plain     ? look::kAccent
                          : style == Alert::Warning ? look::kWarning
                                                    : look::kError;
    const Path shape = style == Alert::Warning ? triangle(area) : look::rounded(area, area.w / 2);
    painter.fill(shape, true, Brush::solid(colour));
    const bool letter = style == Alert::Plain;  // draws an "i": an exclamation mark upside down
    // Both marks are 22 points high. In a circle of 40 points they go from 9 to 31, which is the
    // middle; in the triangle from 13 to 35, where it is wider.
    const double x = area.x + area.w / 2 - 2, y = area.y + (style == Alert::Warning ? 13 : 9);
    const Brush white = Brush::solid(look::kControl);
    painter.fill(look::rounded({x, letter ? y : y + 18, 4, 4}, 2), true, white);
    painter.fill(look::rounded({x, letter ? y + 7 : y, 4, letter ? 15.0 : 14.0}, 2), true, white);
}

// Escape ends the run with a button's number, so the caller can't tell it from a click on that
// button.
class AlertWindow : public panel::Dialog {
public:
    AlertWindow(Size content, int escapeButton) : Dialog(content, Titled, "Morvane"), escapeButton_(escapeButton) {}
    void escape() override { end(escapeButton_); }

private:
    const int escapeButton_;
};

// Draws the sign and the two texts. The check box and the buttons are below them.
class AlertView : public View {
public:
    AlertView(const Alert& alert, std::function<void(int)> answer);

    Size size() const { return {width_, height_}; }
    View* start() const { return default_.get(); }  // has the focus first
    bool checked() const { return check_ && check_->on(); }

protected:
    void draw(Painter& painter, Rect) override {
        drawSign(painter, {kMargin, kMargin, kSign, kSign}, style_);
        painter.draw(*message_, {kTextLeft, kMargin});
        painter.draw(*detail_, {kTextLeft, detailTop_});
    }

private:
    void addTexts(const Alert& alert);
    void addCheck(const Alert& alert);
    void placeButtons(const std::vector<Ref<Button>>& buttons, double rowWidth);

    const Alert::Style style_;
    // These are optional because they need width_, which isn't known at first. addTexts fills both
    // before the constructor returns, so draw() needs no check.
    std::optional<TextLayout> message_, detail_;
    Ref<Button> check_, default_;
    double detailTop_ = 0, width_ = 0, height_ = 0;  // the height so far
};

AlertView::AlertView(const Alert& alert, std::function<void(int)> answer) : style_(alert.style) {
    std::vector<Ref<Button>> buttons;
    // The loop adds a gap before the first button too, so one is subtracted here. Two buttons of
    // 80 give two margins, one gap and 160.
    double rowWidth = 2 * kMargin - kGap;
    for (int i = 0; i < 3; ++i) {
        const std::string& title = alert.buttons[i];
        // The first button always exists, with "OK" as a fallback. Skipped buttons don't change
        // the numbers: if only the first and third have titles, they still answer 1 and 3.
        if (title.empty() && i) continue;
        const auto key = i == 0 ? Button::Return : Button::NoKey;
        buttons.push_back(panel::button(title.empty() ? "OK" : title, key, [answer, i] { answer(i + 1); }));
        buttons.back()->tag = i + 1;
        rowWidth += kGap + panel::widthOf(*buttons.back());
    }
    default_ = buttons[0];
    const bool isLong = alert.message.size() + alert.detail.size() > kLongText;
    // A row wider than kWide doesn't widen the window any further; placeButtons then stacks the
    // buttons.
    width_ = isLong ? kWide : std::clamp(rowWidth, kNarrow, kWide);

    addTexts(alert);
    if (!alert.checkText.empty()) addCheck(alert);
    placeButtons(buttons, rowWidth);
}

void AlertView::addTexts(const Alert& alert) {
    const double width = width_ - kTextLeft - kMargin;
    const Font bold = Font::make({.family = Font().spec().family, .size = 14, .weight = 600});
    message_.emplace(alert.message, bold, TextBox{.width = width, .wrap = true}, look::kText);
    detail_.emplace(alert.detail, Font(),
                    TextBox{.width = width,
                            .height = mainScreen().visible.h * kMostOfScreen,
                            .wrap = true,
                            .trim = TextBox::Tail,
                            .lineSpacing = 2},
                    look::kQuietText);
    // Keeps its own copy of the texts, so the function doesn't depend on the alert.
    impl().text = [text = alert.message + "\n" + alert.detail] { return text; };
    detailTop_ = kMargin + (alert.message.empty() ? 0 : std::ceil(message_->used().h) + kGap);
    const double detail = alert.detail.empty() ? 0 : std::ceil(detail_->used().h);
    // A short text must not pull the lower parts up beside the sign, so the sign's bottom is the
    // least height.
    height_ = std::max(kMargin + kSign, detailTop_ + detail) + kMargin;
}

void AlertView::addCheck(const Alert& alert) {
    check_ = makeRef<Button>(Rect{kTextLeft, height_, width_ - kTextLeft - kMargin, kCheckHeight}, Button::CheckBox);
    // The constructor sets the insets of the shape, so they can be cleared only after it.
    check_->insets = {};
    check_->tag = kCheckTag;
    check_->setTitle(alert.checkText);
    check_->setOn(alert.checked);
    insert(check_);
    height_ += kCheckHeight + 2 * kGap;
}

// The first button is on the right. If there isn't enough room for a row, the buttons are stacked, and it is on top.
void AlertView::placeButtons(const std::vector<Ref<Button>>& buttons, double rowWidth) {
    // rowWidth already contains both margins, so it is compared with the whole width.
    const bool stacked = rowWidth > width_;
    double widest = 0, right = width_ - kMargin;
    for (const Ref<Button>& button : buttons) widest = std::max(widest, panel::widthOf(*button));
    for (const Ref<Button>& button : buttons) {
        const double own = stacked ? widest : panel::widthOf(*button);
        button->setFrame({right - own, height_, own, panel::kButtonHeight});
        if (stacked) {
            height_ += panel::kButtonHeight + kGap;
        } else {
            right -= own + kGap;
        }
    }
    for (size_t i = buttons.size(); i-- > 0;) insert(buttons[i]);  // Tab goes from left to right
    // A stack has already added a gap below its last button, which becomes part of the margin. A
    // row hasn't added any height yet.
    height_ += stacked ? kMargin - kGap : panel::kButtonHeight + kMargin;
}

}  // namespace

int Alert::run(Window* owner) {
    Ref<AlertWindow> window;
    // The window doesn't exist yet, so the callback holds a reference to the variable, which is
    // set before run() can deliver a click.
    const auto view = makeRef<AlertView>(*this, [&window](int button) { window->end(button); });
    // With a single button, Escape means that button, whatever escapeButton says.
    const int escape = buttons[1].empty() && buttons[2].empty() ? 1 : escapeButton;
    window = makeRef<AlertWindow>(view->size(), escape);
    window->setContent(view);
    window->setFocus(view->start());
    const int answer = window->run(owner);
    if (!checkText.empty()) checked = view->checked();
    // A run that ends with 0, thus without a button's number, counts as Escape.
    return answer ? answer : escape;
}

}  // namespace platform
