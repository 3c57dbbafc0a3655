/*
 * Keeps earlier states of a slide show, so that undoing a change of its slides by hand, or taking
 * back a deleted one, brings back what was on them. Pages have numbers that stay the same while
 * slides are moved or resized; `pages_` describes the current show, and each entry of `earlier_`
 * has a list of its own. Follow numbers the new row, looks for an earlier show like it and adapts
 * that to the new lengths, while ReturnPage puts a single page back. Add and Keep bring new media
 * and edits into the earlier shows, too. Where the page counts no longer fit, the history begins
 * again or that show is given up.
 */
#include "editor/slides/slide_history.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>
#include <utility>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_parts.h"
#include "project/project_items.h"

namespace {

// Remember drops the oldest show when there are as many as this.
constexpr size_t kMostShows = 30;
constexpr size_t kMostWithAdded = 10;  // each of them gets new photos, which takes as long as in the current show

size_t nextPage = 0;  // in all histories: a slide that was cut is only known to the one from which it was taken

bool AreSame(const std::vector<double>& lengths, const std::vector<double>& others) {
    // Lists of different sizes are never the same, even if their sums are: a page that is divided
    // otherwise counts as changed.
    return std::ranges::equal(lengths, others, [](double a, double b) { return std::abs(a - b) < 1; });
}

double GetSum(const std::vector<double>& lengths) { return std::accumulate(lengths.begin(), lengths.end(), 0.0); }

// When the last slide ends that has another length now
double FindTypedEnd(const std::vector<double>& before, const std::vector<double>& now) {
    // Goes back from the last slide while lengths are the same, and adds up the old lengths before
    // that. From {1000, 2000, 3000} to {1000, 2500, 3000}, the second slide was changed, so the
    // result is 3000. `now` needs at least as many slides as `before`.
    size_t next = before.size();
    while (next > 1 && std::abs(before[next - 1] - now[next - 1]) < 1) --next;
    return std::accumulate(before.begin(), before.begin() + static_cast<ptrdiff_t>(next), 0.0);
}

// Gives an earlier show its new row.
std::unique_ptr<MVSourceComposition> Arrange(std::unique_ptr<MVSourceComposition> composition,
                                             MVSlideArrangement& show) {
    // ArrangeObjects needs a project around the composition. This one owns it only meanwhile, and
    // gives it back at the end.
    MVProject alone;  // gives it its length
    MVSourceComposition& arranged = *alone.compositions.emplace_back(std::move(composition));
    ArrangeObjects(alone, arranged, show);
    JoinParts(arranged);
    return std::move(alone.compositions[0]);
}

}  // namespace

bool MVSlideHistory::Page::operator==(const Page& other) const {
    // The time, the change and the typed flags don't count. So Follow can find a show with equal
    // pages and still has to copy its list to get those as they were.
    return number == other.number && AreSame(lengths, other.lengths);
}

// All pages get new numbers, so nothing from before can be mistaken for one of them.
void MVSlideHistory::Begin(const MVSlideArrangement& show) {
    earlier_.clear();
    pages_.clear();
    for (size_t i = 0; i < show.CountPages(); ++i)
        pages_.push_back({.number = nextPage++, .lengths = ListLengths(show, i), .time = show.pages[i]});
}

std::vector<double> MVSlideHistory::ListLengths(const MVSlideArrangement& show, size_t page) {
    // For example, a last slide of 3000 with 1000 of empty time and 500 of words alone counts as
    // 4500.
    std::vector<double> lengths = show.Keep(page).lengths;
    // A length that is typed for the last slide takes the place of all that comes behind it.
    if (page + 1 == show.CountPages()) lengths.back() += show.empty + show.onlyWords;
    return lengths;
}

bool MVSlideHistory::AddPages(std::vector<Page>& pages, const MVSlideArrangement& before, const MVSlideArrangement& now,
                              size_t place, const std::vector<size_t>& numbers) {
    // Both rows have to fit the list, or numbers would go to the wrong slides. Nothing has been
    // changed yet when this returns false.
    if (before.CountPages() != pages.size() || now.CountPages() != pages.size() + numbers.size()) return false;
    for (size_t i = 0; i < pages.size(); ++i) {  // words may have made one longer
        // Old pages from `place` on have moved behind the new ones: with two new pages at 1, the
        // old page 1 is compared with page 3 of the new row.
        const std::vector<double> lengths = ListLengths(now, i < place ? i : i + numbers.size()),
                                  lengthsBefore = ListLengths(before, i);
        if (IsSame(GetSum(lengths), GetSum(lengthsBefore))) continue;  // the next photo's fade may divide it elsewhere
        pages[i].lengths = lengths;
        // The remembered change no longer fits this length. Without it, SetLengths refuses the
        // page if an earlier show has another length for it.
        pages[i].change = nullptr;
    }
    for (size_t i = 0; i < numbers.size(); ++i) {
        Page page{.number = numbers[i], .lengths = ListLengths(now, place + i)};
        pages.insert(pages.begin() + static_cast<ptrdiff_t>(place + i), std::move(page));
    }
    return true;
}

