/*
 * Breaks the things that a tour can name, one way at a time, and compares what the visitor reads
 * on the screen and what the author gets as an error. A fault first prepares the server or names a
 * folder. Enter then writes a tour whose marks point there, and each thing is opened, read about
 * and closed before the next. A second test uses files that arrive but can't be used. Both begin
 * in a place that works, so that an error belongs to the thing just opened.
 */
#include "PlayerTest.h"

#include "engine/net/HttpTransfer.h"
#include "engine/sound/MediaInput.h"
#include "foundation/language/Reasons.h"
#include "scripts/VRScript.h"
#include "support/Films.h"
#include "support/OtherUser.h"
#include "tour/WayOut.h"

namespace lumora {

namespace {

using enum Failure::Kind;

/// One reason why nothing comes.
struct Fault {
    // Becomes the last part of the test's name, for which googletest accepts only letters and
    // digits.
    const char* name;
    // What the program must find out by itself. Where a server has answered with a refusal, the
    // third value is its HTTP status.
    Failure reason;
    /// Brings it about, and returns the folder or the server that the tour names.
    std::function<std::string(WebServer& server, const WebServer& unproved)> arrange;

    // Found by googletest through the argument's type. Without it, a failed test would show the
    // fault as bytes.
    friend void PrintTo(const Fault& fault, std::ostream* out) { *out << fault.name; }
};

// Gives the same answer to whatever is asked for. The handler keeps a copy, since requests come
// long after the caller's answer is gone.
std::string Answering(WebServer& server, const WebServer::Answer& answer) {
    server.Handle([answer](auto&) { return answer; });
    return server.Address("/");
}

std::string Refusing(WebServer& server, int status) { return Answering(server, {.body = "no", .status = status}); }

// The functions run only when their test does. What they return ends with a slash, so a file's
// name can follow: "gone/" becomes "gone/boat.glb". NoServer asks a temporary server for its
// address, and with the end of that statement nobody listens there. Names under .invalid are
// reserved and lead to no server. TheVisitorsNetwork has a server that works, and the test itself
// turns it into a forbidden one.
const Fault faults[] = {
    {"NoSuchFile", {Missing}, [](auto&...) { return "gone/"; }},
    {"OutsideTheTour", {OutsideFolder}, [](auto&...) { return "../../"; }},
    {"OfAnotherUser", {NotAllowed}, [](auto&...) { return "locked/"; }},
    {"NotOnTheServer", {Refused, {}, 404}, [](auto& server, auto&) { return server.Address("/gone/"); }},
    {"Forbidden", {Refused, {}, 403}, [](auto& server, auto&) { return Refusing(server, 403); }},
    {"BusyServer", {Refused, {}, 503}, [](auto& server, auto&) { return Refusing(server, 503); }},
    {"WithoutALogin",
     {Refused, {}, 401},
     [](auto& server, auto&) {
         return Answering(server, {.body = "no", .status = 401, .headers = {{"WWW-Authenticate", "Basic realm='a'"}}});
     }},
    {"BrokenOff", {BrokenOff}, [](auto& server, auto&) { return Answering(server, {.cut = true}); }},
    {"SilentServer", {ServerSilent}, [](auto& server, auto&) { return Answering(server, {.delay = 1e6}); }},
    {"TheVisitorsNetwork", {OwnNetwork}, [](auto& server, auto&) { return server.Address("/"); }},
    {"NoServer", {ServerUnreachable}, [](auto&...) { return WebServer().Address("/"); }},
    {"UnknownServer", {ServerUnknown}, [](auto&...) { return "http://nowhere.invalid/"; }},
    {"UnprovedServer", {ServerUnproved}, [](auto&, auto& unproved) { return unproved.Address("/"); }}};

/// Whatever a tour names, its visitor reads the true reason when it doesn't open, and its author also the file.
struct FailuresTest : PlayerTest {
    /// The words of the reason, as far as the place where the thing is named has none of its own.
    static std::string Words(std::string_view id, const Failure& reason) {
        // The first match counts. "Tour" and "Place" have words of their own for some reasons; any
        // other id, such as "whole tour", gets the general ones.
        if (id == "Tour" && reason.IsMissing()) return "File not found";
        if (id == "Tour" && reason == TourDamaged) return "Error in tour XML";
        if (id == "Tour" && reason == OutsideFolder) return "This tour lies outside the folder for tours";
        if (id == "Place" && (reason.IsMissing() || reason == OutsideFolder))
            return "Its pictures are not where they should be";
        return ReasonForUser(reason);
    }

