// Adds media files and drawings to the active composition as objects: from the menu, by drag and drop, or from the
// command line.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "editor/messages.h"
#include "editor/session.h"

class LWindow;
class MVEdit;
struct MVDeletedPhoto;

class MVAddMedia {
public:
    MVAddMedia(MVEditorSession& session, LWindow& window) : session_(session), window_(window) {}

    std::vector<MVCommand> ListCommands();

    void ChooseFiles();
    void ChooseDrawing();
    void AddFiles(const editor::AddFiles& files);
    std::function<void()> showBin;              // null if the user has no media bin
    void ReplaceObjectSource(MVSerial object);  // lets the user choose another file for the object
    void FindMissingFiles();                    // asks the user for each, until all are found or the user cancels

private:
    using Items = std::vector<std::unique_ptr<MVMediaSource>>;
    // Removes the paths of unusable files. The others have the order of the items, whose own path may be that of a
    // converted copy.
    Items Load(std::vector<std::string>& paths, const char* title);
    void AddFileList(editor::AddFiles files);  // no drawings
    void TellWhatFailed();
    void OfferToHearSound();  // if the current playback mode plays no sound
    static void AddToBin(MVEdit& edit, const Items& items);
    // Asks the user about all long files. `duration` is that of the composition, which may grow.
    std::vector<std::unique_ptr<MVObject>> CreateObjects(const Items& items, int64_t& duration);
    void InsertLoadedMedia(MVEdit& edit, const Items& items, const editor::AddFiles& files,
                           const MVDeletedPhoto* deleted);
    void ImportSvg(const std::string& path);  // adds the drawing as shapes and texts
    enum class Answer { Cancel, MakeCompositionLonger, CutObject };
    Answer AskAboutLongMedia(const std::string& name, std::optional<Answer>& forAll);

    MVEditorSession& session_;
    LWindow& window_;
};

// Returns `name`, or "logo(1)" if an object is called "logo" already.
std::string MakeFreeObjectName(const MVSourceComposition& composition, const std::string& name);
