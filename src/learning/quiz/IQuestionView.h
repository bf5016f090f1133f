#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// What the quiz and a tour's scripts ask of whoever shows the open question: the player's dialog, or the skin.
class IQuestionView : public Component {
public:
    virtual bool IsResultVisible() const = 0;
    /// An answer has been given since it opened. Its script may still be on the way to the result.
    virtual bool IsAnswered() const = 0;
    /// Without a text, the reply to the answer just given; without that either, the question ends.
    virtual void ShowResult(std::string text) = 0;
    /// The question ends with it.
    virtual void CloseResult() = 0;
    /// Scores what stands chosen or typed now. What comes of it is shown once it is on the disk.
    virtual void ConfirmAnswer() = 0;
    virtual void CancelQuestion() = 0;
};

} // namespace lumora
