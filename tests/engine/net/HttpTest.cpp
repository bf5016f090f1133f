/*
 * Tests the HTTP client against servers that run inside the test program, and against local files.
 * A test starts a request with Get or Http::Send, holds the Pending that comes back, and waits for
 * it with Await or RunUntil; letting go of the Pending drops the request. SlowListener takes the
 * place of WebServer where the test itself must decide when a connection is taken and answered.
 * The client is shared by the whole process, so the fixture shuts it down after each test.
 */
#include "engine/net/Http.h"

#include "engine/base/Texts.h"
#include "engine/net/HttpThread.h"
#include "engine/net/TcpSocket.h"
#include "support/Await.h"
#include "support/FullDisk.h"
#include "support/NetworkWithProxy.h"
#include "support/TemporaryFolder.h"
#include "support/WebServer.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/socket.h>

#include <deque>
#include <fstream>

namespace lumora {

namespace {

using enum Failure::Kind;

/// A server that takes a connection, and answers it, only when told to. `queue` connections and one more can wait.
class SlowListener {
public:
    explicit SlowListener(int queue) {
        // No port is given, so it is 0 and the system picks a free one; getsockname writes that
        // port back into address.
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        auto* any = reinterpret_cast<sockaddr*>(&address);
        EXPECT_EQ(bind(listener, any, size) | listen(listener, queue) | getsockname(listener, any, &size), 0);
        port = ntohs(address.sin_port);
    }
    // Answer removes what it closes from taken, so no connection is closed twice here.
    ~SlowListener() {
        for (auto& [connection, path] : taken) close(connection);
        close(listener);
    }
    int Port() const { return port; }
    std::string Address(std::string_view path) const {
        return "http://127.0.0.1:" + std::to_string(port) + std::string(path);
    }

    /// Takes the next connection and returns the path that it asks for. Empty when it ends without a request.
    std::string Take() {
        // Blocks the calling thread until a connection comes, so the request must be able to go
        // out without that thread's help.
        int connection = accept(listener, nullptr, nullptr);
        char head[4096];
        // recv gives 0 at the end of the connection and -1 on failure; both become an empty text.
        std::string_view text(head, size_t(std::max<ssize_t>(0, recv(connection, head, sizeof head, 0))));
        // "GET /1 HTTP/1.1" is cut to "/1 HTTP/1.1" here and to "/1" on the next line. In an empty
        // text find gives npos, which wraps to 0 when 1 is added, so the path is empty too.
        std::string path(text.substr(std::min(text.size(), text.find(' ') + 1)));
        taken.emplace_back(connection, path.substr(0, path.find(' ')));
        return taken.back().second;
    }
    /// Answers the oldest connection and closes it.
    void Answer() {
        // There must be a connection in taken. HTTP/1.0 without keep-alive tells the client not to
        // use the connection again, as it is closed right after the answer.
        constexpr std::string_view answer = "HTTP/1.0 200 OK\r\nContent-Length: 2\r\n\r\nin";
        // Without MSG_NOSIGNAL, a client that has already gone would end the test program with
        // SIGPIPE.
        send(taken.front().first, answer.data(), answer.size(), MSG_NOSIGNAL);
        close(taken.front().first);
        taken.pop_front();
    }
    /// How many connections to this server are asked for but not made.
    int CountMissing() const {
        std::ifstream table("/proc/net/tcp");
        std::string line, asked = fmt::format(" 0100007F:{:04X} 02 ", port);
        int count = 0;
        while (std::getline(table, line)) count += line.find(asked) != line.npos;
        return count;
    }

private:
    int listener = socket(AF_INET, SOCK_STREAM, 0), port = 0;
    // Connections that are taken but not answered, the oldest in front, each with the path that it
    // asked for.
    std::deque<std::pair<int, std::string>> taken;
};

/// Ends the HTTP client after each test.
class HttpTest : public testing::Test {
protected:
    // Runs before the members are destroyed, so the server and the folder still exist while the
    // client ends. A preparation left behind would change the requests of later tests.
    void TearDown() override {
        Http::SetPreparation(nullptr);
        Http::Shutdown();
    }

