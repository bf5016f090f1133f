#include "ui/dialogs/ViewMessage.h"

#include "engine/base/Log.h"
#include "foundation/ports/EventManager.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

namespace lumora {

void ViewMessage::Build() {
    Rectangle& canvas = PanelCanvas::Create("ViewMessage", Look::ScreenOrder::Menu + 1);
    canvas.GetObject().Add<CanvasGroup>().blocksRays = false;
    auto& message = canvas.GetObject().Add<ViewMessage>();
    Rectangle& panel = Look::AddPanelColumn("Panel", canvas, 480);
    TextStyle style = Look::text;
    style.maxLines = 12;
    style.tags = false;
    message.text = Look::AddText("Text", panel, {}, style);
    message.panel = panel.GetObject();
    message.panel->Add<CanvasGroup>();
    message.panel->SetActive(false);
}

void ViewMessage::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) { ShowWaiting(); });
}

void ViewMessage::SetMessageAfterLoad(std::string_view message, float seconds) {
    auto* self = Instance();
    if (!self || message.empty()) return;
    if (!self->messageAfterLoad.empty()) self->messageAfterLoad += '\n';
    self->messageAfterLoad += message;
    self->messageAfterLoadDuration = seconds;
}

void ViewMessage::ShowMessageAfterLoad(std::string_view message, float seconds) {
    SetMessageAfterLoad(message, seconds);
    if (auto* self = Instance()) self->ShowWaiting();
}

void ViewMessage::Hide() {
    auto* self = Instance();
    if (!self || !self->leaving.Running()) return;
    self->leaving.Stop();
    CanvasGroupFader::HidePanel(*self->panel);
}

void ViewMessage::Hide(std::string_view message) {
    if (auto* self = Instance(); self && self->text->Text().find(message) != std::string::npos) Hide();
}

void ViewMessage::ShowWaiting() {
    if (messageAfterLoad.empty()) return;
    Log::Info("[ViewMessage] {}", messageAfterLoad);
    text->SetText(std::exchange(messageAfterLoad, {}));
    Get<PanelCanvas>()->Recentre();
    CanvasGroupFader::ShowPanel(*panel);
    leaving.Stop();
    leaving = After(messageAfterLoadDuration, [this] { CanvasGroupFader::HidePanel(*panel); });
}

} // namespace lumora
