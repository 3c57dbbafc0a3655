/*
 * Tests the rows of the layer panel against a real session: which lines are listed, which rows are
 * unfolded or selected, and where bars snap. Commands and requests change the composition, and the
 * panel's lines are read afterwards. Unfolded rows must outlast reordering, removal and undo,
 * which replaces the effects. The last test adds particle effects and checks the image object that
 * carries them.
 */
#include "timeline/rows/layer_panel.h"

#include "editor/command_ids.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_pages.h"
#include "editor/slides/slide_pictures.h"
#include "effects/records/object_effects.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "tests/editor/editor_test.h"

using LayerPanel = EditorSessionTest;

TEST_F(LayerPanel, ShowsTheValuesOfWhatIsAdded) {
    RegisterEffects();
    session.commands.Add(ListObjectCommands());
    MVTimeScale scale;
    MVLayerPanel rows(session, scale);
    Composition().SelectObject(Object(1));
    // Adding an effect unfolds it and makes it the edited part. Values of both effects are
    // therefore listed, while the edited part is the second, which came last.
    for (const int effect : {EffectSepia, EffectPixelate}) session.commands.Run(session, kCmdVideoEffectBase + effect);

    std::vector<std::string> captions;
    for (const MVTimelineLine& line : rows.GetLines()) {
        if (line.row.kind != MVRowId::Object) captions.push_back(line.caption);
    }
    EXPECT_THAT(captions, testing::ElementsAre("Эффекты", "Сепия", "Интенсивность", "Пикселизация", "Размер пикселя"));
    EXPECT_EQ(Composition().GetEditedPart(), &Object(1).GetEffects().Effects()[1]);

    session.commands.Run(session, kCmdNewMask);
    // This is the last value line of a mask, so the new mask must have been unfolded as well as
    // selected.
    EXPECT_EQ(rows.GetLines().back().caption, "Развернуть");
    EXPECT_TRUE(IsRowSelected(Composition(), rows.GetLines().back().row));
}

TEST_F(LayerPanel, BarsSnapToFramesWithoutAGap) {
    MVTimeScale scale;
    const MVLayerPanel rows(session, scale);
    Object(0).duration = 1020;  // 30.6 frames
    Object(1).duration = 2000;
    Composition().SelectObject(Object(0));  // the time marker also snaps to what is selected
    const std::vector<int64_t> times = rows.CollectSnapTimes();
    // 1020 goes down to frame 30 at 1000, not to the nearer frame 31 at 1033. Both objects begin
    // at 0, which is why 0 is listed twice.
    EXPECT_THAT(times, testing::UnorderedElementsAre(0, 1000, 0, 2000));
}

