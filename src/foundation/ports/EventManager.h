#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <map>
#include <string>

namespace lumora {

/// Events in tour and app. They carry texts, numbers and objects only.
class EventManager {
public:
    static inline Event<> onTourStart;
    static inline Event<const std::string& /*file*/, const std::string& /*path*/> onTourConfigLoaded;
    /// A tour did not open. The reason is the text that the user was shown.
    static inline Event<const std::string& /*reason*/> onTourFailed;
    static inline Event<> onTourImagesLoaded;
    static inline Event<const std::string& /*node*/, const std::string& /*targetPan*/> onTourBeforeNodeChanged;
    static inline Event<const std::string& /*node*/, const std::string& /*title*/> onTourNodeChanged;
    static inline Event<const std::string& /*node*/, const std::string& /*title*/> onTourExtrasLoaded;
    /// A node could not be shown; the reason is a sentence. The user has been told and is somewhere else.
    static inline Event<const std::string& /*node*/, const std::string& /*reason*/> onTourNodeFailed;
    static inline Event<> onTourFullscreenEnter, onTourFullscreenExit;
    static inline Event<> onTourTilesRequested, onTourTilesReady, onTourPlayerStateChanged;
    static inline Event<int> onTourVariableChanged;
    /// Gets the address, the title, what happened ("Open", "Close"), and seconds.
    static inline Event<const std::string&, const std::string&, const std::string&, float> onVideoEvent, onWebEvent;
    static inline Event<Object&, const std::string&> onWebViewMessage;
    static inline Event<> onGGInfoReady, onResetPanorama, onResetTour;
    static inline Event<> onMenuShown, onMenuVoid, onMenuClosed;
    static inline Event<bool> onGrayscaleChanged;
    /// Somebody else uses this device now: they have said so, or a public screen has begun anew. The quiz is saved or
    /// reported by now; whoever keeps anything else of a person forgets it. Who starts a tour again may be the same.
    static inline Event<bool /*saidSo*/> onNextVisitor;
    /// Something has opened before the picture that wants to be read or used: a panel, a medium, a page or a text.
    static inline Event<> onOpened;
    /// The medium that a mark has opened is seen or heard now, or has failed and the user has been told. Raised once
    /// for each.
    static inline Event<Object& /*what its opener has made*/, bool /*shown*/> onMediaShown;

    /// A mistake in a tour that its author should see.
    static inline Event<const std::string&> onAuthorError;
    /// An event for the statistics, with its values.
    static inline Event<const std::string&, const std::map<std::string, std::string>&> onAnalytics;

    /// Ends all listeners. For tests.
    static void Reset();
};

} // namespace lumora
