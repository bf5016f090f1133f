#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <vector>

namespace lumora {

/// Shows a term of LanguageTools in the label beside it, in whichever language the user has.
class LocalizedText : public Component {
public:
    void OnEnable() override;

    void SetTerm(std::string newTerm, std::vector<std::string> newArguments = {});
    /// Reads the term again: a value in its text may have changed.
    void Show();

private:
    std::string term;
    std::vector<std::string> arguments;
};

} // namespace lumora
