#pragma once

#include "engine/scene/Routine.h"
#include "services/server/ApiClient.h"
#include "services/server/Form.h"

#include <pugixml.hpp>

namespace lumora {

/// The older interface of the edition's server: a form with the device's data, answered by XML with settings for this
/// device. Used only while the signed one is off. Main thread only.
class ConnectOrvex {
public:
    /// Posts the form for an action, such as "GetFeatured", and applies the device's settings in the answer. The caller
    /// reads the lists of tours from it.
    static Routine GetClientData(std::string action, ApiResponse& answer);
    /// Values that identify the viewer stay empty without consent.
    static Form GetPostForm(std::string content, std::string type, int level);

    /// Whether the last answer has been applied, and when it was requested.
    static inline bool clientDataLoaded = false;
    static inline double clientDataStartTime = 0;
    /// The start tour could not be opened: another tour may be opened instead.
    static inline bool startTourFailed = false;

private:
    /// Applies an answer. When the text is not one of the server's, nothing changes and the reason is returned.
    static std::string ClientDataReceived(const std::string& reply);
    static void ApplyClientData(const pugi::xml_node& data);
    static void ApplyStartTour(const std::string& address);
    static void ApplyCustomTours(const std::string& address);
    static void ApplyTexts(const pugi::xml_node& easyUrl);
};

} // namespace lumora
