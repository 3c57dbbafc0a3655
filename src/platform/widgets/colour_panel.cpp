/*
 * Runs a colour chooser in a dialog and returns the picked colour, or nothing unless it was
 * accepted. The view holds the colour in two forms: colour_ for the result and the text fields,
 * hsv_ for the marks on the square and the bar. Dragging changes hsv_ and derives colour_ from it;
 * typing, swatches and the eyedropper go the other way and pass the old hsv_ as a fallback. These
 * paths end in show(), which refreshes the fields and the drawing, so both forms have to agree
 * before it runs.
 */
#include <QLineEdit>
#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "platform/look.h"
#include "platform/panels.h"
#include "platform/widgets/panel_parts.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

using look::kGap;
using look::kGrid;
using look::kMargin;
using panel::Native;

// The square has white at its top left, the full colour at its top right, and black at the bottom. The bar has all
// hues.
constexpr Rect kSquare{kMargin, kMargin, 216, 180};
constexpr Rect kHues{kSquare.x + kSquare.w + kGap, kMargin, 16, kSquare.h};
constexpr double kColumn = kHues.x + kHues.w + kMargin, kColumnWidth = 120, kLabel = 40, kField = 24;
constexpr Rect kPreview{kColumn, kMargin, kColumnWidth, 44};
// The four field rows and the three gaps between them end level with the bottom of the square.
constexpr double kFieldsTop = kMargin + kSquare.h - 4 * kField - 3 * kGap;

constexpr int kColumns = 16, kRows = 2, kGreys = 4;
constexpr double kSwatch = 20;
constexpr double kSwatchesTop = kMargin + kSquare.h + kMargin;
constexpr double kButtonsTop = kSwatchesTop + kRows * kSwatch + (kRows - 1) * kGrid + kMargin;
constexpr Size kSize{kColumn + kColumnWidth + kMargin, kButtonsTop + panel::kButtonHeight + kMargin};

// Red to Hex have to stay consecutive and in this order: tag - Red is the row, 0 to 3, and the
// index into fields_. The texts in show() and the labels in draw() follow the same order.
enum Tag { Accept = 1, Cancel, Red, Green, Blue, Hex, Eyedropper };

struct Hsv {
    double hue = 0, saturation = 0, value = 0;  // 0 to 1
};

// The three parts share one curve, shifted along the hue circle by n. For hue 1/3 with full
// saturation and value, hue * 6 is 2, so k is 1 for red, 5 for green and 3 for blue; the clamped
// terms are 1, 0 and 1, which gives pure green. Hue 1 wraps to the same red as hue 0.
Colour toColour(const Hsv& c) {
    const auto part = [&](double n) {
        const double k = std::fmod(n + c.hue * 6, 6);
        return static_cast<float>(c.value * (1 - c.saturation * std::clamp(std::min(k, 4 - k), 0.0, 1.0)));
    };
    return {part(5), part(3), part(1)};
}

// Greys have no hue, and black has no saturation, either. They keep the values of `before`, so that the marks don't
// move.
Hsv toHsv(Colour c, const Hsv& before) {
    const double most = std::max({c.r, c.g, c.b}), range = most - std::min({c.r, c.g, c.b});
    if (most <= 0) return {before.hue, before.saturation, 0};
    if (range <= 0) return {before.hue, 0, most};
    // The largest part tells which third of the hue circle the colour is in, and the other two how
    // far it is from the centre of that third. The 6 for red keeps the sum positive: {1, 0, 0.5}
    // gives -0.5 + 6 = 5.5 and so hue 0.917, while pure red gives 6, which fmod() turns into 0.
    const double sixths = most == c.r   ? (c.g - c.b) / range + 6
                          : most == c.g ? (c.b - c.r) / range + 2
                                        : (c.r - c.g) / range + 4;
    return {std::fmod(sixths, 6) / 6, range / most, most};
}

// Rounds to the nearest number, so 0.5 becomes 127.5 and then 128. The clamp keeps the result
// within the two digits that toHex() has for a part.
int toByte(float part) { return static_cast<int>(std::lround(std::clamp(part, 0.0F, 1.0F) * 255)); }

