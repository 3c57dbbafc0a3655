/*
 * Writes the set of unfolded rows as chunks, reads it back and compares, also with objects
 * excluded, with an object gone and with damaged data. WriteRowState fills a container, and Read()
 * hands each chunk at the root to ReadRowState, which adds rows to a set. The rows come back with
 * the serials of the composition at hand, so writing and reading share one composition here.
 */
#include "timeline/rows/row_state.h"

#include <gmock/gmock.h>

#include "effects/records/object_effects.h"

namespace {

// Tags of chunks in files.
enum Tag : uint16_t {
    kRow = 4,
    kUnknown = 99,
    kRows = 107,
    kFolded = 110,
    kEffects = 113,
    kMasks = 116,
    kMaskRows = 119
};

}  // namespace

class RowState : public testing::Test {
protected:
    RowState() {
        RegisterEffects();
        for (const char* name : {"первый", "второй"}) {
            MVObject& object = composition.AppendChild(std::make_unique<MVObjectNull>(name));
            for (int i = 0; i < 2; ++i) object.GetEffects().AppendChild(CloneEffectParams(EffectSepia));
            object.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "Маска"));
        }
        const auto objects = composition.ListObjects();
        first = objects[0]->Serial();
        second = objects[1]->Serial();
        effect = objects[0]->GetEffects().GetChildren()[1]->Serial();
        mask = objects[1]->GetMasks().GetChildren()[0]->Serial();
    }

    MVUnfoldedRows Read(const std::string& file, const std::set<MVSerial>& except = {}) {
        LChunkReader reader;
        EXPECT_TRUE(reader.Open(file, 1));
        MVUnfoldedRows unfolded;
        for (const LChunk& rows : reader.Root()) ReadRowState(rows, composition, except, unfolded);
        return unfolded;
    }

    MVSourceComposition composition;
    MVSerial first = 0, second = 0, effect = 0, mask = 0;
    LChunkFile file{1, 1};
};

TEST_F(RowState, ComesBack) {
    const MVUnfoldedRows unfolded = {{first},
                                     {first, MVRowId::Effects},
                                     {first, MVRowId::Effect, effect},
                                     {second, MVRowId::Masks},
                                     {second, MVRowId::Mask, mask}};
    file.WriteContainer(kRows, [&] { WriteRowState(file, composition, unfolded); });
    const std::string stored = file.Finish();
    EXPECT_EQ(Read(stored), unfolded);
    // Excluding the first object drops its own row and that of its effect group, but the row of
    // the single effect still comes back.
    EXPECT_EQ(
        Read(stored, {first}),
        MVUnfoldedRows({{first, MVRowId::Effect, effect}, {second, MVRowId::Masks}, {second, MVRowId::Mask, mask}}));
    // The file still holds the rows of the second object, which is gone now; the three rows of the
    // first have to come back alone.
    composition.TakeChild(*composition.GetChildren()[1]);
    EXPECT_EQ(Read(stored).size(), 3U) << "a row too many";
}

TEST_F(RowState, SurvivesDamage) {
    file.WriteContainer(kRows, [&] {
        file.WriteByte(kRow, 0);  // no valid row
        file.WriteString(kUnknown, "?");
        file.WriteContainer(kRow, [&] {
            // A string stands where a group is expected, and the masks below get three rows though
            // each object has one mask.
            file.WriteString(kEffects, "no group");
            file.WriteContainer(kMasks, [&] {
                file.WriteContainer(kMaskRows, [&] {
                    for (int i = 0; i < 3; ++i) file.WriteContainer(kRow, [&] { file.WriteInt64(kFolded, 1); });
                });
            });
        });
    });
    EXPECT_EQ(Read(file.Finish()), MVUnfoldedRows());
}
