/*
 * Turns a prepared scene into the script and markup files of a web page. A scan of all
 * compositions sets one flag for each feature in use; the flags choose the parts of the player
 * that go into script.js, and the sound flag also helps to decide how the page starts. The markup
 * refers to media by the file names stored in the objects, so these must be set before. The player
 * is put together before anything is written, and the first failure ends the export.
 */
#include "export/html5/page.h"

#include <algorithm>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "export/html5/data_script.h"

namespace {

// The features of the player that the scene needs.
struct Features {
    bool media = false, sound = false, effects = false, text = false;
    bool shapes = false;  // also of masks
};

// Flags are combined with |= and never cleared, so one use anywhere is enough, also within a
// nested composition. Effects and masks that are switched off don't count.
Features CollectHtml5Features(const MVHtml5Scene& scene) {
    const auto isOn = [](const auto& node) { return node.enabled; };
    Features features;
    for (const MVHtml5Composition& composition : scene.compositions) {
        features.media |= composition.hasBackgroundImage;
        for (const MVHtml5Object& object : composition.objects) {
            // Any object with a file counts, whatever its type. A text that was rendered to a
            // picture is an image here: it asks for `media`, not for `text`.
            features.media |= !object.fileName.empty();
            features.sound |= object.type == MVNodeType::SoundObject;
            features.shapes |= object.type == MVNodeType::ShapeObject;
            features.text |= object.type == MVNodeType::TextObject;
            // Sounds have no copy of their object, so there are no effects or masks to look
            // through.
            if (!object.object) continue;
            features.effects |= std::ranges::any_of(object.object->GetEffects().Effects(), isOn);
            features.shapes |= std::ranges::any_of(object.object->GetMasks().Masks(), isOn);
        }
    }
    return features;
}

// The files of resources/js, in the order of script.js.
constexpr struct {
    const char* name;
    // Parts with a null pointer go into every page. A scene with one plain text that has no file,
    // effects or masks gives values, scene, text and player, in this order.
    bool Features::*feature = nullptr;  // without it the file is left out
} kPlayerFiles[] = {
    {"values"},
    {"scene"},
    {"shapes", &Features::shapes},
    {"text", &Features::text},
    {"effects", &Features::effects},
    {"media", &Features::media},
    {"player"},
};

bool WriteFile(const std::string& folder, const char* name, std::string_view text) {
    return WriteWholeFile(JoinPath(folder, name), text, -1, false);
}

// Needs at least one composition, because the title and the background are taken from the first.
std::string WriteIndexHtml(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings, bool startsWithIntro) {
    std::string page;
    const auto line = [&](std::string_view format, const auto&... args) {
        AppendFormat(page, format, args...);
        page += '\n';
    };
    // An image is a single tag. Sounds and videos share the rest, as they differ just in the tag,
    // the MIME type and the playsinline attribute.
    const auto writeElement = [&](const MVHtml5Object& object) {
        if (object.type == MVNodeType::ImageObject) {
            return line("<img id=\"%d\" width=\"0\" height=\"0\" src=\"%s\">", object.id, object.fileName);
        }
        const char* const tag = object.type == MVNodeType::SoundObject ? "audio" : "video";
        // The ending of the name tells the two kinds of sound apart: 7.wav gives audio/wav, 7.mp3
        // gives audio/mpeg.
        const char* const type = object.type == MVNodeType::VideoObject ? "video/mp4"
                                 : object.fileName.ends_with(".wav")    ? "audio/wav"
                                                                        : "audio/mpeg";
        // Some phones play videos on the whole screen unless the page asks for its own place.
        const char* const place = object.type == MVNodeType::SoundObject ? "" : "playsinline";
        // The script loads them: the page isn't to wait.
        line("<%s id=\"%d\" width=\"0\" height=\"0\" preload=\"none\" %s>", tag, object.id, place);
        line("   <source src=\"%s\" type='%s'>", object.fileName, type);
        line("</%s>", tag);
    };
    line("<!DOCTYPE html>");
    line("<html>");
    line("<meta charset=\"utf-8\">");
    page += "<title>";
    // The name is typed by the user, so it is escaped: a < in it would otherwise begin a tag. It
    // is appended directly, without the line break that `line` adds.
    AppendHtmlEscaped(page, scene.compositions[0].source->name);
    line("</title>");
    line("<link rel=\"icon\" href=\"data:,\">");  // otherwise browsers request an icon from the server
    line("<body>");
    line("<canvas id=\"mainCanvas\" width=\"%d\" height=\"%d\" style = \"border:1px solid #d3d3d3;\">",
         settings.canvas.width, settings.canvas.height);
    line("Your browser does not support the HTML5 canvas tag.");
    line("</canvas>");
    if (scene.compositions[0].hasBackgroundImage) line("<img id=\"0\" width=\"0\" height=\"0\" src=\"0.png\">");
    for (const MVHtml5Composition& composition : scene.compositions) {
        for (const MVHtml5Object& object : composition.objects) {
            if (!object.fileName.empty()) writeElement(object);
        }
    }
    // Plain script tags run in their order, so the data is there before the player's code, and
    // both are there before the handler below is called.
    line("<script src=\"data.js\"></script>");
    line("<script src=\"script.js\"></script>");
    line("<script>");
    line("   window.onload = function() { %s(); }", startsWithIntro ? "displayIntro" : "loadMedia");
    line("</script>");
    line("</body>");
    line("</html>");
    return page;
}

// Returns "" if a file is missing.
std::string WritePlayerScript(const Features& features) {
    std::string script;
    for (const auto& [name, feature] : kPlayerFiles) {
        if (feature && !(features.*feature)) continue;
        const auto text = ReadWholeFile(FormatString("%s/js/%s.js", GetResourcesFolder(), name));
        if (!text) return {};
        script += *text;
    }
    return script;
}

}  // namespace

bool WriteHtml5Page(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings, const std::string& folder) {
    const Features features = CollectHtml5Features(scene);
    const std::string player = WritePlayerScript(features);
    // An empty player means that one of its parts couldn't be read; nothing has been written at
    // that point. Later failures leave the earlier files in the folder. The intro needs both the
    // setting and a sound object, so a silent page starts loading at once.
    return !player.empty() && WriteFile(folder, "data.js", WriteHtml5DataScript(scene, settings)) &&
           WriteFile(folder, "script.js", player) &&
           WriteFile(folder, "index.html", WriteIndexHtml(scene, settings, settings.usePressToPlay && features.sound));
}
