#pragma once

#include "engine/scene/Object.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// An extra button of a description or a question.
struct QuestionButton {
    /// The labels of the button while its element is stopped, and while the element plays or shows.
    std::string startname, stopname;
    /// "playaudio" or "showimage".
    std::string type;
    /// The id of the element.
    std::string id;
};

/// Fills the layout of its object with extra buttons, and hides it while there are none.
class ButtonCreator : public Component {
public:
    /// Buttons that are there already, for the same elements, only get their new labels: what they play goes on.
    void Init(const std::vector<QuestionButton>& questionButtons);
    /// Makes up to three buttons, which a description lists as `{"buttons": {"button0": {...}, ...}}`. They are those
    /// of its translation, if that has any.
    void Init(const std::string& description);
    /// The description without that list, as viewers read it.
    static std::string WithoutButtons(std::string description);
};

} // namespace lumora
