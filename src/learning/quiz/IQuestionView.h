#pragma once

#include "engine/scene/Object.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Shows the open question: the player's dialog or the skin. The quiz and a tour's scripts use it through this class.
class IQuestionView : public Component {
public:
    virtual bool IsResultVisible() const = 0;
    /// Whether the question was answered since it opened. Its script may not have reached the result yet.
    virtual bool IsAnswered() const = 0;
    /// Whether the question can be read, but not answered.
    virtual bool IsReadOnly() const { return false; }
    /// Whether something was chosen, typed or moved since it opened.
    virtual bool HasInput() const { return false; }
    /// Chooses an answer as its user would: keys, ids of areas, or the text to type.
    virtual void Choose(const std::vector<std::string>& /*answer*/) {}
    /// Performs what another user has done while this question was open. What this device's user has begun to answer
    /// stays.
    virtual void Imitate(const std::function<void()>& action) { action(); }
    /// Takes the answer that the user has given who leads this device: `json` is that one's open question. It counts
    /// for all who have not answered themselves.
    virtual void TakeAnswer(std::string_view /*json*/) {}
    /// Whether that answer is still on its way, or the user is asked something before the own one is given.
    virtual bool AwaitsAnswer() const { return false; }
    /// Without a text, shows the reply to the answer just given. When there is none either, the question ends.
    virtual void ShowResult(std::string text) = 0;
    /// Also ends the question.
    virtual void CloseResult() = 0;
    /// The same when the program ends: what the question's scripts would do next, they do at once.
    virtual void Conclude() { CloseResult(); }
    /// Scores the answer that is chosen or typed now. The result is shown once the answer is saved.
    virtual void ConfirmAnswer() = 0;
    virtual void CancelQuestion() = 0;
    /// Leaves the question as its user does. While a guide holds this device, it is only put away: it stays the open
    /// question, which the guide's answer and a click on its mark bring back.
    virtual void Dismiss() { CancelQuestion(); }
    virtual bool IsPutAway() const { return false; }
};

} // namespace lumora
