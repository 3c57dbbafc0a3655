/*
 * Moves the current time and starts or stops playback of the session's active composition.
 * ListTimeCommands ties the functions here to command ids. GoToTime, GoToKey and StepFrames each
 * stop playback before they set the time. Playback starts by way of PlayFromCurrent, which chooses
 * start and end, and PlayRange, which fits the range to the playback mode and hands it to
 * MVPlayback. These functions dereference the composition unchecked, so callers make sure that
 * there is one.
 */
#include "editor/commands/time_commands.h"

#include <algorithm>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"
#include "editor/write_value.h"
#include "model/time_math.h"

namespace {

void GoToStart(MVEditorSession& session) { GoToTime(session, 0); }
// In the storyboard this is still the end of the last object, although GoToTime would allow any
// time up to the duration there.
void GoToEnd(MVEditorSession& session) { GoToTime(session, GetLastEnd(*session.GetComposition())); }

// Key times count from the object's origin. TimeOnFrame brings the sum onto a frame, so the result
// can be compared with other times of the composition.
int64_t GetKeyTime(const MVSourceComposition& composition, const MVObject& object, const MVKey& key) {
    return TimeOnFrame(static_cast<double>(object.origin) + key.time, composition.format.frameRate);
}

// The keys of texts, volume, effects and masks count, too: users look for the next change, whatever it is that changes.
std::vector<int64_t> ListKeyTimes(const MVSourceComposition& composition) {
    // The list is neither sorted nor free of duplicates: GoToKey sorts it, GetPlaybackEnd only
    // needs its maximum.
    std::vector<int64_t> times;
    for (MVObject& object : composition.Objects()) {
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (const MVKey& key : parameter->KeyList()) times.push_back(GetKeyTime(composition, object, key));
        }
    }
    return times;
}

// Returns the first match in the order of the selected objects and their parameters, so with
// several keys in the frame only one is found. Null if nothing is selected or no key is there.
MVKey* FindKeyOfSelected(const MVSourceComposition& composition, int64_t time) {
    for (MVObject* object : composition.GetSelectedObjects()) {
        for (MVAnimationBase* parameter : CollectParameters(*object)) {
            if (MVKey* const key = FindKeyInFrame(composition, *object, *parameter, time)) return key;
        }
    }
    return nullptr;
}

// Keys of other objects aren't selected: Delete would take them unseen.
void SelectKeyAtTime(MVEditorSession& session, int64_t time) {
    MVSourceComposition& composition = *session.GetComposition();
    MVKey* const key = FindKeyOfSelected(composition, time);
    // This is read before DeselectAllKeys, which clears the flag. If the key was selected already,
    // the other selected keys stay selected with it.
    const bool wasSelected = key && key->Has(MVKey::Selected);
    if (!wasSelected && composition.DeselectAllKeys()) composition.KeepObjects();  // Delete was rather for keys
    if (key) key->Set(MVKey::Selected);
    session.Notify({MVChange::Selection});
}

// After the last key, and before the first one, goes to the last key.
void GoToKey(MVEditorSession& session, bool forward) {
    const MVSourceComposition& composition = *session.GetComposition();
    std::vector<int64_t> times = ListKeyTimes(composition);
    // Keys outside the composition can't be reached. One exactly at the duration still counts.
    std::erase_if(times, [&](int64_t time) { return time < 0 || time > composition.duration; });
    if (times.empty()) return;
    std::ranges::sort(times);
    // Both bounds skip keys at the current time, even repeated ones. With keys at 0, 40, 40 and
    // 100 and the time at 40, forward finds 100 and backward finds 0. Forward from 100 and
    // backward from 0 find nothing and lead to 100.
    const auto next = forward ? std::ranges::upper_bound(times, composition.currentTime)
                              : std::ranges::lower_bound(times, composition.currentTime);
    const bool isThere = forward ? next != times.end() : next != times.begin();
    const int64_t time = !isThere ? times.back() : forward ? *next : *(next - 1);
    session.GetPlayback().Stop();
    session.SetCurrentTime(time);
    SelectKeyAtTime(session, time);
}

// The time at which playback will end. ToLastKey plays everything if there are no keys.
int64_t GetPlaybackEnd(const MVSourceComposition& composition, MVPlaybackMode mode) {
    const int64_t end = GetLastEnd(composition);
    if (mode != MVPlaybackMode::ToLastKey) return end;
    const std::vector<int64_t> keys = ListKeyTimes(composition);
    const int64_t last = keys.empty() ? 0 : std::ranges::max(keys);
    // Keys at 0 or before count as none. With an end of 5000, a last key at 3000 gives 3000, and
    // one at 7000 gives 5000.
    return last > 0 ? std::min(last, end) : end;
}

void PlayFromCurrent(MVEditorSession& session) {
    const MVSourceComposition& composition = *session.GetComposition();
    const int64_t end = GetPlaybackEnd(composition, session.GetPlayback().mode);
    // At the end or after it, playback starts over. In ToLastKey mode this already happens at the
    // last key.
    PlayRange(session, {.start = composition.currentTime < end ? composition.currentTime : 0, .end = end});
}

void TogglePlayback(MVEditorSession& session) {
    MVPlayback& playback = session.GetPlayback();
    // Rendering is tested before playing, as in Stop, so that a preview whose frames are still
    // being rendered isn't just stopped.
    if (playback.IsRendering()) {
        playback.PlayCachedInRealTime();
    } else if (playback.IsPlaying()) {
        playback.Stop();
    } else {
        PlayFromCurrent(session);
    }
}

