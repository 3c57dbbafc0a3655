/*
 * Turns changes of the project into one undo step and completes them when the edit ends. The
 * Change functions call Record, which notes the state before, records the step and collects news,
 * and only then does the caller change anything. Step passes the news on during a drag. End first
 * lets dependent objects and earlier shows follow, then has the session keep its state, and last
 * notifies the panes. Earlier shows are taken from the session in between and given back by
 * KeepEarlierShows.
 */
#include "editor/edit.h"

#include <algorithm>
#include <utility>

#include "editor/fixed_edges.h"
#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_division.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_hidden.h"
#include "editor/slides/slide_history.h"
#include "editor/slides/slide_list.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_rest.h"

MVEdit::MVEdit(MVEditorSession& session, std::string name, std::string mergeKey)
    : session_(session), name_(std::move(name)), mergeKey_(std::move(mergeKey)) {
    // The changed objects no longer exist. The session notifies the panes of the new project.
    projectReplaced_ = session.GetProject().willBeReplaced.Connect([this] {
        // After this, End has nothing to do: without news_ and steps_ it neither keeps the state
        // nor notifies, and without before_ it skips the earlier shows.
        news_ = steps_ = {};
        changed_.clear();
        parts_.clear();
        changedInPart_.clear();
        leading_.clear();
        before_ = nullptr;
    });
}

MVSourceComposition& MVEdit::ChangeComposition(MVChange::Kind kind) {
    // Earlier shows follow names, too, though these change nothing that is seen.
    const bool hasEarlierShows = !session_.slideHistories_.empty() || session_.editedCut_;
    // The copy has to be made before Record, which takes the earlier shows out of the session.
    // Record itself makes none for kinds up to Selection.
    if (hasEarlierShows && !before_ && session_.GetComposition())
        before_ = CloneNode(*session_.GetComposition(), MVCopy::Exact);
    Record({kind});
    return *session_.GetComposition();
}

MVProject& MVEdit::ChangeProject() {
    Record({MVChange::Structure});
    return session_.GetProject();
}

MVProject& MVEdit::ChangeWithUses() {
    // KeepEarlierShows passes this on, so that earlier shows learn of changes in other
    // compositions.
    changesUses_ = true;
    return ChangeProject();
}

MVSourceComposition& MVEdit::ChangeSelection(MVChange::Kind kind) {
    // Record resets all of these, so they are set aside here and put back below.
    const auto cut = session_.cut_;
    const auto editedCut = session_.editedCut_;
    const auto histories = session_.slideHistories_;
    const auto uncutShow = session_.uncutShow_;
    const MVShownSlides pasted = session_.pasted_;
    const MVNextSlide next = session_.nextSlide_;
    // A new undo step would drop what can be redone. In that case there are only news, and
    // HasChanged stays false.
    session_.GetUndoSteps().CanRedo() ? AddNews({kind}) : Record({kind});
    session_.cut_ = kind <= MVChange::Selection ? cut : nullptr;
    // After Record, a more extensive kind leaves the earlier shows with this edit. Put back here,
    // they would make KeepEarlierShows give up.
    if (kind <= MVChange::Selection) {
        session_.editedCut_ = editedCut;
        session_.slideHistories_ = histories;
        session_.uncutShow_ = uncutShow;
    }
    session_.pasted_ = pasted;
    session_.nextSlide_ = next;
    return *session_.GetComposition();
}

