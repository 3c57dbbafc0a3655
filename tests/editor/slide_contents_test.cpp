// What users put on slides, in random order: each slide must go on showing that, and nothing else. Beside the show, the
// test keeps a row of what should be on each slide.
#include <numeric>
#include <random>
#include <set>

#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slides.h"
#include "editor/write_value.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/editor/editor_test.h"

namespace {

using Slide = std::multiset<std::string>;  // photos, and what is typed or drawn, with its place and look
using Row = std::vector<Slide>;

// What Describe prints for something that was just added and not changed yet, so both formats have
// to agree: a text named t0 is expected as "t0 at 0.00, 0 masks, blending 0".
constexpr char kNew[] = " at 0.00, 0 masks, blending 0";

class SlideContentsTest : public EditorSessionTest {
protected:
    SlideContentsTest() {
        session.commands.Add(ListEditCommands());
        session.commands.Add(ListObjectCommands());
        session.showsStoryboard = true;
    }
    // Gives 0 to count - 1. The count must not be zero, so an empty list has to be ruled out
    // before the call.
    int Any(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    // The counter runs on through all rounds, so two objects have the same name only if one is a
    // copy of the other.
    std::string NewName(char kind) { return FormatString("%c%d", kind, made_++); }

    static bool IsPhoto(const MVObject& object) { return IsPicture(object); }
    // A photo is told by its name alone. For the others the place is read at the object's own
    // time, since a copy or a part may begin elsewhere in the show.
    static std::string Describe(MVObject& object, int64_t time) {
        std::string name = object.GetName().substr(0, object.GetName().find(' '));  // without the number of a copy
        if (auto* const text = As<MVObjectText>(&object)) name = text->GetText().GetValueAtTime(0).GetText();
        if (IsPhoto(object)) return name;
        const MVPoint place = object.GetTransform().GetPosition().GetValueAtTime(object.GetLocalTime(time));
        const size_t masks = object.GetMasks().GetChildren().size();
        return name +
               FormatString(" at %.2f, %d masks, blending %d", place.x, static_cast<int>(masks), object.blendMode);
    }
    Row DescribeSlides() {
        Row row;
        for (const MVSlide& slide : ListSlides(Composition())) {
            // A slide may begin at a fraction of a millisecond; rounding up keeps the probe from
            // falling onto the slide before.
            const auto start = static_cast<int64_t>(std::ceil(slide.start)), end = static_cast<int64_t>(slide.end);
            Slide& seen = row.emplace_back();
            for (MVObject* const object : Composition().GetVisibleObjectsAt(start))
                seen.insert(Describe(*object, start));
            // Compares just the number of objects near the end with that at the start. A
            // difference becomes an entry that no expected slide has, so the comparison with the
            // row fails.
            if (Composition().GetVisibleObjectsAt(end - 2).size() != seen.size()) seen.insert("a change within");
        }
        return row;
    }

    static MVString ToText(const std::string& letters) {
        MVString text;
        text.SetText(letters);
        return text;
    }
    std::string AddText() {
        auto text = std::make_unique<MVObjectText>();
        const std::string name = NewName('t');
        text->GetText().constant = ToText(name);
        MVEdit edit(session, "");
        AddObject(session, edit, std::move(text));
        return name + kNew;
    }
    std::string AddShape() {
        const std::string name = NewName('s');
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>(name)).SetName(name);
        return name + kNew;
    }
    std::string AddPhoto() {
        std::vector<std::unique_ptr<MVObject>> added;
        const std::string name = NewName('p');
        added.push_back(MVImageSource(name, LImageFormat(PixelBGR24, 1280, 720)).CreateObject());
        added[0]->SetName(name);
        MVEdit edit(session, "");
        // Room is made first: PlaceOnSlides returns the index at which the photo then has to be
        // inserted.
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added);
        Composition().InsertChild(place, std::move(added[0]));
        return name;
    }
    // Changes the slide, or the object on it, and `row` accordingly. Returns what was done.
    std::string ChangeSlides(size_t slide, Row& row);
    std::string ChangeObject(MVObject& object, size_t slide, Row& row);

    const LConnection shown_ = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    std::mt19937 random_{1};
    int made_ = 0;
    std::optional<Slide> copied_;
    LPlainTaskContext task;
};

