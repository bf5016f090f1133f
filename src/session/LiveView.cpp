#include "session/LiveView.h"

namespace lumora {

LiveView::LiveView() = default;

void LiveView::Awake() {
    if (Claim(*this)) SetEnabled(false); // until there is a session
}

bool LiveView::ViewUser(PlayerScript* targetPlayer) {
    viewingPlayer = targetPlayer;
    return targetPlayer != nullptr;
}

void LiveView::StopViewing(bool) { viewingPlayer = nullptr; }

void LiveView::SendClick(std::string_view, std::string_view, std::string_view, std::string_view, std::string_view) {}
void LiveView::SendVideoSync(const Component&, std::string_view, bool, double) {}

} // namespace lumora
