/*
 * Turns the set of unfolded rows into nested chunks and back. An object's container holds its own
 * state and those of its effects and masks, each group with a list of rows. No serials are stored,
 * so reading matches rows to objects and parts by their order alone, and both directions must go
 * through them in the same order. The set names unfolded rows while the file stores whether a row
 * is folded, so the value is inverted both ways.
 */
#include "timeline/rows/row_state.h"

#include <algorithm>
#include <iterator>

namespace {

// These tags are part of the project format, so changing a number would make the stored state of
// existing projects unreadable. The entries without a number follow on: kSelected is 111 and
// kMaskRows 119. kRow stands for an object as well as for a single effect or mask.
enum Field : uint16_t {
    kRow = 4,
    kFolded = 110,
    kSelected,
    kEffects = 113,
    kMasks = 116,
    kEffectRows = 118,
    kMaskRows,
};

class Writer {
public:
    Writer(LChunkFile& file, const MVUnfoldedRows& unfolded) : file_(file), unfolded_(unfolded) {}

    // An object is written even if all its rows are folded, since leaving it out would shift the
    // state of all objects after it.
    void WriteObject(const MVObject& object) {
        file_.WriteContainer(kRow, [&] {
            WriteRow({object.Serial()}, object.selected);
            WriteGroup(object, MVRowId::Effects, object.GetEffects().Effects());
            if (object.Type() != MVNodeType::SoundObject) WriteGroup(object, MVRowId::Masks, object.GetMasks().Masks());
        });
    }

private:
    void WriteRow(const MVRowId& row, bool isSelected) {
        file_.WriteByte(kFolded, !unfolded_.contains(row));
        file_.WriteByte(kSelected, isSelected);
    }

    template <class Parts>
    void WriteGroup(const MVObject& object, MVRowId::Kind group, const Parts& parts) {
        const bool isEffects = group == MVRowId::Effects;
        file_.WriteContainer(isEffects ? kEffects : kMasks, [&] {
            // A group counts as selected if all its parts are. The test for empty is needed
            // because all_of is true for an empty list.
            WriteRow({object.Serial(), group},
                     !parts.empty() && std::ranges::all_of(parts, [](const auto& part) { return part.selected; }));
            file_.WriteContainer(isEffects ? kEffectRows : kMaskRows, [&] {
                for (const auto& part : parts) {
                    const MVRowId row{object.Serial(), isEffects ? MVRowId::Effect : MVRowId::Mask, part.Serial()};
                    file_.WriteContainer(kRow, [&] { WriteRow(row, part.selected); });
                }
            });
        });
    }

    LChunkFile& file_;
    const MVUnfoldedRows& unfolded_;
};

// Calls `other` for the other fields of the row. The selection is ignored, since the project stores it as well.
template <class Other>
void ReadRow(const LChunk& fields, const MVRowId& row, MVUnfoldedRows& unfolded, Other other) {
    for (const LChunk& field : fields) {
        // A row without this field isn't inserted and so counts as folded.
        if (field.tag != kFolded) {
            other(field);
        } else if (!field.Integer()) {
            unfolded.insert(row);
        }
    }
}

void ReadObject(const LChunk& fields, const MVObject& object, MVUnfoldedRows& unfolded) {
    const MVSerial serial = object.Serial();
    ReadRow(fields, {serial}, unfolded, [&](const LChunk& group) {
        // The selection field also arrives here and is passed over.
        if (group.tag != kEffects && group.tag != kMasks) return;
        const bool isEffects = group.tag == kEffects;
        const auto& parts = isEffects ? object.GetEffects().GetChildren() : object.GetMasks().GetChildren();
        ReadRow(group, {serial, isEffects ? MVRowId::Effects : MVRowId::Masks}, unfolded, [&](const LChunk& rows) {
            if (rows.tag != kEffectRows && rows.tag != kMaskRows) return;
            auto part = parts.begin();
            for (const LChunk& row : rows) {
                // Only chunks with the row tag use up a part. With two stored rows and three
                // effects, the third stays folded; with three rows and two effects, the last row
                // is dropped.
                if (row.tag != kRow || part == parts.end()) continue;
                ReadRow(row, {serial, isEffects ? MVRowId::Effect : MVRowId::Mask, (*part++)->Serial()}, unfolded,
                        [](const LChunk&) {});
            }
        });
    });
}

}  // namespace

void WriteRowState(LChunkFile& file, const MVSourceComposition& composition, const MVUnfoldedRows& unfolded) {
    Writer writer(file, unfolded);
    for (const MVObject& object : composition.Objects()) writer.WriteObject(object);
}

void ReadRowState(const LChunk& rows, const MVSourceComposition& composition, const std::set<MVSerial>& except,
                  MVUnfoldedRows& unfolded) {
    size_t place = 0;
    for (const LChunk& row : rows) {
        // The place moves on only with a row tag, so foreign chunks in between don't upset the
        // matching.
        if (row.tag != kRow || place == composition.GetChildren().size()) continue;
        // Read into a set of its own first, so that the rows of objects in `except` can be
        // filtered. Of those, only rows with a part, which are single effects and masks, get
        // through. Rows are only added to `unfolded`; what the caller already has in it stays.
        MVUnfoldedRows stored;
        ReadObject(row, static_cast<const MVObject&>(*composition.GetChildren()[place++]), stored);
        std::ranges::copy_if(stored, std::inserter(unfolded, unfolded.end()),
                             [&](const MVRowId& each) { return each.part || !except.contains(each.object); });
    }
}