    // The patience is static, and a test may have shortened it. The destructor also restores it
    // when an ASSERT has ended the test early.
    ~FailuresTest() override {
        HttpTransfer::patience = 30;
        MediaInput::patience = 20;
    }

    // Adds two places to the small tour and opens it in its first one. "full" has pictures that
    // work and a mark for each thing; "Place" takes its own picture from the faulty source. With
    // "gone/", the mark "Model" gets the url "gone/boat.glb".
    void Enter(const std::string& from) {
        std::string marks;
        for (auto& [id, file] : things)
            marks += fmt::format("<hotspot id='{0}' title='{0}' url='{1}{2}'/>", id, from, file);
        std::string more = fmt::format("<panorama id='full'><input tilesize='8'{}/><hotspots>{}</hotspots></panorama>"
                                       "<panorama id='Place'><input tilesize='8' tile0url='{}face.png'/></panorama>",
                                       faces, marks, from);
        WriteFile(folder / "pano.xml", Replace(tourXml, "</tour>", more + "</tour>"));
        // Written for every fault, though only "locked/" leads there.
        for (auto& [id, file] : things) Lock(folder / "locked" / file);
        Lock(folder / "locked/face.png");
        Start("small/pano.xml");
        ASSERT_TRUE(Shows("a"));
    }
    // Takes all rights away, also from the owner. A superuser could still read the file, which is
    // why the test for it changes the user.
    static void Lock(const Path& file) {
        WriteFile(file, "x");
        permissions(file, std::filesystem::perms::none);
    }

    // Part of a label's text is enough, but the label must be active: hidden dialogs keep their
    // words and must not count.
    static bool IsRead(const std::string& words) {
        return std::ranges::any_of(World::Get().All<Label>(), [&](Label* label) {
            return label->GetObject().ActiveInScene() && label->Text().find(words) != std::string::npos;
        });
    }
    bool IsTold(std::string_view id, const Failure& reason) {
        // The result is kept before anything is closed. Without the cleaning up that follows,
        // words still on the screen could pass for the answer to the next thing.
        bool told = world.StepUntil([&] { return IsRead(Words(id, reason)); }, 60);
        WayOut::CloseAllOpened();
        while (ErrorManager::The().IsShowing()) Escape();
        world.Run(0.5);
        return told;
    }

