/*
 * Waits on the old station's port for a datagram and then shows a warning, at most once for each
 * listener. The preference opens and closes the socket, and the dialog's switch writes that
 * preference, so ticking it also ends the listening.
 */
#include "session/joining/LegacyRemoteListener.h"

#include "engine/base/Log.h"
#include "engine/ui/Toggle.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Preferences.h"
#include "session/RemoteControl.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {

static constexpr const char* warningDialog = "RemoteUpdate";

void LegacyRemoteListener::Start() {
    if (LumoraConfig::Get().viewerMode == ViewerMode::Server) return SetEnabled(false);
    if (DialogPanel* dialog = DialogManager::GetDialog(warningDialog))
        if (auto* notAgain = dialog->GetObject().GetBelow<Toggle>(true))
            notAgain->onChanged.Add(*this, DontShowAgainToggle);
    preferences.legacyRemoteWarning.Follow(*this, [this](bool warns) {
        // After the dialog was shown, this stays closed even if the user clears the switch again.
        if (warns && !dialogShown) return StartListener();
        socket.Close();
        listening = false;
    });
}

void LegacyRemoteListener::StartListener() {
    std::string error;
    // Keeps a repeated notice of the preference from opening the socket twice.
    if (listening) return;
    listening = socket.Open(legacyPort, &error);
    if (!listening) Log::Info("[LegacyRemoteListener StartListener] Port {}: {}", legacyPort, error);
}

void LegacyRemoteListener::Update() {
    auto knock = listening ? socket.Receive(0) : std::nullopt;
    // Whoever takes part in a session has a station that works: then anybody could have sent this.
    if (!knock || RemoteControl::isAvailable) return;
    Log::Info("[LegacyRemoteListener Update] An old station at {} looks for this device", knock->address);
    dialogShown = true;
    socket.Close();
    listening = false;
    Dialogs::Get().ShowDialog(warningDialog, {}, {});
}

void LegacyRemoteListener::DontShowAgainToggle(bool dontShow) { preferences.legacyRemoteWarning.Set(!dontShow); }

} // namespace lumora
