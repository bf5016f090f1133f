#pragma once

#include "engine/net/Http.h"
#include "engine/scene/Component.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

class NextTour;

/// The tour with which visitors begin, and what happens where it doesn't open. The session opens it.
class FirstTour : public Component {
public:
    /// `given` is this start's own tour, if it has one: it comes before the edition's.
    explicit FirstTour(std::string given = {}) : given(std::move(given)) {}
    void Awake() override;
    /// Whether the edition, a server or the device's settings file names a tour for the start.
    static bool IsNamed();

    /// Opens the first tour. Where none was given, the edition decides between a tour of its own and the menu. Call
    /// this once, when the view is dark.
    void Begin();
    /// A visitor has chosen this tour in the menu: from now on it is the first one, unless one is named for the start.
    void Take(const Address& tour) { chosen = tour; }
    /// A newer version at this address has replaced the files of the open tour.
    void TakeNewVersion(std::string_view address);
    /// As Navigator::BeginAnew: begins with the tour that is named for the start, else with the one that was chosen in
    /// the menu. Where it can't be read, the open one goes to its own start; from the menu it is tried until it opens.
    void BeginAnew(std::function<bool()> asksForVisitors);

private:
    Routine AutoStartRoutine();
    /// The tour with which visitors begin. Where there is no such tour, the open one; else empty.
    Address Choose() const;
    void TryUntilOpen();
    /// For a tour that stays open, since the first one can't be read: its next visitor gets nothing of the one before.
    static void EndVisit();
    static void ReturnToStart();

    std::string given;
    /// The tour that was last opened from the menu.
    Address chosen;
    /// The question of the last BeginAnew.
    std::function<bool()> nobodyCame;
    Ref<NextTour> next;
};

} // namespace lumora
