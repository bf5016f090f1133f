#pragma once

#include "engine/base/Texts.h"
#include "library/MainMenu.h"
#include "library/TourPackageManager.h"
#include "state/tour/Navigator.h"
#include "ui/InterfaceWorld.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"

namespace lumora {

/// A device with an empty tour folder; the menu is not open yet. Tours that should start are only noted.
struct LibraryWorld : InterfaceWorld, Navigator {
    LibraryWorld() {
        StorageManager::Init({.shared = (world.folder / "home").string()});
        content = StorageManager::internalStoragePath;
        DialogManager::Build();
        PlugIn();
    }
    ~LibraryWorld() override {
        TourLists::Reset();
        TourState::Reset();
    }
    void StartTour(const Address& tour, TourType, bool, std::string_view) override {
        started.push_back(tour.Text());
        StateManager::appState = AppState::Tour;
        TourState::SetTour(tour);
        NodeState::ShowTiles();
        EventManager::onTourConfigLoaded("", "");
    }

    static AppSettings& Edition() { return Customization::Get().appSettings; }
    static MainMenu& Menu() { return MainMenu::The(); }
    /// Opens the menu as after a start of the program: only stores and files are kept.
    void OpenMenu(std::string_view section = "Featured") {
        StateManager::appState = AppState::Tour;
        for (const char* name : {"MainMenu", "Library"})
            if (Object* old = World::Get().Find(name)) old->Destroy();
        world.Step();
        preferences.startMenu.SetForThisRun(std::string(section));
        MainMenu::Build();
        StateManager::appState = AppState::Menu;
        world.Run(0.1);
    }

    static std::string TourText(std::string_view title, std::string_view more = {}) {
        return fmt::format("<tour title='{}'><panorama id='a'><input tile0url='a.png'/></panorama>{}</tour>", title,
                           more);
    }
    /// Writes a tour and returns its address.
    std::string Store(std::string_view folder, std::string_view title) {
        WriteFile(content / folder / "pano.xml", TourText(title));
        return "file://" + (content / folder / "pano.xml").string();
    }

    static std::vector<PreviewCard*> Cards() { return Menu().GetObject().GetAllBelow<PreviewCard>(); }
    static Object& PartOf(size_t card, std::string_view name) { return *Cards().at(card)->GetObject().FindBelow(name); }
    static std::string TextOf(size_t card, std::string_view name) { return PartOf(card, name).Get<Label>()->Text(); }
    static bool HasPicture(size_t card) { return PartOf(card, "Picture").Get<Picture>()->GetTexture() != nullptr; }
    /// Waits for the cards with these names, such as "One|Two", or for the text that is shown if there are no cards.
    testing::AssertionResult Shows(std::string_view wanted) {
        std::string seen;
        auto shown = [&] {
            std::vector<std::string> titles;
            for (size_t card = 0; card < Cards().size(); card++) titles.push_back(TextOf(card, "Title"));
            seen = Join(titles, "|");
            return seen == wanted && (!wanted.empty() || IsThere(sheet + "Cards/EmptyCard"));
        };
        if (!world.StepUntil(shown)) return testing::AssertionFailure() << "The cards are: " << seen;
        world.Step();
        return testing::AssertionSuccess();
    }
    /// Waits for the next message, returns all its words and closes it.
    std::string Message() {
        if (!world.StepUntil([] { return ErrorManager::The().IsShowing(); })) return "no message";
        std::string words;
        for (Label* label : ErrorManager::The().GetObject().GetAllBelow<Label>()) words += label->Text();
        DialogManager::GoBack();
        world.Run(0.5);
        return words;
    }

    static inline const std::string sheet = "MainMenu/View/Sheet/";
    Path content;
    std::vector<std::string> started;
};

#define EXPECT_HAS(text, part) EXPECT_PRED_FORMAT2(testing::IsSubstring, part, text)

} // namespace lumora
