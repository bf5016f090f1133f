#include "services/EmailManager.h"

#include "content/InternetManager.h"
#include "engine/scene/Object.h"
#include "foundation/ports/AppInfo.h"
#include "support/FreshDevice.h"
#include "support/TestPaths.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace lumora {
namespace {

struct Emails : testing::Test {
    Emails() {
        edition.emailApiKey = "key-of-the-edition";
        edition.emailApiUrl = server.Address("/send");
        server.Serve("/send", {});
        Restart();
    }
    void Restart() {
        if (mail) mail->GetObject().Destroy();
        world.Step();
        Workers::Drain(); // only now the folder is free
        mail = Object::Create("EmailManager").Add<EmailManager>();
        Workers::Drain(); // what comes later is not read twice
    }
    bool Asked(size_t times) {
        return world.StepUntil([&] { return server.Requests().size() >= times; }, 600);
    }
    bool AllLeft() {
        return world.StepUntil([&] { return mail->Waiting() == 0 && FilesIn(unsent, ".json").empty(); });
    }

    FreshDevice world;
    AppSettings& edition = Customization::Get().appSettings;
    const Path unsent = Folders::Data() / "UnsentMail";
    WebServer server;
    Ref<EmailManager> mail;
};

TEST_F(Emails, LeaveAsTheServiceWantsThem) {
    WriteFile(world.folder / "a.PDF", "%PDF");
    mail->SendEmail({"Quiz", "See", "", {"a@x", "b@x"}, "c@x", "", "Ann.pdf", world.folder / "a.PDF"});
    mail->SendEmail(
        {.toEmail = {"a@x"}, .attachFile = world.folder / "a.PDF", .key = "own", .url = server.Address("/send?2")});
    ASSERT_TRUE(Asked(2) && AllLeft());
    auto requests = server.Requests();
    EXPECT_EQ(requests[0].Header("Content-Type"), "application/json");
    EXPECT_EQ(requests[0].body,
              R"({"api_key":"key-of-the-edition","to":["a@x","b@x"],"sender":"c@x","subject":"Quiz","text_body":"See",)"
              R"("html_body":"","custom_headers":[{"header":"Reply-To","value":""}],)"
              R"("attachments":[{"filename":"Ann.pdf","fileblob":"JVBERg==","mimetype":"application/pdf"}]})");
    EXPECT_EQ(Json::parse(requests[1].body)["api_key"], "own");
    EXPECT_EQ(Json::parse(requests[1].body)["attachments"], Json::array());
}

TEST_F(Emails, ThatCannotBeMadeSayWhy) {
    mail->SendEmail({.toEmail = {"a@x"}, .attachFileName = "gone.pdf", .attachFile = "/gone.pdf"});
    EXPECT_TRUE(world.Logged("Error sending email: there is no such file (/gone.pdf)"));
    mail->SendEmail({.subject = "Quiz"});
    EXPECT_TRUE(world.Logged("No recipient provided"));
    edition.emailApiUrl.clear();
    mail->SendEmail({});
    EXPECT_TRUE(world.Logged("No send URL provided"));
    EXPECT_EQ(mail->Waiting(), 0u);
}

TEST_F(Emails, WaitForACorrectedEditionAndHoldUpNoOther) {
    server.Handle([](const WebServer::Request& request) -> WebServer::Answer {
        Json message = Json::parse(request.body);
        if (request.target == "/moved") return {.status = 301};
        if (request.target != "/right") return {.status = 404};
        if (message["api_key"] != "right") return {.status = 401};
        return {.status = message["subject"] == "odd" ? 404 : 200};
    });
    edition.emailApiKey.clear();
    Restart();
    for (auto* subject : {"odd", "plain"}) mail->SendEmail({.subject = subject, .toEmail = {"a@x"}});
    EXPECT_TRUE(world.Logged("No API key provided"));
    edition.emailApiUrl = "example.org/without-its-beginning";
    edition.emailApiKey = "right";
    Restart();
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("[EmailManager ProcessEmail]"); }));
    size_t asked = 0;
    for (auto [path, key, tries, left] : {std::tuple("/right", "wrong", 1u, 2u),
                                          {"/mistyped", "right", 2u, 2u},
                                          {"/moved", "right", 2u, 2u},
                                          {"/right", "right", 2u, 1u}}) {
        edition.emailApiUrl = server.Address(path);
        edition.emailApiKey = key;
        Restart();
        ASSERT_TRUE(Asked(asked += tries)) << path;
        world.Run(20);
        EXPECT_EQ(server.Requests().size(), asked) << "only the next start can bring another address than " << path;
        EXPECT_EQ(FilesIn(unsent, ".json").size(), left) << path << " " << key;
    }
    EXPECT_EQ(Json::parse(server.Requests().back().body)["subject"], "plain");
    EXPECT_TRUE(world.Logged("[EmailManager ProcessEmail]") && !exists(unsent / "Refused"));
}

