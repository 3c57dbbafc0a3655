// Slide shows, for testing the storyboard without a window.
#pragma once

#include "corelib/text/format.h"
#include "editor/commands/edit_commands.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slides.h"
#include "model/source_object.h"
#include "tests/editor/editor_test.h"

// The format of the test photos. Films take it over through LMediaVideoFormat(kPhoto), so photos
// and films have the same size.
const LImageFormat kPhoto(PixelBGR24, 1280, 720);

// The slide commands below have the names of free functions and hide them: a test that writes
// MoveSlide(...) gets the member, which empties the slide history first. Write ::MoveSlide where a
// test needs that history, as for the return to an earlier order.
class SlidesTest : public EditorSessionTest {
protected:
    SlidesTest() { Composition().duration = 3000; }

    MVPointParameter& position(size_t index) { return Object(index).GetTransform().GetPosition(); }
    std::vector<double> starts() {
        std::vector<double> times;
        for (const MVSlide& slide : ListSlides(Composition())) times.push_back(slide.start);
        return times;
    }
    std::string times() {
        // Lists the objects in their order in the composition, with a space behind each entry,
        // such as "a 0-4000 b 4000-8000 ". A text that is expected at the end has to include that
        // last space.
        std::string text;
        for (const MVObject& each : Composition().Objects()) {
            text += FormatString("%s %d-%d ", each.GetName(), each.GetStart(), each.GetEnd());
        }
        return text;
    }
    MVObject* find(const std::string& name) {
        const std::vector<MVObject*> objects = Composition().ListObjects();
        // Names needn't be unique: the first match in list order counts. Callers use the result
        // without a check where they know that the object is there.
        const auto found = std::ranges::find(objects, name, &MVObject::GetName);
        return found == objects.end() ? nullptr : *found;
    }
    void Select(const std::string& names) {  // such as "a, b"
        // An object is selected if its name occurs anywhere in `names`, also as a part of a longer
        // name. An empty name occurs in any text.
        Composition().SelectObjects(
            [&](const MVObject& object) { return names.find(object.GetName()) != std::string::npos; });
    }
    // At the end of the show
    MVObject& AddPhoto() {
        std::unique_ptr<MVObject> photo[] = {MVImageSource("/photo.png", kPhoto).CreateObject()};
        // Sets the time of the photo while that is still outside the composition, and returns the
        // child index for it. The caller has to insert it there.
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photo);
        return Composition().InsertChild(place, std::move(photo[0]));
    }
    void AddMedia(std::unique_ptr<MVObject> object, std::optional<size_t> nextSlide = {}) {
        // One edit for the whole addition, so that a single Undo takes back the object together
        // with what was changed for it.
        MVEdit edit(session, "x");
        MVProject& project = edit.ChangeProject();
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        edit.KeepMedia(added, nextSlide, false);
        const size_t place = PlaceOnSlides(project, Composition(), added, nextSlide);
        Composition().InsertChild(place, std::move(added[0]));
    }
    size_t SlideOf(const char* photo) {
        // The slides are listed anew, as indexes shift with the commands: ask again after each of
        // them. For "b", which fills slides 1 and 2, the result is 1, where it starts.
        return FindSlideAtTime(ListSlides(Composition()), static_cast<double>(find(photo)->GetStart()));
    }
    // Something else was changed before: else the slides would return to an earlier show by themselves.
    LResult AddSlide(LTaskContext& context, MVEditorSession& edited) {
        edited.KeepSlideHistory({});
        return ::AddSlide(context, edited);
    }
    LResult MoveSlide(LTaskContext& context, MVEditorSession& edited, size_t from, size_t to) {
        edited.KeepSlideHistory({});
        return ::MoveSlide(context, edited, from, to);
    }
    LResult DuplicateSlide(LTaskContext& context, MVEditorSession& edited, size_t slide,
                           std::optional<size_t> next = {}) {
        edited.KeepSlideHistory({});
        return ::DuplicateSlide(context, edited, slide, next);
    }
    LResult DeleteSlide(LTaskContext& context, MVEditorSession& edited, size_t slide) {
        edited.KeepSlideHistory({});
        return ::DeleteSlide(context, edited, slide);
    }
    LResult SetSlideLength(LTaskContext& context, MVEditorSession& edited, size_t slide, double milliseconds) {
        edited.KeepSlideHistory({});
        return ::SetSlideLength(context, edited, slide, milliseconds);
    }
    void ChangeShowDuration(MVEditorSession& edited, int64_t milliseconds, const char* undoName) {
        // The same for the length of the show: without a kept uncut show, the new length has to be
        // worked out from the objects as they are now.
        edited.KeepUncutShow({});
        ::ChangeShowDuration(edited, milliseconds, undoName);
    }
    void ChangeCompositionDuration(MVEditorSession& edited, MVSerial composition, int64_t duration) {
        edited.KeepUncutShow({});
        ::ChangeCompositionDuration(edited, composition, duration);
    }
    LPlainTaskContext task;
};

