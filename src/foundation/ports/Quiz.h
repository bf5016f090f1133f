#pragma once

#include "engine/scene/Object.h"
#include "foundation/ports/Port.h"

#include <string_view>

namespace lumora {

/// What the rest of the program asks and tells the quiz.
class Quiz : public Port<Quiz> {
public:
    virtual bool IsQuestionOpen() const { return false; }
    /// The open question is answered with areas of the node: a click chooses one.
    virtual bool AsksForAreas() const { return false; }
    virtual bool IsQuestionElement(const Object& /*element*/) const { return false; }
    virtual bool HidesPolyTitles() const { return false; }
    /// False when the quiz has no question for this hotspot.
    virtual bool OpenQuestion(Object& /*hotspot*/) { return false; }
    /// Leaves the question; false when none is open.
    virtual bool CloseQuestion() { return false; }
    /// Makes the tour that is being loaded start its quiz from the beginning, instead of where it was broken off.
    virtual void ForgetProgress() {}
    virtual void SelectPoly(Object& /*polygon*/) {}
    virtual void ShowKeyboard(Object& /*inputField*/, std::string_view /*type*/) {}
};

} // namespace lumora