TEST_F(Emails, WaitWithoutTheirKeyOverARestartAndLeaveInOrderWhenTheConnectionIsBack) {
    server.Serve("/send", {.cut = true});
    for (auto* subject : {"first", "second"}) mail->SendEmail({.subject = subject, .toEmail = {"a@x"}});
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("[EmailManager ProcessEmail]"); }));
    Restart();
    ASSERT_EQ(FilesIn(unsent, ".json").size(), 2u);
    for (const Path& file : FilesIn(unsent, ".json")) EXPECT_EQ(ReadFile(file)->find("key-of"), std::string::npos);

    ASSERT_TRUE(Asked(3)) << "it tries again by itself";
    server.Serve("/send", {});
    ASSERT_TRUE(world.StepUntil([&] { return InternetManager::onInternetAvailable(), mail->Waiting() == 0; }));
    auto requests = server.Requests();
    for (auto& request : requests)
        EXPECT_EQ(Json::parse(request.body)["subject"], &request == &requests.back() ? "second" : "first");
    EXPECT_TRUE(world.Logged("[EmailManager ProcessEmail]") && !world.Logged("key-of"));
}

TEST_F(Emails, OfAnotherEditionWaitForItWhateverItIsCalledByThen) {
    auto startAs = [&](const char* name, const char* key, const char* service = "/send") {
        Folders::SetAssets(TestPaths::assets);
        Customization::Get().Load(name);
        edition.emailApiUrl = server.Address(service);
        edition.emailApiKey = key;
        Restart();
    };
    startAs("lumora", "key-of-the-edition");
    server.Serve("/send", {.status = 503});
    mail->SendEmail({.subject = "first", .toEmail = {"a@x"}});
    ASSERT_TRUE(world.StepUntil([&] { return world.Logged("[EmailManager ProcessEmail]"); }));
    server.Serve("/send", {});
    startAs("guide", "key-of-the-other");
    mail->SendEmail({.subject = "second", .toEmail = {"a@x"}});
    ASSERT_TRUE(world.StepUntil([&] { return mail->Waiting() == 1 && FilesIn(unsent, ".json").size() == 1; }));
    world.Run(20);
    server.Serve("/new", {});
    startAs("lumora", "key-of-the-edition", "/new");
    ASSERT_TRUE(AllLeft());
    auto requests = server.Requests();
    EXPECT_EQ(Json::parse(requests[requests.size() - 2].body)["api_key"], "key-of-the-other");
    EXPECT_EQ(Json::parse(requests.back().body)["api_key"], "key-of-the-edition");
    EXPECT_EQ(Json::parse(requests.back().body)["subject"], "first");
    EXPECT_EQ(requests.back().target, "/new") << "the edition has changed its service meanwhile";
}

TEST_F(Emails, ThatEarlierVersionsHaveLeftGoByTheProgramsNameOrTheAddress) {
    AppInfo::appName = "Museum";
    auto leave = [&](const char* subject, const char* service, const char* more) {
        WriteFile(unsent / (std::string(subject) + ".json"),
                  fmt::format(R"({{"url": "{}", "message": {{"subject": "{}"}}{}}})", server.Address(service), subject,
                              more));
    };
    leave("named", "/former", R"(, "app_name": "Museum")");
    leave("other", "/former", R"(, "app_name": "Another")");
    leave("unnamed", "/send", "");
    leave("unnamed-other", "/former", "");
    Restart();
    ASSERT_TRUE(Asked(2));
    world.Run(20);
    EXPECT_EQ(mail->Waiting(), 2u) << "they may be another edition's";
    for (size_t i : {0, 1}) EXPECT_EQ(Json::parse(server.Requests()[i].body)["subject"], i == 0 ? "named" : "unnamed");
    AppInfo::appName.clear();
}

TEST_F(Emails, WaitForConsentWhereTheEditionAsksForIt) {
    Customization::Get().privacySettings.usePrivacyConsent = true;
    preferences.consentDataStorage.SetForThisRun(false);
    mail->SendEmail({.toEmail = {"a@x"}});
    world.Run(20);
    EXPECT_TRUE(server.Requests().empty());
    preferences.consentDataStorage.SetForThisRun(true);
    EXPECT_TRUE(world.StepUntil([&] { return InternetManager::onInternetAvailable(), mail->Waiting() == 0; }));
}

TEST_F(Emails, ThatAreRefusedOrFindNoServiceHoldUpNoOther) {
    WebServer other;
    other.Serve("/down", {.status = 503});
    other.Serve("/refuses", {.status = 403});
    other.Serve("/thanks", {.status = 303});
    for (auto* path : {"/down", "/refuses", "/thanks"})
        mail->SendEmail({.toEmail = {"a@x"}, .url = other.Address(path)});
    mail->SendEmail({.toEmail = {"a@x"}});
    ASSERT_TRUE(world.StepUntil([&] { return mail->Waiting() == 1 && FilesIn(unsent, ".json").size() == 1; }));
    EXPECT_EQ(server.Requests().size(), 1u);
    EXPECT_EQ(FilesIn(unsent / "Refused", ".json").size(), 2u);
    mail->Destroy();
    EXPECT_TRUE(world.Logged("[EmailManager ProcessEmail]"));
}

} // namespace
} // namespace lumora
