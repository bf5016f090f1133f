#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"
#include "scripts/ElementControl.h"

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

struct ScriptRun;

/// The progress of a script, for people who examine a tour.
struct ScriptRunInfo {
    int id = 0;
    /// The element that owns the script, the script's origin, and the node that was shown when it started.
    std::string ownerElementId, source, sourceNode, commandString;
    /// "Running", "Waiting (1.5s)" or "Interval wait (3s)".
    std::string status = "Running";
    std::string currentCommand;
    double elapsedTime = 0;
    size_t completedCommands = 0, totalCommands = 0;
};

/// Runs the scripts of tours, and knows the elements that they can name. It stands on one object of the scene.
class VRScript : public Component, public Singleton<VRScript> {
public:
    void Awake() override;

    /// The first commands, up to the first wait, run before this returns. Without an owner the script belongs to the
    /// whole tour. With an interval it starts again this many seconds after its last command, until its owner is gone.
    /// `source` names the script's origin; scripts from "lumo_n_onstart" end with the node.
    static void ExecuteCommands(ElementControl* owner, std::string_view commands, float interval = 0,
                                std::string_view source = {});
    /// Scripts that start meanwhile only show, hide and name elements, and so do those that they start.
    static inline bool onlyMarks = false;
    /// Ends the scripts of the elements with this id, all scripts for "*", or the node's start scripts for
    /// "lumo_n_onstart". A script that ends itself goes on to its next wait.
    static void Kill(std::string_view target, ElementControl* caller);
    static void KillAll(const ElementControl& owner);
    /// The running scripts in the order in which they began; with an owner, only the owner's.
    static std::vector<ScriptRunInfo> Running(const ElementControl* owner = nullptr);
    /// The elements that running scripts are going to show.
    static std::set<const ElementControl*> YetToShow();

    /// Makes an object an element.
    static ElementControl& SetElementId(Object& object, std::string_view id, std::string_view type,
                                        std::string_view skinId = {}, std::string_view skinType = {});
    static inline Event<ElementControl&> onElementAdded;

    // Finds elements by a pattern in any letter case, in which "*" stands for one or more letters and "?" for one. A
    // pattern without a match is reported to the tour's author, unless `report` is off.
    static std::vector<ElementControl*> GetElements(std::string_view pattern, const ElementControl* source = nullptr,
                                                    bool report = true);
    static std::vector<ElementControl*> GetElementsBySkinId(std::string_view pattern, bool report = true);
    static std::vector<ElementControl*> GetElementsByType(std::string_view pattern, bool report = true);
    /// Looks for matching skin ids first, then for matching ids.
    static std::vector<ElementControl*> GetAllElements(std::string_view pattern, bool report = true);
    /// The first match; null when there is none.
    static ElementControl* GetElement(std::string_view pattern, const ElementControl* source = nullptr);

    /// All elements, in the order in which they were made.
    static inline std::vector<Ref<ElementControl>> elementControls;
    /// The element that stands for the whole tour: "vrscript_global".
    static inline Ref<ElementControl> globalControl;

private:
    friend class ElementControl;
    /// Call this for a new tour.
    void ResetElements();
    /// Call this for another node.
    void CleanupElements();
    void KillNodeStart();
    void Stop(const std::function<bool(const ScriptRun&)>& which);
    static void EndRepeats(const ElementControl& owner);

    Routine CommandRoutine(std::shared_ptr<ScriptRun> run);
    std::vector<std::shared_ptr<ScriptRun>> runningScripts;
    /// The messages that were shown in this node: a script that repeats itself would otherwise show its message again
    /// and again.
    std::set<std::string> shownErrors;
};

} // namespace lumora
