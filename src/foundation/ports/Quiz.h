#pragma once

#include "engine/scene/Object.h"
#include "foundation/ports/Port.h"

#include <string_view>

namespace lumora {

enum class QuestionMode { None, MultipleChoice, Locate, YesNo, Order, Text, Number, Settings };

/// What the rest of the house asks and tells the quiz.
class Quiz : public Port<Quiz> {
public:
    virtual QuestionMode ActiveQuestionMode() const { return QuestionMode::None; }
    virtual bool IsQuestionElement(const Object& /*element*/) const { return false; }
    virtual bool HidesPolyTitles() const { return false; }
    /// False when the quiz has no question for it.
    virtual bool OpenQuestion(Object& /*hotspot*/) { return false; }
    /// The way back; false when none is open.
    virtual bool CloseQuestion() { return false; }
    /// The tour that is on its way begins anew: nobody goes on where its quiz was broken off.
    virtual void ForgetProgress() {}
    virtual void SelectPoly(Object& /*polygon*/) {}
    virtual void ShowKeyboard(Object& /*inputField*/, std::string_view /*type*/) {}
};

} // namespace lumora