void MVSlideHistory::Add(const MVSourceComposition& before, const MVSourceComposition& now, const MVAddedMedia& media) {
    const MVSlideArrangement then = KeepSlides(before), show = KeepSlides(now);
    // Without earlier shows there is nothing whose numbers must be kept, so the pages are simply
    // counted anew.
    if (earlier_.empty() || pages_.size() != then.CountPages()) Begin(then);
    KeepPlaces(before);
    if (earlier_.size() > kMostWithAdded) earlier_.erase(earlier_.begin(), earlier_.end() - kMostWithAdded);
    const auto isPhoto = [](const auto& object) { return !IsSound(*object); };
    std::vector<size_t> numbers(static_cast<size_t>(std::ranges::count_if(media.objects, isPhoto)));
    // All shows share these numbers, so a new photo is the same page in each of them.
    for (size_t& number : numbers) number = nextPage++;
    const size_t place = FindPlaceInRow(then, media.nextSlide);
    std::vector<Page> pages = pages_;
    // An empty `earlier_` makes the next Add or Follow begin with new pages, so `pages_` can stay
    // as it is here.
    if (!AddPages(pages, then, show, place, numbers)) return earlier_.clear();
    const auto find = [](const std::vector<Page>& others, size_t number) {
        return static_cast<size_t>(std::ranges::find(others, number, &Page::number) - others.begin());
    };
    const size_t current = FindPageAtTime(then.pages, static_cast<double>(before.currentTime));
    // An end that was typed before doesn't cut new words off.
    if (numbers.empty() && current < pages.size()) pages[current].hasTypedEnd = false;
    const auto canAdd = [&](Show& each) {
        // The place is told by the next page that both shows have, or is the end if there is none.
        // If the current pages are 1, 2, 3 and an earlier show has 1, 2, 9, 3, a photo before 3
        // goes to place 3 there. But 9 is gone now, so that show is given up.
        size_t next = place;
        while (next < pages_.size() && find(each.pages, pages_[next].number) == each.pages.size()) ++next;
        const size_t placeThen = next < pages_.size() ? find(each.pages, pages_[next].number) : each.pages.size();
        const size_t currentThen = find(each.pages, pages_[current].number);
        if (currentThen == each.pages.size()) return false;
        // Beside a page that is away, headings would come to lie over the new one.
        const bool isBesideGone = placeThen > 0 && find(pages_, each.pages[placeThen - 1].number) == pages_.size();
        if (!numbers.empty() && isBesideGone) return false;
        // Has to be read before the media are added, as AddPages compares the slides from before
        // and after.
        const MVSlideArrangement earlier = each.show.GetSlides();
        each.show.Add(media, media.nextSlide ? std::optional(placeThen) : std::nullopt, currentThen, now);
        return AddPages(each.pages, earlier, each.show.GetSlides(), placeThen, numbers);
    };
    // `canAdd` looks pages up in `pages_`, so this has to come before that gets the new list.
    std::erase_if(earlier_, [&](Show& each) { return !canAdd(each); });
    // Without the photos, all is as before.
    if (numbers.size() == media.objects.size()) {
        // Only if nothing but photos was added does the show before become an earlier one. With
        // sounds among them, just the list of pages moves on.
        Remember(before, std::move(pages));
    } else {
        pages_ = std::move(pages);
    }
    KeepTimes(show);
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::Follow(const MVSourceComposition& composition,
                                                            const MVSlideArrangement& show) {
    if (ListSlides(composition).empty()) {  // the first one is about to be made
        earlier_.clear();
        return nullptr;
    }
    if (earlier_.empty() || pages_.size() != show.CountPages()) Begin(show);
    // `pages` describes the row that is wanted, while `pages_` still describes the composition
    // until Remember exchanges them. Return needs the times of the latter.
    std::vector<Page> pages = NumberPages(show);
    // Without any slides, or if something else has changed, such as a fade, a new history begins.
    if (pages_.empty() || pages.empty() || pages == pages_) {
        earlier_.clear();
        return nullptr;
    }
    const Show* const earlier = FindShowLike(pages);
    auto returned = earlier ? Return(*earlier, composition) : nullptr;
    // Equal pages may still differ in their changes and typed flags, so the list of the earlier
    // show replaces the new one.
    if (returned && earlier->pages == pages) pages = earlier->pages;  // as if no length had been typed since
    if (returned && earlier->pages != pages) {
        MVSlideArrangement row = KeepSlides(*returned);
        const bool fits = row.row.size() == earlier->pages.size() && SetRow(row, *earlier, pages);
        if (fits && show.typedDuration > 0) {  // a shorter fade may have left more time to the film before it
            // The last slide takes what is left of the typed duration: with 20000 in all and a
            // start at 17000, it gets 3000. Its page has to note the same, or the next comparison
            // would find a change.
            row.row.back().SetLength(show.typedDuration - row.GetStart(row.row.size() - 1));
            pages.back().lengths = row.row.back().lengths;
        }
        returned = fits ? Arrange(std::move(returned), row) : nullptr;
    }
    // What was edited may fill a page there, or no longer do so.
    if (returned && KeepSlides(*returned).row.size() != pages.size()) returned = nullptr;
    // This happens even if nothing is returned, so that the current show can be found later. It
    // comes last, as `earlier` points into `earlier_`, from which Remember may erase.
    Remember(composition, std::move(pages));
    return returned;
}

std::vector<MVSlideHistory::Page> MVSlideHistory::NumberPages(const MVSlideArrangement& show) {
    std::vector<Page> pages;
    std::set<size_t> sources;
    for (const MVNewPage& page : show.row) {
        const bool isOld = page.source < pages_.size();
        Page next = isOld ? pages_[page.source] : Page();
        // The first page from a source keeps its number; a second one is a copy and gets its own,
        // as does a page without a source.
        if (!isOld || !sources.insert(page.source).second) next.number = nextPage++;
        if (!isOld || !AreSame(page.lengths, show.Keep(page.source).lengths)) {
            // Lengths are taken as they are if an end was typed. Otherwise an earlier division
            // with the same sum is preferred, so that the page can equal its former self.
            next.lengths = page.typedEnd < HUGE_VAL ? page.lengths : DivideAsBefore(next.number, page.lengths);
            next.change = std::make_shared<MVNewPage>(page);
            next.hasTypedSlide |= page.typedEnd < HUGE_VAL;
            next.hasTypedEnd |= show.hasTypedEnd;
        }
        pages.push_back(std::move(next));
    }
    return pages;
}

const MVSlideHistory::Show* MVSlideHistory::FindShowLike(const std::vector<Page>& pages) const {
    const auto isSame = [&](const std::vector<Page>& others) { return others == pages; };
    const auto hasSameOrder = [&](const std::vector<Page>& others) {  // some pages may have got another length
        return std::ranges::equal(pages, others, {}, &Page::number, &Page::number);
    };
    const auto hadSameOrder = [&](std::vector<Page> others) {  // together with pages that are deleted now
        // Works on a copy, from which it takes pages that aren't in the new row. If 2, 1 becomes
        // 1, 2, an earlier show with 1, 9, 2 fits once 9 is left out.
        std::erase_if(others,
                      [&](const Page& page) { return std::ranges::count(pages, page.number, &Page::number) == 0; });
        return hasSameOrder(others);
    };
    const auto findLast = [&](const auto& isLike) -> const Show* {
        // If the current show fits as well, as when a slide is only deleted, none is returned.
        if (isLike(pages_)) return nullptr;  // then the current show is nearer
        const auto found = std::ranges::find_if(earlier_.rbegin(), earlier_.rend(), isLike, &Show::pages);
        return found == earlier_.rend() ? nullptr : &*found;
    };
    // From the strictest to the loosest: the same lengths, then the same order, then the same
    // order with more pages. If only lengths have changed, an earlier show is of use just where a
    // page gets longer again.
    if (const Show* const same = findLast(isSame)) return same;
    if (hasSameOrder(pages_)) return FindShowWithLongerPage(pages);
    const Show* const like = findLast(hasSameOrder);
    return like ? like : findLast(hadSameOrder);
}

const MVSlideHistory::Show* MVSlideHistory::FindShowWithLongerPage(const std::vector<Page>& pages) const {
    // Goes back to the oldest of the latest shows that have this order without a break. As all
    // their pages are in the same order, they can be compared by index.
    auto first = earlier_.end();
    while (first != earlier_.begin() && std::ranges::equal(first[-1].pages, pages, {}, &Page::number, &Page::number))
        --first;
    for (size_t i = 0; first != earlier_.end() && i < pages.size(); ++i) {
        // If a page has 3000 now, gets 4000 and had 5000 in that show, what was cut off since may
        // be needed again, so the show is returned. If it had only 3000 there, too, nothing is
        // gained.
        const double length = GetSum(pages_[i].lengths) + 1;
        if (GetSum(pages[i].lengths) > length && GetSum(first->pages[i].lengths) > length) return &*first;
    }
    return nullptr;
}

std::vector<double> MVSlideHistory::DivideAsBefore(size_t page, const std::vector<double>& lengths) const {
    // Starts with the oldest show. If the page was {2000, 1000} there and would now be {2250,
    // 750}, it gets the old division, as both last 3000. The result may have another number of
    // slides.
    for (const Show& earlier : earlier_) {
        const auto then = std::ranges::find(earlier.pages, page, &Page::number);
        if (then != earlier.pages.end() && std::abs(GetSum(then->lengths) - GetSum(lengths)) < 1) return then->lengths;
    }
    return lengths;
}

void MVSlideHistory::DivideAsBefore(MVSlideArrangement& show) const {
    if (pages_.size() != show.CountPages()) return;
    for (MVNewPage& page : show.row) {
        if (std::abs(page.GetLength() - show.Keep(page.source).GetLength()) < 1) continue;
        const std::vector<double> lengths = DivideAsBefore(pages_[page.source].number, page.lengths);
        // Here the row already has its slides, so only a division into as many of them can be
        // used.
        if (lengths.size() == page.lengths.size()) page.lengths = lengths;
    }
}

void MVSlideHistory::Remember(const MVSourceComposition& composition, std::vector<Page> next) {
    if (earlier_.size() == kMostShows) earlier_.erase(earlier_.begin());
    // The shows from before learn the places in this composition first; the one that is added then
    // has them already.
    KeepPlaces(composition);
    // `pages_` still belongs to the composition that is stored, so both go in together, and the
    // new list takes its place.
    earlier_.push_back({MVEarlierShow(composition), std::exchange(pages_, std::move(next))});
}

std::optional<size_t> MVSlideHistory::FindLastTaken() const {
    if (earlier_.empty()) return {};
    // Only the latest earlier show is searched, in the order of its pages. If several are gone,
    // the first of them is returned.
    for (const Page& page : earlier_.back().pages) {
        if (std::ranges::count(pages_, page.number, &Page::number) == 0) return page.number;
    }
    return {};
}

bool MVSlideHistory::SetLengths(MVNewPage& returned, const Page& page) {
    if (!page.change) return false;
    // Without a typed slide only the whole length matters, so the returned page divides it by
    // itself.
    if (!page.hasTypedSlide) {  // its fades last for as long as before
        returned.SetLength(GetSum(page.lengths));
        return true;
    }
    const MVNewPage before = returned;
    if (page.change->lengths.size() == before.lengths.size()) {
        returned = *page.change;
        // The remembered change counts its source in another row; here it has to stay the page of
        // the returned show.
        returned.source = before.source;
    } else {  // other slides fade into it now
        returned.SetLength(GetSum(page.lengths));
    }
    if (page.change->typedEnd < HUGE_VAL) returned.typedEnd = FindTypedEnd(before.lengths, returned.lengths);
    return true;
}

bool MVSlideHistory::SetRow(MVSlideArrangement& returned, const Show& show, const std::vector<Page>& pages) {
    std::vector<MVNewPage> row;
    for (const Page& page : pages) {
        const auto earlier = std::ranges::find(show.pages, page.number, &Page::number);
        // A page that this show never had can't be made from it. Both callers drop the returned
        // show if this fails, so it doesn't matter what was set until then.
        if (earlier == show.pages.end()) return false;
        const auto source = static_cast<size_t>(earlier - show.pages.begin());
        row.push_back(returned.Keep(source));
        if (AreSame(page.lengths, earlier->lengths)) continue;
        if (!SetLengths(row.back(), page)) return false;
        if (source + 1 < show.pages.size()) continue;
        // The new length of the last page already includes the empty time behind it, which would
        // otherwise be added again.
        returned.empty = 0;
        // Only a page that became shorter keeps a typed end.
        returned.hasTypedEnd = page.hasTypedEnd && GetSum(page.lengths) < GetSum(earlier->lengths);
    }
    returned.row = std::move(row);
    return true;
}

void MVSlideHistory::KeepTimes(const MVSlideArrangement& arranged) {
    // `arranged` needs the same pages in the same order. Each page lasts until the next one
    // starts, and Return and ReturnPage rely on these times.
    for (size_t i = 0; i < pages_.size(); ++i) pages_[i].time = {arranged.GetStart(i), arranged.GetStart(i + 1)};
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::ReturnPage(const MVSourceComposition& current, size_t number,
                                                                double time) {
    const auto has = [=](const std::vector<Page>& pages) {
        return std::ranges::count(pages, number, &Page::number) > 0;
    };
    const auto show = std::ranges::find_if(earlier_.rbegin(), earlier_.rend(), has, &Show::pages);
    // A page that is still in the show isn't returned once more.
    auto returned = show == earlier_.rend() || has(pages_) ? nullptr : Return(*show, current);
    if (!returned) return nullptr;
    MVSlideArrangement arrangement = KeepSlides(*returned);
    // The rest of the earlier show first becomes the present row, without the page, which is then
    // put in at its place.
    if (arrangement.row.size() != show->pages.size() || !SetRow(arrangement, *show, pages_)) return nullptr;
    const auto taken = std::ranges::find(show->pages, number, &Page::number);
    const auto source = static_cast<size_t>(taken - show->pages.begin());
    // The page goes before the first one that ends clearly later than `time`. If one ends at 5000
    // and the time is 5000, it goes behind that.
    const auto next = std::ranges::find_if(pages_, [=](const Page& page) { return page.time.end > time + 0.5; });
    const size_t place = arrangement.FindPlaceFor(source, static_cast<size_t>(next - pages_.begin()));
    std::vector<Page> pages = pages_;
    pages.insert(pages.begin() + static_cast<ptrdiff_t>(place), *taken);
    arrangement.row.insert(arrangement.row.begin() + static_cast<ptrdiff_t>(place), arrangement.Keep(source));
    // If this is just the row of that show, its objects already lie as they should.
    if (pages != show->pages) returned = Arrange(std::move(returned), arrangement);
    returned->currentTime = FindSeenTime(*returned, arrangement.GetStart(place));
    // `show` and `taken` point into `earlier_`, so they aren't used after this. KeepTimes follows,
    // as the new list is in `pages_` only now.
    Remember(current, std::move(pages));
    KeepTimes(arrangement);
    return returned;
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::Return(const Show& show,
                                                            const MVSourceComposition& current) const {
    // One entry for each page of the earlier show, in its order: when that page is shown now, or
    // none if it is gone.
    std::vector<std::optional<MVTimeSpan>> pages;
    for (const Page& page : show.pages) {
        const auto now = std::ranges::find(pages_, page.number, &Page::number);
        pages.push_back(now == pages_.end() ? std::nullopt : std::optional(now->time));
    }
    return show.show.Return(current, pages);
}

void MVSlideHistory::KeepEdited(const MVObject& object) {
    for (Show& each : earlier_) each.show.KeepEdited(object);
}

void MVSlideHistory::Keep(const MVShowEdits& edits) {
    for (Show& each : earlier_) each.show.Keep(edits);
    // An edit can leave an earlier show without use, so this is checked after all have got it.
    std::erase_if(earlier_, [](const Show& each) { return each.show.IsLost(); });
}

void MVSlideHistory::KeepPlaces(const MVSourceComposition& current) {
    // A show that can't take over the present places is dropped, which moves those behind it:
    // pointers into `earlier_` don't outlast this.
    std::erase_if(earlier_, [&](Show& each) { return !each.show.KeepPlaces(current); });
}

void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier) {
    edit.ChangeComposition();
    ReturnShow(session, earlier);
    edit.ChangeComposition(MVChange::Replaced);
}

void ReturnShow(MVEditorSession& session, const MVSourceComposition& earlier) {
    MVSourceComposition& composition = *session.GetComposition();
    SetCompositionDuration(session.GetProject(), composition, earlier.duration);
    session.ReturnObjects(earlier);
    composition.bookmarks = earlier.bookmarks;
}
