#include "scripts/VRScript.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "scripts/LUMOCommands.h"
#include "scripts/ScriptReader.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"

#include <algorithm>

namespace lumora {

/// A running script, from its first command to its end.
struct ScriptRun {
    Ref<ElementControl> owner;
    std::string source, commands;
    /// Seconds between two rounds; 0: the script ends after this round.
    float interval = 0;
    /// That of the action that has started the script.
    GuidedSession::Reach reach = GuidedSession::Unsent::Now();
    bool onlyMarks = VRScript::onlyMarks, ended = false;
    RoutineHandle handle;

    int id = 0;
    std::string sourceNode;
    double startedAt = 0, waitsUntil = 0;
    std::vector<ScriptCommand> steps;
    size_t completed = 0;
};

namespace {

// Scripts come from tours and from what viewers type. These limits keep an endless one from holding up the player.
constexpr size_t longestScript = 100'000, deepest = 32, mostRunning = 1000;
constexpr int mostCommandsInAFrame = 10'000;

constexpr std::string_view nodeStart = "lumo_n_onstart";

/// The scripts whose commands are being carried out, one started by the other.
std::vector<ScriptRun*> chain;
long frame = 0;
int commandsInFrame = 0;

/// Ends the owner's scripts, and all scripts that led to them.
void StopRunaway(const ElementControl& owner, std::string_view message) {
    for (ScriptRun* run : chain) run->ended = true;
    VRScript::KillAll(owner);
    commandsInFrame = 0;
    owner.ShowError(message);
}

/// "[P1] " while a script of the hotspot P1 is being carried out.
std::string OwnerOfScript() {
    if (chain.empty()) return {};
    const ScriptRun& run = *chain.back();
    std::string name = run.source;
    if (name.empty() && run.owner && run.owner != VRScript::globalControl) name = run.owner->Name();
    return name.empty() ? name : fmt::format("[{}] ", name);
}

bool DoesTooMuch() {
    if (std::exchange(frame, Time::Frame()) != Time::Frame()) commandsInFrame = 0;
    return ++commandsInFrame > mostCommandsInAFrame;
}

/// Whether the command changes how elements look, or runs those that do.
bool IsForMarks(std::string_view command) {
    static constexpr std::string_view names[] = {"show",     "hide",        "toggleshow",    "showimage",  "hideimage",
                                                 "settitle", "wait",        "checkvariable", "checkvalue", "runscript",
                                                 "kill",     "startrepeat", "stoprepeat"};
    if (command.starts_with("lumo.")) command.remove_prefix(5);
    return std::ranges::find(names, command) != std::end(names);
}

/// Carries out a command, and returns what the script has to wait for then.
Wait Execute(ScriptRun& run, const ScriptCommand& command) {
    struct Link {
        explicit Link(ScriptRun& run) { chain.push_back(&run); }
        ~Link() { chain.pop_back(); }
    } link(run);
    GuidedSession::Unsent unsent(run.reach);
    if (DoesTooMuch()) {
        StopRunaway(*run.owner, "The script does too much at once and has been stopped.");
        return {.over = true};
    }
    auto& [name, parameters, isWhole] = command;
    if (run.onlyMarks && !IsForMarks(name)) return {.over = true};
    std::string first = parameters.empty() ? std::string() : Unseal(parameters[0]);
    if (name == "wait" || name == "lumo.wait") {
        std::erase(first, '"');
        double seconds = ReadNumber(first).value_or(0);
        run.waitsUntil = Time::Now() + seconds;
        return seconds > 0 ? Seconds(seconds) : Wait{.over = true};
    }
    if (name == "kill" || name == "lumo.kill") {
        VRScript::Kill(first, run.owner.Get());
        return {.over = true};
    }
    return LUMOCommands::Execute(run.owner.Get(), name, parameters);
}

/// Whether the text fits the pattern. Pattern and text must have the same letter case.
bool Fits(std::u32string_view pattern, std::u32string_view text) {
    // A star takes one letter, and more when the rest does not fit. Only the last star has to be tried again.
    size_t at = 0, in = 0, star = pattern.npos, taken = 0;
    while (in < text.size()) {
        if (at < pattern.size() && pattern[at] == '*') {
            star = at++;
            taken = ++in;
        } else if (at < pattern.size() && (pattern[at] == '?' || pattern[at] == text[in])) {
            at++;
            in++;
        } else if (star != pattern.npos) {
            at = star + 1;
            in = ++taken;
        } else {
            return false;
        }
    }
    return at == pattern.size();
}

void ReportToAuthor(std::string_view message) {
    EventManager::onAuthorError(fmt::format("[VRScript] {}{}", OwnerOfScript(), message));
}

std::vector<ElementControl*> Search(std::string_view pattern, std::string ElementControl::*text) {
    std::vector<ElementControl*> found;
    std::u32string wanted = ToUtf32(Lower(LUMOCommands::CleanParam(pattern)));
    if (Trim(pattern).empty()) ReportToAuthor("Empty search string.");
    if (wanted.empty()) return found;
    for (auto& element : VRScript::elementControls) {
        if (!element || (element.Get()->*text).empty()) continue;
        if (Fits(wanted, ToUtf32(Lower(element.Get()->*text)))) found.push_back(element.Get());
    }
    return found;
}

} // namespace

void VRScript::Awake() {
    if (!Claim(*this)) return;
    globalControl = SetElementId(GetObject(), "vrscript_global", "");
    EventManager::onResetTour.Add(*this, [this] { ResetElements(); });
    EventManager::onResetPanorama.Add(*this, [this] { CleanupElements(); });
    SkinVariables::OnWritten("vrscript", [](std::string_view commands) {
        if (!Trim(commands).empty()) ExecuteCommands(nullptr, commands, 0, "SetVariable");
    });
}

// Scripts.

void VRScript::ExecuteCommands(ElementControl* owner, std::string_view commands, float interval,
                               std::string_view source) {
    VRScript* runner = Instance();
    if (!owner) owner = globalControl.Get();
    if (!runner || !owner || Trim(commands).empty()) {
        Log::Warning("[VRScript ExecuteCommands] Nothing to execute. Source: {}", source);
        return;
    }
    auto& running = runner->runningScripts;
    std::erase_if(running, [](auto& run) { return !run->handle.Running(); });
    if (commands.size() > longestScript) return owner->ShowError("The script is too long.");
    if (chain.size() >= deepest) return StopRunaway(*owner, "The script starts itself again and again.");
    if (running.size() >= mostRunning) return StopRunaway(*owner, "Too many scripts run at the same time.");

    static int lastId = 0;
    auto run = std::make_shared<ScriptRun>(ScriptRun{owner, std::string(source), std::string(commands), interval});
    run->id = ++lastId;
    if (!chain.empty() && chain.back()->onlyMarks) run->onlyMarks = true;
    run->sourceNode = NodeState::currentNodeId;
    run->startedAt = Time::Now();
    run->handle = runner->StartRoutine(runner->CommandRoutine(run));
    if (run->handle.Running()) running.push_back(run);
}

Routine VRScript::CommandRoutine(std::shared_ptr<ScriptRun> run) {
    run->steps = ReadScript(run->commands);
    do {
        for (run->completed = 0; run->completed < run->steps.size(); run->completed++) {
            if (!run->owner || run->ended) co_return;
            // A script that ends itself goes on to its next real wait.
            if (Wait wait = Execute(*run, run->steps[run->completed]); !wait.over) co_await std::move(wait);
        }
        if (run->interval > 0) co_await Seconds(run->interval);
    } while (run->interval > 0 && run->owner);
}

void VRScript::Kill(std::string_view target, ElementControl* caller) {
    std::string wanted = LUMOCommands::CleanParam(target);
    if (EqualsIgnoringCase(wanted, nodeStart)) {
        if (auto* runner = Instance()) runner->KillNodeStart();
        return;
    }
    std::vector<ElementControl*> owners{caller};
    if (!target.empty()) owners = GetElements(target, caller);
    for (ElementControl* owner : owners)
        if (owner) KillAll(*owner);
}

void VRScript::KillAll(const ElementControl& owner) {
    if (auto* runner = Instance()) runner->Stop([&](const ScriptRun& run) { return run.owner == &owner; });
}

std::vector<ScriptRunInfo> VRScript::Running(const ElementControl* owner) {
    std::vector<ScriptRunInfo> infos;
    if (!Instance()) return infos;
    for (auto& run : The().runningScripts) {
        if (!run->handle.Running() || !run->owner || (owner && run->owner != owner)) continue;
        ScriptRunInfo& info = infos.emplace_back();
        info = {run->id, run->owner->elementId, run->source, run->sourceNode, run->commands};
        info.elapsedTime = Time::Now() - run->startedAt;
        info.completedCommands = run->completed;
        info.totalCommands = run->steps.size();
        if (run->completed >= run->steps.size()) {
            info.status = fmt::format("Interval wait ({}s)", run->interval);
            continue;
        }
        auto& [name, parameters, isWhole] = run->steps[run->completed];
        info.currentCommand = fmt::format("{}({})", name, Join(parameters, ","));
        if (run->waitsUntil > Time::Now())
            info.status = fmt::format("Waiting ({:.1f}s)", run->waitsUntil - Time::Now());
    }
    return infos;
}

std::set<const ElementControl*> VRScript::YetToShow() {
    std::set<const ElementControl*> elements;
    for (auto& run : The().runningScripts) {
        if (!run->handle.Running() || !run->owner) continue;
        for (size_t i = run->completed; i < run->steps.size(); i++) {
            auto& [name, parameters, isWhole] = run->steps[i];
            if (!name.ends_with("show") && !name.ends_with("showimage")) continue;
            auto shown = parameters.empty() ? std::vector{run->owner.Get()} : GetAllElements(parameters[0], false);
            elements.insert(shown.begin(), shown.end());
        }
    }
    return elements;
}

void VRScript::KillNodeStart() {
    Stop([](const ScriptRun& run) { return run.owner == globalControl && run.source == nodeStart; });
}

void VRScript::Stop(const std::function<bool(const ScriptRun&)>& which) {
    std::erase_if(runningScripts, [&](auto& run) {
        if (!which(*run)) return false;
        run->handle.Stop();
        return true;
    });
}

void VRScript::EndRepeats(const ElementControl& owner) {
    auto* runner = Instance();
    if (!runner) return;
    for (auto& run : runner->runningScripts)
        if (run->owner == &owner) run->interval = 0;
    for (ScriptRun* run : chain)
        if (run->owner == &owner) run->interval = 0;
}

void VRScript::ResetElements() {
    Stop([](const ScriptRun&) { return true; });
    for (auto& element : elementControls)
        if (element && element != globalControl) element->listed = false;
    elementControls = {globalControl};
    shownErrors.clear();
}

void VRScript::CleanupElements() {
    std::erase_if(elementControls, [](auto& element) { return !element; });
    KillNodeStart();
    shownErrors.clear();
}

// Elements.

ElementControl& VRScript::SetElementId(Object& object, std::string_view id, std::string_view type,
                                       std::string_view skinId, std::string_view skinType) {
    auto& element = object.GetOrAdd<ElementControl>();
    element.InitElement(id, type, skinId, skinType);
    return element;
}

std::vector<ElementControl*> VRScript::GetElements(std::string_view pattern, const ElementControl* source,
                                                   bool report) {
    auto found = Search(pattern, &ElementControl::elementId);
    if (found.empty() && report)
        ReportToAuthor(chain.empty() ? fmt::format("[{}] No elements found for: {}",
                                                   source ? source->Name() : "Unknown Source", pattern)
                                     : fmt::format("No elements found for: {}", pattern));
    return found;
}

std::vector<ElementControl*> VRScript::GetElementsBySkinId(std::string_view pattern, bool report) {
    auto found = Search(pattern, &ElementControl::elementSkinId);
    if (found.empty() && report) ReportToAuthor(fmt::format("No elements found for skinId: {}", pattern));
    return found;
}

std::vector<ElementControl*> VRScript::GetElementsByType(std::string_view pattern, bool report) {
    auto found = Search(pattern, &ElementControl::elementType);
    if (found.empty() && report) ReportToAuthor(fmt::format("No elements found for type: {}", pattern));
    return found;
}

std::vector<ElementControl*> VRScript::GetAllElements(std::string_view pattern, bool report) {
    auto found = GetElementsBySkinId(pattern, false);
    for (ElementControl* element : GetElements(pattern, nullptr, false))
        if (std::ranges::find(found, element) == found.end()) found.push_back(element);
    if (found.empty() && report) ReportToAuthor(fmt::format("No elements found for: {}", pattern));
    return found;
}

ElementControl* VRScript::GetElement(std::string_view pattern, const ElementControl* source) {
    auto found = GetElements(pattern, source);
    return found.empty() ? nullptr : found.front();
}

} // namespace lumora
