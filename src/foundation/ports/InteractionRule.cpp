#include "foundation/ports/InteractionRule.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"

#include <algorithm>
#include <vector>

namespace lumora {

static std::vector<Ref<Object>> openedHere;

bool GuideHoldsControls() {
    SessionStatus session = GuidedSession::Get().Status();
    return session.available && session.joined && session.locked && !session.host;
}

bool IsWithheld(const Object& element) {
    SessionStatus session = GuidedSession::Get().Status();
    if (session.repeating) return false;
    if (session.viewing) return true;
    if (!GuideHoldsControls()) return false;
    bool mayAnswer = Customization::Get().appQuestionSettings.allowQuestionsWhenControlled;
    const Quiz& quiz = Quiz::Get();
    return !mayAnswer || !(quiz.IsQuestionOpen() ? quiz.IsQuestionElement(element) : quiz.MayTryAgain(element));
}

bool IsInteractionAllowed(const Object& element) {
    if (!IsWithheld(element)) return true;
    Log::Warning("[IsInteractionAllowed] Element is not allowed when controlled: {}", element.Name());
    return false;
}

void NoteOpened(Object& opened) {
    std::erase_if(openedHere, [&](auto& other) { return !other || other == &opened; });
    if (GuidedSession::Unsent::Now() != GuidedSession::Reach::Repeated) openedHere.emplace_back(opened);
}

bool IsOpenHereAlone(const Object& object) {
    auto isAround = [&](auto& opened) { return opened && (&object == opened.Get() || object.IsBelow(*opened)); };
    return std::ranges::any_of(openedHere, isAround) && GuideHoldsControls();
}

bool IsOnlyRead(const Object& object) { return GuideHoldsControls() && IsWithheld(object) && !IsOpenHereAlone(object); }

} // namespace lumora
