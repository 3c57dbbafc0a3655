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
    std::function<void(const std::vector<std::string>& paths)> addToBin;  // null: there is no media bin
    void ReplaceObjectSource(MVSerial object);                            // by another file, which the user chooses
    void FindMissingFiles();  // asks the user, until all are found or they give up

private:
    using Items = std::vector<std::unique_ptr<MVMediaSource>>;
    Items Load(std::vector<std::string> paths, const char* title);
    void AddFileList(const std::vector<std::string>& paths);
    void TellWhatFailed();
    void OfferToHearSound();  // if the playback mode is a silent one
    void InsertLoadedMedia(const Items& items);
    void ImportSvg(const std::string& path);  // as shapes and texts
    enum class Answer { Cancel, MakeCompositionLonger, CutObject };
    Answer AskAboutLongMedia(const std::string& name, std::optional<Answer>& forAll);

    MVEditorSession& session_;
    LWindow& window_;
};

// "logo.png", or "logo.png(1)" when there is such an object.
std::string MakeFreeObjectName(const MVSourceComposition& composition, const std::string& fileName);
