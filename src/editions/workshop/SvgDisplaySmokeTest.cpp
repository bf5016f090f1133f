/*
 * Loads SVG pictures through the program's image service, shows them in a rig of several columns
 * and checks that the columns look alike. RunTest first checks the shaders and the gradient
 * drawing directly, then writes the built-in pictures to files, loads each source in turn and
 * builds the rig. The sources, temporary files and rig remain after the run, so the pictures can
 * be looked at and moved; the next run clears them first.
 */
#include "editions/workshop/SvgDisplaySmokeTest.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Svg.h"
#include "services/diagnostics/ProbeText.h"

namespace lumora {

namespace {

constexpr const char* solidSvg =
    "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100' width='100' height='100'>"
    "<rect x='5' y='5' width='90' height='90' rx='12' fill='#2b6cb0'/><circle cx='50' cy='50' r='28' fill='#f6ad55'/>"
    "<path d='M30 66 L50 30 L70 66 Z' fill='#ffffff' stroke='#c53030' stroke-width='4'/></svg>";

/// Both rectangles at the bottom must have the same blue; one is drawn as a gradient.
constexpr const char* gradientSvg =
    "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100' width='100' height='100'><defs>"
    "<linearGradient id='g' x1='0' y1='0' x2='1' y2='1'><stop offset='0' stop-color='#ff0000'/>"
    "<stop offset='1' stop-color='#0000ff'/></linearGradient>"
    "<linearGradient id='flat' x1='0' y1='0' x2='1' y2='0'><stop offset='0' stop-color='#2b6cb0'/>"
    "<stop offset='1' stop-color='#2b6cb0'/></linearGradient></defs>"
    "<circle cx='50' cy='38' r='36' fill='url(#g)'/>"
    "<rect x='38' y='26' width='24' height='24' fill='#00ff00' opacity='0.6'/>"
    "<rect x='4' y='80' width='44' height='16' fill='#2b6cb0'/>"
    "<rect x='52' y='80' width='44' height='16' fill='url(#flat)'/></svg>";

std::string ToUrl(const std::string& pathOrUrl) {
    for (std::string_view scheme : {"http://", "https://", "file://"})
        if (StartsWithIgnoringCase(pathOrUrl, scheme)) return pathOrUrl;
    return "file://" + std::filesystem::absolute(pathOrUrl).string();
}

} // namespace

std::vector<DeveloperCommand> SvgDisplaySmokeTest::Commands() {
    auto commands = SmokeTest::Commands();
    commands.push_back({"Move the pictures in front of the camera", [this] { MoveRigInFrontOfCamera(); }});
    return commands;
}

Routine SvgDisplaySmokeTest::RunTest() {
    // A developer can repeat the test, so the pictures and files of the last run must go first, or
    // the sources would be listed twice.
    Clear();
    Note("======== SVG display smoke test start ========");
    CheckShaders();
    CheckColours();
    WriteSources();
    // Each load ends or times out before the next begins. The list must not change meanwhile,
    // because the callbacks refer to its elements.
    for (Source& source : sources) co_await Load(source);

    auto newRig = std::make_unique<SvgRig>(displayPosition, cellSize);
    size_t loaded = 0;
    // The first test asks whether an answer came at all, the second whether it holds a picture.
    // One source that failed doesn't keep the others from being shown.
    for (auto& source : sources)
        if (source.image && *source.image) newRig->AddRow(source.name, *source.image), loaded++;
    if (loaded == 0) {
        Check(false, "No sprites loaded - nothing to display.");
    } else {
        rig = std::move(newRig);
        // The rig gets two frames before its state is logged.
        co_await Frames(2);
        for (auto& line : rig->Describe()) Note("{}", line);
        // The state is logged again a frame after repainting, so the log shows whether painting
        // anew changes anything. The comparison of the columns uses this later state.
        rig->Repaint();
        co_await NextFrame();
        Note("--- state one frame after all was painted anew ---");
        for (auto& line : rig->Describe()) Note("{}", line);
        std::vector<std::string> odd = rig->FindOdd();
        Check(odd.empty(), odd.empty() ? fmt::format("Rig built at {}. B, C, E, F and the half of H look like A.",
                                                     VectorText(displayPosition))
                                       : "These don't look like column A: " + Join(odd, "; "));
    }
    Note("======== SVG display smoke test complete: {} pass, {} fail ========", Found().passed, Found().failed);
}

void SvgDisplaySmokeTest::CheckShaders() {
    for (const char* name : {"unlit", "interface", "masked"})
        Check(Material(name).Use(), fmt::format("The shader \"{}\" can be drawn with.", name));
}

// Draws the picture in memory and compares one pixel of each bottom rectangle. Their centres are
// at x = 4 + 22 = 26 and 52 + 22 = 74. In the SVG they are at y = 80 + 8 = 88 from the top, which
// is row 12 from the bottom. All four bytes must be equal.
void SvgDisplaySmokeTest::CheckColours() {
    Image image = Svg::Draw(gradientSvg, 100, 100);
    const uint8_t *plain = image.Pixel(26, 12), *gradient = image.Pixel(74, 12);
    Check(std::equal(plain, plain + 4, gradient), "A gradient of one colour looks like that colour.");
}

void SvgDisplaySmokeTest::WriteSources() {
    Path folder = Folder() / "svg-smoke";
    for (auto [name, text] : {std::pair("solid", solidSvg), {"gradient", gradientSvg}}) {
        Failure error;
        Path file = folder / fmt::format("{}.svg", name);
        if (!WriteFile(file, text, &error)) {
            // The other file would go to the same folder, so one failure ends the loop. A custom
            // address is still added below.
            Check(false, fmt::format("Could not write embedded SVGs to {}: {}", folder.string(), error));
            break;
        }
        // Noted after the file was written, so Clear removes just the files that this test made.
        tempFiles.push_back(file);
        sources.push_back({name, ToUrl(file.string()), {}, {}});
    }
    if (!svgUrl.empty()) sources.push_back({"custom", ToUrl(std::string(Trim(svgUrl))), {}, {}});
}

// Starts the load and waits for the callback to fill in the image. Each of the three outcomes, no
// answer in time, an answer without a picture, and a picture, makes exactly one check.
Routine SvgDisplaySmokeTest::Load(Source& source) {
    Note("{}: loading {}", source.name, source.address);
    source.handle = AnimImageService::Load({Address::OfProgram(source.address)},
                                           [&source](const ImageResult& image) { source.image = image; });
    // The wait also ends when the time is up, so the image has to be tested again below.
    co_await Until([&source] { return source.image.has_value(); }, loadTimeoutSeconds);
    if (!source.image)
        Check(false, fmt::format("{}: load timed out after {}s ({})", source.name, loadTimeoutSeconds, source.address));
    else if (!*source.image)
        Check(false, fmt::format("{}: no sprite ({}) from {}", source.name, source.image->error, source.address));
    else
        Check(true, fmt::format("{}: sprite created ({}x{} pixels)", source.name, source.image->texture->Width(),
                                source.image->texture->Height()));
}

// Logs and counts in one place, so the log and the totals agree. The text of a failure also
// becomes its line in the findings.
void SvgDisplaySmokeTest::Check(bool ok, const std::string& text) {
    Log::Write(ok ? LogType::Log : LogType::Error,
               fmt::format("[SvgDisplaySmokeTest] {} - {}", ok ? "PASS" : "FAIL", text));
    ok ? Pass() : Fail(text);
}

void SvgDisplaySmokeTest::MoveRigInFrontOfCamera() {
    Camera* camera = Camera::Main();
    if (!rig) return Note("No rig - run the test first.");
    if (!camera) return Note("There is no main camera.");
    // The move happens while the log line is put together: MoveInFrontOf moves the rig and returns
    // the place to be logged.
    Note("Rig moved to {}", VectorText(rig->MoveInFrontOf(*camera)));
}

void SvgDisplaySmokeTest::Clear() {
    rig.reset();
    sources.clear();
    // The list is emptied before the files are removed, so another Clear doesn't try them again.
    // The error code keeps a file that can't be removed from ending the test with an exception.
    for (auto& file : std::exchange(tempFiles, {})) {
        std::error_code ignored;
        std::filesystem::remove(file, ignored);
    }
}

} // namespace lumora
