/*
 * Writes masks, effects and parameters as nested, tagged chunks and reads them back. Some tests
 * use the current writers for the whole way there and back; others build chunks by hand, in older
 * forms or with odd content, and hand them to the readers. A reader leaves what it doesn't find or
 * can't accept as it was in the target, so several tests prepare the target first. References
 * between nodes are resolved in a separate step at the end, once the nodes exist.
 */
#include "model/io/node_io.h"

#include <random>

#include <gtest/gtest.h>

#include "tests/support/scratch.h"

namespace {

// Writer and reader are given the same tag for the root.
constexpr uint32_t kDocument = 25;

// Tags of chunks in files, including old ones.
enum Tag : uint16_t {
    kType = 2,
    kBody = 3,
    kElement = 4,
    kMasks = 49,
    kMaskPath = 64,
    kMaskFeather = 65,
    kOldVertices = 69,
    kOldBefore = 70,
    kOldPoint = 71,
    kOldAfter = 72,
    kSourceText = 82,
    kText = 128,
    kOldPath = 153,
    kMaximum = 155,
    kDisplayScale = 156,
    kPropertyId = 157,
    kEffects = 158,
};

// The callback gets a writer whose root chunk is already open. Finish() returns the bytes, so
// nothing can be written after it.
template <class Write>
std::string Written(Write write) {
    LChunkFile file(kDocument, 4);
    MVModelWriter writer{file};
    write(writer);
    return file.Finish();
}

// Reads the records in the file's root.
class Reader {
public:
    // Keeps the bytes in `chunks`, so a chunk taken from Root() may be used only as long as this
    // object lives.
    explicit Reader(std::string bytes) { chunks.Open(std::move(bytes), kDocument); }
    const LChunk& Root() const { return chunks.Root(); }

    LChunkReader chunks;
    MVModelReader context;
};

template <class Parameter>
void AddKeys(Parameter& parameter) {
    // Differs from the default, to show that the flag is stored. It doesn't stop the calls below
    // from adding keys.
    parameter.allowsKeys = false;
    // Gives one key before zero that is selected, and one at a fractional time with automatic
    // handles, so flags, times and handles all have something to lose.
    parameter.AddKeyAtTime(-100).Set(MVKey::Selected);
    parameter.SetKeyHandleMode(parameter.AddKeyAtTime(1000.25), MVHandleMode::Automatic);
}

// A mask and an effect without any default values.
void Fill(MVMaskList& masks, MVEffectList& effects) {
    MVMask& mask = masks.AppendChild(MVMask::CreateRectangular({0, 0, 2, 1}, "Лицо & шея"));
    mask.selected = true;
    mask.enabled = false;
    mask.GetVertexPath().SelectVertex(2);
    mask.GetVertexPath().curveFlags = {1, 0, 0, 1};
    mask.GetVertexPath().figureEnds = {0, 1, 2};
    mask.GetVertexPath().winding = true;
    mask.GetVertexPath().openPath = mask.GetVertexPath().flatLayout = mask.GetVertexPath().smoothedStroke = true;
    // Goes through the parameters that the mask itself reports instead of naming them, so one that
    // is added to the mask later is covered, too.
    for (MVAnimationBase* parameter : CollectParameters(mask)) AddKeys(*parameter);
    // The opposite case: a mask with nothing but defaults, next to the one without them.
    masks.AppendChild(std::make_unique<MVMask>());

    MVEffect& effect = effects.AppendChild(std::make_unique<MVEffect>(82));
    effect.selected = true;
    AddKeys(
        effect.AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId{90}, MVAnimationBase::Range{1, 2, 3}, 7)));
    AddKeys(effect.AppendChild(std::make_unique<MVColorParameter>(MVPropertyId{92})));
    AddKeys(effect.AppendChild(std::make_unique<MVIntegerParameter>(MVPropertyId{111})));
    AddKeys(effect.AppendChild(std::make_unique<MVGradientParameter>(MVPropertyId{5})));
}

std::string WrittenLists(const MVMaskList& masks, const MVEffectList& effects) {
    return Written([&](MVModelWriter& writer) {
        // Each list gets a chunk of its own, by whose tag ReadLists tells them apart.
        writer.file.BeginChunk(kMasks);
        WriteMaskList(writer, masks);
        writer.file.CloseChunk();
        writer.file.BeginChunk(kEffects);
        WriteEffectList(writer, effects);
        writer.file.CloseChunk();
    });
}

