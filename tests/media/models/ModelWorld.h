#pragma once

#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/storage/Addresses.h"
#include "media/models/ModelLoader.h"
#include "media/models/SkyboxLightingManager.h"
#include "support/PlainTour.h"
#include "support/TestDisplay.h"
#include "xr/PointingViewer.h"

namespace lumora {

/// A viewer in a tour. Tests put models into its node "hall".
struct ModelWorld : testing::Test, TestDisplay, PointingViewer, Dialogs {
    /// A cube of one metre around the origin. `head` can name its material.
    static std::string CubeFile(std::string head = {}) {
        for (int i = 0; i < 8; i++)
            head += fmt::format("v {} {} {}\n", (i & 1) - 0.5, (i >> 1 & 1) - 0.5, (i >> 2) - 0.5);
        return head + "vt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\nf 5/1 6/2 8/3 7/4\nf 2/1 1/2 3/3 4/4\nf 1/1 5/2 7/3 3/4\n"
                      "f 6/1 2/2 4/3 8/4\nf 7/1 8/2 4/3 3/4\nf 1/1 2/2 6/3 5/4\n";
    }
    /// A picture whose left and right halves have these colours.
    static std::string Png(glm::u8vec3 left, glm::u8vec3 right) {
        Image image(62, 30);
        for (int y = 0; y < image.height; y++)
            for (int x = 0; x < image.width; x++)
                for (int i = 0; i < 4; i++) image.Pixel(x, y)[i] = i == 3 ? 255 : (x < 31 ? left : right)[i];
        return EncodePng(image);
    }

    ModelWorld() {
        PlugIn();
        LanguageTools::Init();
        Customization::Get().appSettings.allowModels = true;
        tour.AddNode("hall", {0, 0, 0});
        tour.AddNode("garden", {0, 0, 0});
        NodeState::ShowTiles();
        ModelLoader::Build();
        WriteFile(folder / "cube.obj", CubeFile());
    }
    void ShowError(std::string_view message, std::string_view, float, std::function<void()>, std::function<void()>,
                   std::string_view) override {
        said.emplace_back(message);
    }

    void Add(const std::string& url, const std::string& options = R"("distance":3)", float pan = 0,
             const char* node = "hall") {
        Record& record = TourState::open.modelDict[node].emplace_back();
        record.Set("url", url);
        record.Set("x_url", FullUrl(url, TourState::loadingXmlPath));
        record.Set("pan", std::to_string(pan));
        record.Set("description", R"({"modeloptions":{)" + options + "}}");
    }
    static void Enter(const std::string& node) {
        EventManager::onTourBeforeNodeChanged(node, "");
        EventManager::onResetPanorama();
        EventManager::onTourNodeChanged(node, "");
    }
    /// Enters the hall again and returns its models.
    std::vector<Object*> Load() {
        Enter("hall");
        auto settled = [] { return !ModelLoader::IsLoading() && !SkyboxLightingManager::The().IsLoading(); };
        EXPECT_TRUE(device.StepUntil(settled, 200));
        device.Step();
        std::vector<Object*> models;
        for (auto* controller : ModelLoader::Controllers())
            if (controller->modelParent) models.push_back(controller->modelParent.Get());
        return models;
    }
    glm::ivec3 Seen(glm::ivec2 pixel = {400, 300}) {
        Camera::Main()->Render();
        Image picture = Display::Capture();
        const uint8_t* there = picture.Pixel(pixel.x, pixel.y);
        return {there[0], there[1], there[2]};
    }

    PlainTour tour;
    Path folder = GetLocalUrl(TourState::loadingXmlPath);
    std::vector<std::string> said;
    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([this](auto& text) { mistakes += text + "\n"; });
};

} // namespace lumora
