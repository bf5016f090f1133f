#pragma once

#include "engine/base/Json.h"
#include "engine/net/Http.h"

#include <nlohmann/json.hpp>

namespace lumora {

/// What a learning platform grants for one code: one session of one learner in one activity. Nothing of it belongs in a
/// log.
struct Cmi5Launch {
    /// Ours.
    std::string id;
    /// With its last "/".
    std::string endpoint;
    std::string token, registration, activityId;
    Json actor;
    /// Where the token is given out, once, if it did not come along.
    std::string fetch;

    Json contextTemplate = Json::object();
    /// "Normal"; in "Browse" and "Review" nothing counts.
    std::string launchMode = "Normal";
    std::optional<double> masteryScore;
    /// "on", "off", or none.
    std::string audioPreference;
    /// The platform takes its token no more.
    bool expired = false;

    /// From a platform's answer, or from ToJson. Throws a sentence on what is missing or unsafe.
    static Cmi5Launch Read(const Json& reply);
    /// Each from the platform's document of that name.
    void ReadToken(const Json& fetched);
    void ReadLaunchData(const Json& data);
    Json ToJson() const;

    /// The same for all launches of a learner's course, and fit for a file's name.
    std::string CourseKey() const;
    /// For what stands below the endpoint.
    HttpRequest Request(const std::string& resource) const;
};

} // namespace lumora
