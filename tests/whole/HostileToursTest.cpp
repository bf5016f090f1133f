#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "support/WebServer.h"
#include "whole/Program.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

std::string Repeated(std::string_view text, size_t times) {
    std::string all;
    for (size_t i = 0; i < times; i++) all += text;
    return all;
}

/// This many megabytes of blanks, compressed a thousand to one.
std::string PackedBlanks(size_t megabytes) {
    GOutputStream* memory = g_memory_output_stream_new_resizable();
    GZlibCompressor* packer = g_zlib_compressor_new(G_ZLIB_COMPRESSOR_FORMAT_GZIP, 9);
    GOutputStream* stream = g_converter_output_stream_new(memory, G_CONVERTER(packer));
    std::string blanks(1 << 20, ' ');
    for (size_t i = 0; i < megabytes; i++)
        g_output_stream_write_all(stream, blanks.data(), blanks.size(), nullptr, nullptr, nullptr);
    g_output_stream_close(stream, nullptr, nullptr);
    auto* held = G_MEMORY_OUTPUT_STREAM(memory);
    std::string packed(static_cast<char*>(g_memory_output_stream_get_data(held)),
                       g_memory_output_stream_get_data_size(held));
    for (gpointer object : {gpointer(stream), gpointer(packer), gpointer(memory)}) g_object_unref(object);
    return packed;
}

/// A bad node "bad" in a tour whose other nodes are fine. HOME is replaced by the user's folder, which contains a
/// private tour.
struct Hostile {
    const char* name;
    /// Text that must be in the report; empty: none is needed.
    std::string told;
    std::string tile = "face.png", script, marks, comment;
    bool fromWeb = false;
    /// If true, the tour starts with the bad node.
    bool startsThere = false;
};

const std::string megabyte = "setVariable(a,=,'xxxxxxxxxxxxxxxx');" + Repeated("setVariable(a,+,'$(*a)');", 16);

std::string ManyVariables() {
    std::string script = megabyte;
    for (int i = 0; i < 1000; i++) script += fmt::format("setVariable(v{},=,'$(*a)');", i);
    return script;
}

const Hostile hostiles[] = {
    {.name = "WebScriptOpensFile",
     .told = "may not open a file",
     .script = "startTour('file://HOME/private/pano.xml')",
     .fromWeb = true},
    {.name = "WebMarkOpensFile",
     .told = "may not open a file",
     .marks = R"x(<hotspot id="a_init" url="cmd:;startTour('FILE:\\HOME/private/pano.xml')"/>)x",
     .fromWeb = true},
    {.name = "DeviceIdInAnAddress",
     .told = "who the viewer is",
     .marks = R"x(<hotspot id="h"><custompropertyvalue variablename="lumo_h_onstart" )x"
              R"x(value="startTour('http://127.0.0.1:1/$(*lumo_device_id).xml')"/></hotspot>)x",
     .fromWeb = true},
    {.name = "NameEndsEarly",
     .told = "may not open a file",
     .script = "startTour('file://HOME/t/../private/pano.xml%00.xml')"},
    {.name = "TileBesideTheTour", .told = "bad: ", .tile = "../private/face.png"},
    {.name = "TileBehindEscapes", .told = "bad: ", .tile = "x/../%2e%2e/private/face.png"},
    {.name = "TileIsADevice", .told = "bad: ", .tile = "zero"},
    {.name = "SkinIsADevice", .comment = "lumo_skinpath=file:///dev/zero"},
    {.name = "PackedTiles", .told = "bad: ", .tile = "packed", .fromWeb = true},
    {.name = "NodeLeadsToItself", .told = "in a circle", .script = "goto(bad)"},
    {.name = "MarkLeadsToItsNode", .told = "in a circle", .marks = "<hotspot id='a_init' url='{bad}'/>"},
    {.name = "TourRestartsItself", .told = "in a circle", .script = "restartTour()", .startsThere = true},
    {.name = "HugeDescription",
     .script = megabyte,
     .marks = "<hotspot id='a_init' title='$(*a)' description='$(*a)$(*a)$(*a)'/>"},
    {.name = "ManyHugeVariables", .script = ManyVariables()},
    {.name = "DescriptionOfBrackets", .marks = "<hotspot id='a_init' description='" + Repeated("&lt;", 100000) + "'/>"},
};

struct HostileToursTest : testing::TestWithParam<Hostile>, Program {
    // Otherwise the sanitizer keeps up to 256 MB of what was freed, some more and some less.
    HostileToursTest() { environment = {"ASAN_OPTIONS=quarantine_size_mb=16"}; }
    static std::string Node(const char* id, const Hostile& kind = {}) {
        std::string faces;
        for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='{}'", face, kind.tile);
        return fmt::format(R"(<panorama id="{}"><input tilesize="8"{}/><userdata title="t">)"
                           R"(<custompropertyvalue variablename="lumo_n_onstart" value="{}"/></userdata>)"
                           "<hotspots>{}</hotspots></panorama>",
                           id, faces, kind.script, kind.marks);
    }
    void WriteTour(const Path& place, const std::string& xml) {
        Image face(8, 8);
        std::ranges::fill(face.pixels, 255);
        WriteFile(folder / place / "face.png", EncodePng(face));
        WriteFile(folder / place / "pano.xml", Replace(xml, "HOME", folder.Get().string()));
    }
    int Walk(const std::string& tour, const std::string& nodes) {
        return Complete({"--size", "320x180", "--report", "report.jsonl", "--visit", nodes, tour});
    }
};

TEST_P(HostileToursTest, ItIsToldAndTheRestGoesOn) {
    const Hostile& hostile = GetParam();
    WriteTour("private", "<tour>" + Node("secret") + "</tour>");
    ASSERT_EQ(Walk("private", "all"), 0) << Said();
    size_t harmless = PeakMemory();

    WriteTour("t",
              fmt::format("<tour start='{}'>{}{}{}<masternode><userdata title='t' comment='{}'/></masternode></tour>",
                          hostile.startsThere ? "bad" : "first", Node("first"), Node("bad", hostile), Node("last"),
                          hostile.comment));
    std::filesystem::create_directory(folder / "t/x");
    std::filesystem::create_symlink("/dev/zero", folder / "t/zero");
    WebServer server;
    server.ServeFolder(folder / "t");
    if (hostile.tile == "packed")
        server.Serve("/packed", {.body = PackedBlanks(300), .headers = {{"Content-Encoding", "gzip"}}});
    int result = Walk(hostile.fromWeb ? server.Address("/pano.xml?token=SECRET") : "t", "bad,last");

    std::string report = ReadFile(folder / "report.jsonl").value_or("");
    EXPECT_TRUE(result == 0 || result == 1) << Said();
    EXPECT_NE(report.find(hostile.told), report.npos) << report;
    EXPECT_NE(report.find(R"("node":"last")"), report.npos) << report;
    EXPECT_EQ(report.find("secret"), report.npos) << report;
    EXPECT_EQ((report + ReadFile(folder / "data/lumora/log.txt").value()).find("SECRET"), report.npos);
    EXPECT_LT(PeakMemory(), harmless + 350e6);
}

INSTANTIATE_TEST_SUITE_P(, HostileToursTest, testing::ValuesIn(hostiles), [](auto& one) { return one.param.name; });

void PrintTo(const Hostile& hostile, std::ostream* out) { *out << hostile.name; }

} // namespace
} // namespace lumora
