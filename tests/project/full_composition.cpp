/*
 * Builds a reference project that covers drawing features: shapes, texts, photos, masks, blend
 * modes, speeds and effects. MakeReferenceProject draws one photo, adds six named compositions and
 * lets one Fill function work on each. These place objects in a grid through Put, PutShape and
 * PutPhoto and then change single properties. FillBlended and FillSpeeds also add compositions of
 * their own, which objects in the visible one refer to.
 */
#include "tests/project/full_composition.h"

#include <cmath>

#include <gtest/gtest.h>

#include "effects/records/object_effects.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/support/scratch.h"

namespace {

// The project owns the composition through a unique_ptr, so the returned reference stays valid
// when more compositions are added. Callers rely on this while they hold several.
MVSourceComposition& AddComposition(MVProject& project, std::string name) {
    auto composition = std::make_unique<MVSourceComposition>(std::move(name), LAspectRatio{16, 9}, 4000);
    composition->backgroundColor = {0.93, 0.93, 0.9};
    return *project.compositions.emplace_back(std::move(composition));
}

// Adds the object in front of the others, at a position in a grid of 5 x 3.
template <class Object>
Object& Put(MVSourceComposition& composition, std::unique_ptr<Object> made, int column, int row) {
    // Inserting at 0 makes the newest object the first in the list. FillObjects counts on it when
    // it reaches for entries 0 and 1.
    Object& object = composition.InsertChild(0, std::move(made));
    object.duration = 4000;
    // Column 2 and row 1 are the centre, {0, 0}. Columns 0 to 4 give x from -0.7 to 0.7 and rows 0
    // to 2 give y from -0.32 to 0.32.
    object.GetTransform().GetPosition().constant = {(column - 2) * 0.35, (row - 1) * 0.32};
    return object;
}

// Both outlines are centred on the object's origin, so a rotation or scale leaves them in their
// grid place. The stroke width is not set here; callers that want a certain outline set it.
MVObjectShape& PutShape(MVSourceComposition& composition, int column, int row, bool isEllipse = false) {
    auto& shape = Put(composition, std::make_unique<MVObjectShape>("Фигура"), column, row);
    if (isEllipse) {
        shape.GetVertexPath().SetEllipse({}, 0.14, 0.12);
    } else {
        shape.GetVertexPath().SetRectangle(-0.14, -0.11, 0.28, 0.22);
    }
    shape.GetFillColor().constant = {0.2, 0.45, 0.85};
    shape.GetStrokeColor().constant = {0.1, 0.1, 0.3};
    return shape;
}

MVObjectImage& PutPhoto(MVSourceComposition& composition, const std::string& path, int column, int row) {
    // The size has to match the image that MakePhoto draws, because it is given here and not read
    // from the file.
    const MVImageSource source(path, LImageFormat(PixelBGRA32, 320, 180));
    auto& photo = Put(composition, std::make_unique<MVObjectImage>(source), column, row);
    photo.GetTransform().GetScale().constant = {1.2, 1.2};
    return photo;
}

// Replaces the plain fill that PutShape has set. Any type other than 0 also moves fromX to 0.5;
// type 0 keeps the default start.
void FillWithGradient(MVObjectShape& shape, int32_t type) {
    shape.fillKind = MVObjectShape::Gradient;
    shape.GetGradient().constant.stops = {{{1, 0.85, 0.2}, 0}, {{0.9, 0.2, 0.3}, 0.5f}, {{0.25, 0.1, 0.5}, 1}};
    shape.GetGradient().constant.type = type;
    if (type) shape.GetGradient().constant.fromX = 0.5f;
}

void FillObjects(MVSourceComposition& composition, const std::string& photo) {
    // The gradient takes the place of the plain colour that AddComposition gives to the other
    // compositions.
    composition.background = MVSourceComposition::Gradient;
    composition.backgroundGradient.stops = {{{0.95, 0.97, 1}, 0}, {{0.8, 0.85, 0.9}, 1}};

    PutShape(composition, 0, 0).GetStrokeWidth().constant = 0.02;
    FillWithGradient(PutShape(composition, 1, 0, true), 0);
    FillWithGradient(PutShape(composition, 2, 0), 1);
    auto& faded = PutShape(composition, 3, 0, true);
    faded.GetStrokeWidth().constant = 0.04;
    faded.GetTransform().GetOpacity().constant = 0.4;
    auto& line = PutShape(composition, 4, 0);
    // In each triple two points coincide and the third is pulled away, last in the first triple
    // and first in the second. So the piece between the two ends is bent, and nothing sticks out
    // beyond them.
    line.GetVertexPath().constant = {{{-0.14, 0.1}, {-0.14, 0.1}, {-0.05, -0.3}},
                                     {{0.05, 0.3}, {0.14, -0.1}, {0.14, -0.1}}};
    line.GetVertexPath().SetSelection({});
    line.GetVertexPath().openPath = true;
    // Without a fill only the stroke shows, so the line needs the width set below.
    line.fillKind = MVObjectShape::None;
    line.GetStrokeWidth().constant = 0.03;

    auto& text = Put(composition, std::make_unique<MVObjectText>("Текст"), 0, 1);
    text.GetText().constant.SetText("Привет,\nмир!");
    text.GetTransform().GetAnchor().constant = {0.14, 0.1};
    auto& outlined = Put(composition, std::make_unique<MVObjectText>("Контур"), 1, 1);
    outlined.GetText().constant.SetText("Ёж");
    outlined.font.size = 30;
    outlined.font.bold = true;
    outlined.GetStrokeWidth().constant = 1;
    outlined.GetFillColor().constant = {1, 0.8, 0.1};
    outlined.GetTransform().GetAnchor().constant = {0.18, 0.15};
    outlined.GetTransform().GetRotation().constant = -15;
    PutPhoto(composition, photo, 2, 1);
    PutPhoto(composition, photo, 3, 1).GetTransform().GetRotation().constant = 20;
    auto& small = PutPhoto(composition, photo, 4, 1);
    // This replaces the 1.2 of PutPhoto: a quarter of that size, and mirrored top to bottom by the
    // negative y.
    small.GetTransform().GetScale().constant = {0.3, -0.3};
    small.GetTransform().GetOpacity().constant = 0.6;

    for (int i = 0; i < 4; ++i) {
        // The centres run from {-0.06, 0} to {0.06, 0.06}. Neighbours are about 0.045 apart with a
        // radius of 0.03, so the four discs overlap into one slanted stroke.
        const MVObject::ErasedDisc disc = {{-0.06 + 0.04 * i, 0.02 * i}, 0.03};
        if (i == 0) PutShape(composition, 0, 2).GetStrokeWidth().constant = 0.02;
        if (i == 0) PutPhoto(composition, photo, 1, 2);
        // The two objects are added in the first pass only, so in every pass entry 0 is the photo
        // and entry 1 the shape. Adding another object inside this loop would shift both.
        composition.ListObjects()[0]->erasedDiscs.push_back(disc);
        composition.ListObjects()[1]->erasedDiscs.push_back(disc);
    }
}

void AddMask(MVObject& object, const MVRectangle& area, double feather, double opacity = 1, double expansion = 0) {
    MVMask& mask = object.GetMasks().AppendChild(MVMask::CreateRectangular(area, "Маска"));
    mask.GetFeather().constant = feather;
    mask.GetOpacity().constant = opacity;
    mask.GetExpansion().constant = expansion;
}

// The column picks the mask and the row picks the object: photo, ellipse, or a turned and half
// transparent rectangle. So every kind of mask is seen on all three.
void FillMasks(MVSourceComposition& composition, const std::string& photo) {
    for (int column = 0; column < 5; ++column) {
        for (int row = 0; row < 3; ++row) {
            // The cast gives the branches a common type; a photo and a shape have no other one,
            // and the expression would not compile.
            MVObject& object = row == 0   ? static_cast<MVObject&>(PutPhoto(composition, photo, column, row))
                               : row == 1 ? PutShape(composition, column, row, true)
                                          : PutShape(composition, column, row);
            if (row == 2) object.GetTransform().GetRotation().constant = 30;
            if (row == 2) object.GetTransform().GetOpacity().constant = 0.6;
            switch (column) {
                case 0: AddMask(object, {-0.1, -0.05, 0.05, 0.2}, 0); break;
                case 1: AddMask(object, {-0.08, -0.05, 0.08, 0.05}, 10); break;
                case 2: AddMask(object, {-0.08, -0.05, 0.08, 0.05}, 0, 0.5, 15); break;
                case 3:
                    // Two masks on one object, neither fully opaque and only the second feathered,
                    // show how masks combine.
                    AddMask(object, {-0.1, -0.1, 0.03, 0.03}, 0, 0.7);
                    AddMask(object, {-0.03, -0.03, 0.1, 0.1}, 3, 0.7);
                    break;
                case 4: AddMask(object, {-0.1, -0.08, 0.1, 0.08}, 0, 1, -20); break;
            }
        }
    }
}

// Each parameter id must exist in the chosen effect and belong to a number. The result of FindById
// is used without a check, and the cast does not test the type.
void AddEffect(MVObject& object, int32_t id, std::initializer_list<std::pair<int32_t, double>> parameters = {}) {
    MVEffect& effect = object.GetEffects().AppendChild(CloneEffectParams(id));
    for (const auto& [parameter, value] : parameters) {
        static_cast<MVNumberParameter&>(*effect.FindById(MVPropertyId{parameter})).constant = value;
    }
}

void FillEffects(MVSourceComposition& composition, const std::string& photo) {
    for (int column = 0; column < 5; ++column) {
        for (int row = 0; row < 3; ++row) {
            MVObject& object = row == 0 ? static_cast<MVObject&>(PutPhoto(composition, photo, column, row))
                                        : PutShape(composition, column, row, true);
            if (row == 1) object.GetTransform().GetRotation().constant = 30;
            // The cast holds because only row 0 has photos; the other rows come from PutShape.
            if (row == 2) FillWithGradient(static_cast<MVObjectShape&>(object), 1);
            if (row == 2) object.GetTransform().GetOpacity().constant = 0.6;
            // Column 4 meets two conditions and gets effect 16 first, then 15, and a feathered
            // mask below. It shows effects and masks working together.
            if (column == 0 || column == 4) AddEffect(object, 16, {{40, 30}});
            if (column == 1) AddEffect(object, 16, {{40, -100}});
            if (column == 2 || column == 4) AddEffect(object, 15, {{38, 10}});
            if (column == 3) AddEffect(object, 40, {{54, 10}, {55, 0.2}});
            if (column == 4) AddMask(object, {-0.1, -0.1, 0.1, 0.1}, 10);
        }
    }
}

// Shows every effect with its default values. The last two positions show the photo without effects and with several.
void FillColors(MVSourceComposition& composition, const std::string& photo) {
    int place = 0;
    // The 15 entries fill the 5 x 3 grid exactly, and one more would land in a row 3 outside it. 0
    // and -1 are no effects but mark the two special positions.
    for (const int32_t id : {1, 2, 3, 5, 6, 7, 8, 24, 25, 26, 31, 32, 37, 0, -1}) {
        MVObject& object = PutPhoto(composition, photo, place % 5, place / 5);
        ++place;
        if (id > 0) AddEffect(object, id);
        if (id < 0) {
            for (const int32_t several : {24, 7, 25}) AddEffect(object, several);
        }
    }
}

void FillBlended(MVProject& project, MVSourceComposition& composition, const std::string& photo) {
    int place = 0;
    for (const int32_t mode : {0, 1, 2, 3, 4, 8, 9, 11, 16, 17, 18, 19}) {
        // Each mode gets a composition of its own, so its shape blends with one photo and not with
        // the neighbours. The shape is put last and therefore lies in front.
        MVSourceComposition& pair = AddComposition(project, "Пара");
        PutPhoto(pair, photo, 2, 1).GetTransform().GetScale().constant = {6, 6};
        auto& shape = PutShape(pair, 2, 1, true);
        FillWithGradient(shape, 0);
        shape.GetTransform().GetScale().constant = {3, 3};
        shape.GetTransform().GetOpacity().constant = 0.8;
        shape.blendMode = mode;
        // The object takes a plain pointer, while the project owns the pair.
        auto& shown = Put(composition, std::make_unique<MVObjectComposition>(&pair), place % 4, place / 4);
        // Put reckons with 5 columns, but the 12 modes stand in 4 x 3. This overwrites its
        // position: x runs from -0.63 to 0.63, with 1.5 as the middle of columns 0 to 3.
        shown.GetTransform().GetPosition().constant = {(place % 4 - 1.5) * 0.42, (place / 4 - 1) * 0.31};
        shown.GetTransform().GetScale().constant = {0.4, 0.4};
        ++place;
    }
}

void FillSpeeds(MVProject& project, MVSourceComposition& composition) {
    MVSourceComposition& clock = AddComposition(project, "Часы");
    auto& hand = PutShape(clock, 2, 1);
    // The rectangle begins at the origin instead of being centred on it, so the hand turns about
    // its end.
    hand.GetVertexPath().SetRectangle(0, -0.03, 0.45, 0.06);
    hand.GetTransform().GetRotation().SetKeyAtTime(0, 0);
    // One full turn from 0 to 360 degrees over the 4000 that the composition lasts, so the angle
    // of the hand shows which moment is drawn.
    hand.GetTransform().GetRotation().SetKeyAtTime(360, 4000);
    auto& late = PutShape(clock, 4, 2, true);
    // Visible from 1000 to 2500 only, which shows whether the start and end of inner objects
    // follow the speed as well.
    late.origin = 1000;
    late.duration = 1500;

    int column = 0;
    for (const double speed : {1.0, 2.0, 0.3, -1.0, -2.0}) {
        auto& shown = Put(composition, std::make_unique<MVObjectComposition>(&clock), column++, 1);
        shown.GetTransform().GetScale().constant = {0.34, 0.34};
        // Comes after Put, which sets the duration to 4000 without regard to speed.
        shown.ChangeSpeed(speed);
    }
}

}  // namespace

