#include "tour/CircleGuard.h"

#include "engine/base/Clock.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "state/tour/NodeState.h"

#include <fmt/format.h>

namespace lumora {

bool CircleGuard::AllowsChange() {
    constexpr int mostUnseen = 12;
    constexpr double glimpse = 0.1;
    if (StateManager::fadeState == FadeState::Visible && Time::Now() - lastChange > glimpse) unseenChanges = 0;
    if (++unseenChanges <= mostUnseen) {
        lastChange = Time::Now();
        return true;
    }
    if (unseenChanges == mostUnseen + 1) {
        EventManager::onAuthorError(fmt::format("Node \"{}\" leads on in a circle", NodeState::currentNodeId));
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Place/CircleText"),
                                 LanguageTools::GetTranslation("Place/CircleTitle"));
    }
    return false;
}

} // namespace lumora
