/*
 * Copies the editable properties out of a composition, lets two pages edit them, and can write
 * them back. Both pages refer to the same edited object, and each stores its own part there in
 * OnOK. The dialog itself doesn't touch the composition; that is left to the caller and ApplyTo.
 */
#include "editor_dialogs/composition/composition_dialog.h"

#include "dialogs/property_sheet.h"
#include "editor_dialogs/composition/composition_background_page.h"
#include "editor_dialogs/composition/composition_video_page.h"

namespace {

constexpr platform::Size kPageSize{462, 439};  // the size of the larger page, so that the dialog never changes its size

}  // namespace

// A property added here also needs a line in ApplyTo, or the user's change to it is lost.
MVCompositionSettings::MVCompositionSettings(const MVSourceComposition& composition)
    : name(composition.name),
      aspect(composition.aspect),
      frameRate(composition.format.frameRate),
      duration(composition.duration),
      background{composition.background, composition.backgroundColor, composition.backgroundGradient},
      backgroundImage(composition.backgroundImage) {}

void MVCompositionSettings::ApplyTo(MVSourceComposition& composition) const {
    composition.name = name;
    composition.aspect = aspect;
    composition.format.frameRate = frameRate;
    composition.background = background.kind;
    composition.backgroundColor = background.color;
    composition.backgroundGradient = background.gradient;
    composition.backgroundImage = backgroundImage;
}

std::optional<MVCompositionSettings> RunCompositionPropertiesDialog(LWindow* owner,
                                                                    const MVCompositionSettings& settings,
                                                                    MVCompositionPage startPage) {
    // The pages keep references to this copy, so it is declared before them and outlives them. One
    // page may store its values before another refuses, which is why the caller's settings aren't
    // edited directly.
    MVCompositionSettings edited = settings;
    LCompositionVideoPage video(edited);
    LCompositionBackgroundPage background(edited);
    LPropertySheet sheet;
    sheet.AddPage(video, {.width = kPageSize.w, .height = kPageSize.h, .title = "Видео"});
    sheet.AddPage(background, {.width = kPageSize.w, .height = kPageSize.h, .title = "Фон"});
    // The enum value is used as the page index, so the pages must be added in the order of
    // MVCompositionPage: Video is 0, Background is 1.
    const bool accepted = sheet.DoModal(owner, "Свойства композиции", static_cast<int>(startPage));
    return accepted ? std::optional(edited) : std::nullopt;
}