void ToggleLoop(MVEditorSession& session) {
    session.GetPlayback().SetLooping(!session.GetPlayback().IsLooping());
    session.Notify({MVChange::View});
}

void Stop(MVEditorSession& session) {
    const MVPlayback& playback = session.GetPlayback();
    if (playback.IsRendering()) {
        GoToTime(session, playback.GetRange().start);  // playback was still rendering its frames
    } else if (playback.IsPlaying()) {
        session.GetPlayback().Stop();
    } else {
        // With nothing to stop, the same command leaves the edit mode.
        EndEditMode(session);
    }
}

MVCommand MakePlayCommand(int id, double speed) {
    return {.id = id,
            .isEnabled = HasObjects,
            .run =
                [=](MVEditorSession& session) {
                    // Mode and speed are set first, since PlayFromCurrent and PlayRange read the
                    // mode to find the range.
                    session.GetPlayback().mode = MVPlaybackMode::RealTime;
                    session.GetPlayback().speed = speed;
                    PlayFromCurrent(session);
                },
            .isChecked = [=](const MVEditorSession& session) { return session.GetPlayback().speed == speed; }};
}

}  // namespace

void GoToTime(MVEditorSession& session, int64_t time) {
    const MVSourceComposition& composition = *session.GetComposition();
    session.GetPlayback().Stop();
    const int64_t end =
        session.showsStoryboard ? composition.duration : GetLastEnd(composition);  // slides may be empty
    // A negative time becomes 0, and one after the end becomes the end.
    const int64_t reached = std::clamp<int64_t>(time, 0, end);
    if (reached == composition.currentTime) session.Notify({MVChange::Time});  // the timeline may show another part
    session.SetCurrentTime(reached);
}

void PlayRange(MVEditorSession& session, MVPlaybackRange range) {
    const MVSourceComposition& composition = *session.GetComposition();
    if (session.GetPlayback().mode == MVPlaybackMode::FromMemory) {
        MVFrameCache& frames = session.GetRender().Frames();
        const double length = FrameLength(composition.format.frameRate);
        // Only as many frames are played as fit into memory. With frames 40 long and 100 that fit,
        // a range from 1000 to 9000 ends at 5000. The whole length is rounded once, so that
        // fractions of a frame don't add up. A fit of 0 leaves the range as it is.
        if (const int64_t fit = frames.FramesForPreview(); fit > 0) {
            range.end = std::min(range.end, range.start + RoundToInteger(length * static_cast<double>(fit)));
        }
        range.loopStart = range.start;
        // This needs the shortened range, so it comes after the limit above and before playback
        // starts.
        frames.KeepFramesInRange(composition.Serial(), range.start, range.end);
    }
    session.GetPlayback().Play(composition, range);
}

void StepFrames(MVEditorSession& session, int frames) {
    const MVSourceComposition& composition = *session.GetComposition();
    const double rate = composition.format.frameRate;
    // Steps are counted in frame numbers and then turned back into a time, so that repeated steps
    // don't drift when a frame has a fractional length.
    const int64_t time = TimeOfFrame(FrameAt(static_cast<double>(composition.currentTime), rate) + frames, rate);
    session.GetPlayback().Stop();
    // Unlike GoToTime, also after the end of the last object: a step forward never leads back.
    session.SetCurrentTime(std::clamp<int64_t>(time, 0, composition.duration));
}

int GetWindingStep(int64_t heldMilliseconds) {
    int frames = 1;
    // The step doubles each time the held time does: 1 frame up to 400 ms, 2 from 401, 4 from 802,
    // 8 from 1604, and 16 from 3208 on, which is the limit.
    for (int64_t held = heldMilliseconds; held > 400 && frames < 16; held /= 2) frames *= 2;
    return frames;
}

void ShowNextComposition(MVEditorSession& session) {
    const auto& all = session.GetProject().compositions;
    const auto active =
        std::ranges::find(all, session.GetProject().activeComposition, [](const auto& each) { return each->Serial(); });
    // Nothing happens if there is no other composition to show, or if the active one isn't in the
    // list.
    if (all.size() < 2 || active == all.end()) return;
    // After the last composition comes the first one again.
    const MVSerial next = (active + 1 == all.end() ? all.front() : *(active + 1))->Serial();
    ChangeActiveComposition(session, next, "Переключить активную композицию");
}

// All of these need HasObjects, which also proves that there is a composition for the functions
// above.
std::vector<MVCommand> ListTimeCommands() {
    return {
        {.id = kCmdPlay, .isEnabled = HasObjects, .run = TogglePlayback},
        MakePlayCommand(kCmdPlayNormal, 1),
        MakePlayCommand(kCmdPlaySlow, 0.5),
        MakePlayCommand(kCmdPlayFast, 1.5),
        {.id = kCmdLoop,
         .isEnabled = HasObjects,
         .run = ToggleLoop,
         .isChecked = [](const MVEditorSession& session) { return session.GetPlayback().IsLooping(); }},
        {.id = kCmdStop, .isEnabled = HasObjects, .run = Stop},
        {.id = kCmdGoToStart, .isEnabled = HasObjects, .run = GoToStart},
        {.id = kCmdGoToEnd, .isEnabled = HasObjects, .run = GoToEnd},
        {.id = kCmdPreviousKey,
         .isEnabled = HasObjects,
         .run = [](MVEditorSession& session) { GoToKey(session, false); }},
        {.id = kCmdNextKey, .isEnabled = HasObjects, .run = [](MVEditorSession& session) { GoToKey(session, true); }},
    };
}
