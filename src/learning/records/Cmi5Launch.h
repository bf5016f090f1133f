#pragma once

#include "engine/base/Json.h"
#include "engine/net/Http.h"

#include <nlohmann/json.hpp>

namespace lumora {

/// The data that a learning platform gives for a code: a session for a learner in an activity. None of them may be
/// logged.
struct Cmi5Launch {
    /// An id of our own.
    std::string id;
    /// The address with its last "/".
    std::string endpoint;
    std::string token, registration, activityId;
    Json actor;
    /// The address that gives out the token, once, if the token did not come with the launch.
    std::string fetch;

    Json contextTemplate = Json::object();
    /// "Normal"; in "Browse" and "Review" nothing counts.
    std::string launchMode = "Normal";
    std::optional<double> masteryScore;
    /// "on", "off", or none.
    std::string audioPreference;
    /// The platform no longer accepts the token.
    bool expired = false;

    /// Reads a platform's answer, or the result of ToJson. Throws a sentence that names a missing or unsafe value.
    static Cmi5Launch Read(const Json& reply);
    /// Read the platform's documents with these names.
    void ReadToken(const Json& fetched);
    void ReadLaunchData(const Json& data);
    Json ToJson() const;

    /// A key for the learner's course: the same in all its launches, and valid in a file's name.
    std::string CourseKey() const;
    /// Keys for the learner, which does not tell who it is, and for the activity, whatever its registration.
    std::string LearnerKey() const;
    std::string ActivityKey() const;
    /// A request for a resource below the endpoint.
    HttpRequest Request(const std::string& resource) const;
};

} // namespace lumora
