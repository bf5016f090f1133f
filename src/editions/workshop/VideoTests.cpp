/*
 * Plays films for a developer, flat on a rectangle or all around an object. Both components
 * connect to the player's first-frame event before they open the film, and put the picture on its
 * surface when that event comes. The second can change its way of drawing: each switch hides the
 * old surface, clears the measurements and opens the film anew, while its update counts the frames
 * shown and writes the panel's figures.
 */
#include "editions/workshop/VideoTests.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "foundation/edition/EnumNames.h"
#include "media/films/FilmFiles.h"
#include "services/diagnostics/ProbeText.h"
#include "ui/canvases/PanelCanvas.h"

namespace lumora {

static std::string FilmAddress(const std::string& wanted, const char* ownFilm) {
    return wanted.empty() ? (Folders::Assets() / "tours" / ownFilm).string() : wanted;
}

// VideoTest

void VideoTest::Start() {
    constexpr glm::vec2 size{1280, 720};
    // Makes the board 1280 * 2 / 1280 = 2 metres wide and 1.125 metres high.
    constexpr float unit = 2 / size.x;
    bool onCanvas = Get<Rectangle>();
    Rectangle& place = onCanvas ? *Get<Rectangle>() : Canvas::CreateInWorld("Board", size, unit, &GetObject());
    videoImage = place.GetObject().GetOrAdd<Picture>();
    auto& player = GetObject().Add<VideoPlayer>();
    // The handler may keep this reference after Start has returned, because it refers to the
    // component and not to a local variable.
    player.onFirstFrame.Add(*this, [this, &player] {
        videoImage->SetTexture(player.GetTexture()).SetMaterial(std::make_shared<Material>(videoShader));
    });
    OpenFilm(player, Address::OfProgram(FilmAddress(videoUrl, "lighthouse-point/media/evening-comes.mp4")), true);
}

// MediaPlayerVideoTest

void MediaPlayerVideoTest::Start() {
    player = GetObject().Add<VideoPlayer>();
    player->SetLoop(true);
    player->onFirstFrame.Add(*this, [this] { ShowFilm(); });
    planes = GetObject().Add<PanoramaScreen>();
    sphere = Object::Create("Sphere", GetObject());
    BuildPanel();
    // Comes last, since it uses the screen, the sphere and the buttons made above.
    SwitchTo(Api::Texture);
}

void MediaPlayerVideoTest::OnEnable() {
    // The panel is empty until Start has built it. It has a canvas of its own, so it is switched
    // along with this component here.
    if (panel) panel->SetActive(true);
}

void MediaPlayerVideoTest::OnDisable() {
    if (panel) panel->SetActive(false);
}

void MediaPlayerVideoTest::BuildPanel() {
    constexpr float width = 320, margin = 24, belowMenuButton = 88;
    Rectangle& canvas = PanelCanvas::Create("MediaPlayerVideoTest", Look::ScreenOrder::Menu + 1);
    panel = canvas.GetObject();
    Rectangle& column =
        Look::AddPanelColumn("Panel", canvas, width).Pin({1, 1}, {-margin, -belowMenuButton}, {width, 0});
    Look::AddText("Heading", column, "360 Video API Test", Look::name);
    for (Api api : {Api::Texture, Api::Planes}) {
        std::string name(NameOf(api));
        buttons[int(api)] = Look::AddButton(name, column, "Switch to " + name).button;
        buttons[int(api)]->onClick.Add(*this, [this, api] { SwitchTo(api); });
    }
    Look::AddButton("Restart", column, "Restart Current").button->onClick.Add(*this, [this] { SwitchTo(activeApi); });
    figures = Look::AddText("Figures", column, " ", Look::small);
}

void MediaPlayerVideoTest::SwitchTo(Api api) {
    planes->Hide();
    sphere->SetActive(false);
    activeApi = api;
    shownFrame.reset();
    // Both counts go back together. If the last count stayed at 300, the next frame rate would
    // come out negative.
    frameCount = lastFrameCount = 0;
    frameTimer = measuredFrameRate = 0;
    for (Api each : {Api::Texture, Api::Planes}) buttons[int(each)]->SetInteractable(each != api);
    std::string address = FilmAddress(videoUrl, "a-day-goes-by/videos/day.mp4");
    OpenFilm(*player, Address::OfProgram(address), true);
    Log::Info("[MediaPlayerVideoTest] Switched to {}: {}", NameOf(api), address);
}

void MediaPlayerVideoTest::ShowFilm() {
    constexpr float radius = 50;
    FilmLayout layout = FilmLayout::OfName(videoUrl);
    if (activeApi == Api::Planes) return planes->Show(*player, layout, radius);
    auto& screen = sphere->GetOrAdd<MeshRenderer>();
    screen.mesh = layout.BuildMesh(player->FrameSize());
    screen.material = std::make_shared<Material>("unlit");
    screen.material->testDepth = screen.material->writeDepth = false;
    screen.material->queue = 1001; // drawn over the panorama of an open tour
    // The mesh's texture coordinates start at the top left.
    glm::vec4 part = layout.PartOf(false);
    // The minus turns the height round: v becomes 1 - (v * part.y + part.w). With 0.5 for both, v
    // = 0 gives 0.5 and v = 1 gives 0.
    screen.material->Set("_Texture", player->GetTexture(), {part.x, -part.y}, {part.z, 1 - part.w});
    sphere->SetLocalScale(radius);
    sphere->SetActive(true);
}

void MediaPlayerVideoTest::Update() {
    MeasureFrames();
    figures->SetText(Figures());
}

void MediaPlayerVideoTest::MeasureFrames() {
    // The exchange stores the new time and returns the old one, so a film frame that stays for
    // several updates counts once. After a switch the old time is empty, and the first frame
    // counts too.
    if (auto shown = player->ShownTime(); shown && std::exchange(shownFrame, shown) != shown) frameCount++;
    frameTimer += Time::Delta();
    if (frameTimer < 1) return;
    // Divides by the time that really passed, which is usually a little over a second: 31 frames
    // in 1.02 seconds give 30.4.
    measuredFrameRate = (frameCount - lastFrameCount) / frameTimer;
    lastFrameCount = frameCount;
    frameTimer = 0;
}

std::string MediaPlayerVideoTest::Figures() const {
    glm::ivec2 size = player->FrameSize();
    return fmt::format("<b>Active API:</b> {}\n<b>Resolution:</b> {}x{}\n<b>Duration:</b> {:.1f}s\n<b>Playing:</b> {}\n"
                       "<b>Position:</b> {:.1f}s\n<b>Frame Count:</b> {}\n<b>Texture FPS:</b> {:.1f}",
                       NameOf(activeApi), size.x, size.y, player->Duration(), YesOrNo(player->IsPlaying()),
                       player->CurrentTime(), frameCount, measuredFrameRate);
}

} // namespace lumora