std::string toHex(Colour c) { return FormatString("%02X%02X%02X", toByte(c.r), toByte(c.g), toByte(c.b)); }

std::optional<Colour> fromHex(std::string_view text) {
    text = TrimWhitespace(text);
    if (text.starts_with('#')) text.remove_prefix(1);
    uint32_t value = 0;
    const char* const end = text.data() + text.size();
    // The length check limits the value to 24 bits. from_chars() stops at the first character that
    // is no hex digit, so `12345G` ends before `end` and gives nothing, as does a short form such
    // as `fff`.
    if (text.size() != 6 || std::from_chars(text.data(), end, value, 16).ptr != end) return {};
    return look::rgb(value);
}

Rect swatch(int column, int row) {
    return {kMargin + column * (kSwatch + kGrid), kSwatchesTop + row * (kSwatch + kGrid), kSwatch, kSwatch};
}

// First greys from black to white, then all hues: strong ones in the upper row, light ones in the lower row.
Colour swatchColour(int column, int row) {
    if (column < kGreys) {
        // The divisor is 7, the last index of the 8 greys, so the upper row runs from 0 to 3/7 and
        // the lower one from 4/7 to 1.
        const float grey = static_cast<float>(row * kGreys + column) / (kRows * kGreys - 1);
        return {grey, grey, grey};
    }
    // Divides by the 12 hue columns, not by 11: the last one gets 11/12, since hue 1 would repeat
    // the red of hue 0.
    const double hue = static_cast<double>(column - kGreys) / (kColumns - kGreys);
    return toColour(row == 0 ? Hsv{hue, 0.75, 0.9} : Hsv{hue, 0.35, 1});
}

class ColourWindow : public panel::Dialog {
public:
    ColourWindow() : Dialog(kSize, Titled | Closable, "Выбор цвета") {}
    // Any code but 1 counts as no choice in runColourPanel(). The cancel button comes here, too.
    void escape() override { end(2); }
};

class Field : public Native<QLineEdit> {
public:
    explicit Field(Rect frame) : Native(new QLineEdit, frame) {}

protected:
    void focusGained() override {  // after Tab, typed text replaces the number
        if (!currentMouse()) widget->selectAll();
    }
};

class ColourView : public View {
public:
    ColourView(ColourWindow& window, Colour start);
    Colour chosen() const { return colour_; }
    void addEyedropper(std::function<std::optional<Colour>()> pickFromScreen);

protected:
    bool mouse(const MouseEvent& event) override;
    void draw(Painter& painter, Rect dirty) override;

private:
    void addField(Tag tag, int row, std::function<void(const std::string&)> typed);
    void pick(Colour colour);
    void show(const View* except = nullptr);  // `except`: the field that is being typed into

    const Colour start_;
    Colour colour_;
    // Kept beside colour_ because a grey or black colour can't tell its hue. Without it, dragging
    // the mark down to black and up again would lose the hue.
    Hsv hsv_;
    Rect pressed_;  // the pressed area: the square or the bar, as long as the button is held
    std::array<Ref<Field>, 4> fields_;
};

ColourView::ColourView(ColourWindow& window, Colour start) : start_(start), colour_(start), hsv_(toHsv(start, {})) {
    const std::pair<Tag, float Colour::*> parts[] = {{Red, &Colour::r}, {Green, &Colour::g}, {Blue, &Colour::b}};
    for (const auto& [tag, part] : parts) {
        addField(tag, tag - Red, [this, part = part](const std::string& text) {
            // Text that is no number leaves the colour as it was. Numbers above 255 count as 255,
            // so 300 gives 1.0.
            if (const auto value = ParseNumber(text))
                colour_.*part = static_cast<float>(std::clamp(*value, 0.0, 255.0) / 255);
        });
    }
    addField(Hex, Hex - Red, [this](const std::string& text) {
        if (const auto colour = fromHex(text)) colour_ = {colour->r, colour->g, colour->b, start_.a};
    });

    double right = kSize.w - kMargin;
    const auto accept = panel::button("Выбрать", Button::Return, [&window] { window.end(1); });
    const auto cancel = panel::button("Отмена", Button::NoKey, [&window] { window.escape(); });
    // Places the buttons from the right edge inwards, so the accepting one is rightmost.
    for (const auto& button : {accept, cancel}) {
        const double width = panel::widthOf(*button);
        button->setFrame({right - width, kButtonsTop, width, panel::kButtonHeight});
        right -= width + kGap;
    }
    accept->tag = Accept;
    cancel->tag = Cancel;
    insert(cancel);
    insert(accept);
    // Has to come after the addField() calls, since it writes to all four entries of fields_.
    show();
}

