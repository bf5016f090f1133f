#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <vector>

namespace lumora {

/// Shows a term of LanguageTools in the label beside it, in whichever language the user has.
class LocalizedText : public Component {
public:
    void OnEnable() override;
    void Update() override;

    void SetTerm(std::string newTerm, std::vector<std::string> newArguments = {});
    /// The text names values, such as "{[LOCALIP]}", that may change while it is shown.
    bool followsValues = false;

private:
    void Show();
    std::string term;
    std::vector<std::string> arguments;
};

} // namespace lumora
