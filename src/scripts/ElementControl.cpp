#include "scripts/ElementControl.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Drawable.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/Canvas.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "scripts/LUMOCommands.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/Navigator.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

using Operation = VariableOperation;

namespace {

bool AddElementMethod(std::string_view name, void (ElementControl::*method)()) {
    return MethodTable::Add<ElementControl>(name, [method](ElementControl& element, auto) { (element.*method)(); });
}

[[maybe_unused]] const bool elementMethods[] = {AddElementMethod("ClickOpen", &ElementControl::ClickOpen),
                                                AddElementMethod("ClickClose", &ElementControl::ClickClose),
                                                AddElementMethod("OverrideShow", &ElementControl::OverrideShow),
                                                AddElementMethod("RestoreShow", &ElementControl::RestoreShow)};

void CollectTargets(const Object& object, std::vector<ScriptTarget*>& targets) {
    for (auto& component : object.Components())
        if (auto* target = dynamic_cast<ScriptTarget*>(component.get()); target && !component->IsDestroyed())
            targets.push_back(target);
    for (Object* child : object.Children())
        if (!child->Get<ElementControl>()) CollectTargets(*child, targets);
}

std::string TypeFor(std::string_view value) {
    if (EqualsIgnoringCase(value, "true") || EqualsIgnoringCase(value, "false")) return "boolean";
    return ReadNumber(value) ? "number" : "";
}

std::optional<bool> Compare(bool value, std::string_view comparison, bool other) {
    if (comparison == "=") return value == other;
    if (comparison == "!=") return value != other;
    return {};
}

std::optional<bool> Compare(float value, std::string_view comparison, float other) {
    if (comparison == "=") return value == other;
    if (comparison == "!=") return value != other;
    if (comparison == "<") return value < other;
    if (comparison == ">") return value > other;
    if (comparison == "<=") return value <= other;
    if (comparison == ">=") return value >= other;
    return {};
}

std::optional<bool> Compare(const std::string& value, std::string_view comparison, const std::string& other) {
    if (comparison == "=") return value == other;
    if (comparison == "!=") return value != other;
    bool contains = value.find(other) != value.npos;
    if (comparison == "contains") return contains;
    if (comparison == "!contains") return !contains;
    return {};
}

/// Empty when the variable's type does not know this comparison.
std::optional<bool> Compare(const CustomVariable& variable, std::string_view comparison, const std::string& value) {
    if (variable.type == VariableType::Boolean)
        return Compare(variable.booleanValue, comparison, EqualsIgnoringCase(value, "true") || value == "1");
    if (variable.type == VariableType::Text) return Compare(Lower(variable.textValue), comparison, Lower(value));
    auto number = ReadNumber(value);
    return Compare(variable.numberValue, comparison,
                   number ? static_cast<float>(*number) : SkinVariables::GetNumber(value));
}

} // namespace

void ElementControl::InitElement(std::string_view id, std::string_view type, std::string_view skinId,
                                 std::string_view skinType) {
    elementId = id;
    elementType = type;
    elementSkinId = skinId;
    elementSkinType = skinType;
    if (!std::exchange(listed, true)) VRScript::elementControls.push_back(this);
    VRScript::onElementAdded(*this);
}

std::vector<ScriptTarget*> ElementControl::Targets() const {
    std::vector<ScriptTarget*> targets;
    CollectTargets(GetObject(), targets);
    std::ranges::stable_sort(targets, {}, &ScriptTarget::Order);
    return targets;
}

/// Asks the targets one after the other until one has done it.
template <class Command, class... Args>
static bool Ask(const std::vector<ScriptTarget*>& targets, Command command, const Args&... args) {
    return std::ranges::any_of(targets, [&](ScriptTarget* target) { return (target->*command)(args...); });
}

std::string ElementControl::Format(std::string_view text) const {
    for (ScriptTarget* target : Targets())
        if (auto formatted = target->Format(text)) return *formatted;
    return SkinPlaceholders::FormatSealed(text);
}

// Visibility.

void ElementControl::SwitchVisible(bool visible) {
    if (Ask(Targets(), &ScriptTarget::SetVisible, visible)) return;
    Object* visual = Visual();
    (visual ? *visual : GetObject()).SetActive(visible);
}

void ElementControl::Show() {
    hidden = false;
    SwitchVisible(true);
    if (std::exchange(faded, false)) FadeVisual(1, 1, 0);
}

void ElementControl::Hide() {
    if (VRScript::globalControl == this) {
        Log::Error("[ElementControl] What stands for the whole tour can't be hidden");
        return;
    }
    hidden = true;
    SwitchVisible(false);
}

