#pragma once

#include "ui/dialogs/DialogPanel.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// Asks the user whether their data may be stored, keeps the answer, and tells the server. Where the edition requires
/// consent, nothing starts before it is given, and who refuses leaves the program.
class PrivacyManager : public Component, public Singleton<PrivacyManager> {
public:
    /// With the dialog "Privacy"; nothing in an edition that asks nobody. After the dialogs.
    static void Build();
    void Awake() override;
    void Start() override;

    /// At any time: the last answer can be changed there.
    void OpenPrivacyDialog();
    /// The page that holds the policy, in the user's language where there is one.
    static std::string GetPolicyUrl();

private:
    void BuildDialog();
    void BuildChoice(Rectangle& panel);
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
