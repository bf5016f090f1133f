#include "ui/dialogs/NamedDialogs.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "state/tour/Navigator.h"

namespace lumora {

namespace {

/// The texts are the terms "<name>/Title" and "<name>/Text", unless the caller always gives them.
struct DialogText {
    const char* name;
    bool ownTitle = true, ownText = true;
    /// The names and texts of the buttons. The last one is white when there are two, or when `oneIsMain`.
    std::vector<std::pair<const char*, const char*>> buttons;
    bool oneIsMain = false;
    /// None is white, and Enter presses the first one: a hasty key must decide nothing.
    bool wantsThought = false;
};

const std::vector<DialogText>& Texts() {
    static const std::vector<DialogText> texts{
        {.name = "Quit", .buttons = {{"Stay", "Quit/Stay"}, {"Leave", "Quit/Leave"}}},
        {.name = "SamePerson",
         .buttons = {{"Cancel", "Dialog/Cancel"}, {"Other", "SamePerson/Other"}, {"Same", "SamePerson/Same"}},
         .wantsThought = true},
        {.name = "StartAgain",
         .buttons = {{"Cancel", "Dialog/Cancel"}, {"StartAgain", "TourMenu/StartAgain"}},
         .wantsThought = true},
        {.name = "NoTours", .buttons = {{"Add", "NoTours/Add"}}, .oneIsMain = true},
        {.name = "DemoContent", .buttons = {{"NotNow", "Dialog/NotNow"}, {"Fetch", "DemoContent/Fetch"}}},
        {.name = "DownloadingContent", .ownText = false, .buttons = {{"Stop", "Dialog/Stop"}}},
        {.name = "WaitForInternet", .buttons = {{"Stop", "Dialog/Stop"}}},
        {.name = "NoInternet"},
        {.name = "Unpacking", .ownTitle = false, .ownText = false},
        {.name = "Update", .ownText = false, .buttons = {{"Later", "Dialog/Later"}, {"Show", "Update/Show"}}},
        {.name = "TourNotFound", .ownText = false},
        {.name = "StorageWarning", .buttons = {{"OK", "Dialog/OK"}}, .oneIsMain = true},
        {.name = "RemoteUpdate", .buttons = {{"OK", "Dialog/OK"}}, .oneIsMain = true},
        {.name = "vrexit", .ownTitle = false, .ownText = false},
    };
    return texts;
}

void AddProgress(DialogPanel& panel) {
    constexpr float size = 120, line = 6;
    Rectangle& room = Rectangle::Create("Progress", *panel.Get<Rectangle>());
    room.GetObject().Add<LayoutElement>().preferred.y = size;
    panel.progress = Look::AddProgressRing("Ring", room, size, line, Look::edge);
}

void AddWarningBadge(DialogPanel& panel) {
    Rectangle& top = *panel.GetObject().Child("Top")->Get<Rectangle>();
    const Colour& colour = Customization::Get().colorSettings.dialogTitleBackground;
    Look::AddBadge("Badge", top, Look::Icon::failed, colour).place->GetObject().SetSiblingIndex(0);
}

/// Whoever builds the panel, the program or the edition: its buttons do the same.
void AddFunctions(DialogPanel& panel) {
    auto is = [&panel](std::string_view name) { return EqualsIgnoringCase(panel.GetObject().Name(), name); };
    if (is("Quit"))
        panel.onButton.Add(panel, [](auto& button) {
            if (button == "Leave") Navigator::Get().QuitApp({}, 0);
        });
    if (!is("StartAgain")) return;
    panel.onButton.Add(panel, [](auto& button) {
        if (button == "StartAgain") Navigator::Get().RestartTour();
    });
    // It would mean the next tour.
    EventManager::onResetTour.Add(panel, [&panel] { panel.Close(); });
}

/// Tells of buttons that do nothing in the edition's panel, since the program's panel of that name has other ones.
void CheckButtons(const AppSettings::CustomDialog& custom) {
    auto own = std::ranges::find_if(Texts(), [&](auto& text) { return EqualsIgnoringCase(text.name, custom.name); });
    if (own == Texts().end() || own->buttons.empty()) return;
    std::vector<std::string> names;
    for (auto& [name, words] : own->buttons) names.emplace_back(name);
    for (auto& button : custom.buttons)
        if (std::ranges::find(names, button.name) == names.end())
            Log::Error(
                "[NamedDialogs] customDialogCanvas: the panel \"{}\" has no use for a button \"{}\", only for {}",
                custom.name, button.name, Join(names, ", "));
}

/// Adds a switch beside its text.
Toggle& AddChoice(DialogPanel& panel, std::string_view words) {
    Rectangle& row = *Look::AddRow("Choice", *panel.Get<Rectangle>()).Get<Rectangle>();
    VRToggle& toggle = Look::AddSwitch("Switch", row);
    toggle.sendToRemote = false;
    Look::AddText("Text", row, words, Look::text);
    return toggle;
}

} // namespace

std::vector<DialogPanel*> BuildNamedDialogs(Rectangle& canvas) {
    std::vector<DialogPanel*> panels;
    for (const DialogText& text : Texts()) {
        std::string name = text.name;
        DialogPanel& panel =
            DialogPanel::Create(name, canvas, text.ownTitle ? name + "/Title" : "", text.ownText ? name + "/Text" : "");
        if (name == "NoInternet" || name == "TourNotFound" || name == "StorageWarning") AddWarningBadge(panel);
        if (name == "DownloadingContent") AddProgress(panel);
        if (name == "Update" || name == "RemoteUpdate") AddChoice(panel, "Dialog/NotAgain");
        if (name == "StorageWarning") {
            Toggle& notAgain = AddChoice(panel, "Dialog/NotAgain");
            panel.onButton.Add(panel, [&notAgain](auto&) {
                if (notAgain.IsOn()) KeyValueStore::Get().SetInteger("IgnoreStorageWarning", 1);
            });
        }
        for (size_t i = 0; i < text.buttons.size(); i++) {
            bool isMain = i + 1 == text.buttons.size() && (i > 0 || text.oneIsMain) && !text.wantsThought;
            panel.AddButton(text.buttons[i].first, text.buttons[i].second, isMain);
        }
        if (text.wantsThought) panel.mainButton = panel.backButton;
        // A notice asks nothing, so everything behind it can be used.
        panel.modal = !text.buttons.empty();
        panel.dismissible = name != "TourNotFound" && name != "vrexit";
        panel.inTourOnly = name == "StartAgain";
        panel.inMenuOnly = name == "NoTours" || name == "DemoContent";
        AddFunctions(panel);
        panels.push_back(&panel);
    }
    return panels;
}

DialogPanel& BuildCustomDialog(Rectangle& canvas, const AppSettings::CustomDialog& custom) {
    DialogPanel& panel = DialogPanel::Create(custom.name, canvas, custom.title, custom.message);
    for (auto& button : custom.buttons) panel.AddButton(button.name, button.text, &button == &custom.buttons.back());
    AddFunctions(panel);
    CheckButtons(custom);
    panel.modal = !custom.buttons.empty();
    panel.isolateCamera = custom.isolateCamera;
    panel.inMenuOnly = custom.inMenuOnly;
    panel.inTourOnly = custom.inTourOnly;
    return panel;
}

} // namespace lumora
