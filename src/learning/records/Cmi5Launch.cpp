#include "learning/records/Cmi5Launch.h"

#include "engine/base/Digests.h"
#include "engine/base/Random.h"
#include "engine/net/LocalAddress.h"

#include <fmt/format.h>

namespace lumora {

static void RequireOfLaunch(bool given, std::string_view what) {
    if (!given) throw Failed(Failure::Kind::WrongAnswer, fmt::format("its answer has no {}", what));
}

Cmi5Launch Cmi5Launch::Read(const Json& reply) {
    Cmi5Launch launch{.id = NewUuid()};
    Fill(reply, "endpoint", launch.endpoint);
    RequireOfLaunch(IsSafeAddress(launch.endpoint), "endpoint with https");
    if (!launch.endpoint.ends_with('/')) launch.endpoint += '/';
    Fill(reply, "registration", launch.registration);
    RequireOfLaunch(!launch.registration.empty(), "registration");
    Fill(reply, "activityId", launch.activityId);
    RequireOfLaunch(!launch.activityId.empty(), "activity");
    // The actor may be a text, as it is in the address of a launch: some platforms pass that on.
    if (const Json* actor = FindMember(reply, "actor"))
        launch.actor = actor->is_string() ? ParseJson(actor->get<std::string>()).value_or(Json()) : *actor;
    RequireOfLaunch(launch.actor.is_object(), "learner");

    if (FindMember(reply, "auth-token") || !Fill(reply, "fetch", launch.fetch))
        launch.ReadToken(reply);
    else
        RequireOfLaunch(IsSafeAddress(launch.fetch), "token at an address with https");
    return launch;
}

void Cmi5Launch::ReadToken(const Json& fetched) {
    Fill(fetched, "auth-token", token);
    // The token becomes a line in the header of requests.
    bool oneLine = std::ranges::none_of(token, [](unsigned char letter) { return letter < ' '; });
    RequireOfLaunch(!token.empty() && oneLine, "token");
}

void Cmi5Launch::ReadLaunchData(const Json& data) {
    const Json* context = FindMember(data, "contextTemplate");
    RequireOfLaunch(context && context->is_object(), "launch data");
    contextTemplate = *context;
    Fill(data, "launchMode", launchMode);
    if (const Json* score = FindMember(data, "masteryScore"); score && score->is_number())
        masteryScore = score->get<double>();
}

Json Cmi5Launch::ToJson() const {
    return {{"id", id},
            {"endpoint", endpoint},
            {"auth-token", token},
            {"registration", registration},
            {"activityId", activityId},
            {"actor", actor},
            {"contextTemplate", contextTemplate},
            {"launchMode", launchMode},
            {"masteryScore", masteryScore ? Json(*masteryScore) : Json()},
            {"expired", expired}};
}

std::string Cmi5Launch::CourseKey() const {
    return Sha256(WriteJson(Json::array({endpoint, registration, activityId}))).substr(0, 32);
}

std::string Cmi5Launch::LearnerKey() const { return Sha256(WriteJson(Json::array({endpoint, actor}))).substr(0, 16); }

std::string Cmi5Launch::ActivityKey() const {
    return Sha256(WriteJson(Json::array({endpoint, activityId}))).substr(0, 16);
}

HttpRequest Cmi5Launch::Request(const std::string& resource) const {
    return {.address = Address::OfProgram(endpoint + resource),
            .headers = {{"X-Experience-API-Version", "1.0.3"}, {"Authorization", "Basic " + token}},
            .timeout = 30};
}

} // namespace lumora
