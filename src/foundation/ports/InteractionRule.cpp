#include "foundation/ports/InteractionRule.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"

namespace lumora {

bool IsInteractionAllowed(const Object& element) {
    SessionStatus session = GuidedSession::Get().Status();
    if (!session.available || !session.joined || !session.locked || session.repeating) return true;
    bool questionOpen =
        Customization::Get().appQuestionSettings.allowQuestionsWhenControlled && Quiz::Get().IsQuestionOpen();
    if (questionOpen && Quiz::Get().IsQuestionElement(element)) return true;
    Log::Warning("[IsInteractionAllowed] Element is not allowed when controlled: {}", element.Name());
    return false;
}

} // namespace lumora