void ColourView::addField(Tag tag, int row, std::function<void(const std::string&)> typed) {
    const Rect frame{kColumn + kLabel, kFieldsTop + row * (kField + kGap), kColumnWidth - kLabel, kField};
    const auto field = makeRef<Field>(frame);
    field->tag = tag;
    field->impl().text = [edit = field->widget] { return fromQt(edit->text()); };
    // textEdited follows the user's input but not setText(), so show() can write to the other
    // fields without coming back here. The edited field is left out, or its text would change
    // during typing: 05 would turn into 5.
    QObject::connect(field->widget, &QLineEdit::textEdited,
                     [this, field = field.get(), typed = std::move(typed)](const QString& text) {
                         typed(fromQt(text));
                         hsv_ = toHsv(colour_, hsv_);
                         show(field);
                     });
    fields_[static_cast<size_t>(row)] = field;
    insert(field);
}

void ColourView::addEyedropper(std::function<std::optional<Colour>()> pickFromScreen) {
    const auto button = panel::button("Пипетка", Button::NoKey, [this, pickFromScreen = std::move(pickFromScreen)] {
        const std::optional<Colour> colour = pickFromScreen();
        if (!colour) return;
        hsv_ = toHsv(*colour, hsv_);
        pick(*colour);
    });
    button->setFrame({kMargin, kButtonsTop, panel::widthOf(*button), panel::kButtonHeight});
    button->tag = Eyedropper;
    insert(button);
}

// Leaves hsv_ alone, so callers set it first. The alpha of `colour` is dropped in favour of the
// starting one.
void ColourView::pick(Colour colour) {
    colour_ = {colour.r, colour.g, colour.b, start_.a};
    show();
}

void ColourView::show(const View* except) {
    const std::string texts[] = {FormatString("%d", toByte(colour_.r)), FormatString("%d", toByte(colour_.g)),
                                 FormatString("%d", toByte(colour_.b)), toHex(colour_)};
    for (size_t i = 0; i < fields_.size(); ++i) {
        if (fields_[i].get() != except) fields_[i]->widget->setText(toQt(texts[i]));
    }
    update();
}

bool ColourView::mouse(const MouseEvent& event) {
    if (event.button != 0 || (event.kind != MouseEvent::Down && event.kind != MouseEvent::Drag)) return false;
    const Point at = event.window;
    if (event.kind == MouseEvent::Down) {
        // The press decides which area a drag belongs to, even after the pointer leaves it.
        // Elsewhere pressed_ becomes empty, so a drag that begins on a swatch changes nothing
        // further.
        pressed_ = kSquare.contains(at) ? kSquare : kHues.contains(at) ? kHues : Rect();
        for (int i = 0; i < kColumns * kRows; ++i) {
            if (!swatch(i % kColumns, i / kColumns).contains(at)) continue;
            const Colour colour = swatchColour(i % kColumns, i / kColumns);
            hsv_ = toHsv(colour, hsv_);
            pick(colour);
        }
    }
    if (pressed_.empty()) return true;
    // The clamp makes a drag beyond an edge stick to that edge. In the square, a point 54 of 216
    // across and 45 of 180 down gives saturation 0.25 and value 0.75.
    const double x = std::clamp((at.x - pressed_.x) / pressed_.w, 0.0, 1.0);
    const double y = std::clamp((at.y - pressed_.y) / pressed_.h, 0.0, 1.0);
    // Hue 1 is the same red as hue 0, and toHsv() would read it back as 0 after the next typed
    // text, so the mark would jump from the bottom of the bar to the top. The limit of 0.9999
    // prevents this.
    hsv_ = pressed_ == kHues ? Hsv{std::min(y, 0.9999), hsv_.saturation, hsv_.value} : Hsv{hsv_.hue, x, 1 - y};
    pick(toColour(hsv_));
    return true;
}

