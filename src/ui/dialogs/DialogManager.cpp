#include "ui/dialogs/DialogManager.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/InputField.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/InteractionRule.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogVeil.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/dialogs/HotspotMenu.h"
#include "ui/dialogs/NamedDialogs.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static void FitDevice(PanelCanvas& canvas) {
    const LumoraConfig& config = LumoraConfig::Get();
    canvas.screenOnly = config.viewerMode == ViewerMode::Server;
    if (canvas.screenOnly)
        canvas.reference = {800, 600};
    else if (config.buildForBrand == XRDeviceBrand::Cardboard)
        canvas.reference /= Customization::Get().appSettings.dialogScaleCardboardNonVR;
}

DialogManager& DialogManager::Build() {
    Object& object = Object::Create("Dialogs");
    auto& manager = object.Add<DialogManager>();
    Rectangle& canvas = PanelCanvas::Create("Panels", Look::ScreenOrder::Dialog, &object);
    manager.canvas = canvas;
    // As wide as the menu of places with its margins.
    canvas.Get<PanelCanvas>()->uprightWidth = 768;
    DialogVeil::AddTo(canvas);
    for (auto& custom : Customization::Get().appSettings.customDialogCanvas)
        manager.Register(BuildCustomDialog(canvas, custom));
    manager.Register(HotspotMenu::BuildDialog(canvas));
    for (DialogPanel* panel : BuildNamedDialogs(canvas)) manager.Register(*panel);
    ErrorManager::Build(object);
    for (PanelCanvas* each : object.GetAllBelow<PanelCanvas>()) FitDevice(*each);
    return manager;
}

void DialogManager::Awake() {
    if (!Claim(*this)) return;
    PlugIn();
    currentOpenDialog.clear();
    if (!Pointers::Exists()) return;
    Pointers::Get().filter = [this](const PointerEvent& event) { return Answers(event); };
}

void DialogManager::Update() {
    const DialogPanel* top = Foremost();
    ControllerHandler::panelShown = top;
    ControllerHandler::messageShown = top && top->modal;
}

void DialogManager::OnDestroy() {
    if (Instance() && Instance() != this) return;
    ControllerHandler::panelShown = ControllerHandler::messageShown = false;
    if (Pointers::Exists()) Pointers::Get().filter = {};
}

void DialogManager::Register(DialogPanel& panel) {
    const std::string& name = panel.GetObject().Name();
    panel.GetObject().SetActive(false);
    if (!dialogs.emplace(LowerAscii(name), panel).second) {
        Log::Warning("[DialogManager] Duplicate dialog name, skipping: {}", name);
        return;
    }
    panel.onClosed.Add(*this, [this] { FindCurrent(); });
}

static DialogPanel* TopmostOf(const std::map<std::string, Ref<DialogPanel>>& dialogs) {
    for (auto& [name, panel] : dialogs)
        if (panel && panel->IsShown() && panel->IsLastActiveSibling()) return panel.Get();
    return nullptr;
}

void DialogManager::FindCurrent() {
    DialogPanel* top = TopmostOf(dialogs);
    currentOpenDialog = top ? LowerAscii(top->GetObject().Name()) : std::string();
}

void DialogManager::ShowError(std::string_view message, std::string_view title, float timeout,
                              std::function<void()> onOk, std::function<void()> onCancel, std::string_view colour) {
    ErrorManager::ShowError(message, title, timeout, std::move(onOk), std::move(onCancel), colour);
}

void DialogManager::ShowLostPlace(std::string_view message, std::string_view title) {
    ErrorManager::ShowError({.title = std::string(title), .text = std::string(message), .ofPlace = true});
}

void DialogManager::ShowRetry(std::string_view message, std::string_view title, std::function<void()> onRetry,
                              bool ofPlace) {
    ErrorManager::ShowError({.title = std::string(title),
                             .text = std::string(message),
                             .onOk = std::move(onRetry),
                             .onCancel = [] {},
                             .okText = "Dialog/TryAgain",
                             .cancelText = "Dialog/StayHere",
                             .ofPlace = ofPlace});
}

void DialogManager::ShowDialog(std::string_view name, std::optional<std::string> title,
                               std::optional<std::string> message, float timeout) {
    DialogPanel* panel = GetDialog(name);
    if (!panel) return;
    panel->SetTexts(title, message);
    panel->Open();
    panel->CloseAfter(timeout);
    currentOpenDialog = LowerAscii(name);
}

void DialogManager::UpdateDialog(std::string_view name, std::optional<std::string> title,
                                 std::optional<std::string> message) {
    if (DialogPanel* panel = GetDialog(name)) panel->SetTexts(title, message);
}

void DialogManager::CloseDialog(std::string_view name) {
    if (DialogPanel* panel = GetDialog(name)) panel->Close();
}

bool DialogManager::IsDialogOpen(std::string_view name) {
    DialogPanel* panel = GetDialog(name);
    return panel && panel->IsOpen();
}

DialogPanel* DialogManager::GetDialog(std::string_view name) {
    auto* manager = Instance();
    if (!manager) return nullptr;
    auto found = manager->dialogs.find(LowerAscii(name));
    if (found != manager->dialogs.end() && found->second) return found->second.Get();
    Log::Error("[DialogManager] Dialog with name {} not found.", name);
    return nullptr;
}

void DialogManager::CloseDialogs() {
    if (auto* manager = Instance())
        for (auto& [name, panel] : manager->dialogs)
            if (panel) panel->Close();
}

bool DialogManager::GoBack() {
    if (auto* messages = ErrorManager::Instance(); messages && messages->IsShowing()) {
        messages->Cancel();
        return true;
    }
    DialogPanel* top = Instance() ? TopmostOf(The().dialogs) : nullptr;
    if (!top || !top->dismissible) return false;
    if (top->backButton)
        top->backButton->OnClicked();
    else
        top->Close();
    return true;
}

const DialogPanel* DialogManager::Foremost() const {
    auto* messages = ErrorManager::Instance();
    return messages && messages->IsShowing() ? &messages->Panel() : TopmostOf(dialogs);
}

/// Whether the object lies on a canvas that is switched off, such as a question's while the menu is open.
static bool IsOutOfSight(const Object& object) {
    Canvas* canvas = Canvas::Of(object);
    return canvas && !canvas->Outermost().Enabled();
}

static bool IsTypedInto(const Object& object) {
    auto* field = object.Get<InputField>();
    return field && field->Active();
}

/// Whether an object answers now. What is out of sight doesn't, though it may still be selected for keys. Behind a
/// panel with a question nothing does; behind any other panel, keys reach nothing, but typing goes on behind a notice
/// without buttons. A user whom a guide has locked has only some tools, and a question that is open; one who watches
/// another user has only the tools.
bool DialogManager::Answers(const PointerEvent& event) const {
    const DialogPanel* top = Foremost();
    const Object* touched = event.hit.object.Get();
    if (touched && IsOutOfSight(*touched)) return false;
    auto* pointers = ControllerHandler::Instance();
    if (pointers && pointers->ControllersLocked()) return pointers->IsOwnTool(touched);
    bool asks = top && top->modal;
    if (!asks && touched && IsWithheld(*touched)) return pointers && pointers->IsOwnTool(touched);
    if (!top || !(top->modal || event.pointer == PointerId::Keys)) return true;
    if (!top->modal && !top->backButton && touched && IsTypedInto(*touched)) return true;
    if (touched && touched->GetAbove<SelectionKeeper>()) return true; // the on-screen keys for a field of the panel
    return touched && (touched == &top->GetObject() || touched->IsBelow(top->GetObject()));
}

} // namespace lumora