void ReadLists(std::string bytes, MVMaskList& masks, MVEffectList& effects) {
    Reader reader(std::move(bytes));
    for (const LChunk& chunk : reader.Root()) {
        if (chunk.tag == kMasks) ReadMaskList(reader.context, chunk, masks);
        if (chunk.tag == kEffects) ReadEffectList(reader.context, chunk, effects);
    }
}

}  // namespace

TEST(NodeIo, MasksAndEffectsComeBack) {
    const RussianLocale comma;
    MVMaskList masks, readMasks;
    MVEffectList effects, readEffects;
    Fill(masks, effects);
    const std::string bytes = WrittenLists(masks, effects);
    ReadLists(bytes, readMasks, readEffects);
    EXPECT_EQ(readMasks.Masks()[0].name, "Лицо & шея");
    EXPECT_TRUE(readMasks.Masks()[0].GetVertexPath().IsVertexSelected(2));
    // Equal bytes after a second writing cover every field that is written at all. The two checks
    // above make sure that the name and the selected vertex are among them.
    EXPECT_EQ(WrittenLists(readMasks, readEffects), bytes);
}

TEST(NodeIo, DamagedFilesDoNoHarm) {
    MVMaskList masks;
    MVEffectList effects;
    Fill(masks, effects);
    const std::string bytes = WrittenLists(masks, effects);
    std::mt19937 random(5);
    // The fixed seed makes each round repeatable. Up to three bytes are overwritten, which hits
    // tags, lengths and contents alike, and every fourth file is also cut off at a random place.
    for (size_t round = 0; round < 3000; ++round) {
        std::string damaged = bytes;
        for (int i = 0; i < 3; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        if (round % 4 == 0) damaged.resize(random() % damaged.size());
        MVMaskList readMasks;
        MVEffectList readEffects;
        ReadLists(damaged, readMasks, readEffects);
        // Nothing is expected of the values. Building the paths and writing the lists make use of
        // what was read, so that inconsistent vertices, flags or counts would show up here as a
        // crash.
        for (const MVMask& mask : readMasks.Masks()) mask.GetVertexPath().BuildPathAtTime(500);
        WrittenLists(readMasks, readEffects);
    }
}

TEST(NodeIo, TextsKeepTheirFormatting) {
    MVTextParameter text(MVPropertyId::Text);
    text.constant.AddCommand(LTextFormat::Italic, 1);
    text.constant.AppendText("Ж");
    for (const bool plainFirst : {false, true}) {
        const std::string bytes = Written([&](MVModelWriter& writer) {
            writer.file.BeginChunk(kSourceText);
            // Both forms then stand in the same chunk, the plain one first. Reading the plain text
            // must not cost the formatting that follows it.
            if (plainFirst) WriteParameter(writer, text);
            WriteRichParameter(writer, text);
            writer.file.CloseChunk();
        });
        Reader reader(bytes);
        MVTextParameter read(MVPropertyId::Text);
        for (const LChunk& chunk : reader.Root()) ReadParameter(reader.context, chunk, read);
        EXPECT_EQ(read.constant.GetText(), "Ж");
        EXPECT_EQ(read.constant.GetCommands().front().format, LTextFormat::Italic);
    }
}

TEST(NodeIo, RecordsOfOldFiles) {
    const std::string bytes = Written([](MVModelWriter& writer) {
        LChunkFile& file = writer.file;
        file.WriteString(kMaskFeather, "value=12.5&keys=0");  // a text instead of a record
        file.BeginChunk(kMaskPath);
        file.BeginChunk(kOldPath);
        // These three chunks are still open when the callback returns, so it is Finish() that ends
        // them.
        file.BeginChunk(kOldVertices);
        // Each vertex has its own keys here, while a path today has keys for all vertices
        // together. The first point has keys at 0 and 40, the others are constant.
        for (const char* point : {"keys=2&value0=1+2&position1=40&value1=3+4", "value=5+6", "value=7+8"}) {
            file.BeginChunk(kElement);
            file.WriteString(kOldBefore, "");
            file.WriteString(kOldPoint, point);
            // The same text as for the point, but wrapped in a record: both forms have to be
            // understood.
            file.BeginChunk(kOldAfter);
            file.WriteString(kText, point);
            file.CloseChunk();
            file.CloseChunk();
        }
    });
    Reader reader(bytes);
    MVMask mask;
    // Gives the path four vertices beforehand, which the three from the file must replace.
    mask.GetVertexPath().SetRectangle(0, 0, 1, 1);
    ReadMask(reader.context, reader.Root(), mask);
    EXPECT_EQ(mask.GetFeather().constant, 12.5);
    const auto keys = mask.GetVertexPath().Keys();
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_EQ(keys[1].time, 40);
    // At the second key the first vertex has its own value of that time, and the constant ones
    // repeat theirs.
    EXPECT_EQ(keys[1].value, (MVVertices{{{}, {3, 4}, {3, 4}}, {{}, {5, 6}, {5, 6}}, {{}, {7, 8}, {7, 8}}}));
}

TEST(NodeIo, ValuesThatOthersRelyOn) {
    const std::string bytes = Written([](MVModelWriter& writer) {
        writer.file.WriteInt32(kPropertyId, 999);
        // A maximum of 0 and a scale that isn't a number are refused. The range keeps 100 and 1,
        // as calculations with them need usable values.
        writer.file.WriteDouble(kMaximum, 0);
        writer.file.WriteDouble(kDisplayScale, NAN);
    });
    Reader reader(bytes);
    MVMask mask;
    ReadParameter(reader.context, reader.Root(), mask.GetFeather());
    EXPECT_EQ(mask.GetFeather().range.maximum, 100) << "it is divided by";
    EXPECT_EQ(mask.GetFeather().range.displayScale, 1);
}

TEST(NodeIo, FreeStandingRecords) {
    const std::string bytes = Written([](MVModelWriter& writer) {
        LChunkFile& file = writer.file;
        file.BeginChunk(kElement);
        // Without a type nobody can tell what to create, so this body is passed over. The same
        // goes for the next one, whose type exists but can't be a node. The third has both and
        // yields the node.
        file.BeginChunk(kBody);  // the body comes before the type
        file.CloseChunk();
        file.WriteInt32(kType, static_cast<int32_t>(MVNodeType::Point));  // never appears as a node of its own
        file.BeginChunk(kBody);
        file.CloseChunk();
        file.WriteInt32(kType, static_cast<int32_t>(MVNodeType::Color));
        file.BeginChunk(kBody);
        file.WriteString(kText, "value=0.5+0+1");
        file.CloseChunk();
        file.CloseChunk();
    });
    Reader reader(bytes);
    const auto node = ReadObject(reader.context, *reader.Root().begin(), IsParameter);
    ASSERT_TRUE(node && node->Type() == MVNodeType::Color);
    EXPECT_EQ(static_cast<MVColorParameter&>(*node).constant, (MVColor{0.5, 0, 1}));
    // The root holds an element but no type of its own, so it isn't an object.
    EXPECT_EQ(ReadObject(reader.context, reader.Root(), IsParameter), nullptr);
}

TEST(NodeIo, Identities) {
    MVMaskList masks;
    MVMask& gone = masks.AppendChild(std::make_unique<MVMask>());
    MVMask& kept = masks.AppendChild(std::make_unique<MVMask>());
    MVIdentityReader reader;
    reader.RegisterIdentity(1, kept);
    reader.RegisterIdentity(2, gone);
    // Here `masks` refers to `kept` and `kept` to `gone`. References are noted by number because
    // the node they mean may not have been read yet.
    reader.AddReference(&masks, 1);
    reader.AddReference(&kept, 2);
    masks.TakeChild(gone);
    // Looks through the given trees for the registered nodes, so it has to run after the
    // registration and before Find(). `gone` was taken out of the list and isn't found, so the
    // reference to it gives null instead of a pointer to a node outside the tree.
    reader.FindNodes({&masks});
    EXPECT_EQ(reader.Find<MVMask>(&masks), &kept);
    EXPECT_EQ(reader.Find<MVEffect>(&masks), nullptr) << "of another kind";
    EXPECT_EQ(reader.Find<MVMask>(&kept), nullptr);
}
