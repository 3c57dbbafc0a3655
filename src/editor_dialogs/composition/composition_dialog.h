// The properties of a composition: what it is called, its shape, its times and its background.
//
//   const MVCompositionSettings before(composition);
//   const auto after = RunCompositionPropertiesDialog(this, before, MVCompositionPage::Background);
//   if (after && *after != before) {
//       MVEdit edit(...);
//       SetCompositionFrameRate(project, composition, after->frameRate);  // these also change objects
//       if (after->duration != before.duration) SetCompositionDuration(project, composition, after->duration);
//       SetCompositionAspect(project, composition, after->aspect);
//       RenameComposition(project, composition, after->name);
//       after->ApplyTo(composition);
//   }
//
// What the user leaves alone stays exactly as it was.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "editor_dialogs/fill/fill_button.h"
#include "model/composition.h"

struct MVCompositionSettings {
    std::string name;
    LAspectRatio aspect;
    double frameRate = 0;
    int64_t duration = 0;                                    // milliseconds
    MVFill background;                                       // its kind is one of MVSourceComposition::Background
    std::shared_ptr<const MVEmbeddedImage> backgroundImage;  // may be null

    explicit MVCompositionSettings(const MVSourceComposition& composition);
    // Sets everything except the duration. If the composition has objects, call the functions above first.
    void ApplyTo(MVSourceComposition& composition) const;
    bool operator==(const MVCompositionSettings&) const = default;
};

enum class MVCompositionPage { Video, Background };
std::optional<MVCompositionSettings> RunCompositionPropertiesDialog(
    LWindow* owner, const MVCompositionSettings& settings, MVCompositionPage startPage = MVCompositionPage::Video);
