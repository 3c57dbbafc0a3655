// Slides that were made with "+", in shows that also have photos
#include "corelib/text/format.h"
#include "editor/commands/slide_objects.h"
#include "editor/commands/slides.h"
#include "model/source_object.h"
#include "tests/editor/editor_test.h"

namespace {

const LImageFormat kPhoto(PixelBGRA32, 1280, 720);

class DrawnSlidesTest : public EditorSessionTest {
protected:
    DrawnSlidesTest() {
        session.showsStoryboard = true;
        Object(0).SetName("a");
        Object(1).SetName("b");
    }
    // Lasts as long as the show. AppendChild() puts it behind the drawings, which is why Look()
    // names it first.
    void AddBackground() {
        MVObject& picture = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        picture.SetName("meadow");
        picture.duration = Composition().duration;
    }
    // The first call turns the drawing that is already there into a slide, so four calls leave
    // four slides, not five.
    void AddSlides(int count) {
        for (int i = 0; i < count; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    }
    // Without `nextSlide`, the photo goes to the end. PlaceOnSlides() has to come first, as it
    // makes room in time and returns the index at which the photo is then inserted.
    void DropPhoto(const char* name, std::optional<size_t> nextSlide = {}) {
        std::unique_ptr<MVObject> photo[] = {MVImageSource("/b.png", kPhoto).CreateObject()};
        photo[0]->SetName(name);
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photo, nextSlide);
        Composition().InsertChild(place, std::move(photo[0]));
    }
    // Deletes what has such a name on the slide; "" stands for all that is there.
    void Delete(size_t slide, const std::string& name = "") {
        // Only what is visible at the start of the slide can be deleted, so an object that begins
        // later on it stays.
        session.SetCurrentTime(std::llround(ListSlides(Composition())[slide].start));
        // Serials are collected first, so that nothing is deleted while the objects are being
        // listed.
        std::vector<MVSerial> deleted;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(Composition().currentTime)) {
            if (each->GetName().starts_with(name)) deleted.push_back(each->Serial());
        }
        DeleteObjects(session, deleted, "");
    }
    // What is seen on each slide, from back to front: the first words of the names
    std::string Look() {
        std::string look;
        for (const MVSlide& slide : ListSlides(Composition())) {
            for (const MVObject* const each : Composition().GetVisibleObjectsAt(std::llround(slide.start)))
                look += each->GetName().substr(0, each->GetName().find(' ')) + " ";
            look += "| ";
        }
        return look;
    }
    LPlainTaskContext task;
};

TEST_F(DrawnSlidesTest, KeepTheirBackgroundsWhenPhotosAreAdded) {
    AddBackground();
    AddSlides(4);
    // The slides have backgrounds of their own by now, so this one goes without the others.
    Delete(1, "meadow");
    DropPhoto("end");
    EXPECT_EQ(Look(), "meadow b a | b a | meadow b a | meadow b a | end | ");
    DropPhoto("photo", 2);
    EXPECT_EQ(Look(), "meadow b a | b a | photo | meadow b a | meadow b a | end | ");
    Delete(3, "a");
    EXPECT_EQ(Look(), "meadow b a | b a | photo | meadow b | meadow b a | end | ");
}

TEST_F(DrawnSlidesTest, StayWhenTheyAreEmptiedBesidePhotos) {
    AddSlides(4);
    DropPhoto("photo", 2);
    // Emptied drawn slides keep their places, so the numbers stay valid from one round to the
    // next.
    for (const size_t slide : {1, 0, 3}) Delete(slide);
    EXPECT_EQ(Look(), "| | photo | | b a | ");
    Delete(2);
    EXPECT_EQ(Look(), "| | | b a | ") << "only photos take their slides along";
    DropPhoto("end");
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(Look(), "| | b a | end | ");
}

TEST_F(DrawnSlidesTest, StayBehindAPhotoThatFadesOutOverThem) {
    AddSlides(3);
    DropPhoto("photo", 1);
    MVObject& photo = *Composition().ListObjects().at(0);
    // Makes sure that the photo is in front, since the lines below change whatever object comes
    // first.
    ASSERT_EQ(photo.GetName(), "photo");
    // The photo now reaches 400 ms into the next drawn slide. ListSlides() cuts it into three
    // parts, numbers 1 to 3, which is why that drawn slide is number 4.
    photo.duration += 400;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 4900);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 5400);
    Delete(4);  // without the photo
    EXPECT_EQ(Look(), "b a | photo | photo | photo | | b a | ");
    // Must take along only the last drawn slide, leaving the three parts of the photo and the
    // empty slide together.
    EXPECT_EQ(MoveSlide(task, session, 5, 0), LResult::Done);
    EXPECT_EQ(Look(), "b a | b a | photo | photo | photo | | ");
    // Number 2 is the first part of the photo, and the other two go with it. The empty slide
    // stays.
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(Look(), "b a | b a | | ");
}

}  // namespace
