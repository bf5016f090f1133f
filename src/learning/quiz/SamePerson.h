#pragma once

#include "engine/scene/Component.h"

#include <functional>
#include <optional>
#include <string>

namespace lumora {

class AnyPreference;
class DialogPanel;

/// Asks whose the answers so far are when a name is given after them, be it the first one or another, or when somebody
/// connects to a course. Names can't tell a correction from the next person: a family shares one, and there are "Team
/// 1" and "Team 2". Until the question is answered, nothing has changed.
class SamePerson : public Component, public Singleton<SamePerson> {
public:
    void Awake() override;
    void OnDestroy() override;

    /// Gets whether it is the same person; nothing when the question was put away, and all shall stay as it was.
    using Decide = std::function<void(std::optional<bool> same)>;
    /// Where nobody can be asked, it is the same person.
    void Ask(Decide newDecide);
    bool IsAsking() const;
    /// Answers the question for somebody who can't.
    void Answer(std::optional<bool> same);
    /// Puts the question away.
    void Withdraw() { Answer({}); }

private:
    bool MayRename(AnyPreference& preference, const std::string& typed);

    Ref<DialogPanel> panel;
    Decide decide;
};

} // namespace lumora
