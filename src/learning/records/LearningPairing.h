#pragma once

#include "learning/records/Cmi5Launch.h"
#include "ui/dialogs/DialogPanel.h"

namespace lumora {

/// Connects this device to a learner's course. Its panel shows a code, which the learner types on the platform, until
/// the platform answers with a launch or the panel is closed.
class LearningPairing : public Component {
public:
    explicit LearningPairing(std::string platformUrl) : platformUrl(std::move(platformUrl)) {}
    void Show();

    /// Raised when all of the platform's documents for the launch have been read.
    Event<const Cmi5Launch&> onPaired;

private:
    void BuildPanel();
    void ShowCode(const std::string& code);
    Routine Pair();
    /// `reply` stays null when the code has expired.
    Routine AwaitLearner(std::string code, Json& reply);
    Routine CompleteLaunch(Cmi5Launch& launch);
    Pending<HttpResponse> Ask(const std::string& form) const;

    std::string platformUrl;
    Ref<DialogPanel> panel;
    Ref<Label> codeLabel;
    Ref<Ring> timeLeft;
    RoutineHandle pairing;
};

} // namespace lumora
