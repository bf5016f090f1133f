#pragma once

#include "engine/scene/Routine.h"
#include "services/server/ApiClient.h"
#include "services/server/Form.h"

#include <pugixml.hpp>

namespace lumora {

/// The older interface of the edition's server: a form that says who asks, answered by XML with what the server sets
/// for this device. Only used while the signed one is off. Main thread only.
class ConnectOrvex {
public:
    /// Posts the form for an action, such as "GetFeatured", and applies what the answer says to this device. The lists
    /// of tours in it are the caller's.
    static Routine GetClientData(std::string action, ApiResponse& answer);
    /// What tells who the viewer is stays empty without their consent.
    static Form GetPostForm(std::string content, std::string type, int level);

    /// Whether the last answer has been applied, and when it was asked for.
    static inline bool clientDataLoaded = false;
    static inline double clientDataStartTime = 0;
    /// The tour that was to begin did not: another one may begin in its place.
    static inline bool startTourFailed = false;

private:
    /// Gives the reason when it is no answer of the server, and nothing changes then.
    static std::string ClientDataReceived(const std::string& reply);
    static void ApplyClientData(const pugi::xml_node& data);
    static void ApplyStartTour(const std::string& address);
    static void ApplyCustomTours(std::string address);
    static void ApplyTexts(const pugi::xml_node& easyUrl);
};

} // namespace lumora
