/*
 * Measures how long after recorded words the visible objects of a pasted composition start, and
 * later restores these delays in the target, where both are found again by the same serial
 * numbers.
 */
#include "editor/slides/slide_answers.h"

#include <algorithm>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"

std::vector<MVAnswer> ListAnswers(const MVSourceComposition& pasted) {
    std::vector<MVAnswer> answers;
    const std::vector<MVObject*> all = pasted.ListObjects();
    for (const MVObject* const object : all) {
        if (IsNeverSeen(*object) || object->flags & kFilledPage) continue;
        const MVObject* last = nullptr;
        // The latest words that start no later than the object count, even if they have ended by
        // then.
        for (const MVObject* const words : all) {
            const bool isBefore = words->flags & kIsWords && words->GetStart() <= object->GetStart();
            if (isBefore && (!last || words->GetStart() > last->GetStart())) last = words;
        }
        if (!last) continue;
        answers.push_back({object->Serial(), last->Serial(), object->GetStart() - last->GetStart(), object->duration});
    }
    const auto waits = [](const MVAnswer& each) { return static_cast<double>(each.wait) > kBesideFade; };
    // One object that waits is enough to keep the whole list, so those that start with the words
    // follow them too.
    return std::ranges::any_of(answers, waits) ? answers : std::vector<MVAnswer>();
}

bool LetAnswersWait(MVProject& project, MVSourceComposition& composition, const std::vector<MVAnswer>& answers) {
    constexpr double kShortest = 1000;  // in milliseconds
    std::vector<std::pair<MVObject*, MVTimeSpan>> waiting;
    for (const MVAnswer& answer : answers) {
        MVObject* const object = composition.FindObject(answer.object);
        const MVObject* const words = composition.FindObject(answer.words);
        if (!object || !words) continue;
        const auto start = static_cast<double>(words->GetStart() + answer.wait);
        waiting.push_back({object, {start, start + static_cast<double>(answer.length)}});
    }
    MVSlideArrangement show = KeepSlides(composition);
    if (waiting.empty() || show.pages.empty()) return false;
    // Looked up where the first object lies now, not where it will go.
    const size_t page = show.FindFirstPage(GetTimeSpan(*waiting[0].first));
    const double pageEnd = show.pages[page].end;
    double end = pageEnd;
    for (const auto& [object, span] : waiting) {
        // With a page end of 5000, an object planned for 4500 to 7500 has only 500 left and moves
        // the end to 7500; one from 3000 has 2000, which is enough.
        if (pageEnd - span.start < std::min(span.GetLength(), kShortest)) end = std::max(end, span.end);
    }
    if (end > pageEnd) {
        const MVObject* const photo = composition.FindObject(show.pages[page].photo);
        // Nothing has been changed up to here, so the objects stay where they were pasted.
        if (photo && IsPlayed(*photo)) return false;
        show.row[page].SetLength(end - show.pages[page].start);
        ArrangeObjects(project, composition, show);
    }
    for (const auto& [object, span] : waiting) {
        // Read before the origin changes, as that shifts the object's end too.
        const double last = std::max(GetTimeSpan(*object).end, end);  // it may stay for a fade
        object->origin += RoundToInteger(span.start) - object->GetStart();
        SetEnd(*object, RoundToInteger(span.end < end ? span.end : last));
    }
    return true;
}
