#include "editor/commands/slide_history.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/commands/slide_arrangement.h"
#include "project/project_items.h"

namespace {

constexpr size_t kMostShows = 30;

bool AreSame(const std::vector<double>& lengths, const std::vector<double>& others) {
    return std::ranges::equal(lengths, others, [](double a, double b) { return std::abs(a - b) < 1; });
}

}  // namespace

bool MVSlideHistory::Page::operator==(const Page& other) const {
    return number == other.number && AreSame(lengths, other.lengths);
}

void MVSlideHistory::Begin(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    earlier_.clear();
    pages_.clear();
    if (ListSlides(composition).empty()) return;  // the first one is about to be made
    for (const size_t count = show.CountPages(); pages_.size() < count;)
        pages_.push_back({pages_.size(), show.Keep(pages_.size()).lengths});
    // A length that is typed for the last slide takes the place of all that comes behind it.
    if (!pages_.empty()) pages_.back().lengths.back() += show.empty + show.onlyWords;
    count_ = pages_.size();
}

std::shared_ptr<const MVSourceComposition> MVSlideHistory::Follow(const MVSourceComposition& composition,
                                                                  const MVSlideArrangement& show) {
    const bool isSame = !earlier_.empty() && earlier_.back().composition->Serial() == composition.Serial();
    if (!isSame || pages_.size() != show.CountPages()) Begin(composition, show);
    std::vector<Page> pages;
    for (const MVNewPage& page : show.row) {
        const bool isOld = page.source < pages_.size();
        Page next = isOld ? pages_[page.source] : Page();
        if (!isOld || page.isSilent) next.number = count_++;
        if (!isOld || !AreSame(page.lengths, show.Keep(page.source).lengths)) next.lengths = page.lengths;
        pages.push_back(std::move(next));
    }
    // Without any slides, or if something else has changed, such as a fade, a new history begins.
    if (pages_.empty() || pages.empty() || pages == pages_) {
        earlier_.clear();
        return nullptr;
    }
    const auto same = std::ranges::find(earlier_, pages, &Show::pages);
    const auto found = same == earlier_.end() ? nullptr : same->composition;
    if (earlier_.size() == kMostShows) earlier_.erase(earlier_.begin());
    earlier_.push_back({std::make_shared<MVSourceComposition>(composition, MVCopy::Exact), std::move(pages_)});
    pages_ = std::move(pages);
    return found;
}

void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier) {
    MVSourceComposition& composition = edit.ChangeComposition();
    SetCompositionDuration(session.GetProject(), composition, earlier.duration);
    session.ReturnObjects(earlier);
    edit.ChangeComposition(MVChange::Replaced);
    composition.bookmarks = earlier.bookmarks;
}
