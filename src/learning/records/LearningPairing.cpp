#include "learning/records/LearningPairing.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/storage/Addresses.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {

namespace {

constexpr double codeLifetime = 300, checkInterval = 3, pauseAfterFailure = 10;

Json BodyOf(const HttpResponse& answer) { return ParseJson(answer.body).value_or(Json::object()); }

/// The body of an answer that must have succeeded.
Json RequiredBodyOf(const HttpResponse& answer) {
    if (!answer.Ok()) throw Failed(answer.error);
    return BodyOf(answer);
}

std::string CodeIn(const Json& reply) {
    const Json* code = FindMember(reply, "code");
    std::string text = !code || code->is_null() ? "" : code->is_string() ? code->get<std::string>() : WriteJson(*code);
    if (text.empty()) throw Failed(Failure::Kind::WrongAnswer, "its answer has no code");
    return text;
}

} // namespace

void LearningPairing::BuildPanel() {
    DialogManager& dialogs = DialogManager::The();
    panel = DialogPanel::Create("LearningPairing", dialogs.CanvasPlace(), "Learning/Title", "");
    LineLayout& line = Look::AddRow("Code", *panel->Get<Rectangle>(), 16);
    line.padding = {24, 16, 24, 16};
    Rectangle& row = *line.Get<Rectangle>();
    Look::AddPlate(row, 12, Look::deep);
    codeLabel = Look::AddText("Text", row, "", Look::title);
    Look::TakeRest(codeLabel->Place());
    Rectangle& room = Rectangle::Create("TimeLeft", row);
    room.GetObject().Add<LayoutElement>().preferred = {40, 40};
    timeLeft = Look::AddProgressRing("Ring", room, 40, 5, Look::edge);
    panel->AddButton("Stop", "Dialog/Stop");
    panel->onClosed.Add(*this, [this] { pairing.Stop(); });
    dialogs.Register(*panel);
}

void LearningPairing::Show() {
    if (pairing.Running() || !DialogManager::Instance()) return;
    if (!panel) BuildPanel();
    ShowCode({});
    DialogManager::The().ShowDialog("LearningPairing");
    pairing = StartRoutine(Pair());
}

void LearningPairing::ShowCode(const std::string& code) {
    const char* term = code.empty() ? "Learning/Asking" : "Learning/TypeCode";
    panel->SetTexts({}, LanguageTools::GetTranslation(term, {}, {GetMainAddress(platformUrl)}));
    Look::SetWords(*codeLabel, code);
    codeLabel->GetObject().Parent()->SetActive(!code.empty());
}

Pending<HttpResponse> LearningPairing::Ask(const std::string& form) const {
    return Http::Send({.address = Address::OfProgram(platformUrl + "/local/cmi5_pairing/api.php"),
                       .method = "POST",
                       .body = form,
                       .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                       .timeout = 15});
}

Routine LearningPairing::Pair() {
    while (true) {
        try {
            Json reply;
            std::string code = CodeIn(RequiredBodyOf(co_await Ask("action=request_code")));
            co_await AwaitLearner(code, reply);
            if (reply.is_null()) continue;
            ShowCode({});
            Cmi5Launch launch = Cmi5Launch::Read(reply);
            co_await CompleteLaunch(launch);
            onPaired(launch);
            panel->Close();
            co_return;
        } catch (const std::runtime_error& error) {
            Log::Error("[LearningPairing] {} did not connect: {}", GetMainAddress(platformUrl), error.what());
            ShowCode({});
            panel->SetTexts(
                {}, LanguageTools::GetTranslation("Learning/Failed", {},
                                                  {GetMainAddress(platformUrl), ReasonForUser(FailureOf(error))}));
        }
        co_await RealSeconds(pauseAfterFailure);
    }
}

Routine LearningPairing::AwaitLearner(std::string code, Json& reply) {
    ShowCode(code);
    for (double end = Time::Real() + codeLifetime; Time::Real() < end;) {
        timeLeft->SetFill(float((end - Time::Real()) / codeLifetime));
        co_await RealSeconds(checkInterval);
        Json answer = BodyOf(co_await Ask("action=check_code&code=" + EscapeUrl(code)));
        if (std::string endpoint; Fill(answer, "endpoint", endpoint) && !endpoint.empty()) {
            reply = std::move(answer);
            co_return;
        }
    }
}

Routine LearningPairing::CompleteLaunch(Cmi5Launch& launch) {
    if (launch.token.empty())
        launch.ReadToken(RequiredBodyOf(
            co_await Http::Send({.address = Address::OfProgram(launch.fetch), .method = "POST", .timeout = 30})));
    std::string agent = "agent=" + EscapeUrl(WriteJson(launch.actor));
    std::string state = fmt::format("activities/state?activityId={}&{}&registration={}&stateId=LMS.LaunchData",
                                    EscapeUrl(launch.activityId), agent, EscapeUrl(launch.registration));
    launch.ReadLaunchData(RequiredBodyOf(co_await Http::Send(launch.Request(state))));
    // Most learners have no preferences stored.
    HttpResponse preferences =
        co_await Http::Send(launch.Request("agents/profile?" + agent + "&profileId=cmi5LearnerPreferences"));
    if (preferences.Ok()) Fill(BodyOf(preferences), "audioPreference", launch.audioPreference);
}

} // namespace lumora
