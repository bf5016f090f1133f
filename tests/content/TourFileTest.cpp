#include "content/TourFile.h"

#include "engine/base/Texts.h"
#include "support/TestWorld.h"
#include "support/WebServer.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

/// A link, the menu and the command line all ask for it, and a tour must not depend on where it lies.
TEST(TourFile, IsTheSameOneOnTheDiskAndOnTheWeb) {
    TestWorld world;
    const Path folder = world.folder / "tours";
    const std::tuple<const char*, std::vector<std::pair<const char*, const char*>>, const char*> cases[] = {
        {"said",
         {{"gginfo.json", R"({"configuration": "hall.xml"})"}, {"hall.xml", "<tour/>"}, {"pano.xml", ""}},
         "hall.xml"},
        {"opened by its page",
         {{"index.html", R"(open("yard.xml"))"}, {"yard.xml", "<krpano/>"}, {"tour.xml", ""}},
         "yard.xml"},
        {"not all that a page names",
         {{"index.html", R"("icons.xml")"}, {"icons.xml", "<icons/>"}, {"pano.xml", "x"}},
         "pano.xml"},
        {"usual", {{"tour.xml", "<krpano/>"}, {"skin.xml", "<skin/>"}}, "tour.xml"},
        {"none", {{"skin.xml", "<skin/>"}}, ""}};
    for (auto& [name, files, tour] : cases)
        for (auto& [file, text] : files) WriteFile(folder / name / file, text);
    WriteFile(folder / "odd/config.xml", "<krpano><skin_settings/></krpano>");
    WriteFile(folder / "odd/museum.xml", "<krpano><scene/></krpano>");

    WebServer server;
    server.ServeFolder(folder);
    auto& host = Object::Create("Host").Add<Component>();
    auto find = [&](const Address& place) {
        FoundTourFile found;
        auto get = [](Address file) { return Http::Get(std::move(file)); };
        RoutineHandle finding = host.StartRoutine(FindTourFile(place, get, found));
        EXPECT_TRUE(world.StepUntil([&] { return !finding.Running(); }));
        EXPECT_NE(found.answer.Ok() || found.answer.error.MayPass(), found.address.Empty());
        return found.address.Name();
    };
    for (auto& [name, files, tour] : cases) {
        EXPECT_EQ(TourFileIn(folder / name).filename(), tour) << name;
        for (const char* ending : {"", "/", "/index.html"}) {
            EXPECT_EQ(find(Address::OfProgram((folder / name).string() + ending)), tour) << name << ending;
            EXPECT_EQ(find(Address::OfProgram(server.Address("/") + EscapeUrl(name) + ending)), tour) << name << ending;
        }
    }
    EXPECT_EQ(find(Address::OfProgram((folder / "odd/index.html").string())), "museum.xml") << "by what it holds";

    server.Serve("/ill/index.html", {.status = 500});
    server.Serve("/ill/tour.xml", {"<krpano/>"});
    EXPECT_EQ(find(Address::OfProgram(server.Address("/ill/"))), "tour.xml") << "though its page is broken";
    server.Serve("/usual/tour.xml", {.status = 503});
    EXPECT_EQ(find(Address::OfProgram(server.Address("/usual/"))), "tour.xml") << "which may come later";
}

} // namespace
} // namespace lumora
