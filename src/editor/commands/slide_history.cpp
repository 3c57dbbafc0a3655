#include "editor/commands/slide_history.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "editor/commands/slide_arrangement.h"
#include "project/project_items.h"

namespace {

constexpr size_t kMostShows = 30;

bool AreSame(const std::vector<double>& lengths, const std::vector<double>& others) {
    return std::ranges::equal(lengths, others, [](double a, double b) { return std::abs(a - b) < 1; });
}

// For an object that only looks different since the earlier show: gives it the time that it had then, and all that the
// storyboard remembered of it. False if it has got other keys or effects.
bool ReturnInTime(MVObject& earlier, MVObject& object) {
    constexpr uint64_t kOfUser = MVKey::Automatic | MVKey::Selected;
    const std::vector<MVAnimationBase*> before = CollectParameters(earlier), now = CollectParameters(object);
    if (before.size() != now.size()) return false;
    for (size_t i = 0; i < now.size(); ++i) {
        if (before[i]->Id() != now[i]->Id() || !AreSame(now[i]->CopyKeyTimes(), before[i]->CopyKeyTimes()))
            return false;
        MVKeyList keys = now[i]->KeyList(), keysBefore = before[i]->KeyList();
        for (size_t key = 0; key < keys.size(); ++key)
            keys[key].flags = (keys[key].flags & kOfUser) | (keysBefore[key].flags & ~kOfUser);
    }
    MVTransform &from = earlier.GetTransform(), &to = object.GetTransform();
    to.GetPosition().userData = from.GetPosition().userData;
    to.GetAnchor().userData = from.GetAnchor().userData;
    to.GetScale().userData = from.GetScale().userData;
    constexpr uint32_t kOwnFlags =
        MVObject::Hidden | MVObject::Muted | MVObject::Solo | MVObject::Locked | MVObject::Collapsed;
    object.flags = (object.flags & kOwnFlags) | (earlier.flags & ~kOwnFlags);
    object.selected = earlier.selected;
    object.origin = earlier.origin;
    object.inPoint = earlier.inPoint;
    object.duration = earlier.duration;
    object.stillFrom = earlier.stillFrom;
    return true;
}

// True for a figure with a pose on each of its slides: when these return, its keys don't tell to which one they belong.
bool ChangesBetweenPages(MVObject& object, const MVSlideArrangement& show) {
    const MVSlideRange home = show.FindHome(object);
    const auto changes = [](const MVAnimationBase* parameter) { return parameter->CopyKeyTimes().size() > 1; };
    return home.Count() > 0 && show.GetPagesLike(home.first).last < home.last &&
           std::ranges::any_of(CollectParameters(object), changes);
}

}  // namespace

bool MVSlideHistory::Page::operator==(const Page& other) const {
    return number == other.number && AreSame(lengths, other.lengths);
}

void MVSlideHistory::Begin(const MVSlideArrangement& show) {
    earlier_.clear();
    pages_.clear();
    for (const size_t count = show.CountPages(); pages_.size() < count;)
        pages_.push_back({pages_.size(), show.Keep(pages_.size()).lengths});
    // A length that is typed for the last slide takes the place of all that comes behind it.
    if (!pages_.empty()) pages_.back().lengths.back() += show.empty + show.onlyWords;
    count_ = pages_.size();
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::Follow(const MVSourceComposition& composition,
                                                            const MVSlideArrangement& show) {
    const bool isSame = !earlier_.empty() && earlier_.back().show.GetComposition() == composition.Serial();
    if (ListSlides(composition).empty()) {  // the first one is about to be made
        earlier_.clear();
        return nullptr;
    }
    if (!isSame || pages_.size() != show.CountPages()) Begin(show);
    std::vector<Page> pages;
    std::set<size_t> sources;
    for (const MVNewPage& page : show.row) {
        const bool isOld = page.source < pages_.size();
        Page next = isOld ? pages_[page.source] : Page();
        if (!isOld || !sources.insert(page.source).second) next.number = count_++;
        if (!isOld || !AreSame(page.lengths, show.Keep(page.source).lengths)) next.lengths = page.lengths;
        pages.push_back(std::move(next));
    }
    // Without any slides, or if something else has changed, such as a fade, a new history begins.
    if (pages_.empty() || pages.empty() || pages == pages_) {
        earlier_.clear();
        return nullptr;
    }
    const auto same = std::ranges::find(earlier_, pages, &Show::pages);
    auto returned = same == earlier_.end() ? nullptr : same->show.Return(composition);
    if (earlier_.size() == kMostShows) earlier_.erase(earlier_.begin());
    KeepPlaces(composition);
    earlier_.push_back({MVEarlierShow(composition), std::move(pages_)});
    pages_ = std::move(pages);
    return returned;
}

void MVSlideHistory::KeepEdited(const MVObject& object) {
    for (Show& each : earlier_) each.show.KeepEdited(object);
}

void MVSlideHistory::KeepPlaces(const MVSourceComposition& current) {
    for (Show& each : earlier_) each.show.KeepPlaces(current);
}

MVEarlierShow::MVEarlierShow(const MVSourceComposition& composition)
    : composition_(CloneNode(composition, MVCopy::Exact)) {}

void MVEarlierShow::KeepEdited(const MVObject& object) {
    std::optional<MVTimeSpan>& span = edited_[object.Serial()];
    if (!span) span = GetTimeSpan(object);
}

void MVEarlierShow::KeepPlaces(const MVSourceComposition& current) {
    for (auto& [serial, span] : edited_) {
        const MVObject* const object = current.FindObject(serial);
        if (object && span == GetTimeSpan(*object)) span.reset();
    }
}

std::unique_ptr<MVSourceComposition> MVEarlierShow::Return(const MVSourceComposition& current) const {
    auto returned = CloneNode(*composition_, MVCopy::Exact);
    const auto getParent = [](const MVSourceComposition& composition, const MVObject& object) {
        const MVObject* const parent = composition.FindParentObject(object);
        return parent ? parent->Serial() : 0;
    };
    const MVSlideArrangement showNow = KeepSlides(current), showBefore = KeepSlides(*returned);
    std::map<MVSerial, MVSerial> parents;
    for (const MVObject& object : returned->Objects()) parents[object.Serial()] = getParent(*returned, object);
    for (const auto& [serial, span] : edited_) {
        MVObject *const edited = current.FindObject(serial), *const earlier = returned->FindObject(serial);
        if (!edited || !earlier || (span && !(GetTimeSpan(*edited) == *span))) return nullptr;
        if (getParent(current, *edited) != parents[serial]) return nullptr;
        if (ChangesBetweenPages(*edited, showNow) || ChangesBetweenPages(*earlier, showBefore)) return nullptr;
        auto object = CloneNode(*edited, MVCopy::Exact);
        if (!ReturnInTime(*earlier, *object)) return nullptr;
        const size_t place = returned->IndexOfChild(*earlier);
        returned->TakeChild(*earlier);
        returned->InsertChild(place, std::move(object));
    }
    for (const auto& [child, parent] : parents) {
        if (parent)
            returned->FindObject(child)->GetTransform().LinkParent(&returned->FindObject(parent)->GetTransform());
    }
    return returned;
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