std::string SlideContentsTest::ChangeSlides(size_t slide, Row& row) {
    const auto at = [&](size_t index) { return row.begin() + static_cast<ptrdiff_t>(index); };
    switch (Any(11)) {
        case 0: row[slide].insert(AddText()); return "type";
        case 1: row[slide].insert(AddShape()); return "draw";
        // On an empty slide the photo is expected right there, otherwise on a new slide at the end
        // of the row.
        case 2: (row[slide].empty() ? row[slide] : row.emplace_back()).insert(AddPhoto()); return "add a photo";
        case 3:
            (void)AddSlide(task, session);
            row.push_back(Slide(row.back()));
            return "+";
        case 4:
            (void)DuplicateSlide(task, session, slide);
            row.insert(at(slide), Slide(row[slide]));
            return "duplicate";
        case 5: {
            const size_t to = static_cast<size_t>(Any(static_cast<int>(row.size())));
            (void)MoveSlide(task, session, slide, to);
            // The slide is taken out before it is put back, so the target counts in the row
            // without it: of a, b, c, moving 0 to 2 leaves b, c and then gives b, c, a.
            const Slide moved = row[slide];
            row.erase(at(slide));
            row.insert(at(to), moved);
            return FormatString("move to %d", to);
        }
        case 6:
            CopyWholeSlide(session, slide);
            copied_ = row[slide];
            return "copy";
        case 7:
            if (row.size() == 1) return "nothing";
            (void)CutWholeSlide(task, session, slide);
            copied_ = row[slide];
            row.erase(at(slide));
            return "cut";
        case 8:
            if (!copied_) return "nothing";
            session.commands.Run(session, kCmdPaste);
            row.insert(at(slide), *copied_);
            return "paste";
        case 9: (void)SetSlideLength(task, session, slide, 1000 + 500 * Any(10)); return "length";
        default:
            if (row.size() == 1) return "nothing";
            (void)DeleteSlide(task, session, slide);
            row.erase(at(slide));
            return "delete the slide";
    }
}

std::string SlideContentsTest::ChangeObject(MVObject& object, size_t slide, Row& row) {
    const std::string before = Describe(object, Composition().currentTime);
    const auto replace = [&](const std::string& after) {
        // Erases by iterator, because erasing by value would remove all equal entries of the
        // multiset.
        row[slide].erase(row[slide].find(before));
        row[slide].insert(after);
    };
    auto* const text = As<MVObjectText>(&object);
    if (text && Any(2)) {
        const std::string letters = NewName('t');
        MVEdit edit(session, "");
        edit.KeepOnSlide(object);
        WriteValue(edit, Composition(), object, text->GetText(), ToText(letters));
        // Just the name in front of the first space changes: "t3 at 0.10, 1 masks, blending 0"
        // becomes "t9 at 0.10, 1 masks, blending 0".
        replace(letters + before.substr(before.find(' ')));
        return "rewrite " + before;
    }
    if (!IsPhoto(object) && Any(2)) {
        const double x = 0.01 * Any(50);
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), object, object.GetTransform().GetPosition(), MVPoint{x, 0});
        // Keeps the name and what follows the comma, and puts the new place between them. Two
        // decimals are enough for x, which goes from 0 to 0.49 in steps of 0.01.
        replace(before.substr(0, before.find(' ')) + FormatString(" at %.2f", x) + before.substr(before.find(',')));
        return "drag " + before;
    }
    if (!IsPhoto(object) && Any(2)) {
        const bool isMasked = Any(2);
        Composition().SelectObject(object);
        session.commands.Run(session, isMasked ? kCmdNewMask : kCmdFirstBlending + Any(5));
        // The new look is read back from the object itself, so this checks on which slides the
        // change is seen, not which mask or mode was set.
        replace(Describe(object, Composition().currentTime));
        return (isMasked ? "mask " : "blend ") + before;
    }
    if (IsPhoto(object) && row[slide].size() > 1) return "nothing";
    row[slide].erase(row[slide].find(before));
    // Other slides stay empty, and so does that of a copy behind its original.
    if (IsPhoto(object) && !(slide > 0 && row[slide - 1].contains(before)))
        row.erase(row.begin() + static_cast<ptrdiff_t>(slide));
    // The row is brought up to date before this, while the object still exists; afterwards just
    // its description in "before" may be used.
    DeleteObjects(session, {object.Serial()}, "");
    return "delete " + before;
}

TEST_F(SlideContentsTest, StayOnTheirSlides) {
    std::vector<unsigned> rounds(300);
    std::iota(rounds.begin(), rounds.end(), 0U);
    rounds.insert(rounds.end(), {1127, 3631});  // these have lost a text
    for (const unsigned round : rounds) {
        // The round number is the seed, so a failing round makes the same choices when it is run
        // alone, though its names have other numbers.
        random_.seed(round);
        Composition().RemoveChildren();
        Composition().duration = 5000;
        session.KeepSlideHistory({});
        session.SetCurrentTime(0);
        copied_.reset();
        Any(2) ? AddText() : AddShape();
        (void)AddSlide(task, session);
        // The first state is taken from the show as it is; from here on the row is changed only by
        // what each step should do.
        Row row = DescribeSlides();
        std::string way;
        for (int step = 0; step < 10 && !Composition().GetChildren().empty(); ++step) {
            const size_t slide = static_cast<size_t>(Any(static_cast<int>(row.size())));
            session.SetCurrentTime(static_cast<int64_t>(std::ceil(ListSlides(Composition())[slide].start)));
            const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(Composition().currentTime);
            const bool changesSlides = seen.empty() || Any(2);
            way += FormatString("; on slide %d ", slide);
            way += changesSlides ? ChangeSlides(slide, row)
                                 : ChangeObject(*seen[Any(static_cast<int>(seen.size()))], slide, row);
            // Stops at the first difference and prints the round with the steps that led there. A
            // show without objects isn't compared, and the loop ends with it.
            if (!Composition().GetChildren().empty()) ASSERT_EQ(DescribeSlides(), row) << round << way;
        }
    }
}

}  // namespace
