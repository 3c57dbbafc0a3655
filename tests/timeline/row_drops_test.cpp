/*
 * Drags rows of objects and effects to other places in the timeline and checks the resulting
 * order. DragRow turns a row into the serials to move, FindRowDrop finds the place for a height
 * among the lines, or none, and DropRows carries out the move. The lines and their tops are a
 * snapshot taken by Show(), which has to run again after a move before a drop that counts on the
 * new order.
 */
#include "timeline/rows/row_drops.h"

#include <random>

#include "editor/commands/edit_commands.h"
#include "effects/records/object_effects.h"
#include "tests/editor/editor_test.h"
#include "timeline/rows/row_layout.h"

class RowDrops : public EditorSessionTest {
protected:
    void Show(const MVUnfoldedRows& unfolded = {}) {
        lines_ = ListTimelineLines(Composition(), unfolded);
        tops_.clear();
        for (size_t i = 0; i <= lines_.size(); ++i) tops_.push_back(static_cast<double>(i) * kTimelineLineHeight);
    }
    // The fraction of `line` tells the upper part of a line from the lower. The result says
    // whether a place was found, not whether the order changed.
    bool Drop(const MVDraggedRows& drag, double line) {  // `line` counts from the first line
        const auto drop = FindRowDrop(session, drag, lines_, tops_, line * kTimelineLineHeight);
        if (drop) DropRows(session, drag, *drop);
        return drop.has_value();
    }

    std::vector<MVTimelineLine> lines_;
    std::vector<double> tops_;
};

// Compares with a simple model: remove the dragged objects from a list, and insert them beside the target.
TEST_F(RowDrops, OrderObjectsAsAListWould) {
    for (int i = 2; i < 8; ++i) Composition().AppendChild(std::make_unique<MVObjectNull>(std::to_string(i)));
    std::mt19937 random(1);
    const auto any = [&](size_t most) { return random() % most; };
    for (int i = 0; i < 30; ++i) {
        Show();
        for (MVObject& object : Composition().Objects()) object.selected = any(3) == 0;
        const MVDraggedRows drag = *DragRow(session, {Object(any(8)).Serial()});
        std::vector<MVSerial> expected;
        for (const MVObject& object : Composition().Objects()) expected.push_back(object.Serial());
        const size_t target = any(8);
        const bool isBehind = any(2);
        const MVSerial anchor = expected[target];
        // With A B C D, dragging A and C behind D first leaves B D and then gives B D A C. The
        // anchor is looked up again after the removal, which may have shifted it. If the anchor is
        // itself dragged, the list stays as it is.
        if (std::ranges::find(drag.nodes, anchor) == drag.nodes.end()) {
            std::erase_if(expected,
                          [&](MVSerial each) { return std::ranges::find(drag.nodes, each) != drag.nodes.end(); });
            expected.insert(std::ranges::find(expected, anchor) + isBehind, drag.nodes.begin(), drag.nodes.end());
        }
        Drop(drag, static_cast<double>(target) + (isBehind ? 0.7 : 0.3));
        std::vector<MVSerial> order;
        for (const MVObject& object : Composition().Objects()) order.push_back(object.Serial());
        ASSERT_EQ(order, expected);
    }
}

TEST_F(RowDrops, BeyondAllRowsTheEndsCount) {
    Show();
    EXPECT_TRUE(Drop({.nodes = {Object(0).Serial()}}, 50));
    EXPECT_EQ(Names(), "правый, левый");
    Show();
    EXPECT_TRUE(Drop({.nodes = {Object(1).Serial()}}, -3));
    EXPECT_EQ(Names(), "левый, правый");
    Show();
    // Just above the second row the first is in its place already. The drop is accepted but
    // records no step, so three successful drops make two undo steps.
    EXPECT_TRUE(Drop({.nodes = {Object(0).Serial()}}, 1.2)) << "where it is already";
    EXPECT_FALSE(Drop({.nodes = {Object(0).Serial()}}, 0.2)) << "on itself";
    EXPECT_FALSE(FindRowDrop(session, {MVRowId::Effect, 12345, {1}}, lines_, tops_, 0)) << "of an object that is gone";
    EXPECT_EQ(UndoAll().size(), 2U);
}

// With all rows selected, taking them all along would leave no row to drop beside, so just the
// grabbed one moves.
TEST_F(RowDrops, OneOfAllSelectedRowsIsDragged) {
    Composition().SelectObjects([](const MVObject&) { return true; });
    Composition().KeepObjects();
    const MVDraggedRows drag = *DragRow(session, {Object(1).Serial()});
    EXPECT_FALSE(Composition().KeepsObjects()) << "Delete is then for these objects";
    Show();
    EXPECT_TRUE(Drop(drag, 0.2));
    EXPECT_EQ(Names(), "правый, левый");
}

TEST_F(RowDrops, EffectsStayInTheirObject) {
    RegisterEffects();
    for (const size_t i : {0, 1}) {
        for (const int effect : {EffectSepia, EffectPixelate, EffectSnow}) {
            Object(i).GetEffects().AppendChild(CloneEffectParams(effect));
        }
    }
    const MVSerial first = Object(0).Serial(), second = Object(1).Serial();
    Show({{first}, {first, MVRowId::Effects}, {second}, {second, MVRowId::Effects}});
    const auto line = [&](const MVRowId& row) {
        return static_cast<double>(std::ranges::find(lines_, row, &MVTimelineLine::row) - lines_.begin());
    };
    const auto effect = [&](size_t object, size_t index) {
        const MVSerial part = Object(object).GetEffects().GetChildren()[index]->Serial();
        return MVRowId{Object(object).Serial(), MVRowId::Effect, part};
    };
    const MVDraggedRows drag = *DragRow(session, effect(0, 2));
    EXPECT_EQ(GetDraggedNames(session, drag, lines_), "Снег ");
    EXPECT_FALSE(Drop(drag, line(effect(1, 0))));
    EXPECT_TRUE(Drop(drag, line(effect(0, 0)) + 0.2));
    EXPECT_EQ(Object(0).GetEffects().Effects()[0].effectId, EffectSnow);
    EXPECT_EQ(Object(0).GetEffects().Effects()[2].effectId, EffectPixelate);
    // Grabbing the effect selected it, as a step before the move. Both are undone here, so the
    // indices below refer to the first order again.
    EXPECT_THAT(UndoAll(), testing::ElementsAre("Изменить порядок эффектов", "Выбрать эффект"));
    EXPECT_FALSE(DragRow(session, {first, MVRowId::Effects})) << "the row above them all stays";

    Object(0).GetEffects().Effects()[1].selected = true;
    Composition().SelectObject(Object(0));
    // The object is what is selected when this drag starts, so DragRow has to turn the selection
    // to the effect before Delete runs.
    ASSERT_TRUE(DragRow(session, effect(0, 1)));
    RemoveSelected(session);
    EXPECT_EQ(Object(0).GetEffects().Effects().size(), 2U) << "Delete takes what was dragged, not its object";
}