    // Asks in the name of the program, so the limits that apply to the addresses of tours do not
    // get in the way.
    static Pending<HttpResponse> Get(std::string_view address, double timeout = 0) {
        return Http::Get(Address::OfProgram(address), timeout);
    }
    HttpRequest Ask(std::string_view path) { return {.address = Address::OfProgram(server.Address(path))}; }
    // Counts whatever lies directly in the folder, so an unfinished file left beside the wanted
    // one shows up as well.
    size_t CountFiles() {
        std::filesystem::directory_iterator files(folder.Get());
        return size_t(std::distance(begin(files), end(files)));
    }

    WebServer server;
    TemporaryFolder folder;
};

} // namespace

TEST_F(HttpTest, GetsManyAtOnce) {
    server.Hang("/slow");
    server.Serve("/page.html", {.body = std::string(100000, 'a'), .headers = {{"X-Part", "7"}}});
    std::vector<Pending<HttpResponse>> all;
    for (int i = 0; i < 5; i++) all.push_back(Get(server.Address("/slow")));
    // The page is asked for only when five connections are known to be busy, which leaves one of
    // the six for it.
    ASSERT_TRUE(RunUntil([&] { return server.Requests().size() == all.size(); }));
    auto page = Await(Get(server.Address("/page.html?x=1")));
    for (auto& pending : all) EXPECT_FALSE(pending.Ready());
    EXPECT_TRUE(page.Ok());
    EXPECT_EQ(page.status, 200);
    EXPECT_EQ(page.body.size(), 100000u);
    // The server sent "X-Part": header names are compared without regard to letter case.
    EXPECT_EQ(page.Header("x-part"), "7");

    // The client opens at most six connections to a server, so the seventh request waits.
    all.push_back(Get(server.Address("/slow")));
    auto seventh = Get(server.Address("/page.html"));
    // Five slow requests, the page and the sixth slow one make seven; the waiting page would be
    // the eighth.
    ASSERT_TRUE(RunUntil([&] { return server.Requests().size() >= 7; }));
    WebServer other;
    // A whole exchange with another server gives the waiting request time to go out wrongly, and
    // shows that the limit counts for each server by itself.
    Await(Get(other.Address()));
    EXPECT_EQ(server.Requests().size(), 7u);
    // Dropping a hanging request frees its connection, and the waiting one can go.
    all.pop_back();
    EXPECT_TRUE(Await(seventh).Ok());
}

TEST_F(HttpTest, ASmallServerGetsAFewRequestsAtOnce) {
    HttpThread::patience = 1000;
    SlowListener small(100);
    auto get = [&](std::string_view path, double timeout = 0) { return Get(small.Address(path), timeout); };
    // A single answer could be slowed by a busy machine; among twenty, a quick one is likely.
    for (int i = 0; i < 20; i++) { // the quickest answer counts
        auto first = get("/first");
        small.Take();
        small.Answer();
        EXPECT_EQ(Await(std::move(first)).body, "in");
    }
    std::vector<Pending<HttpResponse>> all;
    for (auto path : {"/1", "/2", "/3", "/4", "/5"}) all.push_back(get(path));
    // Asked for last, but with a timeout: it has to overtake /4 and /5 and be among the first
    // four.
    all.push_back(get("/urgent", 1000));
    std::set<std::string> asked;
    // The four come over separate connections in no fixed order, hence a set.
    for (int i = 0; i < 4; i++) asked.insert(small.Take());
    EXPECT_EQ(asked, (std::set<std::string>{"/1", "/2", "/3", "/urgent"}));
    for (int i = 0; i < 4; i++) small.Answer();
    for (int i = 0; i < 2; i++) asked.insert(small.Take());
    // Four and two paths make six. A path asked for twice would leave the set smaller.
    EXPECT_EQ(asked.size(), all.size());
    for (int i = 0; i < 2; i++) small.Answer();
    for (auto& pending : all) EXPECT_EQ(Await(std::move(pending)).body, "in");
    // The value is static and outlives the test. The test has no ASSERT before this line, as that
    // would return early and skip it.
    HttpThread::patience = 0.2;
}

TEST_F(HttpTest, AsksForASecondConnectionBesideOneThatDoesNotCome) {
    SlowListener full(0);
    TcpSocket filler;
    // The filler takes the one waiting place of a listener with queue 0, so the connections of the
    // client that follow stay unmade.
    filler.Connect("127.0.0.1", full.Port());
    ASSERT_TRUE(RunUntil([&] { return filler.IsConnected(); }));
    HttpRequest request{.address = Address::OfProgram(full.Address("/report")), .method = "POST", .body = "once"};
    auto answer = Http::Send(request);
    // Two are the client's first attempt and the one that it makes beside it.
    ASSERT_TRUE(RunUntil([&] { return full.CountMissing() == 2; }));
    filler.Close();
    // The filler was first in line and closed without a word, so its path is empty.
    EXPECT_EQ(full.Take(), "");
    EXPECT_EQ(full.Take(), "/report");
    full.Answer(); // the filler, which asked for nothing
    full.Answer();
    EXPECT_EQ(Await(std::move(answer)).body, "in");
}

TEST_F(HttpTest, LocalFilesAreFoundInAnyLetterCaseAndOnlyPlainOnesAreRead) {
    TemporaryFolder tour;
    WriteFile(tour / "Tiles/Node 1/A.jpg", "picture");
    std::string base = "file://" + tour.Get().string();
    EXPECT_EQ(Await(Get(base + "/tiles/node%201/a.JPG")).body, "picture");
    // The second name has a zero byte before ".xml", where a C string would end and name the
    // picture; the third is a device that could be read without end.
    for (auto address :
         {base + "/tiles/none/a.jpg", base + "/Tiles/Node 1/A.jpg%00.xml", std::string("file:///dev/zero")})
        EXPECT_FALSE(Await(Get(address)).Ok()) << address;
    // "picture" has seven bytes, one more than is allowed here.
    HttpRequest large{.address = Address::OfProgram(base + "/Tiles/Node 1/A.jpg"), .largestBody = 6};
    EXPECT_EQ(Await(Http::Send(large)).error.kind, TooLarge);
}

TEST_F(HttpTest, TellsFailuresApart) {
    server.Hang("/hangs");
    // Leads to itself, so a client that followed it without a limit would never finish.
    server.Redirect("/round", "/round");
    WebServer unknown(WebServer::SelfSigned);
    unknown.Serve("/", {.body = "secret"});
    struct Case {
        std::string address;
        Failure::Kind kind;
        int status;
        // Long enough that the other cases fail for their own reason; only the hanging address
        // gets a short time.
        double timeout = 30;
    };
    // The status is 0 where no HTTP answer was taken, and the server's own where one came, even
    // though the request failed.
    for (auto& [address, kind, status, timeout] : std::initializer_list<Case>{
             {server.Address("/missing"), Refused, 404},
             {server.Address("/hangs"), ServerSilent, 0, 0.05},
             {server.Address("/round"), Redirected, 302},
             {unknown.Address(), ServerUnproved, 0},
             {"http://127.0.0.1:1/", ServerUnreachable, 0},
             {"http://", BadAddress, 0},
             {"ftp://127.0.0.1/", BadAddress, 0},
             {"tours/tour.xml", BadAddress, 0},
         }) {
        auto response = Await(Get(address, timeout));
        EXPECT_EQ(response.error.kind, kind) << address << ": " << response.error.ForLog();
        EXPECT_EQ(response.status, status) << address;
    }
}

TEST_F(HttpTest, NeverTellsCredentials) {
    server.Serve("/a b\u00E4", {.body = "in"});
    std::string address = Replace(server.Address("/a b\u00E4"), "//", "//anna:ge%40heim@");
    auto response = Await(Get(address));
    EXPECT_EQ(response.body, "in") << response.error.ForLog();
    // The address in the answer has lost the credentials, and its path is encoded: a blank is %20
    // and the ä is its two UTF-8 bytes. Hexadecimal digits may come in either case, hence
    // LowerAscii.
    EXPECT_EQ(LowerAscii(response.address), server.Address("/a%20b%c3%a4"));
    EXPECT_EQ(server.Requests().at(0).Header("Authorization"), "Basic YW5uYTpnZUBoZWlt");

    // An @ in the path is no sign of credentials and stays. A password such as p#s/s goes as a
    // whole, though it contains characters that otherwise end the server's part, and text that is
    // no address is left as it is.
    EXPECT_EQ(WithoutCredentials("https://a:b@c.de:8080/x@2x.png"), "https://c.de:8080/x@2x.png");
    EXPECT_EQ(WithoutCredentials("https://c.de:8080/x@2x.png"), "https://c.de:8080/x@2x.png");
    EXPECT_EQ(WithoutCredentials("https://[::1]/@x"), "https://[::1]/@x");
    EXPECT_EQ(WithoutCredentials("https://a:p#s/s@c.de/x"), "https://c.de/x");
    EXPECT_EQ(WithoutCredentials("mail a@b.de"), "mail a@b.de");
}

TEST_F(HttpTest, UploadsArriveAsTheyAre) {
    Http::SetPreparation([](HttpRequest& request) { request.headers.emplace_back("User-Agent", "Lumora test"); });
    server.Serve("/report", {.body = "thanks"});
    // 307 asks for the same method and body again. The client does not repeat an upload, so the
    // redirect itself becomes the result.
    server.Redirect("/moved", "/report", 307);
    HttpRequest request = Ask("/report");
    request.method = "POST";
    // The length 7 is needed because the text contains a zero byte, at which the string would
    // otherwise end.
    request.body = std::string("{\"a\":\0}", 7) + std::string(2000000, ' ');
    EXPECT_EQ(Await(Http::Send(request)).body, "thanks");
    request.address = Ask("/moved").address;
    auto moved = Await(Http::Send(request));
    EXPECT_EQ(moved.error.kind, Refused);
    EXPECT_EQ(moved.status, 307);

    // The line break would end this header and begin another, so the request fails before anything
    // is sent.
    request.headers.emplace_back("X-Name", "a\r\nX-Admin: yes");
    EXPECT_EQ(Await(Http::Send(request)).error.kind, BadAddress);

    auto asked = server.Requests();
    // Just /report and /moved: neither the target of the redirect nor the request with the line
    // break has come in.
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_EQ(asked[0].body, request.body);
    // For large uploads curl by itself may announce the body with Expect and wait for the server's
    // consent.
    EXPECT_EQ(asked[0].Header("Expect"), "");
    EXPECT_EQ(asked[0].Header("User-Agent"), "Lumora test");
}

TEST_F(HttpTest, FollowsRedirectsOfDownloads) {
    server.Redirect("/old", "/new.txt");
    server.Serve("/new.txt", {.body = "here"});
    auto response = Await(Get(server.Address("/old")));
    EXPECT_EQ(response.body, "here");
    // The answer carries the address that it finally came from, and on the next line the headers
    // of the last answer alone.
    EXPECT_EQ(response.address, server.Address("/new.txt"));
    EXPECT_EQ(response.Header("Location"), "");
}

TEST_F(HttpTest, ATourFromTheInternetAsksNothingAtItsViewersHome) {
    server.Serve("/in", {.body = "in"});
    // An earlier request's connection is still open.
    auto answered = Await(Get(server.Address("/in")));
    EXPECT_EQ(answered.machine, "127.0.0.1");
    Address stranger = Address::OfTour("http://11.0.0.1/tour/").AnsweredBy("11.0.0.1");
    EXPECT_EQ(Await(Http::Get(stranger.Named(server.Address("/in")))).error.kind, OwnNetwork);
    // A tour that this very machine has answered may ask it for more: "../in" below /tour/ is /in.
    Address own = Address::OfTour(server.Address("/tour/")).AnsweredBy(answered.machine);
    EXPECT_TRUE(Await(Http::Get(own.Named("../in"))).Ok());
    EXPECT_EQ(server.Requests().size(), 2);
}

TEST_F(HttpTest, BehindAProxyATourKeepsItsLimits) {
    WebServer proxy;
    proxy.Redirect("http://tours.invalid/home", server.Address("/secret"));
    proxy.Redirect("http://tours.invalid/router", "http://192.168.0.1/");
    // A proxy is asked with the full address as target, so the body shows what the client wanted
    // from it.
    proxy.Handle([](auto& request) { return WebServer::Answer{.body = request.target}; });
    server.Serve("/secret", {.body = "secret"});
    server.Serve("/school/a", {.body = "in"});
    NetworkWithProxy network(proxy.Address(""), "localhost,127.0.0.1");

    // The proxy's machine has answered, but the tour did not come from there.
    auto answered = Await(Get("http://tours.invalid/pano.xml"));
    EXPECT_EQ(answered.body, "http://tours.invalid/pano.xml");
    // Both forms are kept, as a redirect must be refused before it is known who answered and
    // afterwards too.
    Address opened = Address::OfTour("http://tours.invalid/pano.xml"), tour = opened.AnsweredBy(answered.machine);
    EXPECT_EQ(Await(Http::Get(tour.Named("a.jpg"))).body, "http://tours.invalid/a.jpg");
    auto isRefused = [](const Address& address) {
        EXPECT_EQ(Await(Http::Get(address)).error.kind, OwnNetwork) << address.Text();
    };
    for (auto& address : {server.Address("/secret"), Replace(server.Address("/secret"), "127.0.0.1", "localhost"),
                          std::string("http://192.168.0.1/"), std::string("http://127.1/")})
        isRefused(tour.Named(address));
    // The first address is allowed; only the redirect that the proxy answers with leads into the
    // viewer's network.
    for (const char* redirected : {"home", "router"}) {
        isRefused(opened.Named(redirected));
        isRefused(tour.Named(redirected));
    }
    // Must stand before the school's requests, which do reach this server.
    EXPECT_TRUE(server.Requests().empty());

    // A school's own server, past the proxy and through it.
    Address school = Address::OfTour(server.Address("/school/")).AnsweredBy("127.0.0.1");
    EXPECT_EQ(Await(Http::Get(school.Named("a"))).body, "in");
    answered = Await(Get("http://192.168.0.1/pano.xml"));
    school = Address::OfTour("http://192.168.0.1/pano.xml").AnsweredBy(answered.machine);
    EXPECT_TRUE(Await(Http::Get(school.Named("a.jpg"))).Ok());
    EXPECT_FALSE(Await(Http::Get(school.Named("http://192.168.0.2/a.jpg"))).Ok());
}

TEST_F(HttpTest, DownloadsIntoFilesWithProgress) {
    std::string content(300000, 'x');
    server.Serve("/tour.zip", {.body = content, .duration = 0.02});
    auto request = Ask("/tour.zip");
    request.intoFile = folder / "tour.zip";
    int64_t last = 0;
    request.onProgress = [&](int64_t bytes, int64_t all) {
        // The count may repeat but must not go back.
        EXPECT_GE(bytes, last);
        EXPECT_EQ(all, 300000);
        last = bytes;
    };
    auto response = Await(Http::Send(request));
    EXPECT_TRUE(response.Ok() && response.body.empty()) << response.error.ForLog();
    EXPECT_EQ(last, 300000);
    EXPECT_EQ(ReadFile(folder / "tour.zip"), content);

    // If a download fails for any reason, the old file stays and no other file is left.
    request.onProgress = nullptr;
    request.address = Ask("/missing.zip").address;
    response = Await(Http::Send(request));
    EXPECT_EQ(response.error.kind, Refused);
    // The body of a refusal comes with the response and does not replace the file.
    EXPECT_EQ(response.body, "not found");
    {
        FullDisk full(1000);
        request.address = Ask("/tour.zip").address;
        response = Await(Http::Send(request));
        EXPECT_EQ(response.error.kind, NotSaved);
        EXPECT_NE(response.error.detail.find("tour.zip"), std::string::npos) << response.error.detail;
    }
    EXPECT_EQ(ReadFile(folder / "tour.zip"), content);
    // The one file is the earlier download; a remainder of a failed one would make it two.
    EXPECT_EQ(CountFiles(), 1u);
}

TEST_F(HttpTest, ADroppedRequestLeavesNothing) {
    server.Serve("/tour.zip", {.body = std::string(300000, 'x'), .duration = 1});
    server.Serve("/quick.zip", {.body = "x"});
    auto request = Ask("/tour.zip");
    request.intoFile = folder / "tour.zip";
    bool begun = false, dropped = false;
    request.onProgress = [&](int64_t, int64_t) {
        begun = true;
        EXPECT_FALSE(dropped);
    };
    auto slow = Http::Send(request);
    slow.Then([](auto&) { ADD_FAILURE() << "answered though dropped"; });
    ASSERT_TRUE(RunUntil([&] { return begun; }));
    // Set before the request is dropped, so that a call of onProgress during the drop counts as a
    // failure too.
    dropped = true;
    slow = {};
    // The file may go a little after the request, so the test waits for it.
    EXPECT_TRUE(RunUntil([&] { return CountFiles() == 0; }));

    // A download that is complete but not yet delivered.
    request.address = Ask("/quick.zip").address;
    // The request still has the callback from above, and dropped is true, so progress told for
    // this download would fail the test.
    auto quick = Http::Send(request);
    while (server.Requests().size() < 2) std::this_thread::yield();
    // Sleeping instead of calling RunUntil lets the transfer finish without its result being
    // handed over.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    quick = {};
    EXPECT_TRUE(RunUntil([&] { return CountFiles() == 0; }));
}

TEST_F(HttpTest, ReadsFilesThroughTheSameCall) {
    ASSERT_TRUE(WriteFile(folder / "a b%20#c?.txt", "as written"));
    ASSERT_TRUE(WriteFile(folder / "d e.txt", "decoded"));
    std::string root = "file://" + folder.Get().string();
    // A file whose name matches as written comes first: %20, # and ? are part of this name. Only
    // then is the name decoded, as for "d%20e.txt" below.
    EXPECT_EQ(Await(Get(root + "/a b%20#c?.txt")).body, "as written");
    auto response = Await(Get(root + "/d%20e.txt"));
    EXPECT_EQ(response.body, "decoded");
    EXPECT_EQ(response.status, 200);
    response = Await(Get(root + "/missing.txt"));
    EXPECT_EQ(response.error.kind, Missing);
    EXPECT_EQ(response.status, 404);
    // A folder exists, so it is not Missing, but it cannot be read as a file.
    EXPECT_EQ(Await(Get(root)).error.kind, UnknownKind);

    HttpRequest request{.address = Address::OfProgram(root + "/d e.txt"), .intoFile = folder / "copy.txt"};
    EXPECT_TRUE(Await(Http::Send(request)).Ok());
    EXPECT_EQ(ReadFile(folder / "copy.txt"), "decoded");
}

TEST_F(HttpTest, EndsWhileRequestsAreUnderWay) {
    server.Hang("/hangs");
    server.Serve("/", {.body = "again"});
    auto hanging = Get(server.Address("/hangs"));
    while (server.Requests().empty()) std::this_thread::yield();
    // The request is still held while the client ends, and let go only afterwards; both must work
    // in this order.
    Http::Shutdown();
    hanging = {};
    // The next request starts the client again.
    EXPECT_EQ(Await(Get(server.Address())).body, "again");
}

} // namespace lumora
