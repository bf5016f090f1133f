#pragma once

#include "engine/base/Event.h"

namespace lumora {

enum class AppState { Splash, Menu, Tour };
enum class TourLoadPhase { Idle, LoadingXml, ParsingData, LoadingPanorama, LoadingExtras, LoadingNodes };
enum class FadeState { Visible, FadingToBlack, Black, FadingFromBlack };

/// A value that tells its listeners (old, new) when it really changes. When they are called, the new value is already
/// in place.
template <class T> class Watched {
public:
    explicit Watched(T value) : value(value) {}
    operator T() const { return value; }
    Watched& operator=(T next) {
        if (next == value) return *this;
        T old = value;
        value = next;
        onChanged.Invoke(old, next);
        return *this;
    }
    Event<T, T> onChanged;

private:
    T value;
};

/// What the user looks at, how far the tour has loaded, and where the black overlay stands.
class StateManager {
public:
    static inline Watched<AppState> appState{AppState::Splash};
    static inline Watched<TourLoadPhase> tourLoadPhase{TourLoadPhase::Idle};
    static inline Watched<FadeState> fadeState{FadeState::Black};

    static bool IsSplash() { return appState == AppState::Splash; }
    static bool IsMenu() { return appState == AppState::Menu; }
    static bool IsTour() { return appState == AppState::Tour; }
    static bool IsLoadingTourXml() { return tourLoadPhase == TourLoadPhase::LoadingXml; }
    /// Whether the view is black, or fading to black.
    static bool IsFaded() { return fadeState == FadeState::FadingToBlack || fadeState == FadeState::Black; }

    /// As at the start of the program, without listeners. For tests.
    static void Reset();
};

} // namespace lumora
