#include "state/skin/BuiltInVariables.h"

#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/UserName.h"
#include "foundation/storage/PersonalData.h"
#include "foundation/values/TimeTexts.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

namespace {

/// A fact about the local user in a guided session.
std::function<std::string()> InSession(bool SessionStatus::*fact) {
    return [fact] {
        SessionStatus session = GuidedSession::Get().Status();
        return session.joined && session.*fact ? "True" : "False";
    };
}

} // namespace

std::vector<BuiltInVariable> BuiltInVariables() {
    constexpr auto Boolean = VariableType::Boolean;
    constexpr auto Number = VariableType::Number;
    constexpr auto Text = VariableType::Text;
    constexpr bool writable = false, readOnly = true;
    auto& config = LumoraConfig::Get();

    return {
        // Commands: writing one makes something happen.
        {"lumo_cmd_exit", Boolean, "false", writable},
        {"lumo_cmd_keypressed", Text, "", writable},
        {"vrscript", Text, "", writable},

        {"lumo_controller_triggerpressed", Boolean, "false"},
        {"lumo_controller_grippressed", Boolean, "false"},
        {"lumo_controller_primarypressed", Boolean, "false"},
        {"lumo_controller_secondarypressed", Boolean, "false"},
        {"lumo_controller_menupressed", Boolean, "false"},

        {"lumo_show_polygons", Boolean, "true", writable},
        {"lumo_polygon_mode_vr", Number, "-2", writable},
        {"lumo_polygon_mode_nonvr", Number, "-2", writable},
        {"lumo_polygon_border_width", Number, "0.04", writable},
        {"lumo_polygon_propagate", Boolean, "true", writable},

        {"lumo_is_app", Boolean, "true"},
        {"lumo_allow_tracking", Boolean, "true"},
        {"lumo_is_server", Boolean, config.viewerMode == ViewerMode::Server ? "true" : "false"},
        {"lumo_device_type", Text, std::string(NameOf<XRDeviceBrand>(config.buildForBrand))},
        {"lumo_device_id", Text, "", readOnly, [] { return PersonalData::SealForTour(AppInfo::userDeviceSerial); }},

        {"lumo_tour_start", Text, "", readOnly, [] { return GetDateTime(TourState::currentTourStart); }},
        {"lumo_tour_startdate", Text, "", readOnly, [] { return GetDate(TourState::currentTourStart); }},
        {"lumo_tour_starttime", Text, "", readOnly, [] { return GetTime(TourState::currentTourStart); }},
        {"lumo_system_date", Text, "", readOnly, [] { return GetDate(); }},
        {"lumo_system_time", Text, "", readOnly, [] { return GetTime(); }},
        {"lumo_system_datetime", Text, "", readOnly, [] { return GetDateTime(); }},

        // "score" is the sum of the next two variables: the points from the questions, and those that skin and scripts
        // have added.
        {"score", Number, "0", writable},
        {"lumo_quiz_basescore", Number, "0"},
        {"lumo_quiz_deltascore", Number, "0"},
        {"lumo_quiz_available", Boolean, "0"},
        {"lumo_quiz_score", Number, "0"},
        {"lumo_quiz_scoremax", Number, "0"},
        {"lumo_quiz_scorepercent", Number, "0"},
        {"lumo_quiz_count", Number, "0"},
        {"lumo_quiz_answered", Number, "0"},
        {"lumo_quiz_unanswered", Number, "0"},
        {"lumo_quiz_correct", Number, "0"},
        {"lumo_quiz_incorrect", Number, "0"},
        {"lumo_quiz_incomplete", Number, "0"},
        {"lumo_quiz_started", Boolean, "0"},
        {"lumo_quiz_start"},
        {"lumo_quiz_startdate"},
        {"lumo_quiz_starttime"},
        {"lumo_quiz_ended", Boolean, "0"},
        {"lumo_quiz_end"},
        {"lumo_quiz_enddate"},
        {"lumo_quiz_endtime"},
        {"lumo_quiz_timeelapsed"},
        {"lumo_quiz_timeelapsed_seconds", Number, "0"},
        {"lumo_quiz_completed", Boolean, "0"},
        {"lumo_quiz_passed", Boolean, "0"},
        {"lumo_quiz_timelimit", Number, "0"},
        {"lumo_quiz_timeremaining"},
        {"lumo_quiz_timelimitexceeded", Boolean, "0"},
        {"lumo_quiz_maxattempts", Number, "0"},
        {"lumo_quiz_completionthreshold", Number, "1"},
        {"lumo_quiz_lessonmode", Text, "normal"},
        {"lumo_quiz_credit", Text, "credit"},
        {"lumo_quiz_active_question_id", Text, "", writable},
        {"lumo_quiz_question_active", Boolean, "false", writable},

        {"lumo_username", Text, "", readOnly, [] { return PersonalData::SealForTour(GetUserName()); }},
        {"lumo_user_name", Text, "", readOnly, [] { return PersonalData::SealForTour(GetUserName()); }},
        {"lumo_user_email", Text, "", readOnly, [] { return PersonalData::SealForTour(preferences.userEmail.Get()); }},
        {"lumo_is_connected", Boolean, "false"},
        {"lumo_is_controlled", Boolean, "false", readOnly, InSession(&SessionStatus::locked)},
        {"lumo_is_following", Boolean, "false", readOnly, InSession(&SessionStatus::following)},
        {"lumo_is_guide", Boolean, "false", readOnly, InSession(&SessionStatus::guide)},

        {"lumo_map_title", Text, "", writable},
        {"lumo_map_count", Number, "0", writable},
        {"lumo_pano_grayscale", Boolean, "false"},

        // The media element to which the other three variables refer.
        {"lumo_media_target", Text, "", writable},
        {"lumo_media_target_duration", Text, "00:00"},
        {"lumo_media_target_time", Text, "00:00"},
        {"lumo_media_target_state", Text, "none"},
    };
}

bool SkinMayDeclare(std::string_view name) {
    static constexpr std::string_view names[] = {"lumo_show_polygons", "lumo_allow_tracking", "lumo_device_id",
                                                 "lumo_quiz_active_question_id", "lumo_media_target"};
    return name.starts_with("lumo_polygon_") || std::ranges::find(names, name) != std::end(names);
}

} // namespace lumora
