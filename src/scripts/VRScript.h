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

/// How far a script has come, for whoever looks into a tour.
struct ScriptRunInfo {
    int id = 0;
    /// The element that owns it, who wanted it, and the node that was shown then.
    std::string ownerElementId, source, sourceNode, commandString;
    /// "Running", "Waiting (1.5s)" or "Interval wait (3s)".
    std::string status = "Running";
    std::string currentCommand;
    double elapsedTime = 0;
    size_t completedCommands = 0, totalCommands = 0;
};

/// Runs the scripts of tours, and knows the elements that they can name. One object of the scene has it.
class VRScript : public Component, public Singleton<VRScript> {
public:
    void Awake() override;

    /// Its first commands, up to the first wait, run before this returns. Without an owner the script belongs to the
    /// whole tour. With an interval it starts again so many seconds after its last command, until its owner is gone.
    /// `source` says who wants it; scripts from "lumo_n_onstart" end with the node.
    static void ExecuteCommands(ElementControl* owner, std::string_view commands, float interval = 0,
                                std::string_view source = {});
    /// Ends the scripts of the elements with this id, of all for "*", or those that the node started with for
    /// "lumo_n_onstart". A script that ends itself goes on to its next wait.
    static void Kill(std::string_view target, ElementControl* caller);
    static void KillAll(const ElementControl& owner);
    /// Those that run, in the order in which they began; with an owner, its own.
    static std::vector<ScriptRunInfo> Running(const ElementControl* owner = nullptr);

    /// Makes an object an element.
    static ElementControl& SetElementId(Object& object, std::string_view id, std::string_view type,
                                        std::string_view skinId = {}, std::string_view skinType = {});
    static inline Event<ElementControl&> onElementAdded;

    // Elements by a pattern in any letter case, in which "*" is one or more letters and "?" is one. Unless told
    // otherwise, the tour's author hears of a pattern that fits none.
    static std::vector<ElementControl*> GetElements(std::string_view pattern, const ElementControl* source = nullptr,
                                                    bool report = true);
    static std::vector<ElementControl*> GetElementsBySkinId(std::string_view pattern, bool report = true);
    static std::vector<ElementControl*> GetElementsByType(std::string_view pattern, bool report = true);
    /// By skin id, then by id.
    static std::vector<ElementControl*> GetAllElements(std::string_view pattern, bool report = true);
    /// The first one; null for none.
    static ElementControl* GetElement(std::string_view pattern);

    /// In the order in which they came.
    static inline std::vector<Ref<ElementControl>> elementControls;
    /// Stands for the whole tour: "vrscript_global".
    static inline Ref<ElementControl> globalControl;

private:
    friend class ElementControl;
    /// A new tour.
    void ResetElements();
    /// Another node.
    void CleanupElements();
    void KillNodeStart();
    void Stop(const std::function<bool(const ScriptRun&)>& which);
    static void EndRepeats(const ElementControl& owner);

    Routine CommandRoutine(std::shared_ptr<ScriptRun> run);
    std::vector<std::shared_ptr<ScriptRun>> runningScripts;
    /// In this node: a script that repeats itself would else bring its message up again and again.
    std::set<std::string> shownErrors;
};

} // namespace lumora
