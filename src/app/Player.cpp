#include "app/Player.h"

#include "app/TourAddress.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/Interface.h"
#include "engine/xr/Headset.h"
#include "foundation/Customization.h"
#include "foundation/FileLog.h"
#include "foundation/LumoraConfig.h"
#include "foundation/Preferences.h"
#include "foundation/StorageManager.h"
#include "xr/CameraRig.h"

#include <fmt/format.h>

#include <stdexcept>

namespace lumora {

/// What runs the whole time. The last one goes first.
struct Player::Parts {
    World world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Headset headset;
};

Player::Player(Options given) : options(std::move(given)) {
    FoundTour found;
    if (!options.tour.empty()) {
        found = FindTour(options.tour);
        if (found.address.empty()) throw std::runtime_error(found.error);
        options.tour = found.address;
    }
    if (!Display::Available() && !options.offscreen) {
        options.offscreen = true;
        if (!options.visits && !options.pictures) {
            options.visits = true;
            options.pictures = "pictures";
            fmt::print("There is no display: the player walks through the tour by itself.\n");
        }
    }
    Log::SetTerminal(false);
    LoadSettings();
    OpenDisplay();
    parts = std::make_unique<Parts>();
    BuildScene();
}

Player::~Player() {
    if (Display::IsOpen()) RememberWindow();
    parts.reset();
    Http::Shutdown();
    Workers::Shutdown();
    Display::Close();
    FileLog::Stop();
    KeyValueStore::Close();
}

/// The order is a contract: each step reads what the ones before have settled.
void Player::LoadSettings() {
    Customization::Get().Load(options.edition, options.overrides);
    FileLog::Start();
    LumoraConfig::CheckWhichRun();
    StorageManager::Init();
    FileLog::StartPublic();
    Preferences::Init();
}

void Player::OpenDisplay() {
    Display::Options display;
    display.offscreen = options.offscreen;
    display.width = options.width;
    display.height = options.height;
    auto& store = KeyValueStore::Get();
    if (!options.offscreen && !options.sized) {
        display.width = store.GetInteger("WindowWidth").value_or(display.width);
        display.height = store.GetInteger("WindowHeight").value_or(display.height);
        display.maximised = store.GetInteger("WindowMaximised").value_or(0) != 0;
        if (auto x = store.GetInteger("WindowX"), y = store.GetInteger("WindowY"); x && y) display.position = {*x, *y};
    }
    Display::Open(display);
}

void Player::RememberWindow() {
    if (options.offscreen || options.sized) return;
    auto& store = KeyValueStore::Get();
    store.SetInteger("WindowMaximised", Display::Maximised());
    if (Display::Maximised()) return;
    glm::ivec2 size = Display::Size(), position = Display::WindowPosition();
    store.SetInteger("WindowWidth", size.x);
    store.SetInteger("WindowHeight", size.y);
    store.SetInteger("WindowX", position.x);
    store.SetInteger("WindowY", position.y);
}

void Player::BuildScene() { BuildCameraRig(); }

int Player::Run() {
    World& world = parts->world;
    while (!world.Quitting()) {
        world.Step();
        Display::Present();
        if (Input::State().quitAsked) world.Quit();
    }
    return world.ExitCode();
}

} // namespace lumora
