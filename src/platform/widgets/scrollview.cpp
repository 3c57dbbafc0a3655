/*
 * Shows a document through a clipping view, with two scroll bars beside it. `layOut` chooses the
 * bars, sizes the clip and stretches the document, then `moveTo` limits the origin and updates the
 * bars; wheel and bar movements go to `moveTo` directly. A document with a Qt scroll area of its
 * own takes another path: it fills the clip, the bars here stay hidden, and its own bars are read,
 * set and listened to instead.
 */
#include <QAbstractScrollArea>
#include <QScrollBar>
#include <algorithm>

#include "platform/windows/input.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kScrollerWidth = 15;
constexpr int kPointsPerKey = 16;

double& along(Point& p, bool vertical) { return vertical ? p.y : p.x; }
double along(Size s, bool vertical) { return vertical ? s.h : s.w; }

class Scroller : public View {
public:
    Scroller(Qt::Orientation orientation, const std::function<void(int)>& moved) : bar_(new QScrollBar(orientation)) {
        bar_->setSingleStep(kPointsPerKey);
        // With the bar itself as context, the connection ends when the bar is destroyed.
        QObject::connect(bar_, &QScrollBar::valueChanged, bar_, moved);
        impl().embed(bar_);
    }

    void set(double value, double visible, double whole) {
        // Without this, setting the value would come back through `moved` as a whole number, and a
        // fractional origin such as 10.4 would jump to 10.
        const QSignalBlocker quiet(bar_);
        bar_->setPageStep(qRound(visible));
        // The range comes before the value, which Qt limits to the range. For 500 points of which
        // 200 are visible it is 0 to 300.
        bar_->setRange(0, std::max(0, qRound(whole - visible)));
        bar_->setValue(qRound(value));
    }

    void setEnabled(bool enabled) override { bar_->setEnabled(enabled); }

private:
    QScrollBar* const bar_;
};

}  // namespace

struct ScrollView::Scroll {
    explicit Scroll(ScrollView& view);

    void layOut();
    void chooseScrollers(Size room);
    bool moveTo(Point to);

    // Text views and lists scroll their own content: they fill this view, and their own scroll bars are used.
    QAbstractScrollArea* area() const { return document ? document->impl().scrollArea : nullptr; }
    void followArea();

    Size documentSize() const { return document ? Size{document->frame().w, document->frame().h} : Size(); }
    Size visibleSize() const { return {clip->frame().w, clip->frame().h}; }
    // The temporary reference keeps the owner alive while `scrolled` runs.
    void tellScrolled() { Ref<ScrollView>(&owner)->scrolled(); }

    ScrollView& owner;
    // The document lies in this view, which has the visible size and is scrolled to `origin`.
    const Ref<View> clip;
    Ref<View> document;
    Ref<Scroller> scrollers[2];  // horizontal, vertical
    bool allowed[2] = {true, true}, autoHide = true;
    Size wanted;  // the document's own size, before it is stretched to the visible size
    bool stretching = false;
    Point origin;
    std::vector<QMetaObject::Connection> connections;  // to a document that scrolls itself
};

ScrollView::Scroll::Scroll(ScrollView& view) : owner(view), clip(makeRef<View>()) {
    for (const bool vertical : {false, true}) {
        scrollers[vertical] = makeRef<Scroller>(vertical ? Qt::Vertical : Qt::Horizontal, [this, vertical](int value) {
            // Starts from the present origin, so that the other direction keeps its exact value.
            Point to = origin;
            along(to, vertical) = value;
            moveTo(to);
        });
        scrollers[vertical]->setHidden(true);
    }
    clip->impl().childResized = [this](const View& child) {
        // A resize made by `layOut` is ignored. Otherwise the stretched size would become the
        // wanted one, and the document could not shrink again with the view.
        if (&child != document.get() || stretching) return;
        wanted = documentSize();
        layOut();
    };
}

// With `autoHide`, a scroll bar is shown if the document is larger than the room. The other scroll bar may have reduced
// that room.
void ScrollView::Scroll::chooseScrollers(Size room) {
    bool shows[2] = {allowed[0] && !autoHide, allowed[1] && !autoHide};
    // The second round lets a bar react to the other. In a room of 100 by 100, a document of 95 by
    // 120 first needs the vertical bar alone; that leaves a width of 85, so the horizontal one
    // follows.
    for (int round = 0; autoHide && round < 2; ++round) {
        for (const bool vertical : {false, true}) {
            const double taken = shows[!vertical] ? kScrollerWidth : 0;
            shows[vertical] = allowed[vertical] && along(wanted, vertical) > along(room, vertical) - taken;
        }
    }
    // A document that scrolls itself shows its own bars, so these stay hidden whatever was chosen.
    for (const bool vertical : {false, true}) scrollers[vertical]->setHidden(!shows[vertical] || area());
}

void ScrollView::Scroll::layOut() {
    const Rect bounds = owner.bounds();
    chooseScrollers({bounds.w, bounds.h});
    const double right = scrollers[1]->hidden() ? 0 : kScrollerWidth,
                 below = scrollers[0]->hidden() ? 0 : kScrollerWidth;
    const Size before = visibleSize(), visible{std::max(0.0, bounds.w - right), std::max(0.0, bounds.h - below)};
    clip->setFrame({0, 0, visible.w, visible.h});
    scrollers[0]->setFrame({0, visible.h, visible.w, kScrollerWidth});
    scrollers[1]->setFrame({visible.w, 0, kScrollerWidth, visible.h});
    if (document) {
        // The former value is restored instead of false, so that a nested layout doesn't end the
        // protection of the outer one.
        const bool outer = std::exchange(stretching, true);
        document->setFrame({0, 0, area() ? visible.w : std::max(wanted.w, visible.w),
                            area() ? visible.h : std::max(wanted.h, visible.h)});
        stretching = outer;
    }
    // `moveTo` limits the origin again, since the sizes may have changed, and reports a move
    // itself. A changed visible size is reported here if it hasn't, so one layout doesn't report
    // both.
    if (!moveTo(origin) && visible != before) tellScrolled();
}

