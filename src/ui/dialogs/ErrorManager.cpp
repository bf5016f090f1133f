#include "ui/dialogs/ErrorManager.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/ColourText.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogVeil.h"

namespace lumora {

ErrorManager& ErrorManager::Build(Object& parent) {
    Rectangle& canvas = PanelCanvas::Create("Messages", Look::ScreenOrder::Message, &parent);
    // A message nearly fills the width of a phone.
    canvas.Get<PanelCanvas>()->uprightWidth = 528;
    DialogVeil::AddTo(canvas);
    auto& manager = canvas.GetObject().Add<ErrorManager>();
    auto& colours = Customization::Get().colorSettings;

    DialogPanel& panel = DialogPanel::Create("ErrorDialog", canvas, {}, {});
    panel.Get<Plate>()->SetTint(colours.dialogErrorBackground);
    panel.title->SetTint(colours.dialogErrorTitle);
    panel.message->GetLabel().SetTint(colours.dialogErrorText);
    Rectangle& top = *panel.title->GetObject().Parent()->Get<Rectangle>();
    manager.badge = Look::AddBadge("Badge", top, Look::Icon::failed, colours.dialogErrorTitleBackground);
    manager.badge.place->GetObject().SetSiblingIndex(0);

    manager.cancelButton = panel.AddButton("CancelButton", "Dialog/Cancel");
    manager.okButton = panel.AddButton("OKButton", "Dialog/OK", true);
    panel.onButton.Add(manager, [&manager](auto& button) { button == "OKButton" ? manager.OK() : manager.Cancel(); });
    manager.panel = panel;
    return manager;
}

void ErrorManager::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourStart.Add(*this, [this] { WithdrawThoseOfPlaces(); });
    EventManager::onTourNodeChanged.Add(*this, [this](auto&, auto&) {
        if (!NodeState::cameBack) WithdrawThoseOfPlaces();
    });
}

void ErrorManager::ShowError(std::string_view msg, std::string_view title, float timeout, std::function<void()> onOk,
                             std::function<void()> onCancel, std::string_view color) {
    ShowError({.title = std::string(title),
               .text = std::string(msg),
               .timeout = timeout,
               .onOk = std::move(onOk),
               .onCancel = std::move(onCancel),
               .color = std::string(color)});
}

void ErrorManager::ShowError(ErrorMessage message) {
    constexpr size_t longest = 1200;
    std::string& text = message.text;
    auto* manager = Instance();
    if (!manager || !manager->Enabled())
        return Log::Info("[ErrorManager ShowError] ErrorManager not enabled, ignoring: {} {}", message.title, text);
    Log::Info("[ErrorManager ShowError] {} {}", message.title, text);
    if (LengthUtf16(text) > longest) text = CutUtf16(text, longest) + "\n\n... (message truncated)";
    manager->QueueError(std::move(message));
}

void ErrorManager::QueueError(ErrorMessage message) {
    messageQueue.push_back(std::move(message));
    if (!currentMessage) ShowNext();
}

void ErrorManager::ShowNext() {
    if (messageQueue.empty()) return;
    currentMessage = std::move(messageQueue.front());
    messageQueue.pop_front();
    const ErrorMessage& message = *currentMessage;
    // The two colour names that the program itself uses have their colours in the look.
    Colour colour = Customization::Get().colorSettings.dialogErrorTitleBackground;
    if (!message.color.empty() && message.color != "red")
        colour = message.color == "blue" ? Look::edge : GetColorFromString(message.color);
    badge.SetColour(colour);
    // Red is for failures; other colours are for news.
    bool failed = colour.r > std::max(colour.g, colour.b);
    badge.icon->SetText(failed ? Look::Icon::failed : Look::Icon::text);
    panel->SetTexts(failed && message.title.empty() ? "Dialog/Failed" : message.title, message.text);
    Look::SetWords(*okButton.label, message.okText);
    Look::SetWords(*cancelButton.label, message.cancelText);
    cancelButton.place->GetObject().SetActive(message.onCancel != nullptr);
    panel->Open();
    ButtonSounds::onMessage();
    if (message.timeout > 0) timeIsOver = After(message.timeout, [this] { CloseOrNext(); });
}

/// Runs the function for a button. Messages that it shows come after those that wait already.
void ErrorManager::Answer(std::function<void()> ErrorMessage::*callback) {
    if (!currentMessage) return;
    currentMessage->ofPlace = false; // a second try opens a place, which must not withdraw this message
    if (auto answer = std::move((*currentMessage).*callback)) Guarded("[ErrorManager]", answer);
    CloseOrNext();
}

void ErrorManager::CancelAll() {
    for (size_t left = messageQueue.size() + size_t(IsShowing()); left > 0; left--) Cancel();
}

void ErrorManager::WithdrawThoseOfPlaces() {
    std::erase_if(messageQueue, [](auto& message) { return message.ofPlace; });
    if (currentMessage && currentMessage->ofPlace) CloseOrNext();
}

void ErrorManager::CloseAll() {
    WithdrawThoseOfPlaces();
    CancelAll();
}

void ErrorManager::CloseOrNext() {
    timeIsOver.Stop();
    currentMessage.reset();
    panel->Close();
    ShowNext();
}

} // namespace lumora