    // The ids of the marks and the files they name. Model has to stay first, because it loads with
    // its place and the tests don't click the first entry.
    static constexpr std::pair<const char*, const char*> things[] = {
        {"Model", "boat.glb"},   {"Picture", "gull.png"}, {"Film", "waves.mp4"},      {"Sound", "sea.mp3"},
        {"Document", "log.pdf"}, {"Page", "letter.html"}, {"Tour", "island/pano.xml"}};
    const WebServer unproved{WebServer::SelfSigned};
    Path folder = StorageManager::internalStoragePath + "small";
    // Cuts the attributes with the pictures out of the tour's first input element, from "
    // tile0url" up to its "/>", so that "full" shows the same pictures.
    std::string faces = tourXml.substr(tourXml.find(" tile0url"), tourXml.find("/>") - tourXml.find(" tile0url"));
};

struct EachFault : FailuresTest, testing::WithParamInterface<Fault> {};

TEST_P(EachFault, IsToldTruly) {
    const auto& [name, reason, arrange] = GetParam();
    std::string from = arrange(server, unproved), mistakes;
    // The silent server answers later than anyone waits. One second instead of the usual 30 and 20
    // keeps the test short.
    if (reason == ServerSilent) HttpTransfer::patience = MediaInput::patience = 1;
    Enter(from);
    std::optional<OtherUser> user;
    if (reason == NotAllowed) {
        // The other user must be able to pass through the folders above the tour, or he would fail
        // there and not at the locked files. The tour is written before, while the test still has
        // its own rights.
        for (auto& above : {world.folder.Get(), Folders::Data()}) permissions(above, std::filesystem::perms(0755));
        user.emplace();
    }
    // The tour counts as one from the internet.
    if (reason == OwnNetwork) TourState::SetTour(Address::Kept(TourState::tour.Text(), TourReach().Text()));
    // Listens from here on, so errors from opening the first place are not counted. The text is
    // declared before the subscription and so outlives it.
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    Session().OpenPanorama("full");
    ASSERT_TRUE(Shows("full"));
    for (auto& [id, file] : things) {
        SCOPED_TRACE(id);
        // The id is a plain pointer, and comparing it with a literal would compare addresses. The
        // string_view makes it a comparison of the letters.
        bool isPage = id == std::string_view("Page");
        // The browser does not start for a user without a home.
        if (isPage && user) continue;
        // While an answer is pending, the world's time does not run ahead of the browser's.
        auto pace = isPage ? Pending<int>::Create() : std::pair<Pending<int>, Pending<int>::Giver>();
        // The model has been loading since the place opened.
        if (id != things[0].first) VRScript::GetElement(id)->Click();
        // A page's server has words of its own.
        if (isPage && reason.status > 0)
            EXPECT_TRUE(world.StepUntil([&] { return mistakes.find(file) != mistakes.npos; }, 60));
        else
            EXPECT_TRUE(IsTold(id, reason));
        // Where no name is known, only the network may be missing.
        if (reason == ServerUnknown) continue;
        // The visitor's words name no file, but the author must learn both the file and the
        // reason.
        EXPECT_NE(mistakes.find(file), mistakes.npos) << mistakes;
        EXPECT_NE(mistakes.find(reason.ForLog()), mistakes.npos) << mistakes;
        // Each thing has to be reported anew; an earlier message must not count for it.
        mistakes.clear();
    }
    Session().OpenPanorama("Place");
    EXPECT_TRUE(IsTold("Place", reason));
    // A tour that its visitor names may lie anywhere.
    Address whole = TourState::Named(from + "pano.xml");
    // No address comes of some names, and then there is nothing to start. A tour that the visitor
    // names himself may lie in his own network, so that fault doesn't apply here.
    if (whole && reason != OwnNetwork) {
        Session().StartTour(Address::OfTour(whole.Text()), TourType::Online, true);
        EXPECT_TRUE(IsTold("whole tour", reason));
    }
    world.Logged("");
}

// The names make each case readable and selectable, as in Player/EachFault.IsToldTruly/NoSuchFile.
INSTANTIATE_TEST_SUITE_P(Player, EachFault, testing::ValuesIn(faults), [](auto& fault) { return fault.param.name; });

TEST_F(FailuresTest, WhatHasComeButIsOfNoUseIsNotCalledDamagedUnlessItIs) {
    std::string film = *ReadFile(TestFilm("seconds.mp4")), picture = EncodePng(Image(64, 64));
    // Two hexadecimal digits make a byte, so 64 of them fill the 32 bytes that O and U have in
    // this kind of PDF encryption. The three closing brackets end the text of U and then the
    // dictionary.
    std::string none(64, '0'), lock = fmt::format("<</Filter/Standard/V 1/R 2/P -4/O<{}>/U<{}>>>", none, none);
    // The picture is cut at half and the film at a third, so both begin properly and then break
    // off. The sound is a web page under another name: its kind is unknown, and it must not be
    // called damaged.
    const struct {
        const char *id, *file;
        std::string content;
        Failure reason;
    } cases[] = {{"Model", "boat.glb", "glTF", {Damaged}},
                 {"Picture", "gull.png", picture.substr(0, picture.size() / 2), {Damaged}},
                 {"Film", "waves.mp4", film.substr(0, film.size() / 3), {Damaged}},
                 {"Sound", "sea.mp3", "<html>" + std::string(100'000, 'x'), {UnknownKind}},
                 {"Document",
                  "log.pdf",
                  "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[]/Count 0>>endobj\n"
                  "trailer<</Root 1 0 R/ID[<00><00>]/Encrypt" +
                      lock + ">>\n",
                  {Password}},
                 {"Tour", "island/pano.xml", "<tour><panorama", {TourDamaged}}};
    // The files have to be there before the place opens, because the model is read without a
    // click.
    for (auto& row : cases) WriteFile(folder / "things" / row.file, row.content);
    std::string mistakes;
    Enter("things/");
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    Session().OpenPanorama("full");
    ASSERT_TRUE(Shows("full"));
    for (auto& row : cases) {
        // The first row is the model, as in the list of things.
        if (&row != cases) VRScript::GetElement(row.id)->Click();
        EXPECT_TRUE(IsTold(row.id, row.reason)) << row.id;
        EXPECT_NE(mistakes.find(row.file), mistakes.npos) << row.id << mistakes;
        EXPECT_NE(mistakes.find(row.reason.ForLog()), mistakes.npos) << row.id << mistakes;
        mistakes.clear();
    }
    WriteFile(folder / "closed/pano.xml", "<encrypted>KENCPUZR</encrypted>");
    Session().StartTour(Address::OfTour((folder / "closed/pano.xml").string()), TourType::Storage, true);
    // A locked tour gets its own reason. The general complaint about the XML must not stand beside
    // it.
    EXPECT_TRUE(world.StepUntil([] { return IsRead(ReasonForUser({Encrypted})); }, 60));
    EXPECT_FALSE(IsRead("Invalid tour XML file")) << "it is a valid one";
    world.Logged("");
}

} // namespace
} // namespace lumora
