/*
 * Writes projects to bytes and reads them back, to check that nothing is lost and that wrong,
 * damaged or old input still gives a usable project. Fill builds a project in which nearly
 * everything differs from its default, Written and Read take it through the format, and comparing
 * bytes shows whether something changed. ReadCompositions and WriteNode put together files by
 * hand, chunk by chunk, for input that the writer itself wouldn't produce. Serial numbers and the
 * effect catalogue are shared by the whole program, so tests that set them depend on the order of
 * their steps.
 */
#include "model/io/project_io.h"

#include <random>

#include <gtest/gtest.h>

#include "model/effect_catalogue.h"
#include "model/io/node_io.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

namespace {

constexpr uint32_t kDocument = 25;

// Tags of chunks in files, including old ones.
enum Tag : uint16_t {
    // These numbers stand in the files themselves. They have to match what the reader looks for,
    // or the chunks written by hand below would no longer reach the code they are meant to test.
    kType = 2,
    kBody = 3,
    kElement = 4,
    kOldItems = 7,
    kDuration = 9,
    kFormat = 10,
    kIdentity = 11,
    kFrameRate = 18,
    kPath = 21,
    kCompositions = 26,
    kObjects = 29,
    kViewZoom = 40,
    kTransform = 47,
    kClipEffects = 48,
    kTransformIdentity = 54,
    kParent = 61,
    kClipText = 62,
    kSelectedIndex = 63,
    kOlderImageItem = 74,
    kFillColor = 75,
    kStroke = 77,
    kHasStroke = 78,
    kStrokeWidth = 80,
    kComposition = 100,
    kOlderEffects = 133,
    kEffectId = 134,
    kEffectSelected = 135,
    kEffectValues = 136,
    kValueText = 139,
    kSerial = 142,
    kEffectEnabled = 151,
    kSpeed = 152,
    kBackground = 159,
};

// A failed write is reported here, so the tests that call this needn't check for it. Some call it
// for this check alone and drop the bytes.
std::string Written(const MVProject& project) {
    LChunkFile file(kDocument, 4);
    MVModelWriter writer{file};
    EXPECT_TRUE(WriteProjectRecord(writer, project));
    return file.Finish();
}

// What opening and reading return isn't looked at: damaged bytes also give a project, with
// whatever could be read. The result moves into a second project through ReplaceWith, so links
// between objects must survive that step as well.
std::unique_ptr<MVProject> Read(std::string bytes) {
    LChunkReader file;
    file.Open(std::move(bytes), kDocument);
    MVModelReader reader;
    MVProject project;
    ReadProjectRecord(reader, file.Root(), project);
    auto opened = std::make_unique<MVProject>();
    opened->ReplaceWith(project);
    return opened;
}

// The composition takes ownership; the reference stays good for as long as the object remains in
// it.
MVObject& Add(MVSourceComposition& composition, std::unique_ptr<MVObject> object) {
    return composition.AppendChild(std::move(object));
}

// Three keys that differ in what has to be saved: a selected one at a negative time, one with
// automatic handles at a fraction of a millisecond, and one with ease handles. Each reference is
// used up before the next key is added.
void AddKeys(MVAnimationBase& parameter) {
    parameter.AddKeyAtTime(-100).Set(MVKey::Selected);
    parameter.SetKeyHandleMode(parameter.AddKeyAtTime(1000.25), MVHandleMode::Automatic);
    parameter.SetEaseHandles(parameter.AddKeyAtTime(3000));
}

// A project with every kind of object, parameter and key, and without default values.
void Fill(MVProject& project) {
    // This composition comes first because an object of the next one shows it. Its duration, like
    // other large numbers below, doesn't fit into 32 bits, so a field saved too narrow would come
    // back changed.
    auto& inner = *project.compositions.emplace_back(
        std::make_unique<MVSourceComposition>("Небо", LAspectRatio{21, 9}, 7'000'000'000, 29.97));
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена & титры"));
    project.activeComposition = composition.Serial();

    LMediaVideoFormat format(LImageFormat(PixelYUV420P, 1920, 1080), 23.976);
    format.SetPixelAspect({4, 3});
    MVVideoSource video("/home/Анна/Фильм/море.mp4", format, 60'000, 48'000, 6, int64_t{1} << 33);
    MVAudioSource sound("/mnt/звук.wav", 192'000, 1, 5);
    MVImageSource image("/home/Анна/фото.png", LImageFormat(PixelBGRA32, 30, 20));
    Add(inner, sound.CreateObject());
    // The order of the objects matters, since tests find them by index: 0 shows the inner
    // composition, 1 is the video, 2 the image, 3 the null object, 4 the text and 5 the shape.
    Add(composition, inner.CreateObject());
    Add(composition, video.CreateObject());
    Add(composition, image.CreateObject()).isSketch = true;
    Add(composition, std::make_unique<MVObjectNull>("Опора", MVPoint{0.1, 1.0 / 3}));
    auto& text = static_cast<MVObjectText&>(Add(composition, std::make_unique<MVObjectText>("Титр")));
    text.GetText().constant.SetText("Привет,\nмир!");
    text.animationMode = MVTextAnimation::Wave;
    text.font.underline = true;
    auto& shape = static_cast<MVObjectShape&>(Add(composition, std::make_unique<MVObjectShape>("Круг")));
    shape.GetVertexPath().SetEllipse({0.1, 0.2}, 0.3, 0.4);
    shape.GetVertexPath().SelectVertex(1);
    shape.fillKind = MVObjectShape::Gradient;
    shape.GetGradient().constant.stops.push_back({{1, 0.5, 0}, 0.25f});

    for (MVObject& object : composition.Objects()) {
        object.inPoint = 40;
        // Gives each object a different value, and a negative one, so mixed up objects would be
        // noticed.
        object.origin = -object.Serial();
        object.duration = 3'000'000'000;
        object.blendMode = 5;
        // A third has no exact decimal or binary form, so any rounding on the way through the file
        // would show in the bytes.
        object.speed = -1.0 / 3;
        object.stillFrom = 70;
        object.lostEnd = 80;
        object.selected = true;
        object.flags = MVObject::Muted | MVObject::Solo | MVObject::Locked;
        object.AddEraserPoint({0.1, 0.2}, 7);
        object.GetTransform().keepsProportions = false;
        object.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 2}, "Лицо"));
        MVEffect& effect = object.GetEffects().AppendChild(std::make_unique<MVEffect>(82));
        effect.AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId{90}));
        effect.AppendChild(std::make_unique<MVColorParameter>(MVPropertyId{92}));
        effect.AppendChild(std::make_unique<MVIntegerParameter>(MVPropertyId{111}));
        // Comes after the mask and the effect were added, so that their parameters get keys too.
        for (MVAnimationBase* parameter : CollectParameters(object)) AddKeys(*parameter);
    }
    // The constant is changed after the keys were set, so the two differ. It has to be saved
    // although the keys hide it.
    text.GetText().constant.SetText("Не виден: есть ключи");
    // The video's parent stands further back in the list, so when reading, the link can be
    // resolved only after the later object is there.
    composition.Objects()[1].GetTransform().LinkParent(&composition.Objects()[3].GetTransform());

    composition.SetEditedObject(&shape, MVSelectionMode::Vertices);
    composition.selectionDetails = MVSourceComposition::AnchorFollows;
    composition.SetEditedProperty(&shape.GetVertexPath());
    composition.currentTime = 1234;
    composition.background = MVSourceComposition::Image;
    composition.backgroundColor = {0.1, 0.2, 0.3};
    composition.backgroundGradient.type = 1;
    LImageBuffer sky(PixelBGRA32, 3, 2);
    sky.Fill(0x80112233);
    composition.SetBackgroundImage(sky);
    composition.viewOffset = {-10, 0.5};
    composition.viewZoom = 2.5;
    composition.previewQuality = 1.0 / 3;
    composition.previousKeyOverlay = true;
}

