#pragma once

#include "ui/dialogs/DialogPanel.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// Asks users whether their data may be stored, keeps the answer, and sends it to the server. When the edition requires
/// consent, nothing starts before it is given, and a user who refuses leaves the program.
class PrivacyManager : public Component, public Singleton<PrivacyManager> {
public:
    /// Also connects the dialog "Privacy". Does nothing in an edition that does not ask. Call this after the dialogs
    /// are made.
    static void Build();
    void Awake() override;
    void Start() override;

    /// Can be called at any time, so that users can change their answer.
    void OpenPrivacyDialog();
    /// The page with the policy, in the user's language if there is one.
    static std::string GetPolicyUrl();

private:
    void BuildDialog();
    void BuildChoice(Rectangle& panel);
    void AddToTourMenu();
    void ShowPolicy(bool on);
    void UpdateTexts();
    void FollowChoice();
    void Confirm(bool granted);
    void Reject();

    Ref<DialogPanel> dialog;
    Ref<Rectangle> page;
    Ref<Label> openText, consentText, toggleText, rejectText, acceptText;
    Ref<VRButton> accept;
};

} // namespace lumora
