// Media files and drawings become objects of the active composition: from the menu, by a drop, or from the command
// line.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "editor/session.h"

class LWindow;

class MVAddMedia {
public:
    MVAddMedia(MVEditorSession& session, LWindow& window) : session_(session), window_(window) {}

    std::vector<MVCommand> ListCommands();

    void ChooseFiles();
    void ChooseDrawing();
    void AddFiles(const std::vector<std::string>& paths);
    std::function<void(const std::vector<std::string>& paths)> addToBin;  // null: this user has none
    std::function<bool()> makesSlides;                                    // null: never
    void ReplaceObjectSource(MVSerial object);                            // by another file, which the user chooses
    void FindMissingFiles();  // with the user, until all are there or nobody knows more

private:
    using Items = std::vector<std::unique_ptr<MVMediaSource>>;
    Items Load(std::vector<std::string> paths, const char* title);
    void AddFileList(const std::vector<std::string>& paths);
    void TellWhatFailed();
    void OfferToHearSound();  // playback is silent as it is set
    void InsertLoadedMedia(const Items& items);
    void ImportSvg(const std::string& path);  // as shapes and texts
    enum class Answer { Cancel, MakeSceneLonger, CutObject };
    Answer AskAboutLongMedia(const std::string& name, std::optional<Answer>& forAll);

    MVEditorSession& session_;
    LWindow& window_;
};

// "logo.png", or "logo.png(1)" when there is such an object.
std::string MakeFreeObjectName(const MVSourceComposition& scene, const std::string& fileName);
