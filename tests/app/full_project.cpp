/*
 * Builds a project with two compositions and saves it. The inner one gets only shapes; the outer
 * one gets shapes, texts, media, an object made from the inner composition, and an empty parent
 * object. Effects are then dealt out among the objects of the outer composition, and last come
 * masks, keys, blend modes and parent links. The order matters: effects reach only objects that
 * are already there, and keys reach only parameters that exist by then.
 */
#include "tests/app/full_project.h"

#include <gtest/gtest.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "effects/records/object_effects.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "project/media_files.h"
#include "project/project_file.h"
#include "tests/support/videos.h"

namespace {

constexpr int64_t kLength = 2000;
// The bound is exclusive, so ids 1 to 1099 are tried. Gaps between them are fine, because ids
// without an effect are skipped.
constexpr int kMostEffectId = 1100;

void AddShapes(MVSourceComposition& composition) {
    for (const int32_t fill : {MVObjectShape::Solid, MVObjectShape::Gradient, MVObjectShape::None}) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.fillKind = fill;
        shape.GetVertexPath().SetEllipse({0.1, 0.2}, 0.3, 0.4);
        shape.GetStrokeWidth().constant = 0.02;
        shape.AddEraserPoint({0.1, 0.2}, 7);
    }
}

void AddTexts(MVSourceComposition& composition) {
    // Counts through the enumeration, so its modes must be consecutive, and a mode added after
    // Wave would be left out.
    for (int mode = MVTextAnimation::None; mode <= MVTextAnimation::Wave; ++mode) {
        auto& text = composition.AppendChild(std::make_unique<MVObjectText>("Титр"));
        text.GetText().constant.SetText("Привет,\nмир!");
        text.animationMode = static_cast<MVTextAnimation::Mode>(mode);
    }
}

void AddMedia(MVSourceComposition& composition) {
    MVManagerFileCache cache;
    MVManagerMediaFile files(cache);
    LPlainTaskContext task;
    for (const std::string& path :
         {TestVideo("video.mp4"), TestVideo("sound.wav"), JoinPath(GetResourcesFolder(), "png/312.png")}) {
        const std::unique_ptr<MVMediaSource> source = files.LoadFile(task, path);
        // A file that fails to load is reported below and skipped, so the others still get their
        // objects.
        if (source) composition.AppendChild(source->CreateObject());
        EXPECT_TRUE(source) << path;
    }
}

// Gives each object a few effects, so that every effect is there once for images and once for sound.
void AddEffects(MVSourceComposition& composition) {
    size_t next = 0;
    const std::vector<MVObject*> objects = composition.ListObjects();
    for (int id = 1; id < kMostEffectId; ++id) {
        std::unique_ptr<MVEffect> effect = CloneEffectParams(id);
        if (!effect) continue;
        // The search below goes on until an object accepts the effect, so the composition must
        // hold one with sound and one that is no sound object. With four objects and next at 5,
        // object 1 is asked first; if it refuses, object 2 takes the effect and next becomes 7.
        const auto accepts = [&](const MVObject& object) {
            return IsAudioEffectId(id) ? object.HasSound() : object.Type() != MVNodeType::SoundObject;
        };
        while (!accepts(*objects[next % objects.size()])) ++next;
        objects[next++ % objects.size()]->GetEffects().AppendChild(std::move(effect));
    }
}

void Animate(MVObject& object) {
    object.duration = kLength;
    // The mask is added before the parameters are collected, so that its own can get keys, too.
    object.GetMasks().AppendChild(MVMask::CreateRectangular({-0.4, -0.4, 0.8, 0.8}, "Маска"));
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        if (!parameter->allowsKeys) continue;
        parameter->AddKeyAtTime(0);
        // The three keys differ in their handles: the first keeps the default, this one is
        // automatic and the last one eases. All lie within the 2000 of kLength.
        parameter->SetKeyHandleMode(parameter->AddKeyAtTime(700), MVHandleMode::Automatic);
        parameter->SetEaseHandles(parameter->AddKeyAtTime(1500));
    }
}

}  // namespace

void MakeFullProject(const std::string& path) {
    MVProject project;
    // The reference is to the composition, not to its pointer in the vector. It stays valid when
    // the second emplace_back makes the vector move its elements.
    auto& inner = *project.compositions.emplace_back(
        std::make_unique<MVSourceComposition>("Небо", LAspectRatio{4, 3}, kLength, 29.97));
    AddShapes(inner);
    auto& composition = *project.compositions.emplace_back(
        std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, kLength));
    project.activeComposition = composition.Serial();
    AddShapes(composition);
    AddTexts(composition);
    AddMedia(composition);
    composition.AppendChild(inner.CreateObject());
    MVObject& parent = composition.AppendChild(std::make_unique<MVObjectNull>("Опора"));
    AddEffects(composition);
    for (MVObject& object : composition.Objects()) {
        Animate(object);
        object.blendMode = static_cast<int32_t>(object.Serial() % 20);
        // About every third object follows the parent, which must not be linked to itself. Serial
        // 42, for example, gives blend mode 2 and a link; serial 43 gives mode 3 and none.
        if (object.Serial() % 3 == 0 && &object != &parent) object.GetTransform().LinkParent(&parent.GetTransform());
    }
    LImageBuffer sky(PixelBGRA32, 30, 20);
    sky.Fill(0x80112233);
    composition.SetBackgroundImage(sky);
    // Setting the image is not enough; this field selects it as the kind of background.
    composition.background = MVSourceComposition::Image;
    EXPECT_TRUE(SaveProject(path, project));
}
