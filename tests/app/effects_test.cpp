// Every effect, as users apply, animate, switch off and copy it. The exported video must look like the canvas.
#include "app/command_tables.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "effects/records/object_effects.h"
#include "render/composition_source.h"
#include "tests/editor/editor_test.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/row_commands.h"
#include "timeline/rows/value_edits.h"

// Compares two ways of rendering the same session, byte for byte: the canvas preview and the video
// source. Commands and timeline edits go through the session as they would from the windows, so
// undo covers them.
class EffectsTest : public EditorSessionTest {
protected:
    static constexpr LSize kSize = {320, 180};
    // Values at kBetween are interpolated, since it lies halfway between the two keys that Animate
    // sets.
    static constexpr int64_t kFirstKey = 0, kBetween = 500, kLastKey = 1000;

    EffectsTest() {
        RegisterEffects();
        session.commands.Add(ListEditCommands());
        session.commands.Add(ListObjectCommands());
        for (MVObject& each : Composition().Objects()) {
            // The cast is unchecked, so the base fixture may hold nothing but shapes here.
            auto& shape = static_cast<MVObjectShape&>(each);
            shape.fillKind = MVObjectShape::Gradient;
            shape.GetVertexPath().SetEllipse({0, 0}, 0.3, 0.4);
            shape.GetGradient().constant.stops = {{{0.9f, 0.3f, 0.1f}, 0}, {{0, 1, 0}, 0.5f}, {{0.2f, 0.3f, 0.7f}, 1}};
            shape.GetTransform().GetOpacity().constant = 0.8;
        }
        // OnCanvas polls IsBusy instead of waiting for this notice, so nothing has to happen in
        // it.
        render().onRendersArrived = [] {};
    }

    MVManagerRender& render() { return session.GetRender(); }

    // Returns the frame that the canvas shows after the effect threads have finished.
    std::string OnCanvas(int64_t time) {
        LPlainTaskContext task;
        const MVMatrix view = GetUnitsToPixels(kSize, Composition().GetAspect());
        std::shared_ptr<const LImageBuffer> frame;
        // Asking for a preview can itself start work on the effect threads. A frame counts only if
        // the renderer is still idle after it; otherwise the loop waits for the threads and
        // renders again.
        do {
            while (render().IsBusy()) platform::runOnce(1);
            frame = render().RenderPreview(task, Composition(), time, view, kSize);
        } while (render().IsBusy());
        return BytesOf(*frame);
    }
    std::string InVideo(int64_t time) {
        LPlainTaskContext task;
        // The video is read from a private copy, so it shows whether the copy carries over all
        // that the canvas uses. The size and the four-byte pixels match those of the canvas, which
        // makes the bytes comparable.
        const std::shared_ptr<const MVProject> copy = session.GetProject().MakePrivateCopy();
        const LMediaVideoFormat format(LImageFormat(PixelBGRA32, kSize.width, kSize.height), 10);
        const LMediaSourceRef video = CreateCompositionVideoSource({copy, copy->GetActiveComposition()}, format);
        LVideoFrame frame;
        EXPECT_TRUE(video->Seek(time) && video->ReadFrame(task, frame));
        return BytesOf(frame.image);
    }
    // Copies row by row and leaves out any padding at the row ends, which may differ between two
    // equal images. At 320 x 180 that is 1280 bytes a row and 230400 in all.
    static std::string BytesOf(const LImageBuffer& image) {
        std::string bytes;
        for (int y = 0; y < image.GetHeight(); ++y)
            bytes.append(reinterpret_cast<const char*>(image.Row(y)), static_cast<size_t>(image.GetWidth()) * 4);
        return bytes;
    }
    void ExpectSameVideo(const char* when) {
        for (const int64_t time : {kFirstKey, kBetween, kLastKey}) {
            // EXPECT_TRUE around the comparison keeps a failure from printing both frames as text.
            EXPECT_TRUE(InVideo(time) == OnCanvas(time)) << when << ", at " << time;
        }
    }

    void Give(int command) { EXPECT_TRUE(session.commands.Run(session, command)) << command; }
    MVTimelineLine AllEffects() { return {{Object(0).Serial(), MVRowId::Effects}}; }

