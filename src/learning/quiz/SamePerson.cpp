#include "learning/quiz/SamePerson.h"

#include "engine/scene/World.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/TypedChange.h"
#include "foundation/preferences/UserName.h"
#include "learning/quiz/QuizManager.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {

void SamePerson::Awake() {
    if (!Claim(*this)) return;
    TypedChange::mayApply = [this](AnyPreference& preference, const std::string& typed) {
        return MayRename(preference, typed);
    };
}

void SamePerson::OnDestroy() {
    if (Instance() == this || !Instance()) TypedChange::mayApply = {};
}

/// The field has kept what was typed.
static void ShowNameThatHolds(const AnyPreference& preference) {
    for (VRInputField* field : World::Get().All<VRInputField>())
        if (field->preference == &preference) field->SetText(preference.Text(), false);
}

/// Whether the name in the settings may change at once.
bool SamePerson::MayRename(AnyPreference& preference, const std::string& typed) {
    // A name that is still being typed when the program ends is kept, too, and the quiz is over by then.
    QuizManager* quiz = QuizManager::Instance();
    if (UserNameWith(&preference, typed) == GetUserName() || !quiz) return true;
    auto rename = [&preference, typed](std::optional<bool> same) {
        if (!same) return ShowNameThatHolds(preference);
        QuizManager::The().Rename(*same, [&] { preference.SetText(typed); });
    };
    quiz->HasAnswersOfSettingsUser() ? Ask(rename) : rename(true);
    return false;
}

void SamePerson::Ask(Decide newDecide) {
    if (!panel && DialogManager::Instance()) {
        panel = DialogManager::GetDialog("SamePerson");
        if (panel)
            panel->onButton.Add(*this, [this](const std::string& button) {
                Answer(button == "Cancel" ? std::nullopt : std::optional(button == "Same"));
            });
    }
    Withdraw();
    if (!panel) return newDecide(true);
    decide = std::move(newDecide);
    DialogManager::The().ShowDialog("SamePerson");
}

bool SamePerson::IsAsking() const { return decide && panel && panel->IsOpen(); }

void SamePerson::Answer(std::optional<bool> same) {
    auto answered = std::exchange(decide, nullptr);
    if (!answered) return;
    if (panel) panel->Close();
    answered(same);
    if (same == false) EventManager::onNextVisitor(true);
}

} // namespace lumora
