#pragma once

#include "engine/scene/Object.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// An extra button of a description or a question.
struct QuestionButton {
    /// What it says while its element is stopped, and while that plays or shows.
    std::string startname, stopname;
    /// "playaudio" or "showimage".
    std::string type;
    /// Of the element.
    std::string id;
};

/// Fills the layout of its object with extra buttons, and hides it while there are none.
class ButtonCreator : public Component {
public:
    void Init(const std::vector<QuestionButton>& questionButtons);
    /// Those that a description lists as `{"buttons": {"button0": {...}, ...}}`, up to three.
    void Init(std::string_view description);
    /// What is left of such a description to read.
    static std::string WithoutButtons(std::string description);
};

} // namespace lumora
