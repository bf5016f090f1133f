#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The part of the quiz in a tour's scripts and skin: the commands "quiz.…" and "showresult", and the variables
/// "lumo_quiz_…".
class QuizScripting : public Component {
public:
    void Awake() override;
    void OnDestroy() override;
};

} // namespace lumora
