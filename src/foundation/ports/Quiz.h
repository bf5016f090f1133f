#pragma once

#include "engine/scene/Object.h"
#include "foundation/ports/Port.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What the rest of the program asks and tells the quiz.
class Quiz : public Port<Quiz> {
public:
    virtual bool IsQuestionOpen() const { return false; }
    /// The object that shows the open question; null when none is open.
    virtual const Object* AskingObject() const { return nullptr; }
    /// The open question is answered with areas of the node: a click chooses one.
    virtual bool AsksForAreas() const { return false; }
    virtual bool IsQuestionElement(const Object& /*element*/) const { return false; }
    /// Whether the element opens a question again that the guide who leads this user still has open: the user has
    /// answered it wrongly, and has tries left.
    virtual bool MayTryAgain(const Object& /*element*/) const { return false; }
    virtual bool HidesPolyTitles() const { return false; }
    /// False when the quiz has no question for this hotspot.
    virtual bool OpenQuestion(Object& /*hotspot*/) { return false; }
    /// Leaves the question; false when none is open.
    virtual bool CloseQuestion() { return false; }
    /// Calls `leave`, in which the user may leave the tour for good: its quiz then ends, and begins anew the next time.
    /// So do those of `earlierTours`.
    virtual void GiveUp(const std::function<void()>& leave, const std::vector<std::string>& /*earlierTours*/ = {}) {
        leave();
    }
    /// For the next visitor, where the open tour stays: its quiz ends with its report, and begins anew. So do those of
    /// `earlierTours`.
    virtual void BeginAnew(const std::vector<std::string>& /*earlierTours*/) {}
    /// Whether answers are lost when the tour begins anew: this user's, or those of users whom this one leads.
    virtual bool HasAnswersToLose() const { return false; }
    virtual void SelectPoly(Object& /*polygon*/) {}
    virtual void ShowKeyboard(Object& /*inputField*/, std::string_view /*type*/) {}
};

} // namespace lumora
