#include "scripts/LUMOCommands.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/PersonalData.h"
#include "foundation/values/Misspelt.h"
#include "scripts/ScriptMistakes.h"
#include "scripts/ScriptReader.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/ComingTours.h"
#include "state/tour/Navigator.h"

#include <algorithm>
#include <map>

namespace lumora {

namespace {

using Parameters = LUMOCommands::Parameters;
using Takes = LUMOCommands::Takes;
using Table = std::map<std::string, std::pair<Takes, LUMOCommands::Command>, std::less<>>;

/// The parameter's text; empty when it is missing.
std::string_view Text(const Parameters& parameters, size_t place) {
    return place < parameters.size() ? std::string_view(parameters[place]) : std::string_view();
}

/// A missing parameter gives `otherwise`; one that is no number gives 0.
double Number(const Parameters& parameters, size_t place, double otherwise) {
    return place < parameters.size() ? ReadNumber(parameters[place]).value_or(0) : otherwise;
}

bool IsOneOf(std::string_view text, std::string_view word, std::string_view digit) {
    return EqualsIgnoringCase(text, word) || text == digit;
}

void Report(const ElementControl* caller, std::string_view message) {
    if (caller) caller->ShowError(message);
}

/// Adds a command that runs for every element that its first parameter names. `most`: how many parameters it takes; the
/// second one is a number.
template <class F> void AddForTargets(std::string_view name, size_t most, F action) {
    Takes takes{.opened = most, .most = most, .number = 1, .elements = 1};
    LUMOCommands::Add(name, takes, [action](ElementControl* caller, const Parameters& parameters) {
        for (ElementControl* element : LUMOCommands::GetTargetElements(caller, parameters))
            action(*element, parameters);
    });
}
void AddForTargets(std::string_view name, void (ElementControl::*action)()) {
    AddForTargets(name, 1, [action](ElementControl& element, const Parameters&) { (element.*action)(); });
}

void AddElementCommands() {
    AddForTargets("show", &ElementControl::Show);
    AddForTargets("hide", &ElementControl::Hide);
    AddForTargets("toggleshow", &ElementControl::ToggleShow);
    AddForTargets("click", &ElementControl::Click);
    AddForTargets("showimage", 2, [](ElementControl& element, const Parameters& parameters) {
        element.ShowImage(static_cast<float>(Number(parameters, 1, 1)));
    });
    AddForTargets("hideimage", 2, [](ElementControl& element, const Parameters& parameters) {
        element.HideImage(static_cast<float>(Number(parameters, 1, 1)));
    });
    Takes title{.least = 1, .most = 2, .elements = 2};
    LUMOCommands::Add("settitle", title, [](ElementControl* caller, const Parameters& parameters) {
        if (parameters.size() == 1 && caller) caller->SetTitle(parameters[0]);
        if (parameters.size() < 2) return;
        for (ElementControl* element : VRScript::GetAllElements(Unseal(parameters[0])))
            element->SetTitle(parameters[1]);
    });
}

void Play(ElementControl& element, const Parameters& parameters) {
    PlayRequest request;
    request.count = static_cast<int>(std::clamp(Number(parameters, 1, request.count), -2.0, 1e6));
    request.address = LUMOCommands::CleanParam(Text(parameters, 2));
    std::string_view start = Trim(Text(parameters, 3));
    request.keepTime = IsOneOf(start, "true", "1");
    if (!request.keepTime) request.start = Number(parameters, 3, request.start);
    element.Play(request);
}

void AddMediaCommands() {
    AddForTargets("play", 4, Play);
    AddForTargets("pause", &ElementControl::Pause);
    AddForTargets("stop", &ElementControl::Stop);
    AddForTargets("toggleplay", &ElementControl::TogglePlayPause);
    AddForTargets("mute", &ElementControl::Mute);
    AddForTargets("unmute", &ElementControl::UnMute);
    AddForTargets("togglemute", &ElementControl::ToggleMute);
    AddForTargets("seek", 2, [](ElementControl& element, const Parameters& parameters) {
        element.SeekMedia(Number(parameters, 1, 0));
    });
    AddForTargets("setvolume", 2, [](ElementControl& element, const Parameters& parameters) {
        element.SetVolume(static_cast<float>(Number(parameters, 1, 1)));
    });
}

/// The tour that a script names: below the folder for tours or, where that has no such file, beside the open tour.
Address TourNamed(const std::string& written) {
    if (written.find("://") != written.npos) return TourState::Named(written);
    Address stored = TourState::Named("storage://" + written);
    if (stored && !LocalFileMissing(ComingTours::LatestPlace(stored.Text()))) return stored;
    Address beside = TourState::Named(written);
    return beside ? beside : stored;
}

/// Why startTour can't open what it names, as far as that is known before.
std::string MistakeInTour(const Parameters& parameters) {
    std::string named = Replace(LUMOCommands::CleanParam(Text(parameters, 0)), "\\", "/");
    if (named.empty() || named.find('$') != named.npos || named.find("#(") != named.npos) return {};
    if (named.find(".xml") == named.npos)
        return fmt::format("\"starttour\" needs a tour's XML file, and not \"{}\"", named);
    Address tour = TourNamed(named);
    if (!tour) return fmt::format("the tour \"{}\" lies outside this one's folder and the folder for tours", named);
    bool isMissing = LocalFileMissing(ComingTours::LatestPlace(tour.Text()));
    return isMissing ? fmt::format("there is no tour \"{}\"", named) : std::string();
}

void StartTour(ElementControl* caller, const Parameters& parameters) {
    if (parameters.empty()) return Report(caller, "StartTour requires 1 parameter (xml file)");
    std::string address = Replace(LUMOCommands::CleanParam(UnsealAddress(parameters[0])), "\\", "/");
    if (StartsWithIgnoringCase(address, "file:") && FullUrl(address, TourState::loadingXmlPath).empty())
        return Report(caller, "StartTour may not open a file outside the folders for tours");
    if (IsWebAddress(address) && !PersonalData::MayLeave(address))
        return Report(caller, "StartTour may not tell a server who the viewer is, without their consent");
    if (address.find(".xml") == address.npos) return Report(caller, "StartTour not used with xml file: " + address);
    PostToMain(GuidedSession::Unsent::Later([address, id = caller ? caller->elementId : ""] {
        Navigator::Get().OpenLinkedTour(TourNamed(address), {}, [=](const Failure& reason) {
            EventManager::onAuthorError(
                fmt::format("[VR SCRIPT] [{}] StartTour can't open {}: {}", id, address, reason));
        });
    }));
}

void AddTourCommands() {
    LUMOCommands::Add("goto", {.opened = 2, .least = 1, .most = 2},
                      [](ElementControl* caller, const Parameters& parameters) {
                          if (caller && !parameters.empty()) caller->Goto(parameters[0], Text(parameters, 1));
                      });
    LUMOCommands::Add("restarttour", [](ElementControl* caller, const Parameters&) {
        if (caller) caller->StopRepeat();
        // The device whose user has clicked tells the others to start again.
        if (GuidedSession::Unsent::Now() != GuidedSession::Reach::Repeated)
            PostToMain(GuidedSession::Unsent::Later([] { Navigator::Get().RestartTour(); }));
    });
    LUMOCommands::Add("starttour", {.least = 1, .most = 1}, StartTour);
    // Whoever is in the menu has left the tour already.
    LUMOCommands::Add("menu", [](ElementControl*, const Parameters&) {
        if (!StateManager::IsMenu()) Navigator::Get().ShowTourDialog();
    });
    LUMOCommands::Add("exit", [](ElementControl*, const Parameters&) {
        if (!StateManager::IsMenu()) Navigator::Get().ShowMenu(true);
    });
    LUMOCommands::Add("setlanguage", {.opened = 1, .least = 1, .most = 1},
                      [](ElementControl* caller, const Parameters& parameters) {
                          if (caller && !parameters.empty()) caller->SetLanguage(parameters[0]);
                      });
}

void SetVariable(ElementControl* caller, const Parameters& parameters) {
    if (parameters.size() != 3)
        Report(caller, "setVariable requires 3 parameters (name, operator, value)");
    else if (caller)
        caller->SetScriptVariable(parameters[0], parameters[1], parameters[2]);
}

void CheckVariable(ElementControl* caller, const Parameters& parameters) {
    if (parameters.size() != 4 && parameters.size() != 5)
        Report(caller, "checkVariable requires 4-5 parameters (name, op, value, trueCmd, falseCmd?)");
    else if (caller)
        caller->CheckScriptVariable(parameters[0], parameters[1], parameters[2],
                                    LUMOCommands::CleanParam(parameters[3]),
                                    LUMOCommands::CleanParam(Text(parameters, 4)));
}

void RunScript(ElementControl* caller, const Parameters& parameters) {
    std::string script = LUMOCommands::CleanParam(Text(parameters, 0));
    if (script.empty())
        Log::Warning("[LUMOCommands RunScript] Empty command string");
    else
        VRScript::ExecuteCommands(caller, script);
}

void AddScriptCommands() {
    for (auto* name : {"setvariable", "setvalue"})
        LUMOCommands::Add(name, {.opened = 2, .least = 3, .most = 3}, SetVariable);
    for (auto* name : {"checkvariable", "checkvalue"})
        LUMOCommands::Add(name, {.opened = 2, .least = 4, .most = 5, .scripts = 3, .readsVariable = true},
                          CheckVariable);
    LUMOCommands::Add("runscript", {.least = 1, .most = 1, .scripts = 0}, RunScript);
    // Works only in a browser.
    LUMOCommands::Add("runwebscript", [](ElementControl*, const Parameters&) {});
    AddForTargets("stoprepeat", &ElementControl::StopRepeat);
    LUMOCommands::Add("startrepeat", {.opened = 2, .least = 2, .most = 2, .number = 1, .elements = 1},
                      [](ElementControl*, const Parameters& parameters) {
                          if (parameters.size() < 2) return;
                          for (ElementControl* element : VRScript::GetAllElements(parameters[0]))
                              element->StartRepeat(parameters[1]);
                      });
}

/// The new state of a switch: "on" or "off"; anything else turns it over.
bool Switched(std::string_view wanted, bool now) {
    if (IsOneOf(wanted, "true", "1")) return true;
    return !IsOneOf(wanted, "false", "0") && !now;
}

void AddViewCommands() {
    LUMOCommands::Add("panograyscale", {.opened = 1}, [](ElementControl* caller, const Parameters& parameters) {
        bool on = parameters.empty() ? !SkinVariables::GetBool("lumo_pano_grayscale")
                                     : IsOneOf(LUMOCommands::CleanParam(parameters[0]), "true", "1");
        if (caller) caller->PanoGrayscale(on);
    });
    LUMOCommands::Add("togglegaze", {.opened = 1}, [](ElementControl*, const Parameters& parameters) {
        bool on = Switched(Trim(Text(parameters, 0)), preferences.gazeMode.Get());
        preferences.gazeMode.Set(on);
    });
    LUMOCommands::Add("setgaze", {.opened = 1}, [](ElementControl*, const Parameters& parameters) {
        std::string_view wanted = Trim(Text(parameters, 0));
        bool known = parameters.empty() || IsOneOf(wanted, "true", "1") || IsOneOf(wanted, "false", "0");
        if (known) preferences.gazeMode.Set(Switched(wanted, preferences.gazeMode.Get()));
    });
    LUMOCommands::Add("setgazedistance", {.opened = 1, .least = 1, .most = 1, .number = 0},
                      [](ElementControl*, const Parameters& parameters) {
                          auto distance = static_cast<float>(Number(parameters, 0, 0));
                          if (distance > 0)
                              preferences.gazeDistance.SetFor(Scope::Tour, std::clamp(distance, 0.5f, 10.0f));
                      });
}

/// Tours may use these commands whether or not the player has a quiz, a skin or arrows. The folders for those replace
/// them by real ones.
void AddCommandsOfOthers() {
    for (auto* name : {"quiz.start", "quiz.end", "quiz.reset", "quiz.showQuestion", "quiz.selectAnswer",
                       "quiz.deselectAnswer", "quiz.confirmAnswer", "quiz.cancelQuestion", "quiz.closeResult",
                       "quiz.showKeyboard", "quiz.createReport", "quiz.showReport", "quiz.hideReport",
                       "quiz.emailReport", "showresult", "setdistance", "attentionon", "attentionoff"})
        LUMOCommands::Add(name, [name](ElementControl*, const Parameters&) {
            Log::Info("[LUMOCommands] Skipped {}: there is nothing here that it could act on", name);
        });

    static constexpr std::pair<const char*, const char*> olderNames[] = {{"startquiz", "quiz.start"},
                                                                         {"endquiz", "quiz.end"},
                                                                         {"resetquiz", "quiz.reset"},
                                                                         {"quizshowquestion", "quiz.showQuestion"},
                                                                         {"quizselectanswer", "quiz.selectAnswer"},
                                                                         {"quizconfirmanswer", "quiz.confirmAnswer"},
                                                                         {"quizcancelquestion", "quiz.cancelQuestion"},
                                                                         {"quizcloseresult", "quiz.closeResult"},
                                                                         {"quizshowkeyboard", "quiz.showKeyboard"},
                                                                         {"createreport", "quiz.createReport"},
                                                                         {"showreport", "quiz.showReport"},
                                                                         {"hidereport", "quiz.hideReport"},
                                                                         {"emailreport", "quiz.emailReport"}};
    for (auto& names : olderNames)
        LUMOCommands::Add(names.first, [name = names.second](ElementControl* caller, const Parameters& parameters) {
            return LUMOCommands::Execute(caller, name, parameters);
        });
}

Parameters WithOpened(Parameters parameters, size_t opened) {
    for (size_t at = 0; at < std::min(opened, parameters.size()); at++) parameters[at] = Unseal(parameters[at]);
    return parameters;
}

Table& Commands() {
    static Table table;
    return table;
}

/// Added before main, so before any script can run.
[[maybe_unused]] const bool added = [] {
    AddElementCommands();
    AddMediaCommands();
    AddTourCommands();
    AddScriptCommands();
    AddViewCommands();
    AddCommandsOfOthers();
    return true;
}();

} // namespace

void LUMOCommands::Put(std::string_view name, Takes takes, Command command) {
    Commands()[LowerAscii(name)] = {takes, std::move(command)};
}

/// The name under which a command stands in the table.
static std::string KnownName(std::string_view name) {
    std::string known = LowerAscii(name);
    if (known.size() > 5 && known.starts_with("lumo.")) known.erase(0, 5);
    return known;
}

static const Takes* FindTakes(std::string_view command) {
    // VRScript runs these two itself.
    static constexpr Takes wait{.least = 1, .most = 1, .number = 0}, kill{.most = 1, .elements = 1};
    if (command == "wait") return &wait;
    if (command == "kill") return &kill;
    auto found = Commands().find(command);
    return found == Commands().end() ? nullptr : &found->second.first;
}

static std::string UnknownCommand(std::string_view name) {
    std::vector<std::string_view> names;
    for (auto& command : Commands()) names.push_back(command.first);
    return fmt::format("there is no command \"{}\"{}", name, HintAt(NameMeantBy(KnownName(name), names)));
}

/// The name of the first command whose parentheses or quotes don't close; it takes in all commands that follow. Empty
/// when only a ";" is missing.
static std::string OpenCommand(std::string_view script) {
    for (auto& piece : Split(script, ";"))
        if (std::ranges::count(piece, '(') > std::ranges::count(piece, ')') || HasOpenQuote(piece))
            return std::string(Trim(piece.substr(0, piece.find('('))));
    return {};
}

std::vector<std::string> LUMOCommands::FindMistakes(std::string_view script) {
    std::vector<std::string> mistakes;
    for (auto& [name, parameters, isWhole] : ReadScript(script)) {
        std::string known = KnownName(name);
        // A variable may hold the command.
        if (known.find('$') != known.npos) continue;
        const Takes* takes = FindTakes(known);
        if (!takes) mistakes.push_back(UnknownCommand(name));
        if (!isWhole) {
            std::string open = OpenCommand(script);
            mistakes.push_back(fmt::format("\"{}\" has an open end: a \")\", a second \"'\" or the \";\" is missing",
                                           open.empty() ? name : open));
        }
        if (!takes || !isWhole) continue;
        std::string mistake = MistakeInValues(known, *takes, parameters);
        if (mistake.empty() && known == "starttour") mistake = MistakeInTour(parameters);
        if (!mistake.empty()) mistakes.push_back(std::move(mistake));
        for (size_t at = takes->scripts; at < parameters.size(); at++)
            std::ranges::move(FindMistakes(CleanParam(parameters[at])), std::back_inserter(mistakes));
    }
    return mistakes;
}

std::vector<LUMOCommands::Named> LUMOCommands::FindNames(std::string_view script) {
    std::vector<Named> named;
    for (auto& [name, parameters, isWhole] : ReadScript(script)) {
        const Takes* takes = FindTakes(KnownName(name));
        if (!takes || !isWhole || parameters.empty()) continue;
        if (parameters.size() >= takes->elements || takes->readsVariable)
            named.push_back({name, CleanParam(parameters[0]), takes->readsVariable});
        for (size_t at = takes->scripts; at < parameters.size(); at++)
            std::ranges::move(FindNames(CleanParam(parameters[at])), std::back_inserter(named));
    }
    return named;
}

Wait LUMOCommands::Execute(ElementControl* caller, std::string_view name, const Parameters& parameters) {
    std::string known = KnownName(name);
    auto command = Commands().find(known);
    if (command != Commands().end()) {
        auto& [takes, run] = command->second;
        return run(caller, WithOpened(parameters, takes.opened));
    }

    std::string message = fmt::format("Unknown command: {}", Unseal(name));
    if (caller)
        caller->ShowError(message);
    else
        Log::Error("[LUMOCommands] {}", message);
    return {.over = true};
}

void LUMOCommands::ExecuteFromString(ElementControl* caller, std::string_view commands) {
    for (auto& command : ReadScript(commands)) {
        for (auto& parameter : command.parameters) parameter = Trim(parameter);
        Execute(caller, command.name, command.parameters);
    }
}

std::string LUMOCommands::CleanParam(std::string_view text, std::string_view around) {
    size_t first = text.find_first_not_of(around), last = text.find_last_not_of(around);
    return first == text.npos ? std::string() : std::string(text.substr(first, last - first + 1));
}

std::vector<ElementControl*> LUMOCommands::GetTargetElements(ElementControl* caller, const Parameters& parameters) {
    if (!parameters.empty()) return VRScript::GetAllElements(parameters[0]);
    return caller ? std::vector{caller} : std::vector<ElementControl*>();
}

} // namespace lumora