// Draws a sun, a hill and a sky from formulas, so the photo is the same on each run, and saves it
// as a PNG in a scratch folder. The sun is tested first and covers whatever lies behind it.
std::string MakePhoto() {
    LImageBuffer image(PixelBGRA32, 320, 180);
    for (int y = 0; y < 180; ++y) {
        for (int x = 0; x < 320; ++x) {
            const bool isSun = std::hypot(x - 230, y - 50) < 30;
            // The edge of the hill lies between y = 95 and y = 145. A hill pixel thus has y of at
            // least 96, and the unsigned shade - 90 below cannot wrap around.
            const bool isHill = y > 120 + 25 * std::sin(x / 40.0);
            const auto shade = static_cast<uint32_t>(y);
            // A pixel is one number with alpha in the top byte, then red, green and blue. The
            // shading must not carry into the next byte: on the hill green reaches at most 96 + 89
            // = 185, and in the sky at most 128 + 72 = 200.
            image.Row<uint32_t>(y)[x] = isSun    ? 0xFFFFE080
                                        : isHill ? 0xFF206020 + (shade - 90) * 0x000100
                                                 : 0xFF4080C0 + shade / 2 * 0x010100;
        }
    }
    // The codecs have to be registered before SaveImageFile can write a PNG.
    RegisterImageCodecs();
    const std::string path = ScratchFolder() + "/Фото.png";
    EXPECT_TRUE(SaveImageFile(image, path));
    return path;
}

std::unique_ptr<MVProject> MakeReferenceProject() {
    auto project = std::make_unique<MVProject>();
    const std::string photo = MakePhoto();
    // All six are added before any is filled, so they keep the indices 0 to 5 used below. The 12
    // pairs and the clock then follow behind them; a new name in the middle of this list would
    // shift the indices.
    for (const char* name : {"Объекты", "Маски", "Смешивание", "Скорости", "Эффекты", "Цвета"})
        AddComposition(*project, name);
    FillObjects(*project->compositions[0], photo);
    FillMasks(*project->compositions[1], photo);
    FillBlended(*project, *project->compositions[2], photo);
    FillEffects(*project->compositions[4], photo);
    FillColors(*project->compositions[5], photo);
    FillSpeeds(*project, *project->compositions[3]);
    return project;
}