void MVEdit::GoToStartOfSlide(const MVObject& object) {
    if (!session_.showsStoryboard || hasChanged_) return;
    const MVSourceComposition& composition = *session_.GetComposition();
    const std::vector<MVSlide> slides = ListSlides(composition);
    int64_t time = composition.currentTime;
    // A photo may be seen a moment before its slide begins.
    if (composition.IsObjectThere(object, time)) time = std::max(time, object.GetStart());
    // Before the first slide there is no start to go to.
    if (slides.empty() || time < static_cast<int64_t>(slides[0].start)) return;
    const auto start = static_cast<int64_t>(slides[FindSlideAtTime(slides, static_cast<double>(time))].start);
    // All selected objects may be changed. Then those that are seen now tell where to go.
    std::vector<MVObject*> seen = session_.GetSelectedObjects();
    if (!object.selected || std::ranges::any_of(seen, [](MVObject* each) { return HasSlideKeys(*each); })) seen.clear();
    std::erase_if(seen, [&](const MVObject* each) { return !composition.IsObjectThere(*each, time); });
    // Of the selected objects that are seen, the one that appears last decides, so that all of
    // them are there at the new time.
    const MVObject& last = seen.empty() ? object : **std::ranges::max_element(seen, {}, &MVObject::GetStart);
    session_.GetPlayback().Stop();
    // With a slide from 1000 and the time at 2500, an object that starts at 1800 leads to 1800,
    // and one that starts at 500 leads to 1000. One that starts only at 3000 leads to 1000, too.
    session_.SetCurrentTime(last.GetStart() > time ? start : std::max(last.GetStart(), start));
}

void MVEdit::KeepOnSlide(const std::vector<MVObject*>& objects) {
    if (!session_.showsStoryboard) return;
    MVSourceComposition& composition = *session_.GetComposition();
    MVSlideArrangement show =
        DivideShared(composition, objects, MVSlideUse::Change, session_.GetNewSlide().AreShown(composition));
    if (show.divided.empty()) {
        // Nothing has to be divided, so equal parts of the objects will follow the change in
        // ChangeOtherParts.
        for (const MVObject* const object : objects) ListParts(*object);
        return;
    }
    // From now on equal parts don't follow, as the change is meant for this slide alone.
    // ChangeProject records the undo step before ArrangeObjects runs.
    isForSlide_ = true;
    ArrangeObjects(ChangeProject(), composition, show);
}

void MVEdit::KeepMedia(std::span<const std::unique_ptr<MVObject>> media, std::optional<size_t> nextSlide,
                       bool areRecorded) {
    const MVSourceComposition& composition = *session_.GetComposition();
    media_ = std::make_shared<MVAddedMedia>(media, nextSlide, areRecorded);
    // A copy that exists already is older and shows the true state before, so it stays.
    if (!before_) before_ = CloneNode(composition, MVCopy::Exact);
    auto& history = histories_[composition.Serial()];
    // Without an earlier show, an empty history is made to take the media. KeepEarlierShows drops
    // it if it is still empty then.
    if (!history) history = std::make_shared<MVSlideHistory>();
}

void MVEdit::ListParts(const MVObject& changed) {
    // Equal parts are looked up once, before the first change, while the object still is as it
    // was.
    if (!parts_.contains(changed.Serial())) parts_[changed.Serial()] = ListEqualParts(changed);
}

void MVEdit::ListLeading(const MVChange& change) {
    if (session_.showsStoryboard || change.kind < MVChange::Object || !session_.GetComposition()) return;
    for (MVObject& object : session_.GetComposition()->Objects()) {
        // An object of 0 means that any object may change, so all that lead on are copied. The
        // first copy stays, as later ones would already contain changes of this edit.
        const bool changes = change.object == 0 || change.object == object.Serial();
        if (changes && LeadsOn(object) && !leading_.contains(object.Serial()))
            leading_[object.Serial()] = CloneNode(object, MVCopy::Exact);
    }
}

void MVEdit::ChangeOtherParts() {
    const auto parts = std::exchange(parts_, {});
    for (const auto& [serial, others] : parts) {
        const MVObject* const changed = isForSlide_ ? nullptr : session_.FindObject(serial);
        if (!changed || others.empty()) continue;
        for (const MVSerial part : others) {
            MVObject* const other = session_.FindObject(part);
            // A part that was changed in this edit itself keeps its own change.
            if (!other || parts.contains(part)) continue;
            // Earlier shows are told before the part changes, in the same order as in Record.
            KeepEdited(*other);
            ChangeOtherPart(*other, *changed);
        }
        AddNews({MVChange::Structure});
    }
}

// Earlier shows can still return.
void MVEdit::KeepEdited(const MVObject& object) {
    for (const auto& [composition, history] : session_.slideHistories_) history->KeepEdited(object);
    const MVCutPages* const cut = session_.editedCut_.get();
    if (cut && cut->before) cut->before->KeepEdited(object);
}

