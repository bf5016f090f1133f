#pragma once

#include "engine/base/Workers.h"
#include "engine/scene/Component.h"
#include "ui/dialogs/DialogPanel.h"

#include <string>
#include <vector>

namespace lumora {

/// The first screens of Brightvault: people sign in, then choose a scenario. That is a folder of the folder for tours
/// which holds a tour. They stand in the place of the menu of tours.
class BrightvaultGallery : public Component {
public:
    void Awake() override;

    /// When the splash is over.
    void ShowLogin();
    void TogglePassVisibility();
    /// With what stands in the fields. Until that is right, the panel stays.
    void DoLogin();
    /// The one that is chosen.
    void RunScenario();

private:
    void BuildLogin();
    void BuildScenario();
    Routine CheckLogin();
    void Refuse(std::string_view reason);
    void SignIn();
    /// Looks into the folder again; what was chosen stays chosen.
    void ListScenarios();
    void ShowScenarios(const std::vector<std::string>& folders);
    std::string ChosenScenario() const;
    void ChoiceChanged();

    bool signedIn = false;
    Ref<VRInputField> usernameInput, passwordInput;
    Ref<Label> statusText;
    Ref<Rectangle> togglesHolder;
    Look::ButtonParts showPassword, signInButton, startButton;
    RoutineHandle checking;
    Pending<JobResult<std::vector<std::string>>> listing;
};

} // namespace lumora
