/*
 * Gathers what could explain a black screen and shows it as a detailed log entry and a short
 * summary on a plate. Start makes the two plates and begins Report, which repeats three steps:
 * build the report, read pixels from the finished frame, wait. BuildReport combines the hits at
 * the centre, the covering graphics, the cameras and the headset into a verdict. The pixel text
 * passes from CaptureCenterPixel to the next BuildReport through centerPixel.
 */
#include "services/diagnostics/ViewBlockerReport.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/EnumNames.h"

namespace lumora {

namespace {

/// The object's name below those of up to six ancestors.
std::string PathOf(const Object& object) {
    // Ancestors are put in front one by one, so "Text" in "Row" in "Column" becomes
    // "Column/Row/Text". Above six ancestors the path is cut off at its upper end.
    std::string path = object.Name();
    int left = 6;
    for (const Object* above = object.Parent(); above && left-- > 0; above = above->Parent())
        path.insert(0, above->Name() + "/");
    return path;
}

std::string ColourText(const Colour& colour) {
    return fmt::format("rgba({:.2f},{:.2f},{:.2f},{:.2f})", colour.r, colour.g, colour.b, colour.a);
}

/// Canvases over the screen cover those that fill a camera's view, and these cover canvases in the world.
int DrawOrderKey(const Canvas& canvas) {
    // Must be larger than the differences between canvas orders, or the kinds would mix. A camera
    // canvas of order 5 gets 100005 and stays below a screen canvas of order 0 with 200000.
    constexpr int step = 100000;
    return canvas.order + (canvas.GetKind() == Canvas::Kind::Screen   ? 2 * step
                           : canvas.GetKind() == Canvas::Kind::Camera ? step
                                                                      : 0);
}

bool CoversFullScreen(const Graphic& graphic, const Canvas& canvas) {
    constexpr float tolerance = 2;
    // A canvas without a camera of its own is measured through the main one.
    const Camera* camera = canvas.GetCamera() ? canvas.GetCamera() : Camera::Main();
    glm::vec2 least(1e9f), most(-1e9f), screen(Display::Size());
    for (glm::vec3 corner : graphic.Place().WorldCorners()) {
        if (canvas.GetKind() != Canvas::Kind::Screen) {
            if (!camera) return false;
            corner = camera->WorldToScreen(corner);
            // A corner behind the camera has no usable place on the screen, so the graphic does
            // not count as covering.
            if (corner.z <= 0) return false;
        }
        least = glm::min(least, glm::vec2(corner));
        most = glm::max(most, glm::vec2(corner));
    }
    // Compares the box around the corners with the screen. At 1920x1080 it must begin at 2 or less
    // and reach at least 1918 and 1078, which allows for rounding at the edges.
    return glm::all(glm::lessThanEqual(least, glm::vec2(tolerance))) &&
           glm::all(glm::greaterThanEqual(most, screen - tolerance));
}

std::string CentreHits(std::string& topmost) {
    // The heading gives the number of all hits, though at most eight are listed. The first hit is
    // handed back through `topmost` for the summary.
    auto hits = Pointers::Get().AllAt(glm::vec2(Display::Size()) / 2.0f);
    std::string text = fmt::format("-- At the centre: {} hit(s) --\n", hits.size());
    constexpr size_t most = 8;
    for (size_t i = 0; i < std::min(hits.size(), most); i++)
        if (hits[i].object) text += fmt::format("   [{}] {}\n", i, PathOf(*hits[i].object));
    topmost = hits.empty() || !hits.front().object ? "none" : PathOf(*hits.front().object);
    return text;
}

std::string CameraText(const Camera& camera) {
    std::string clear = camera.clearColour ? "Solid " + ColourText(*camera.clearColour) : "Nothing";
    std::string target = "-> screen";
    if (camera.target)
        target = fmt::format("-> RT {:.0f}x{:.0f} (OFF-SCREEN, not shown)", camera.PixelSize().x, camera.PixelSize().y);
    return fmt::format("depth={} clear={} {} {}", camera.depth, clear, camera.GetObject().Name(), target);
}

} // namespace

std::string ViewBlockerReport::GraphicInfo::Text() const {
    return fmt::format("{} so={} a={:.2f} cam={} {} {} [canvas {}]", NameOf(canvas->GetKind()), canvas->order, alpha,
                       canvas->GetCamera() ? canvas->GetCamera()->GetObject().Name() : "(none)", graphic->Type().name,
                       PathOf(graphic->GetObject()), canvas->GetObject().Name());
}

std::vector<ViewBlockerReport::GraphicInfo> ViewBlockerReport::CoveringGraphics() {
    constexpr float opaque = 0.95f;
    std::vector<GraphicInfo> found;
    for (Graphic* graphic : World::Get().All<Graphic>()) {
        if (!graphic->ActiveAndEnabled()) continue;
        Canvas* canvas = Canvas::Of(graphic->GetObject());
        // The tint and the group fade the graphic together: 0.97 for both gives about 0.94, which
        // is below the limit for opaque.
        float alpha = graphic->Tint().a * CanvasGroup::On(graphic->GetObject()).alpha;
        // The outermost canvas decides about kind, camera and order, so a nested canvas is judged
        // by the one that contains it.
        if (!canvas || alpha < opaque || !CoversFullScreen(*graphic, canvas->Outermost())) continue;
        found.push_back({graphic, &canvas->Outermost(), alpha});
    }
    // Sorted downwards, so front() is the topmost, on which BuildReport relies. Graphics with
    // equal keys keep the order in which the world lists them.
    std::ranges::stable_sort(found, std::greater(), [](auto& info) { return DrawOrderKey(*info.canvas); });
    return found;
}

void ViewBlockerReport::Start() {
    // Each plate gets a child object of its own, because ProbeText would use a label on the object
    // it is given and takes the row's name from it.
    sign = std::make_unique<ProbeText>(Object::Create("GUI", GetObject()));
    sign->Show("GUI", {1, 0, 1, 1});
    summary = std::make_unique<ProbeText>(Object::Create("Summary", GetObject()));
    StartRoutine(Report());
}

Routine ViewBlockerReport::Report() {
    Log::Info("[ViewBlockerReport Start] Diagnostic active, refreshing every {}s.", refreshInterval);
    while (true) {
        BuildReport();
        // Runs after BuildReport, so a summary shows the pixel of the round before, and the first
        // summary shows none.
        co_await CaptureCenterPixel();
        co_await RealSeconds(refreshInterval);
    }
}

void ViewBlockerReport::BuildReport() {
    glm::ivec2 screen = Display::Size();
    std::string topmost;
    std::string report =
        fmt::format("[ViewBlockerReport] ===== VIEW BLOCKER REPORT =====\nScreen {}x{}\n", screen.x, screen.y) +
        CentreHits(topmost);
    std::string shown = fmt::format("SCREEN {}x{}\nTop UI @center: {}\n", screen.x, screen.y, topmost);

    auto covering = CoveringGraphics();
    report += fmt::format("-- Full-screen opaque graphics: {} --\n", covering.size());
    for (auto& info : covering) report += "   " + info.Text() + "\n";
    shown += covering.empty() ? "No full-screen opaque UI graphic found.\n"
                              : fmt::format("BLOCKER: {}\n", covering.front().Text());

    auto cameras = Camera::ByDepth();
    report += fmt::format("-- Enabled cameras: {} --\n", cameras.size());
    bool anyOnScreen = false;
    for (auto& camera : cameras) {
        // One camera without a target is enough for a picture on the screen.
        anyOnScreen |= !camera->target;
        report += "   " + CameraText(*camera) + "\n";
        shown += "Cam " + CameraText(*camera) + "\n";
    }
    const Headset& headset = Headset::Get();
    report += fmt::format("-- XR status --\n   running={} device='{}'\n", YesOrNo(headset.Running()), headset.Name());

    // The cameras are checked first: when none draws to the screen, a covering graphic explains
    // nothing. Only then does an empty list of graphics point away from the interface.
    std::string verdict =
        !anyOnScreen       ? "NO CAMERA PRESENTS TO SCREEN -> screen is black regardless of UI (camera disabled or "
                             "captured to a render target)."
        : covering.empty() ? "No full-screen opaque element found. If still black AND the magenta GUI box is not "
                             "visible -> native surface / presentation issue."
                           : "Topmost full-screen opaque element: " + covering.front().Text() + ".";
    Log::Info("{}-- VERDICT: {}", report, verdict);
    // centerPixel is either empty or ends its own line, so the verdict begins a new one in both
    // cases.
    summary->Show(shown + centerPixel + "VERDICT: " + verdict);
}

Routine ViewBlockerReport::CaptureCenterPixel() {
    // The picture is read once the frame is complete, with the interface in it.
    co_await EndOfFrame();
    Image picture = Display::Capture();
    constexpr int margin = 3;
    // A picture of at least 7x7 keeps all three points inside. A smaller one, such as an empty
    // capture, leaves centerPixel as it was.
    if (picture.width <= 2 * margin || picture.height <= 2 * margin) co_return;
    auto at = [&](int x, int y) {
        const uint8_t* pixel = picture.Pixel(x, y);
        return Colour(pixel[0], pixel[1], pixel[2], pixel[3]) / 255.0f;
    };
    // Both corner points are the third pixel from their edges: 2 at the low end, 1917 at a width
    // of 1920.
    Colour centre = at(picture.width / 2, picture.height / 2), low = at(2, 2),
           high = at(picture.width - margin, picture.height - margin);
    // Alpha is ignored. Each channel may differ by up to 7 steps of 255, since 7/255 is 0.027 and
    // 8/255 is 0.031.
    auto alike = [&](const Colour& other) {
        constexpr float tolerance = 0.03f;
        return glm::all(glm::lessThan(glm::abs(glm::vec3(centre - other)), glm::vec3(tolerance)));
    };
    centerPixel = "Framebuffer center px: " + ColourText(centre) + "\n";
    Log::Info("[ViewBlockerReport] Framebuffer center={} uniform={} (corners {} {})", ColourText(centre),
              YesOrNo(alike(low) && alike(high)), ColourText(low), ColourText(high));
}

} // namespace lumora
