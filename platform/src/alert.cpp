/*
 * Shows a message window with a sign, two texts, up to three buttons and an optional check box,
 * and returns the number of the chosen button. Alert::run first measures the buttons, since they
 * decide the width; the width then decides how the texts wrap, and the height of the texts where
 * the controls go. AlertView draws the sign and the texts, and AlertWindow turns Escape into a
 * button number. The frame is set last, when all heights are known.
 */
#include <QCheckBox>
#include <QPushButton>
#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/panels.h"
#include "platform/src/look.h"
#include "platform/src/panel_parts.h"
#include "platform/src/qt_types.h"

namespace platform {

namespace {

using look::kGap;
using look::kMargin;

constexpr double kSign = 40;                  // the sign's width and height
constexpr double kNarrow = 440, kWide = 600;  // of the window
constexpr size_t kLongText = 400;             // bytes; more gets the wide window
constexpr double kMostOfScreen = 0.7;
constexpr int kCheckTag = 4;  // the buttons have 1, 2 and 3

Path triangle(Rect r) {
    Path path;
    // The corners are drawn in by 3, half of the stroke's width, so that the rounded outline just
    // touches the top and sides of the area.
    path.moveTo({r.x + r.w / 2, r.y + 3});
    path.lineTo({r.right() - 3, r.bottom() - 5});
    path.lineTo({r.x + 3, r.bottom() - 5});
    path.close();
    // The stroke gives only the rim with its round corners; the triangle added to it fills the
    // middle.
    Path round = path.stroked({.width = 6, .join = Stroke::RoundJoin});  // its corners, that is
    round.add(path);
    return round;
}

void drawSign(Painter& painter, Rect area, Alert::Style style) {
    const Colour colour = style == Alert::Plain     ? look::kAccent
                          : style == Alert::Warning ? look::kWarning
                                                    : look::kError;
    const Path shape = style == Alert::Warning ? triangle(area) : look::rounded(area, area.w / 2);
    painter.fill(shape, true, Brush::solid(colour));
    const bool letter = style == Alert::Plain;  // an "i" is the mark turned over
    // The mark is 4 wide, so 2 to the left centres it. It is 22 high, which leaves 9 above and
    // below in a sign of 40; in the triangle it sits 4 lower, where there is more width.
    const double x = area.x + area.w / 2 - 2, y = area.y + (style == Alert::Warning ? 13 : 9);
    const Brush white = Brush::solid(look::kControl);
    // The dot: on top for the "i", with the bar from 7 to 22 below it; at 18 for the "!", under a
    // bar from 0 to 14.
    painter.fill(look::rounded({x, letter ? y : y + 18, 4, 4}, 2), true, white);
    painter.fill(look::rounded({x, letter ? y + 7 : y, 4, letter ? 15.0 : 14.0}, 2), true, white);
}

// The sign and the two texts; everything below them is a control.
class AlertView : public View {
public:
    AlertView(const Alert& alert, double width, double mostHeight)
        : style_(alert.style),
          message_(alert.message, Font::make({.family = Font::system(14).spec().family, .size = 14, .weight = 600}),
                   {.width = textWidth(width), .wrap = true}, look::kText),
          detail_(
              alert.detail, Font::system(13),
              {.width = textWidth(width), .height = mostHeight, .wrap = true, .trim = TextBox::Tail, .lineSpacing = 2},
              look::kQuietText) {
        impl().text = [text = alert.message + "\n" + alert.detail] { return text; };
        // Heights are rounded up to whole units. An empty message takes no gap either, so the
        // detail moves up into its place.
        const double message = alert.message.empty() ? 0 : std::ceil(message_.used().h) + kGap;
        const double detail = alert.detail.empty() ? 0 : std::ceil(detail_.used().h);
        detailTop_ = kMargin + message;
        // With short texts the sign is the lower of the two, and the controls must clear it as
        // well.
        textEnd_ = std::max(kMargin + kSign, detailTop_ + detail);
    }
    double textEnd() const { return textEnd_; }
    static double textLeft() { return kMargin + kSign + 2 * kGap; }

protected:
    void draw(Painter& painter, Rect) override {
        drawSign(painter, {kMargin, kMargin, kSign, kSign}, style_);
        painter.draw(message_, {textLeft(), kMargin});
        painter.draw(detail_, {textLeft(), detailTop_});
    }

private:
    // The texts start right of the sign and keep a margin at the right; the constructor needs this
    // width before anything can be measured.
    static double textWidth(double width) { return width - textLeft() - kMargin; }