TEST_F(LayerPanel, UnfoldedPartsStaySoWhereverTheyAre) {
    RegisterEffects();
    MVEffectList& effects = Object(0).GetEffects();
    for (const int id : {EffectSepia, EffectPixelate, EffectSnow}) effects.AppendChild(CloneEffectParams(id));
    MVTimeScale scale;
    MVLayerPanel rows(session, scale);
    const MVSerial object = Object(0).Serial();
    // Names the effect by its serial, so the index counts only at the moment of the call.
    const auto show = [&](size_t effect) {
        session.requests.Send(editor::ShowPartValues{object, effects.GetChildren()[effect]->Serial()});
    };
    const auto listUnfolded = [&] {
        rows.Rebuild();
        std::vector<std::string> unfolded;
        // Lines of single values and rows of whole objects are left out, so just unfolded parts
        // are compared.
        for (const MVTimelineLine& line : rows.GetLines()) {
            if (line.IsRow() && line.row.part && rows.IsUnfolded(line.row)) unfolded.push_back(line.caption);
        }
        return unfolded;
    };
    show(1);
    // The effect is taken out before InsertChild runs, so 2 is a place in the remaining list of
    // two, which is its end. The order becomes sepia, snow, pixelate.
    effects.InsertChild(2, effects.TakeChild(*effects.GetChildren()[1]));
    EXPECT_THAT(listUnfolded(), testing::ElementsAre("Пикселизация"));
    effects.TakeChild(*effects.GetChildren()[0]);
    EXPECT_THAT(listUnfolded(), testing::ElementsAre("Пикселизация"));

    // Undo replaces the effects, and reads the state that was stored before.
    LChunkFile file(1, 1);
    // Only pixelate is unfolded when the state is written. Snow is unfolded after that and has to
    // stay so when the state is read.
    file.WriteContainer(1, [&] { rows.WriteState(file); });
    LChunkReader stored;
    ASSERT_TRUE(stored.Open(file.Finish(), 1));
    show(0);
    effects.RemoveChildren();
    // These are new effects in the same order as before, so their rows can't be recognised by the
    // old objects.
    for (const int id : {EffectSnow, EffectPixelate}) effects.AppendChild(CloneEffectParams(id));
    for (const LChunk& state : stored.Root()) rows.ReadState(state);
    EXPECT_THAT(listUnfolded(), testing::ElementsAre("Снег", "Пикселизация"));

    Object(0).flags |= MVObject::Locked;
    rows.Rebuild();
    // The lock is removed before the rows are listed. An empty result thus shows that the folding
    // was kept, and not just that a locked object hides its parts.
    Object(0).flags = 0;
    EXPECT_THAT(listUnfolded(), testing::IsEmpty()) << "locking folds the whole object";
    EXPECT_FALSE(rows.IsUnfolded({object}));
}

// Particles belong to a transparent image that has the composition's size, whatever its proportions.
TEST_F(LayerPanel, ParticlesCoverTheComposition) {
    RegisterEffects();
    RegisterImageCodecs();
    session.commands.Add(ListObjectCommands());
    // The commands hand their work over as a request. The handler runs it at once, so the object
    // is there when Run returns, and the connection is held until the test ends.
    const LConnection working = session.requests.Take<editor::DoLongTask>([](const editor::DoLongTask& request) {
        LPlainTaskContext task;
        request.run(task);
    });
    MVTimeScale scale;
    MVLayerPanel rows(session, scale);
    for (const LAspectRatio aspect : {LAspectRatio{16, 9}, LAspectRatio{9, 16}, LAspectRatio{1, 1}}) {
        Composition().aspect = aspect;
        session.commands.Run(session, kCmdBalloons);
        session.commands.Run(session, kCmdSnow);
        // What was added last is at index 0, in front of the balloons. The cast throws if it is no
        // image object.
        auto& snow = dynamic_cast<MVObjectImage&>(Object(0));
        EXPECT_EQ(snow.GetName(), "Снег");
        EXPECT_EQ(snow.GetEffects().Effects()[0].effectId, EffectSnow);
        EXPECT_FALSE(IsLargePicture(Composition(), snow)) << "no photo of a slide";
        const double scaled = snow.GetTransform().GetScale().constant.x;
        const MVRectangle bounds = snow.GetBoundsAtTime(0);
        // The composition is 1 high and as wide as its aspect, so 16:9 gives about 1.78 by 1. One
        // scale serves both directions, which means that the picture itself has the right
        // proportions.
        EXPECT_NEAR((bounds.right - bounds.left) * scaled, Composition().GetAspect(), 0.01);
        EXPECT_NEAR((bounds.bottom - bounds.top) * scaled, 1, 0.01);
        LImageBuffer picture;
        ASSERT_TRUE(LoadImageFile(picture, snow.GetSource()->path));
        // The top byte of a pixel is its alpha, and 0 is fully transparent.
        EXPECT_EQ(picture.Row<uint32_t>(picture.GetHeight() / 2)[0] >> 24, 0U);
    }
    // Two commands for each of three aspects make six steps; setting the aspect directly adds
    // none.
    EXPECT_THAT(UndoAll(), testing::AllOf(testing::SizeIs(6), testing::Each("Добавить эффект")));
}