bool ScrollView::Scroll::moveTo(Point to) {
    const Size visible = visibleSize(), whole = documentSize();
    for (const bool vertical : {false, true}) {
        const double last = std::max(0.0, along(whole, vertical) - along(visible, vertical));
        along(to, vertical) = std::clamp(along(to, vertical), 0.0, last);
        // Done even if the origin stays the same, since the sizes that the bars show may have
        // changed.
        scrollers[vertical]->set(along(to, vertical), along(visible, vertical), along(whole, vertical));
    }
    if (to == origin) return false;
    // Stored before the report, so that `scrolled` sees the new origin. No member is used after
    // the report, which may release the view.
    origin = to;
    clip->impl().setScroll(origin);
    tellScrolled();
    return true;
}

void ScrollView::Scroll::followArea() {
    // This also runs when just the scroll bar settings change; connections left from before would
    // report each movement twice.
    for (const auto& connection : std::exchange(connections, {})) QObject::disconnect(connection);
    QAbstractScrollArea* const scrolling = area();
    if (!scrolling) return;
    const auto policy = [this](bool vertical) {
        return !allowed[vertical] ? Qt::ScrollBarAlwaysOff : autoHide ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOn;
    };
    scrolling->setHorizontalScrollBarPolicy(policy(false));
    scrolling->setVerticalScrollBarPolicy(policy(true));
    for (QScrollBar* bar : {scrolling->horizontalScrollBar(), scrolling->verticalScrollBar()}) {
        const auto tell = [this] { tellScrolled(); };
        connections.push_back(QObject::connect(bar, &QScrollBar::valueChanged, bar, tell));
        // A changed range means that the content or the visible part has another size, which
        // `layOut` can't notice here.
        connections.push_back(QObject::connect(bar, &QScrollBar::rangeChanged, bar, tell));
    }
}

ScrollView::ScrollView(Rect frame) : View(frame), scroll_(std::make_unique<Scroll>(*this)) {
    insert(scroll_->clip);
    for (const Ref<Scroller>& scroller : scroll_->scrollers) insert(scroller);
    scroll_->layOut();
}

ScrollView::~ScrollView() {
    // The clip and the document may outlive this view through other references, while these
    // callbacks point to `scroll_`.
    scroll_->clip->impl().childResized = nullptr;
    for (const auto& connection : scroll_->connections) QObject::disconnect(connection);
}

void ScrollView::setDocument(Ref<View> document) {
    const Ref<View> held(this);
    // The document is cleared first, so that code run by the removal doesn't find the old one
    // here.
    if (const Ref<View> old = std::exchange(scroll_->document, nullptr)) old->remove();
    scroll_->document = document;
    if (document) scroll_->clip->insert(document);
    // Has to be read before `layOut`, which may stretch the document.
    scroll_->wanted = scroll_->documentSize();
    scroll_->followArea();
    scroll_->layOut();
}

View* ScrollView::document() const { return scroll_->document.get(); }

void ScrollView::setScrollers(bool horizontal, bool vertical, bool autoHide) {
    scroll_->allowed[0] = horizontal;
    scroll_->allowed[1] = vertical;
    scroll_->autoHide = autoHide;
    scroll_->followArea();
    scroll_->layOut();
}

bool ScrollView::scrollerShown(bool vertical) const {
    const QAbstractScrollArea* area = scroll_->area();
    if (!area) return !scroll_->scrollers[vertical]->hidden();
    // Asks relative to the area, so the answer is also right while the window isn't shown.
    return (vertical ? area->verticalScrollBar() : area->horizontalScrollBar())->isVisibleTo(area);
}

double ScrollView::scrollerWidth() { return kScrollerWidth; }

Size ScrollView::visibleSize() const {
    const QAbstractScrollArea* area = scroll_->area();
    if (!area) return scroll_->visibleSize();
    // The viewport is the area without its scroll bars.
    const QSize size = area->viewport()->size();
    return {static_cast<double>(size.width()), static_cast<double>(size.height())};
}

Point ScrollView::origin() const {
    const QAbstractScrollArea* area = scroll_->area();
    if (!area) return scroll_->origin;
    return {static_cast<double>(area->horizontalScrollBar()->value()),
            static_cast<double>(area->verticalScrollBar()->value())};
}

void ScrollView::scrollTo(Point origin) {
    if (const QAbstractScrollArea* area = scroll_->area()) {
        area->horizontalScrollBar()->setValue(qRound(origin.x));
        area->verticalScrollBar()->setValue(qRound(origin.y));
    } else {
        scroll_->moveTo(origin);
    }
}

bool ScrollView::enabled() const { return !document() || document()->enabled(); }

void ScrollView::setEnabled(bool enabled) {
    if (document()) document()->setEnabled(enabled);
    for (const Ref<Scroller>& scroller : scroll_->scrollers) scroller->setEnabled(enabled);
}

void ScrollView::frameChanged() { scroll_->layOut(); }

bool ScrollView::mouse(const MouseEvent& event) {
    if (event.kind != MouseEvent::Wheel || scroll_->area()) return false;
    // Precise devices report points, others report notches.
    const double step = event.precise ? 1 : input::kPointsPerNotch;
    const Point at = scroll_->origin;
    // False at the end, so that an outer view can scroll.
    return scroll_->moveTo({at.x - event.dx * step, at.y - event.dy * step});
}

}  // namespace platform
