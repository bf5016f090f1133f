#include "foundation/language/Reasons.h"

#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "support/Await.h"
#include "support/TestWorld.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(Reasons, WhatDidNotComeIsToldInTheUsersLanguageWithoutALibrarysWords) {
    TestWorld world;
    preferences.language.SetForThisRun("Deutsch");
    LanguageTools::Init();
    WebServer server, unknown(WebServer::SelfSigned);
    server.Hang("/hangs");
    server.Serve("/refused", {.status = 403});
    const std::tuple<std::string, double, const char*> cases[] = {
        {server.Address("/missing"), 30, "An dieser Adresse gibt es nichts."},
        {server.Address("/refused"), 30,
         "Der Server gibt es nicht heraus (Status 403). Ändern kann das nur der Besitzer."},
        {server.Address("/hangs"), 0.05, "Der Server antwortet nicht. Versuchen Sie es später noch einmal."},
        {unknown.Address(), 30,
         "Der Server kann nicht beweisen, dass er der richtige ist. Darum wurde nichts geladen."},
        {"http://127.0.0.1:1/", 30, "Der Server ist nicht zu erreichen. Prüfen Sie die Verbindung."},
        {"http://nowhere.invalid/", 30, "Der Server wurde nicht gefunden. Prüfen Sie die Adresse und die Verbindung."},
        {"ftp://127.0.0.1/", 30, "Von dieser Adresse lässt sich nichts laden."},
        {"file:///nowhere", 30, "Datei nicht gefunden."}};
    for (auto& [address, timeout, told] : cases) {
        Failure reason = Await(Http::Get(Address::OfProgram(address), timeout)).error;
        EXPECT_EQ(ReasonForUser(reason), told) << reason.ForLog();
    }
    EXPECT_EQ(ReasonForUser({Failure::Kind::NoRoom, "a.zip"}), "Auf diesem Gerät ist kein Platz mehr.");
    EXPECT_EQ(ReasonForUser(FailureOf(std::runtime_error("a library's words"))), "Es ließ sich nicht öffnen.");
    Preferences::Reset();
}

TEST(Reasons, AFileIsNamedAsItsAuthorNamedIt) {
    EXPECT_EQ(FileNameForUser("https://a.invalid/sounds/my%20wind.mp3?key=secret"), "my wind.mp3");
    EXPECT_EQ(FileNameForUser("/tours/Ausflug/Küche.glb"), "Küche.glb");
}

} // namespace lumora