Brush gradient(Rect area, bool down, std::vector<Brush::Stop> stops) {
    return {.kind = Brush::Linear,
            .stops = std::move(stops),
            .from = {area.x, area.y},
            .to = {down ? area.x : area.right(), down ? area.bottom() : area.y}};
}

void ColourView::draw(Painter& painter, Rect) {
    const Path square = look::rounded(kSquare), hues = look::rounded(kHues);
    // Three layers give the same colours as toColour(): the pure hue, white that fades out to the
    // right, and black that grows downwards. For red in the middle, white makes it {1, 0.5, 0.5}
    // and black then {0.5, 0.25, 0.25}.
    painter.fill(square, true, Brush::solid(toColour({hsv_.hue, 1, 1})));
    painter.fill(square, true, gradient(kSquare, false, {{0, {1, 1, 1, 1}}, {1, {1, 1, 1, 0}}}));
    painter.fill(square, true, gradient(kSquare, true, {{0, {0, 0, 0, 0}}, {1, {0, 0, 0, 1}}}));
    std::vector<Brush::Stop> circle;
    // Between multiples of 1/6, toColour() is linear in the hue, so seven stops are enough for an
    // exact bar. The last one is red again.
    for (int i = 0; i <= 6; ++i) circle.push_back({i / 6.0, toColour({i / 6.0, 1, 1})});
    painter.fill(hues, true, gradient(kHues, true, std::move(circle)));

    const Point mark{kSquare.x + hsv_.saturation * kSquare.w, kSquare.y + (1 - hsv_.value) * kSquare.h};
    // A dark ring with a white one inside it stays visible on light and dark colours alike.
    const auto ring = [&](Rect area, double radius) {
        look::drawOutline(painter, area, look::rgb(0x000000, 0.35F), 3, radius);
        look::drawOutline(painter, {area.x + 0.5, area.y + 0.5, area.w - 1, area.h - 1}, {1, 1, 1}, 2, radius - 0.5);
    };
    ring({mark.x - 7, mark.y - 7, 14, 14}, 7);
    ring({kHues.x - 3, kHues.y + hsv_.hue * kHues.h - 5, kHues.w + 6, 10}, 5);

    // The new colour beside the old one.
    painter.save();
    painter.clip(look::rounded(kPreview), true);
    painter.fill({kPreview.x, kPreview.y, kPreview.w / 2, kPreview.h}, Brush::solid({colour_.r, colour_.g, colour_.b}));
    painter.fill({kPreview.x + kPreview.w / 2, kPreview.y, kPreview.w / 2, kPreview.h},
                 Brush::solid({start_.r, start_.g, start_.b}));
    painter.restore();
    look::drawOutline(painter, kPreview, look::rgb(0x000000, 0.15F));

    const char* const labels[] = {"R", "G", "B", "HEX"};
    for (int row = 0; row < 4; ++row) {
        look::drawText(painter, labels[row], {kColumn, kFieldsTop + row * (kField + kGap), kLabel, kField},
                       Font::system(13), look::kQuietText);
    }
    // Uses the same swatch() and swatchColour() as mouse(), so a press picks the colour that is
    // seen there.
    for (int i = 0; i < kColumns * kRows; ++i) {
        const Rect area = swatch(i % kColumns, i / kColumns);
        painter.fill(look::rounded(area, 4), true, Brush::solid(swatchColour(i % kColumns, i / kColumns)));
        look::drawOutline(painter, area, look::rgb(0x000000, 0.15F), 1, 4);
    }
}

}  // namespace

std::optional<Colour> runColourPanel(Colour start, Window* owner,
                                     std::function<std::optional<Colour>(Window* panel)> pickFromScreen) {
    const auto window = makeRef<ColourWindow>();
    const auto view = makeRef<ColourView>(*window, start);
    // Capturing by reference is enough, as run() returns before `window` and `pickFromScreen` go
    // out of scope.
    if (pickFromScreen) view->addEyedropper([&] { return pickFromScreen(window.get()); });
    window->setContent(view);
    if (window->run(owner) != 1) return {};
    return view->chosen();
}

}  // namespace platform