// They take over what has changed, unless they can't follow it.
void MVEdit::KeepEarlierShows() {
    const auto before = std::exchange(before_, nullptr);
    const MVSourceComposition* const now = session_.GetProject().FindComposition(before->Serial());
    // The composition may be gone by now, or the session may have got newer earlier shows, which
    // aren't overwritten.
    if (!now || !session_.slideHistories_.empty() || session_.editedCut_) return;
    MVShowEdits edits(*before, *now);
    edits.changesUses |= changesUses_;
    if (!session_.showsStoryboard) {  // the pages may be other ones, and only one part of a heading changes
        const auto isSame = [](const MVTimeSpan& page, const MVTimeSpan& other) { return page == other; };
        const auto hasParts = [](const MVObject* object) { return !ListEqualParts(*object).empty(); };
        edits.hasOthers |= !std::ranges::equal(KeepSlides(*before).pages, KeepSlides(*now).pages, isSame) ||
                           std::ranges::any_of(edits.edited, hasParts);
    }
    for (const auto& [composition, history] : histories_) {
        const bool hasMedia = media_ && composition == now->Serial();
        // Media was added to the active composition only. The histories of others just take over
        // the edits.
        hasMedia ? history->Add(*before, *now, *media_) : history->Keep(edits);
    }
    std::erase_if(histories_, [](const auto& each) { return each.second->IsEmpty(); });
    const std::shared_ptr<MVEarlierShow> cutShow = editedCut_ ? editedCut_->before : nullptr;
    if (cutShow) cutShow->Keep(edits);
    // A cut without a slide of its own can return only if its show isn't lost.
    const bool canReturn = cutShow && (editedCut_->slide || !cutShow->IsLost());
    session_.slideHistories_ = histories_;
    if (canReturn) session_.editedCut_ = editedCut_;
}

void MVEdit::Record(const MVChange& change) {
    // What End needs from the state before the edit is noted at the first call only, as later
    // calls would see changed objects.
    if (!hasChanged_ && session_.showsStoryboard) {
        for (MVObject* const object : session_.GetSelectedObjects()) {
            const auto keys = object->GetTransform().GetPosition().Keys();
            if (IsPicture(*object) && keys.size() == 1) standing_[object->Serial()] = keys[0].time;
        }
        if (const MVSourceComposition* const composition = session_.GetComposition())
            beforePart_ = FindTimeBeforePart(*composition);
    }
    ListLeading(change);
    MVObject* const changed = session_.showsStoryboard ? session_.FindObject(change.object) : nullptr;
    if (changed) ListParts(*changed);
    // Marks objects that were there since the earlier part and have no key where it ends. If that
    // part lasts from 1000 to 3000, an object from 1000 counts, but not one from 1001 or one with
    // a key at 3000.
    if (changed && beforePart_ && !HasSlideKeyAt(*changed, beforePart_->end) &&
        GetTimeSpan(*changed).start < beforePart_->start + 1)
        changedInPart_.insert(change.object);
    // All changes of a drag share one step. If another edit or an undo came between, the session's
    // number differs and a new step is recorded.
    if (!hasChanged_ || step_ != session_.step_) {
        // This has to precede RecordUndoStep, as it keeps the count of steps before this one, and
        // the reset of nextSlide_ below.
        session_.usedNextSlide_ = {session_.nextSlide_, session_.GetUndoSteps().CountSteps()};
        step_ = session_.RecordUndoStep(name_, mergeKey_);
    }
    hasChanged_ = true;
    session_.cut_ = nullptr;
    session_.uncutShow_ = nullptr;
    // When one object changes in the storyboard, earlier shows stay in the session and are only
    // told of it. Otherwise they move into this edit until it ends.
    if (changed) {  // in the timeline, more than the look may change
        KeepEdited(*changed);
    } else if (!session_.slideHistories_.empty() || session_.editedCut_) {
        if (session_.GetComposition() && change.kind > MVChange::Selection)
            before_ = CloneNode(*session_.GetComposition(), MVCopy::Exact);
        // The exchange leaves the session without any, so the next call doesn't come here again
        // and keeps both these histories and before_.
        histories_ = std::exchange(session_.slideHistories_, {});
        editedCut_ = std::exchange(session_.editedCut_, nullptr);
    }
    session_.nextSlide_ = {};
    const MVSourceComposition* const composition = session_.GetComposition();
    if (composition && composition->Serial() == session_.pasted_.composition) session_.pasted_ = {};
    AddNews(change);
}