    const Alert::Style style_;
    const TextLayout message_, detail_;
    double detailTop_ = 0, textEnd_ = 0;
};

class AlertWindow : public panel::Dialog {
public:
    // The height of 100 is provisional; Alert::run sets the real frame.
    explicit AlertWindow(int escapeButton) : Dialog({kNarrow, 100}, Titled, "Morvane"), escapeButton_(escapeButton) {}
    void escape() override { end(escapeButton_); }

private:
    const int escapeButton_;
};

}  // namespace

int Alert::run(Window* owner) {
    int count = 0;
    for (const std::string& title : buttons) count += !title.empty();
    // With fewer than two buttons there is nothing to choose, so Escape answers 1 whatever
    // `escapeButton` says.
    const int escape = count < 2 ? 1 : escapeButton;
    const auto window = makeRef<AlertWindow>(escape);

    std::vector<Ref<panel::Native<QPushButton>>> row;
    // Each button adds a gap before itself. Starting one gap short leaves only those between the
    // buttons: two for three buttons.
    double rowWidth = 2 * kMargin - kGap, widest = 0;
    for (int i = 0; i < 3; ++i) {
        // Empty titles are passed over, except that the first becomes "OK" when all are empty.
        if (buttons[i].empty() && (i || count)) continue;
        const auto key = i == 0 ? panel::Answers::Return : panel::Answers::Nothing;
        // The answer is the place of the title, not of the button in the row: with the second
        // title empty, the third still answers 3. `i` is captured by value, as it changes with the
        // loop.
        row.push_back(panel::button(buttons[i].empty() ? "OK" : buttons[i], key, [&, i] { window->end(i + 1); }));
        row.back()->tag = i + 1;
        rowWidth += kGap + panel::widthOf(*row.back());
        widest = std::max(widest, panel::widthOf(*row.back()));
    }

    // Long texts get the wide window at once; otherwise the window grows with the row of buttons.
    // The next line caps both, so buttons are stacked only when they need more than 600.
    const double wanted = message.size() + detail.size() > kLongText ? kWide : std::max(kNarrow, rowWidth);
    const double width = std::min(wanted, kWide);
    // The detail is limited to a share of the screen's height and trimmed at its end, so that a
    // very long one can't make the window grow without bound.
    const auto view = makeRef<AlertView>(*this, width, mainScreen().visible.h * kMostOfScreen);
    double y = view->textEnd() + 2 * kGap;

    Ref<panel::Native<QCheckBox>> check;
    if (!checkText.empty()) {
        // Qt takes a single "&" as the mark of a shortcut key; doubled, it is shown as a
        // character.
        check = makeRef<panel::Native<QCheckBox>>(
            new QCheckBox(toQt(checkText).replace("&", "&&")),
            Rect{AlertView::textLeft(), y, width - AlertView::textLeft() - kMargin, 20});
        check->widget->setChecked(checked);
        check->tag = kCheckTag;
        check->impl().text = [text = checkText, box = check->widget] {
            return text + (box->isChecked() ? " [x]" : " [ ]");
        };
        view->insert(check);
        y += 20 + 2 * kGap;
    }

    // The first button stands at the right, or on top when the row is too wide.
    const bool stacked = rowWidth > width;
    // A row is filled from the right edge leftwards, and each button moves the edge for the next.
    // Stacked buttons keep the edge and all get the width of the widest.
    double right = width - kMargin;
    y += stacked ? 0 : kGap / 2;
    for (const auto& button : row) {
        const double own = stacked ? widest : panel::widthOf(*button);
        button->setFrame({right - own, y, own, panel::kButtonHeight});
        if (stacked) {
            y += panel::kButtonHeight + kGap;
        } else {
            right -= own + kGap;
        }
    }
    // The first button is the rightmost, so the row is inserted backwards to follow the order on
    // the screen.
    for (size_t i = row.size(); i-- > 0;) view->insert(row[i]);  // Tab goes from left to right
    // Stacking has already moved `y` past the last button and one gap too many; in a row, `y` is
    // still at the top of the buttons.
    const double height = (stacked ? y - kGap : y + panel::kButtonHeight) + kMargin;

    window->setContent(view);
    window->setFrame({0, 0, width, height});
    const int answer = window->run(owner);
    // The box is read after the window has ended, whichever way it was closed, so Escape keeps a
    // changed check as well.
    if (check) checked = check->widget->isChecked();
    // 0 means that no button gave an answer, and counts as Escape.
    return answer ? answer : escape;
}

}  // namespace platform