void ElementControl::ToggleShow() {
    // What is seen counts: the skin may have shown or hidden the element since, and a fade leaves it in its place.
    Object* visual = Visual();
    bool seen = GetObject().Active() && (!visual || visual->Active()) && !faded;
    seen ? Hide() : Show();
}

void ElementControl::OverrideShow() { SwitchVisible(true); }

void ElementControl::RestoreShow() { SwitchVisible(!hidden); }

void ElementControl::ShowImage(float seconds) {
    Object* visual = Visual();
    if (!visual) return;
    hidden = false;
    visual->SetActive(true);
    FadeVisual(0, 1, seconds);
}

void ElementControl::HideImage(float seconds) { FadeVisual(1, 0, seconds); }

void ElementControl::FadeVisual(float from, float to, float seconds) {
    Object* visual = Visual();
    if (!visual) return;
    faded = to == 0;
    if (Ask(Targets(), &ScriptTarget::Fade, from, to, seconds)) return;
    if (auto* canvas = visual->GetBelow<Canvas>(true)) {
        auto& group = canvas->GetObject().GetOrAdd<CanvasGroup>();
        group.alpha = from;
        group.FadeTo(to, seconds);
    } else if (auto* renderer = visual->GetBelow<MeshRenderer>(true); renderer && renderer->material) {
        Tween::Float(*this, "alpha", from, to, {.seconds = seconds}, [material = renderer->material](float alpha) {
            glm::vec4 colour = material->GetVector("_Colour");
            material->Set("_Colour", glm::vec4(glm::vec3(colour), alpha));
        });
    } else {
        visual->SetActive(to > 0);
    }
}

// Clicks and titles.

void ElementControl::Click() { Ask(Targets(), &ScriptTarget::Click); }
void ElementControl::ClickOpen() { Ask(Targets(), &ScriptTarget::SetOpen, true); }
void ElementControl::ClickClose() { Ask(Targets(), &ScriptTarget::SetOpen, false); }

void ElementControl::SetTitle(std::string_view title) {
    std::string text = Replace(LUMOCommands::CleanParam(title, " \t\"'"), "\\n", "\n");
    Ask(Targets(), &ScriptTarget::SetTitle, std::string_view(text));
}

// Sounds, films and web pages.

void ElementControl::Play(const PlayRequest& request) {
    if (IsMedia()) Ask(Targets(), &ScriptTarget::Play, request);
}
void ElementControl::Pause() {
    if (IsMedia()) Ask(Targets(), &ScriptTarget::Pause);
}
void ElementControl::Stop() {
    if (IsMedia()) Ask(Targets(), &ScriptTarget::Stop);
}
void ElementControl::TogglePlayPause() { Media().playing ? Pause() : Play({.count = 1, .toggled = true}); }
void ElementControl::Mute() {
    if (HasSound()) Ask(Targets(), &ScriptTarget::Mute, true);
}
void ElementControl::UnMute() {
    if (HasSound()) Ask(Targets(), &ScriptTarget::Mute, false);
}
void ElementControl::ToggleMute() {
    if (HasSound()) Ask(Targets(), &ScriptTarget::ToggleMute);
}
void ElementControl::SetVolume(float volume) {
    volume = std::clamp(volume, 0.0f, 1.0f);
    if (HasSound()) Ask(Targets(), &ScriptTarget::SetVolume, volume * volume);
}
void ElementControl::SeekTo(double seconds, bool precise) { Ask(Targets(), &ScriptTarget::SeekTo, seconds, precise); }
void ElementControl::SeekMedia(double offset) { Ask(Targets(), &ScriptTarget::SeekBy, offset); }
void ElementControl::FreezePlayback() { Ask(Targets(), &ScriptTarget::Freeze, true); }
void ElementControl::UnfreezePlayback() { Ask(Targets(), &ScriptTarget::Freeze, false); }

MediaTime ElementControl::Media() const {
    for (ScriptTarget* target : Targets())
        if (auto time = target->Time()) return *time;
    return {};
}

// Scripts.

void ElementControl::ExecuteCommands(std::string_view source, std::string_view commands) {
    VRScript::ExecuteCommands(this, commands, 0, source);
}

void ElementControl::ExecuteRepeatCommands(std::string_view source, std::string_view commands, float interval) {
    VRScript::ExecuteCommands(this, commands, interval, source);
}

void ElementControl::StartRepeat(std::string_view interval) {
    auto seconds = static_cast<float>(std::max(ReadNumber(interval).value_or(1), 1.0));
    for (ScriptTarget* target : Targets()) {
        std::string script = target->ClickScript();
        if (!script.empty()) return ExecuteRepeatCommands(elementId, script, seconds);
    }
}

void ElementControl::StopRepeat() { VRScript::EndRepeats(*this); }