// Reads a project whose compositions are written by hand.
template <class Write>
std::unique_ptr<MVProject> ReadCompositions(Write write) {
    // Calls write inside the container of compositions, so the tests only have to write the nodes
    // themselves.
    LChunkFile file(kDocument, 4);
    file.WriteContainer(kCompositions, [&] { write(file); });
    return Read(file.Finish());
}

template <class Write>
void WriteNode(LChunkFile& file, MVNodeType type, Write write) {
    // A node is an element with its type and a body that holds the fields. The body may contain
    // further nodes, written by calling this again inside write.
    file.WriteContainer(kElement, [&] {
        file.WriteInt32(kType, static_cast<int32_t>(type));
        file.WriteContainer(kBody, write);
    });
}

}  // namespace

TEST(ProjectIo, EverythingComesBack) {
    // In this locale decimals have a comma. Numbers saved as text must come out the same while it
    // is in force.
    const RussianLocale comma;
    MVProject project;
    Fill(project);
    const std::string bytes = Written(project);
    const auto copy = Read(bytes);
    // Writing the copy again compares everything that is saved at once. A value that the writer
    // leaves out altogether would go unnoticed here, so the most telling ones are also checked one
    // by one below.
    EXPECT_EQ(Written(*copy), bytes);

    ASSERT_EQ(copy->compositions.size(), 2u);
    const MVSourceComposition& inner = *copy->compositions[0];
    const MVSourceComposition& composition = *copy->compositions[1];
    EXPECT_EQ(copy->GetActiveComposition(), &composition);
    EXPECT_EQ(inner.duration, 7'000'000'000);
    // 21:9 comes back as the same ratio in lowest terms.
    EXPECT_EQ(inner.aspect, (LAspectRatio{7, 3}));
    EXPECT_EQ(composition.backgroundImage->GetPixels().Row<uint32_t>(1)[2], 0x80112233);
    // Links have to lead to objects within the copy, so addresses are compared and not contents.
    EXPECT_EQ(composition.GetEditedProperty(),
              &static_cast<MVObjectShape&>(*composition.GetEditedObject()).GetVertexPath());
    EXPECT_EQ(composition.Objects()[0].GetSource(), &inner);
    EXPECT_EQ(composition.Objects()[1].GetTransform().GetParentTransform(), &composition.Objects()[3].GetTransform());
    const auto& video = static_cast<const MVVideoSource&>(*composition.Objects()[1].GetSource());
    EXPECT_EQ(video.path, "/home/Анна/Фильм/море.mp4");
    EXPECT_EQ(video.sound->sampleCount, int64_t{1} << 33);
    EXPECT_EQ(video.format.GetPixelAspect(), (LRational{4, 3}));
    EXPECT_TRUE(composition.Objects()[2].isSketch);
    EXPECT_FALSE(static_cast<MVObjectText&>(composition.Objects()[4]).customName) << "only the user's names stay";
}

// In older projects, they looked up its motion as if both began at the same time.
TEST(ProjectIo, ObjectsFollowTheirParentAsTheyDid) {
    for (const bool isOlder : {false, true}) {
        MVProject project;
        auto& scene = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
        MVObject &body = scene.AppendChild(std::make_unique<MVObjectNull>("тело")),
                 &hat = scene.AppendChild(std::make_unique<MVObjectNull>("шляпа"));
        // The body's x equals its time in milliseconds, so the place of the hat tells directly
        // which moment of the body it follows.
        body.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
        body.GetTransform().GetPosition().SetKeyAtTime({4000, 0}, 4000);
        hat.origin = 1000;
        hat.GetTransform().LinkParent(&body.GetTransform());
        if (isOlder) hat.GetTransform().parentDelay = 1000;
        const auto copy = Read(Written(project));
        MVObject& same = copy->compositions[0]->Objects()[1];
        // Moving the hat to 1500 must not change the delay. At 3000 the older project looks up the
        // body at 3000 - 1000 = 2000, and the newer one at 3000. A delay worked out again from the
        // new origin would give 1500.
        same.origin += 500;  // from now on it follows at the same moments
        EXPECT_NEAR(same.LocalToWorld({}, same.GetLocalTime(3000)).x, isOlder ? 2000 : 3000, 1);
    }
}

TEST(ProjectIo, ASelectedTransformStaysSelected) {
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    composition.duration = -5;
    auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    composition.SelectObject(shape);
    // Here the edited property is the transform as a whole, not one parameter as in Fill, so it
    // has to be found again as a node.
    composition.SetEditedProperty(&shape.GetTransform());
    const auto copy = Read(Written(project));
    const MVSourceComposition& same = *copy->compositions[0];
    EXPECT_EQ(same.GetEditedProperty(), &same.Objects()[0].GetTransform());
    EXPECT_EQ(same.duration, 0) << "no time lies before its start";
}

// Mixing a second of sound at such a speed would take hours.
TEST(ProjectIo, ImpossibleSpeedsAreForgotten) {
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    // The first three come back as the normal speed 1. The fast but possible -8 must stay, so the
    // limit may not be too strict.
    for (const double speed : {1e300, -1e5, 0.0, -8.0}) {
        composition.AppendChild(std::make_unique<MVObjectShape>("Фигура")).speed = speed;
    }
    const auto copy = Read(Written(project));
    std::vector<double> speeds;
    for (const MVObject& object : copy->compositions[0]->Objects()) speeds.push_back(object.speed);
    EXPECT_EQ(speeds, (std::vector<double>{1, 1, 1, -8}));
}

TEST(ProjectIo, LookingChangesNothing) {
    const platform::App fonts("model_tests");
    MVProject project;
    Fill(project);
    const std::string bytes = Written(project);
    // Taken before anything is measured, so that its bytes can show whether measuring the original
    // reaches into the copy.
    const auto copy = project.MakePrivateCopy();
    for (const auto& composition : project.compositions) {
        // Measuring and asking whether something is animated are meant only to look. Should they
        // sort, fill in or store anything that is saved, the bytes below would differ.
        ComputeObjectsExtent(*composition, 500);
        for (const MVObject& object : composition->Objects()) {
            object.IsAnimated();
            object.GetExtent();
        }
    }
    EXPECT_EQ(Written(project), bytes);
    EXPECT_EQ(Written(*copy), bytes);
    // Changing the copy's speeds must leave the original alone, so the two may not share keys or
    // other values that this rewrites.
    for (const double speed : {2.0, 0.3, -1.0}) copy->compositions[1]->ScaleSpeed(speed);
    EXPECT_EQ(Written(project), bytes);
}

TEST(ProjectIo, DamagedFilesDoNoHarm) {
    const platform::App fonts("model_tests");
    MVProject project;
    Fill(project);
    const std::string bytes = Written(project);
    // Does with a damaged project what a user might do: measure it, change its speed, delete from
    // it and save it. Apart from the write itself no result is checked; it is enough to get
    // through without a crash.
    const auto use = [](std::string damaged) {
        const auto opened = Read(std::move(damaged));
        for (const auto& composition : opened->compositions) {
            ComputeObjectsExtent(*composition, 500);
            for (const MVObject& object : composition->Objects()) object.IsAnimated();
            composition->ScaleSpeed(-2);
            composition->DeleteSelectedObjects();
        }
        // Whatever is left must be able to stand without the composition that is removed here,
        // also while it is being saved.
        if (!opened->compositions.empty()) opened->compositions.pop_back();
        Written(*opened);
    };
    // Cuts the file off at many lengths, starting with an empty one. Steps of 97 keep the test
    // short and still end inside chunks of different kinds.
    for (size_t length = 0; length < bytes.size(); length += 97) use(bytes.substr(0, length));
    // The seed is fixed, so each run damages the same bytes and a failure can be repeated.
    std::mt19937 random(7);
    for (int round = 0; round < 1000; ++round) {
        std::string damaged = bytes;
        for (int i = 0; i < 5; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
        use(std::move(damaged));
    }
}

TEST(ProjectIo, LinksThatCloseCirclesAreDropped) {
    const auto project = ReadCompositions([](LChunkFile& file) {
        // Three compositions that show each other in a circle, and a chain of 300.
        for (int i = 1; i <= 303; ++i) {
            WriteNode(file, MVNodeType::CompositionItem, [&] {
                file.WriteInt64(kIdentity, i);
                file.WriteContainer(kObjects, [&] {
                    // The first three show 2, 3 and 1. From 4 on, each shows the next one, up to
                    // 303, which asks for a composition 304 that doesn't exist.
                    WriteNode(file, MVNodeType::CompositionObject,
                              [&] { file.WriteInt64(kComposition, i <= 3 ? i % 3 + 1 : i + 1); });
                    for (const int parent : {1002, 1003, 1001}) {  // serial numbers of transforms
                        WriteNode(file, MVNodeType::NullObject, [&] {
                            file.WriteContainer(kTransform, [&] {
                                // In the first composition the three transforms get the numbers
                                // 1001, 1002 and 1003 while their parents are 1002, 1003 and 1001,
                                // which closes a circle. For parent 1002 it is (1 + 2) % 3 + 1001
                                // = 1001. In the other compositions the transforms have no number,
                                // but name the same parents.
                                file.WriteInt64(kTransformIdentity, i == 1 ? (parent - 1001 + 2) % 3 + 1001 : 0);
                                file.WriteInt64(kParent, parent);
                            });
                        });
                    }
                });
            });
        }
    });
    const auto& all = project->compositions;
    ASSERT_EQ(all.size(), 303u);
    // The composition itself is counted, so this is 1, 2 and 3. Only the link that would close the
    // circle, from 3 back to 1, is dropped.
    EXPECT_EQ(all[0]->CollectCompositions().size(), 3u);
    EXPECT_EQ(all[2]->Objects()[0].GetSource(), nullptr);
    // The composition itself and a hundred below it: the long chain is cut although it contains no
    // circle.
    EXPECT_EQ(all[3]->CollectCompositions().size(), 101u) << "not so deep that drawing could fail";
    const auto parentOf = [&](int composition, int object) {
        return all[composition]->Objects()[object].GetTransform().GetParentTransform();
    };
    // Object 0 shows a composition, so the three null objects are 1 to 3. The first two links stay
    // and the third, which would close the circle, goes.
    EXPECT_EQ(parentOf(0, 1), &all[0]->Objects()[2].GetTransform());
    EXPECT_EQ(parentOf(0, 2), &all[0]->Objects()[3].GetTransform());
    EXPECT_EQ(parentOf(0, 3), nullptr);
    EXPECT_EQ(parentOf(1, 1), nullptr) << "parents stand in the same composition";
}

TEST(ProjectIo, ValuesThatOthersRelyOn) {
    const auto project = ReadCompositions([](LChunkFile& file) {
        WriteNode(file, MVNodeType::CompositionItem, [&] {
            // Each of these values would upset calculations elsewhere: a duration at the limit of
            // its type, an infinite negative frame rate, a zoom of zero, a speed that isn't a
            // number, and an image background without an image.
            file.WriteInt64(kDuration, INT64_MAX);
            file.WriteContainer(kFormat, [&] { file.WriteDouble(kFrameRate, -INFINITY); });
            file.WriteInt32(kBackground, MVSourceComposition::Image);
            file.WriteDouble(kViewZoom, 0);
            file.WriteContainer(kObjects, [&] {
                WriteNode(file, MVNodeType::NullObject, [&] { file.WriteDouble(kSpeed, NAN); });
                WriteNode(file, MVNodeType::CompositionItem, [] {});  // a composition, where objects are expected
            });
        });
    });
    const MVSourceComposition& composition = *project->compositions[0];
    // No aspect was written, so this is what a composition gets without one.
    EXPECT_EQ(composition.aspect, (LAspectRatio{16, 9}));
    EXPECT_EQ(composition.format.frameRate, 30);
    EXPECT_EQ(composition.viewZoom, 1);
    // Adding two durations must not overflow, so the largest possible one has to be cut to less
    // than half.
    EXPECT_GT(composition.duration + composition.duration, 0);
    // The null object stays and the composition in the wrong place is left out.
    EXPECT_EQ(composition.Objects().size(), 1u);
    EXPECT_EQ(composition.Objects()[0].speed, 1);
    Written(*project);  // saves the project without the image
}

TEST(ProjectIo, NewObjectsGetNewSerialNumbers) {
    MVProject project;
    Fill(project);
    const std::string bytes = Written(project);
    const int32_t last = LastObjectSerial();
    // The bytes were written before this, so they still hold the high numbers while the counter
    // starts again from nothing.
    SetLastObjectSerial(0);  // as after a restart of the program
    const auto opened = Read(bytes);
    // Reading has to lift the counter to the highest number found in the file. Otherwise the
    // object made below could get a number that the opened project already uses.
    EXPECT_EQ(LastObjectSerial(), last);
    EXPECT_EQ(opened->FindObject(MVObjectNull("").Serial()), nullptr);
}

TEST(ProjectIo, NoTwoObjectsHaveTheSameSerialNumber) {
    const auto project = ReadCompositions([](LChunkFile& file) {
        WriteNode(file, MVNodeType::CompositionItem, [&] {
            // The largest number there is. Counting on from it would overflow, so new numbers for
            // the duplicates below have to be found in another way.
            file.WriteInt32(kSerial, INT32_MAX);
            file.WriteContainer(kObjects, [&] {
                for (int i = 0; i < 3; ++i) {
                    WriteNode(file, MVNodeType::NullObject, [&] {
                        // All three objects claim the same serial number, while their transforms
                        // have numbers of their own, 100 to 102, by which the parents are found.
                        // The last one names 103, which no transform has.
                        file.WriteInt32(kSerial, 7);
                        file.WriteContainer(kTransform, [&] {
                            file.WriteInt64(kTransformIdentity, 100 + i);
                            file.WriteInt64(kParent, 101 + i);  // the parent is the next object
                        });
                    });
                }
            });
        });
    });
    // The project is saved and read once more, so the links must hold with the numbers given to
    // the objects on the first reading too.
    const auto copy = Read(Written(*project));
    const auto objects = copy->compositions[0]->Objects();
    EXPECT_NE(objects[1].Serial(), objects[2].Serial());
    EXPECT_EQ(objects[0].GetTransform().GetParentTransform(), &objects[1].GetTransform());
    EXPECT_EQ(objects[1].GetTransform().GetParentTransform(), &objects[2].GetTransform());
}

TEST(ProjectIo, ObjectsOfOldFiles) {
    LChunkFile file(kDocument, 2);
    file.WriteContainer(kCompositions, [&] {
        WriteNode(file, MVNodeType::CompositionItem, [&] {
            file.WriteContainer(kObjects, [&] {
                // The number refers to an item that comes only later in the file, after all
                // compositions, and it needs more than 32 bits. The link can therefore be made
                // only once everything has been read.
                WriteNode(file, MVNodeType::ImageObject, [&] { file.WriteInt64(kOlderImageItem, 0x7fff12345678); });
                WriteNode(file, MVNodeType::ShapeObject, [&] {
                    // In this text form the parts of a colour are joined by plus signs, so it is
                    // 0.5, 0 and 1.
                    file.WriteString(kFillColor, "value=0.5+0+1");
                    file.WriteContainer(kStroke, [&] {
                        file.WriteByte(kHasStroke, 0);  // no stroke, although it has a width
                        file.WriteString(kStrokeWidth, "keys=1&value0=3");
                    });
                });
            });
        });
    });
    file.WriteContainer(kOldItems, [&] {
        WriteNode(file, MVNodeType::ImageItem, [&] {
            file.WriteInt64(kIdentity, 0x7fff12345678);
            file.WriteString(kPath, "море.png");
        });
    });
    const auto project = Read(file.Finish());
    const auto objects = project->compositions[0]->Objects();
    EXPECT_EQ(static_cast<MVImageSource&>(*objects[0].GetSource()).path, "море.png");
    const auto& shape = static_cast<const MVObjectShape&>(objects[1]);
    EXPECT_EQ(shape.GetFillColor().constant, (MVColor{0.5, 0, 1}));
    // Without a stroke, the saved width and its key at 3 are both dropped. The width becomes a
    // plain 0, which looks the same.
    EXPECT_FALSE(shape.GetStrokeWidth().HasKeys());
    EXPECT_EQ(shape.GetStrokeWidth().constant, 0);
}

TEST(ProjectIo, EffectsOfOldFiles) {
    class Catalogue : public MVEffectCatalogue {
    public:
        // Each known effect gets the same three parameters, a whole number, a colour and a number,
        // which the saved values are matched to in this order. For ids above 100 there is no
        // effect, so 999 has to be left out when reading.
        std::unique_ptr<MVEffect> CreateEffect(int32_t id) const override {
            if (id > 100) return nullptr;
            auto effect = std::make_unique<MVEffect>(id);
            effect->AppendChild(std::make_unique<MVIntegerParameter>());
            effect->AppendChild(std::make_unique<MVColorParameter>());
            effect->AppendChild(std::make_unique<MVNumberParameter>());
            return effect;
        }
        // Each character stands for one effect, so the text 56 gives the effects 5 and 6.
        std::vector<std::unique_ptr<MVEffect>> ReadClipEffects(std::string_view text) const override {
            std::vector<std::unique_ptr<MVEffect>> effects;
            for (const char id : text) effects.push_back(std::make_unique<MVEffect>(id - '0'));
            return effects;
        }
    } catalogue;

    const auto write = [](LChunkFile& file) {
        WriteNode(file, MVNodeType::CompositionItem, [&] {
            file.WriteContainer(kObjects, [&] {
                WriteNode(file, MVNodeType::NullObject, [&] {
                    file.WriteContainer(kClipEffects, [&] {
                        // Counts from 0, so of the two effects in the text the second one is
                        // selected.
                        file.WriteInt32(kSelectedIndex, 1);
                        file.WriteString(kClipText, "56");
                    });
                });
                WriteNode(file, MVNodeType::NullObject, [&] {
                    file.WriteContainer(kOlderEffects, [&] {
                        for (const int id : {82, 999}) {
                            file.WriteContainer(kElement, [&] {
                                file.WriteInt32(kEffectId, id);
                                file.WriteByte(kEffectSelected, 1);
                                file.WriteByte(kEffectEnabled, 0);
                                file.WriteContainer(kEffectValues, [&] {
                                    // Six values for three parameters: the whole number takes the
                                    // first, the colour the next three, one for each channel, and
                                    // the number the fifth. The last one is left over and must do
                                    // no harm.
                                    const char* values[] = {"value=9",    "keys=1&position0=40&value0=51",
                                                            "value=255",  "value=0",
                                                            "value=0.25", "value=7"};
                                    for (const char* value : values) {
                                        file.WriteContainer(kElement, [&] { file.WriteString(kValueText, value); });
                                    }
                                });
                            });
                        }
                    });
                });
            });
        });
    };
    // The catalogue lives only in this test and is known to the whole program through a pointer.
    // That is cleared right after reading, before any check that could end the test early.
    SetEffectCatalogue(&catalogue);
    const auto project = ReadCompositions(write);
    SetEffectCatalogue(nullptr);
    const auto objects = project->compositions[0]->Objects();
    const auto clips = objects[0].GetEffects().Effects(), effects = objects[1].GetEffects().Effects();
    ASSERT_TRUE(clips.size() == 2 && effects.size() == 1);
    EXPECT_TRUE(clips[1].effectId == 6 && clips[1].selected && !clips[0].selected);
    EXPECT_TRUE(effects[0].selected && !effects[0].enabled);
    const auto& children = effects[0].GetChildren();
    EXPECT_EQ(static_cast<MVIntegerParameter&>(*children[0]).constant, 9);
    const auto& color = static_cast<MVColorParameter&>(*children[1]);
    // Only the first channel has a key. It becomes a key of the whole colour, with the other two
    // channels taken from their constant values.
    ASSERT_EQ(color.Keys().size(), 1u);
    // Channels were saved from 0 to 255: 51 / 255 = 0.2, 255 gives 1 and 0 stays 0.
    EXPECT_EQ(color.GetValueAtTime(40), (MVColor{0.2, 1, 0}));
    EXPECT_EQ(static_cast<MVNumberParameter&>(*children[2]).constant, 0.25);
}