// A show of four photos. The second one fades in, so that it fills two slides; it has a caption. The third one has
// words that last somewhat longer. A title and music last for the whole show.
class SlideShow : public SlidesTest {
protected:
    // The order of the children matters, as tests use indexes: 0 and 1 are the drawings, 2 to 5
    // the photos, 6 is "слова" and 7 "песня". What a test appends first is Object(8). Slide 0 is
    // "a", 1 and 2 are "b", 3 is "c" and 4 is "d".
    SlideShow() {
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        Add<MVObjectShape>("титул", 0, 16'000);
        Add<MVObjectShape>("подпись", 4500, 7500);
        for (int i = 0; i < 4; ++i) {
            photo_.path = photo_.name = std::string(1, static_cast<char>('a' + i));
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            photo.origin = 4000 * i;
            photo.duration = 4000;
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        // The value comes first, then the time within the photo. So "b" is fully visible from 4000
        // + 1000 = 5000 on.
        opacity().SetKeyAtTime(0, 0);
        opacity().SetKeyAtTime(1, 1000);
        // The words last until 12,600, which is 600 longer than photo "c". The song below has
        // 17,000 to play and is cut at 16,000, so a longer show can get another 1000 of it.
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 4600).CreateObject()).origin = 8000;
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 17'000).CreateObject()).duration = 16'000;
    }
    template <class T>
    void Add(const char* name, int64_t start, int64_t end) {
        T& object = Composition().AppendChild(std::make_unique<T>(name));
        object.origin = start;
        object.duration = end - start;
    }
    // The photo is placed but stays in added_[0], and the caller inserts it. Its name is still
    // that of the last photo of the constructor, "d", so find("d") may give an older one.
    size_t PlaceNewPhoto(std::optional<size_t> nextSlide = {}) {
        added_.clear();
        photo_.path += '+';  // another file
        added_.push_back(photo_.CreateObject());
        return PlaceOnSlides(session.GetProject(), Composition(), added_, nextSlide);
    }
    // Adds words to the slide of a photo.
    void Say(const char* name, const char* photo, int64_t length) {
        // The words go to the slide at the cursor, so this is put on the photo first. The file
        // name becomes the name of the sound.
        Composition().currentTime = find(photo)->GetStart();
        AddMedia(MVAudioSource(FormatString("/%s.wav", name), 1000, 1, length).CreateObject());
    }
    // A tale: a fox that stands elsewhere on each slide, unless `step` is 0, and a photo at the end
    MVPointParameter& TellTale(int scenes, double step = 0.1) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Add<MVObjectShape>("лиса", 0, 5000);
        MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
        for (int i = 0; i < scenes; ++i) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            // With a step of 0.1, three scenes give x = 0, 0.1 and 0.2 at 0, 1000 and 2000.
            place.SetKeyAtTime({step * i, 0}, 1000 * i);
        }
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
        return place;
    }
    // Looks for "b" at each call, so the photo has to be there.
    MVNumberParameter& opacity() { return find("b")->GetTransform().GetOpacity(); }
    MVImageSource photo_{"/a.png", kPhoto};
    std::vector<std::unique_ptr<MVObject>> added_;
};

inline void AddTwoPoses(MVObject& figure, int64_t start) {
    SetTimeSpan(figure, start, start + 4000);
    // Times within the figure: with a start of 8000, the poses are at 8000 and 10,000, and each
    // lasts 2000.
    for (const double time : {0, 2000}) {
        figure.GetTransform().GetPosition().AddKeyAtTime(time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
}
