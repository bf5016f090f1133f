#pragma once

#include "learning/records/Cmi5Launch.h"
#include "ui/dialogs/DialogPanel.h"

namespace lumora {

/// Connects this device to a learner's course: its panel shows a code, which the learner types on the platform, until
/// the platform answers with a launch or the panel is closed.
class LearningPairing : public Component {
public:
    explicit LearningPairing(std::string platformUrl) : platformUrl(std::move(platformUrl)) {}
    void Show();

    /// All that the platform has to say about it has been read.
    Event<const Cmi5Launch&> onPaired;

private:
    void BuildPanel();
    void ShowCode(const std::string& code);
    Routine Pair();
    /// Leaves `reply` null when the code has run out.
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