void ElementControl::SetScriptVariable(std::string_view name, std::string_view operation, std::string_view value) {
    static constexpr std::string_view operations = "=+-*/%<>&|!";
    constexpr std::string_view place = "[ElementControl SetValue]";
    std::string variable = LUMOCommands::CleanParam(name), sign = LUMOCommands::CleanParam(operation);
    std::string text = Format(LUMOCommands::CleanParam(value));

    if (SkinVariables::HasVariable(variable)) {
        size_t known = sign.size() == 1 ? operations.find(sign) : sign.npos;
        if (known == sign.npos) ShowError("Operator not allowed: " + sign, place);
        SkinVariables::SetVariableValue(variable, known == sign.npos ? Operation::Set : Operation(known), text);
        return;
    }
    std::string_view written = Trim(value);
    bool quoted = written.starts_with('"') || written.starts_with('\'');
    std::string type = quoted ? "text" : TypeFor(Unseal(text));
    if (type.empty() && !HasSeal(text)) ShowError("Variable type not recognized: " + std::string(value), place);
    SkinVariables::CreateForUser(variable, type.empty() ? "text" : type, text);
}

void ElementControl::CheckScriptVariable(std::string_view name, std::string_view comparison, std::string_view value,
                                         std::string_view trueCommands, std::string_view falseCommands) {
    std::string variable = LUMOCommands::CleanParam(name), sign = LowerAscii(LUMOCommands::CleanParam(comparison));
    std::optional<bool> result = false;
    if (auto* stored = SkinVariables::GetVariable(variable)) {
        // For some variables, the stored value is not the current one.
        CustomVariable now = *stored;
        now.Apply(Operation::Set, SkinVariables::GetValue(variable));
        std::string compared = LUMOCommands::CleanParam(value);
        // The text to look for may be a single space; between quotes, it may also be empty.
        if (compared.empty())
            compared = Trim(value).empty() ? std::string(value) : LUMOCommands::CleanParam(Trim(value), "\"'");
        // A click's script has its values already, a node's start script and a repeated one don't.
        result = Compare(now, sign, Unseal(Format(compared)));
        if (!result) {
            static constexpr std::string_view types[] = {"boolean", "number", "text"};
            return ShowError(
                fmt::format("Comparison not allowed for {} variable {}: {}", types[int(now.type)], variable, sign),
                "[ElementControl CheckValue]");
        }
    } else {
        Log::Warning("[ElementControl CheckValue] Variable doesn't exist: {}", variable);
    }
    std::string_view commands = *result ? trueCommands : falseCommands;
    if (!Trim(commands).empty()) ExecuteCommands("", commands);
}

void ElementControl::Goto(std::string_view nodeId, std::string_view target) {
    constexpr std::string_view around = " \"'{}";
    std::string node = LUMOCommands::CleanParam(nodeId, around),
                view = Replace(LUMOCommands::CleanParam(target, around), "#", "$");
    if (view.empty() && preferences.scriptGotoForward.Get()) view = "$fwd";
    Log::Info("[ElementControl Goto] {} {}", node, view);
    // Opened in the next frame: the node's own objects are destroyed with it, which must not happen while one of them
    // runs a script.
    PostToMain(GuidedSession::Unsent::Later([node, view] { Navigator::Get().OpenPanorama(node, view); }));
}

void ElementControl::SetLanguage(std::string_view code) {
    ProjectTranslation::SetLanguage(LUMOCommands::CleanParam(code, " \t\"'"));
}

void ElementControl::PanoGrayscale(bool on) {
    EventManager::onGrayscaleChanged(on);
    SkinVariables::SetVariableValue("lumo_pano_grayscale", Operation::Set, on ? "true" : "false", true);
}

void ElementControl::ShowError(std::string_view message, std::string_view prefix) const {
    std::string text = fmt::format("{} [{}] {}", prefix.empty() ? "[VR SCRIPT]" : prefix, Name(), message);
    auto* scripts = VRScript::Instance();
    if (scripts && !scripts->shownErrors.insert(text).second) {
        Log::Warning("{}", text);
        return;
    }
    EventManager::onAuthorError(text);
    Dialogs::Get().ShowError(text, "VRSCRIPT ERROR", 0, {}, {}, "red");
}

// State.

std::string ElementControl::GetState() const { return WriteJson(Json{{"hidden", hidden}}); }

void ElementControl::SetState(std::string_view json) {
    std::string error;
    auto state = ParseJson(json, &error);
    bool hide = false;
    if (state && Fill(*state, "hidden", hide))
        hide ? Hide() : Show();
    else
        Log::Error("[ElementControl SetState] Exception error:  {} Path: {} JSON: {:.200}", error,
                   GetObject().ScenePath(), json);
}

} // namespace lumora
