#pragma once

#include "engine/base/Workers.h"
#include "engine/scene/Component.h"
#include "ui/dialogs/DialogPanel.h"

#include <string>
#include <vector>

namespace lumora {

/// The first screens of Brightvault, in place of the menu of tours: people sign in, then choose a scenario. A scenario
/// is a subfolder of the tour folder that holds a tour.
class BrightvaultGallery : public Component {
public:
    void Awake() override;
    void Update() override;
    /// Somebody may have put another scenario there meanwhile.
    void OnFocus(bool focused) override;

    void ShowLogin();
    void TogglePassVisibility();
    /// Signs in with the name and the password in the fields. The panel stays open until they are right.
    void DoLogin();
    /// Starts the chosen scenario.
    void RunScenario();

private:
    void BuildLogin();
    void BuildScenario();
    Routine Begin();
    Routine CheckLogin();
    void Refuse(std::string_view reason);
    void SignIn();
    /// Reads the folder again and keeps the choice.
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