    // Adds keys from the current value to the farther end of the value's range.
    void Animate(const MVTimelineLine& line) {
        auto* const parameter = As<MVAnimationBase>(Object(0).FindBySerial(line.parameter));
        if (!parameter->allowsKeys) return;  // whole numbers have no keys
        // The first key takes the current value at time 0. The time must move on before the value
        // is written again, or the edit would change this key instead of adding a second one.
        session.SetCurrentTime(kFirstKey);
        PressLineButton(session, line, MVLineSpot::ToggleKey);
        session.SetCurrentTime(kLastKey);
        if (parameter->Type() == MVNodeType::Color) {
            MVEdit edit(session, "Цвет");
            WriteValue(edit, Composition(), Object(0), static_cast<MVColorParameter&>(*parameter), {0.1f, 0.2f, 0.9f});
        } else {
            const auto& range = parameter->range;
            const double now = static_cast<MVNumberParameter&>(*parameter).GetValueAtTime(0);
            // Picks the end that is farther away, so the two keys differ clearly. In a range from
            // 0 to 100, a value of 30 gives 60 > 100, which is false, and goes to 100; a value of
            // 70 gives 140 > 100 and goes to 0.
            TypeNumber(session, line, 0, now * 2 > range.minimum + range.maximum ? range.minimum : range.maximum);
        }
        EXPECT_EQ(parameter->KeyList().size(), 2U) << line.caption;
    }
};

TEST_F(EffectsTest, AreAddedKeyedSwitchedOffCopiedAndUndone) {
    // No windows answer these requests here, so empty handlers take them. The connections stay in
    // variables until the test ends.
    const LConnection unfolding = session.requests.Take<editor::ShowPartValues>([](const auto&) {}),
                      fetching = session.requests.Take<editor::DoLongTask>([](const auto&) {});
    std::vector<int> commands = {VideoEffectCommand(EffectBalloons), VideoEffectCommand(EffectSnowflakes),
                                 VideoEffectCommand(EffectSnow)};  // only old projects have these
    for (const MenuTableRow& row : MenuBarTable) {
        if (row.command >= kCmdFirstVideoEffect && row.command <= kCmdLastVideoEffect) commands.push_back(row.command);
    }
    // Three commands are listed above, so the menu must supply at least 16. Without this check, a
    // menu that lost its effects would let the test pass with hardly any rounds.
    ASSERT_GE(commands.size(), 19U);
    // The picture without effects is the reference for both the switched-off and the undone state
    // in each round.
    const std::string plain = OnCanvas(kBetween);
    for (const int command : commands) {
        SCOPED_TRACE(GetEffectName(command - kCmdVideoEffectBase));
        // Selects the first object anew, since the previous round selected the other one for its
        // paste.
        Composition().SelectObject(Object(0));
        Give(command);
        ASSERT_EQ(Object(0).GetEffects().GetChildren().size(), 1U);
        ExpectSameVideo("new");

        const MVRowId effect = {Object(0).Serial(), MVRowId::Effect, Object(0).GetEffects().GetChildren()[0]->Serial()};
        // Names the object, its effects row and the effect itself as unfolded, so that the lines
        // of the effect's values are listed.
        const MVUnfoldedRows unfolded = {{effect.object}, AllEffects().row, effect};
        int values = 0;
        for (const MVTimelineLine& line : ListTimelineLines(Composition(), unfolded)) {
            if (line.row != effect || line.IsRow()) continue;
            EXPECT_NE(line.caption, "");
            Animate(line);
            ++values;
        }
        EXPECT_GT(values, 0);
        const std::string keyed = OnCanvas(kBetween);
        // The frame at the first key must differ from the one in between. An effect that ignored
        // its keys would look the same at both times.
        EXPECT_TRUE(keyed != plain && OnCanvas(kFirstKey) != keyed) << "it follows its keys";
        ExpectSameVideo("with keys");

        // The same button switches off and on again. The later comparison with keyed shows that
        // the keys outlast this.
        PressLineButton(session, AllEffects(), MVLineSpot::GroupToggle);
        EXPECT_TRUE(OnCanvas(kBetween) == plain) << "it is off";
        ExpectSameVideo("off");
        PressLineButton(session, AllEffects(), MVLineSpot::GroupToggle);
        EXPECT_TRUE(OnCanvas(kBetween) == keyed) << "it is on again";

        // Clicking the effect's row makes Copy take the effect, with its keys, rather than the
        // whole object.
        ClickLine(session, {effect}, {});
        Give(kCmdCopy);
        Composition().SelectObject(Object(1));
        Give(kCmdPaste);
        ASSERT_EQ(Object(1).GetEffects().GetChildren().size(), 1U);
        EXPECT_EQ(CollectKeys(Object(1)).size(), CollectKeys(Object(0)).size());
        EXPECT_TRUE(OnCanvas(kBetween) != keyed) << "the other object has it, too";
        ExpectSameVideo("copied");

        while (session.GetUndoSteps().CanUndo()) Give(kCmdUndo);
        // Undoing runs until no step is left, so the next round starts from the same plain
        // picture.
        EXPECT_TRUE(OnCanvas(kBetween) == plain) << "it is undone";
    }
}
