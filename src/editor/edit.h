// A change of the project that becomes one undo step: a command, a drag from press to release, or a burst of typing.
//
//   MVEdit edit(session, "Повернуть объект");
//   for (MVObject* object : ListMovedObjects(*session.GetComposition())) Turn(edit.Change(*object), degrees);
//
// Get everything that you want to change from the edit. The first such call records the state before; without any,
// there is no undo step. Panes are notified when the edit ends, and at each Step of a drag.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "editor/session.h"
#include "editor/slides/slide_list.h"

struct MVAddedMedia;

class MVEdit {
public:
    // Edits with the same key join into one undo step if they follow each other within a second.
    MVEdit(MVEditorSession& session, std::string name, std::string mergeKey = {});
    ~MVEdit() { End(); }
    MVEdit(const MVEdit&) = delete;
    MVEdit& operator=(const MVEdit&) = delete;

    template <class Object>
    Object& Change(Object& object) {
        Record({MVChange::Object, object.Serial()});
        return object;
    }
    MVSourceComposition& ChangeComposition(MVChange::Kind kind = MVChange::Structure);  // the active composition
    MVProject& ChangeProject();   // for changes of its list of compositions
    MVProject& ChangeWithUses();  // for changes of the active composition, and of the objects that show it in others
    // For changes of what is selected or shown. These never drop what was undone: it can still be redone.
    MVSourceComposition& ChangeSelection(MVChange::Kind kind = MVChange::Selection);

    // While slides are shown, a key in the middle of one would divide it. So this goes to the start of the slide, or of
    // the object if that appears later. StartWriting does it for properties with keys. Call it before a change of
    // several properties, or one after which the user is asked whether to animate it. Later calls do nothing.
    void GoToStartOfSlide(const MVObject& object);
    // Copied slides share what was on them. If one of them shall look different, the object stays on the current slide
    // alone, and the others get copies of it. StartWriting does it for all properties that need it.
    void KeepOnSlide(MVObject& object) { KeepOnSlide(std::vector{&object}); }
    void KeepOnSlide(const std::vector<MVObject*>& objects);  // takes no longer than for one of them

    // Media is about to be placed on slides. Earlier shows will get it, too.
    void KeepMedia(std::span<const std::unique_ptr<MVObject>> media, std::optional<size_t> nextSlide, bool areRecorded);

    void Step();  // notifies the panes of the changes so far
    void End();   // ends the edit; later changes need another call

    bool HasChanged() const { return hasChanged_; }
    bool IsOnSlide() const { return session_.showsStoryboard; }

private:
    void Record(const MVChange& change);
    void KeepEdited(const MVObject& object);
    void KeepEarlierShows();
    void AddNews(const MVChange& change);
    void Show(bool isStep);
    void ListParts(const MVObject& changed);
    void ChangeOtherParts();
    void ListLeading(const MVChange& change);

    MVEditorSession& session_;
    const std::string name_, mergeKey_;
    bool hasChanged_ = false, changesUses_ = false;
    int step_ = 0;  // the session's number of the recorded step; it differs after another edit or undo
    // While more than the look of objects changes: the composition before, and the earlier shows that may return
    std::unique_ptr<MVSourceComposition> before_;
    std::shared_ptr<const MVCutPages> editedCut_;
    std::map<MVSerial, std::shared_ptr<MVSlideHistory>> histories_;
    std::shared_ptr<const MVAddedMedia> media_;
    std::optional<MVChange::Kind> news_;               // the most extensive change since the last notification
    std::vector<MVSerial> changed_;                    // the objects that changed since then
    std::optional<MVChange::Kind> steps_;              // the most extensive change that was notified as a step
    std::map<MVSerial, std::vector<MVSerial>> parts_;  // of changed objects; see slides/slide_parts.h
    bool isForSlide_ = false;                          // true if an object was divided to be changed there alone
    std::map<MVSerial, double> standing_;  // in the storyboard: photos with only one position key, and its time
    // On a later part of a drawn slide: the time before it, and the changed objects without keys at its start. See
    // slides/slide_rest.h
    std::optional<MVTimeSpan> beforePart_;
    std::set<MVSerial> changedInPart_;
    std::map<MVSerial, std::unique_ptr<MVObject>> leading_;  // in the timeline: drawings that led on to the next slide
    LConnection projectReplaced_;
};