void MVEdit::AddNews(const MVChange& change) {
    // Kinds are ordered by how much they affect, so the greatest one covers the others.
    news_ = std::max(news_.value_or(MVChange::View), change.kind);
    // 0 stands for any objects.
    const bool isObject = change.kind == MVChange::Object;
    // Only the last entry is compared, which is enough for a drag that changes the same object
    // again and again.
    if (isObject && (changed_.empty() || changed_.back() != change.object)) changed_.push_back(change.object);
}

void MVEdit::Step() { Show(true); }
void MVEdit::End() {
    // Changes that a Step has already notified count, too, since the work below was left for the
    // end. A second call, such as the one by the destructor, finds neither news nor steps.
    const MVChange::Kind kind = std::max(news_.value_or(MVChange::View), steps_.value_or(MVChange::View));
    // If more than objects changed, photos aren't made to stand still.
    if (kind == MVChange::Object && !standing_.empty()) {
        for (MVObject* const object : session_.GetSelectedObjects()) {
            const auto photo = standing_.find(object->Serial());
            if (photo != standing_.end()) StandStill(*object, photo->second);
        }
    }
    ChangeOtherParts();
    for (const auto& [serial, before] : std::exchange(leading_, {})) {
        if (MVObject* const object = session_.FindObject(serial)) KeepRest(*before, *object);
    }
    for (const MVSerial serial : std::exchange(changedInPart_, {})) {
        // beforePart_ has a value here, since Record adds to changedInPart_ only if it has one.
        if (MVObject* const object = session_.FindObject(serial)) RestEarlier(*object, *beforePart_);
    }
    MVSourceComposition* const composition = session_.GetComposition();
    if (kind >= MVChange::Object && session_.showsStoryboard && composition) {
        const std::vector<MVSerial> moving = ListMovingToHidden(*composition);
        if (!moving.empty()) {
            AddNews({MVChange::Structure});
            LeaveHiddenSlides(*composition, moving);
        }
        LeadToNextSlides(*composition);
    } else if (kind >= MVChange::Object && composition) {
        SmoothDrawnWays(*composition);
    }
    if (kind >= MVChange::Object && composition) {
        // Fixed edges come after the steps above, since those may still change objects. Each
        // object that is adjusted is added to the news, so that it is rendered again.
        for (MVObject& object : composition->Objects()) {
            if (KeepFixedEdges(object)) AddNews({MVChange::Object, object.Serial()});
        }
    }
    // Only now is the composition complete, so earlier shows compare the state before with the
    // final one.
    if (before_) KeepEarlierShows();
    // This has to come before Show, which empties the news.
    if (news_ || steps_) session_.KeepState();
    Show(false);
}

void MVEdit::Show(bool isStep) {
    const auto news = std::exchange(news_, {});
    std::vector<MVSerial> changed = std::exchange(changed_, {});
    // A step without news isn't notified. The end is, if there were steps, since panes were told
    // that more may follow.
    if (!news && (isStep || !steps_)) return;
    if (news) {
        // For other kinds no single object can be named, and 0 stands for any.
        if (*news != MVChange::Object) changed = {0};
        if (*news >= MVChange::Object) {
            for (const MVSerial object : changed) session_.render_.MarkObjectChanged(object);
        }
    }
    // The last notification covers the whole drag: if a step changed the structure and the rest
    // only an object, it still tells of the structure.
    const MVChange::Kind kind = std::max(news.value_or(MVChange::View), steps_.value_or(MVChange::View));
    steps_ = isStep ? std::optional(kind) : std::nullopt;
    // A serial is passed on for exactly one changed object; two or none give 0.
    session_.Tell({kind, changed.size() == 1 ? changed[0] : 0, isStep});
}
