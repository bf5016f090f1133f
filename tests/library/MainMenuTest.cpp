#include "engine/scene/World.h"
#include "library/LibraryWorld.h"
#include "library/StorageIndex.h"
#include "library/TourMemory.h"
#include "library/settings/SettingsMenu.h"
#include "services/server/FeaturedTour.h"
#include "support/Archives.h"
#include "support/WebServer.h"

namespace lumora {
namespace {

struct MainMenuTest : LibraryWorld {
    void StoreMany(int count) {
        for (int i = 0; i < count; i++) Store(fmt::format("tour {:04}", i), std::to_string(i));
    }
};
using MainMenuInEveryWay = InEveryWay<MainMenuTest>;
INSTANTIATE_TEST_SUITE_P(, MainMenuInEveryWay, everyWay, testing::PrintToStringParamName());

TEST_P(MainMenuInEveryWay, AStoredTourIsFoundStarredAndOpenedAndAnotherOneDeleted) {
    StoreMany(10);
    OpenMenu();
    Work(sheet + "Header/Sections/Storage");
    ASSERT_TRUE(Shows("0|1|2|3|4|5|6|7"));
    Work(sheet + "Pages/Numbers/Page2");
    ASSERT_TRUE(Shows("8|9"));
    Work(PartOf(1, "Star"));
    Work(PartOf(0, "Bin"));
    EXPECT_TRUE(Menu().LeavePanel()) << "back means no";
    world.Run(0.5);
    EXPECT_FALSE(Menu().LeavePanel());
    Work(PartOf(0, "Bin"));
    Work(PartOf(0, "Delete"));
    ASSERT_TRUE(Shows("9"));
    EXPECT_FALSE(exists(content / "tour 0008"));
    Work(sheet + "Header/Sections/Favorites");
    ASSERT_EQ(TourLists::currentMenu, "Favorites");
    ASSERT_TRUE(Shows("9"));
    EXPECT_TRUE(started.empty());
    Work(PartOf(0, "Face"));
    EXPECT_EQ(started, std::vector{"file://" + (content / "tour 0009/pano.xml").string()});
}

TEST_F(MainMenuTest, ThePlayersOwnToursComeFirstAndWhatIsOpenedIsSeenAfterARestart) {
    OpenMenu("what is that");
    ASSERT_TRUE(world.StepUntil([] { return Cards().size() >= 6 && HasPicture(0) && HasPicture(1); }));
    EXPECT_EQ(TextOf(0, "Title"), "Lighthouse Point");
    EXPECT_EQ(TextOf(1, "Line"), "1 place, film");
    std::string second = TextOf(1, "Title");
    for (size_t card : {0, 1, 0}) {
        NodeState::Reset();
        Work(PartOf(card, "Face"));
        StateManager::appState = AppState::Menu;
        world.Step();
    }
    EXPECT_EQ(KeyValueStore::Get().GetText("OnlineTours")->find("file:"), std::string::npos) << "the player may move";
    OpenMenu("Viewed");
    EXPECT_TRUE(Shows("Lighthouse Point|" + second));
}

TEST_F(MainMenuTest, AnOwnTourThatANewerVersionLeavesOutHasNoCardButItsStarStays) {
    std::string gone = "file://" + (StorageIndex::OwnFolder() / "gone/pano.xml").string(), own = Store("x", "Mine");
    for (auto& address : {gone, own}) TourMemory::SetFavorite(TourXml(address), true);
    OpenMenu("Favorites");
    EXPECT_TRUE(Shows("Mine"));
    TourMemory::Load();
    EXPECT_TRUE(TourMemory::IsFavorite(gone));
}

TEST_F(MainMenuTest, AServersToursComeFirstUnderTheNamesThatItGives) {
    OpenMenu();
    CardGrid::gridCards = 20;
    TourXml tour("file://" + (content / "x").string());
    Store("x", "Its own name");
    tour.SetTitle("The server's name");
    TourLists::xmlFilesFeatured[tour.xmlFile] = tour;
    Menu().LoadFeatured();
    ASSERT_TRUE(world.StepUntil([] { return TextOf(0, "Line") == "1 place"; }));
    EXPECT_EQ(TextOf(0, "Title"), "The server's name");
    EXPECT_GT(Cards().size(), 1u) << "the samples follow";
    TourLists::xmlFilesFeatured[tour.xmlFile].SetTitle("Its new name");
    Menu().LoadFeatured();
    world.Step();
    EXPECT_EQ(TextOf(0, "Title"), "Its new name");
    CardGrid::gridCards = 8;
}

TEST_F(MainMenuTest, AShortLastPageBeginsAtTheLeftAndEveryCardStandsInsideAnyWindow) {
    StoreMany(59);
    OpenMenu("Storage");
    ASSERT_TRUE(world.StepUntil([] { return TourLists::xmlFiles.Size() == 59; }));
    EXPECT_EQ(pointers.MiddleOf(PartOf(0, "Face")), glm::vec2(64 + 135, 720 - 120 - 112));
    for (glm::ivec2 size : {glm::ivec2(400, 800), {640, 300}, {1280, 720}}) {
        Display::Resize(size.x, size.y);
        world.Run(0.1);
        for (VRButton* button : Menu().GetObject().GetAllBelow<VRButton>())
            for (glm::vec2 corner : button->Get<Rectangle>()->WorldCorners())
                EXPECT_EQ(corner, glm::clamp(corner, {0, 0}, glm::vec2(size))) << button->GetObject().ScenePath();
    }
    Work(sheet + "Pages/Previous");
    ASSERT_TRUE(Shows("56|57|58"));
    EXPECT_EQ(pointers.MiddleOf(PartOf(1, "Face"))->x, 64 + 135 + 294);
    EXPECT_TRUE(IsThere(sheet + "Pages/Numbers/Page8") && !IsThere(sheet + "Pages/Numbers/Page1"));
}

TEST_F(MainMenuTest, InAHeadsetAnEditionsTitleCutsNoSection) {
    Customization::Get().appSettings.menuTitleText = "Museum of the coast";
    Use(Way::Laser);
    OpenMenu();
    world.Run(0.5);
    for (Label* name : At(sheet + "Header/Sections").GetAllBelow<Label>())
        EXPECT_GE(name->Place().Size().x + 1, name->SizeFor(0).x) << name->Text();
}

TEST_F(MainMenuTest, StoredToursStandInTheOrderInWhichPeopleLookForThem) {
    for (auto* name : {"Hall 10", "hall 2", "Zoo", "Ähre"}) Store(name, name);
    for (bool byFile : {false, true}) {
        Edition().menuPreviewSort = byFile;
        OpenMenu("Storage");
        EXPECT_TRUE(Shows("Ähre|hall 2|Hall 10|Zoo")) << byFile;
    }
}

TEST_F(MainMenuTest, ATourThatWasPutIntoTheFolderIsThereWhenItsUserComesBack) {
    OpenMenu("Storage");
    ASSERT_TRUE(Shows(""));
    world.input.Next().focused = false;
    world.Run(0.1);
    Store("a", "New");
    world.input.Next().focused = true;
    EXPECT_TRUE(Shows("New"));
}

TEST_F(MainMenuTest, ASmallWindowHasSmallerPagesOfWhichEveryLetterCanBeRead) {
    StoreMany(9);
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("0|1|2|3|4|5|6|7"));
    for (auto [width, height, scale] : {std::tuple(480, 800, 0.8f), {800, 600, 1}}) {
        Display::Resize(width, height);
        world.Run(0.1);
        ASSERT_TRUE(Shows("0|1|2|3|4|5"));
        EXPECT_GE(Menu().Get<Canvas>()->UnitScale(), scale) << width;
    }
    EXPECT_GE(PartOf(0, "Title").Get<Rectangle>()->Size().x, 200);
    Work(sheet + "Pages/Next");
    EXPECT_TRUE(Shows("6|7|8"));
    Display::Resize(1280, 720);
    EXPECT_TRUE(Shows("8"));
}

TEST_F(MainMenuTest, ArrowsGoFromCardToCardAndDownToItsTools) {
    StoreMany(4);
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("0|1|2|3"));
    pointers.Select(&PartOf(0, "Face"));
    const std::tuple<Key, size_t, const char*> steps[] = {
        {Key::Right, 1, "Face"}, {Key::Down, 1, "Bin"}, {Key::Right, 1, "Star"}, {Key::Right, 2, "Face"}};
    for (auto [key, card, part] : steps) {
        Press(key);
        EXPECT_EQ(pointers.Selected(), &PartOf(card, part)) << card << part;
    }
}

TEST_F(MainMenuTest, OnlyFoldersWithToursAreListedAndABrokenOneSaysWhatIsWrong) {
    WriteFile(content / "A broken one/pano.xml", "<tour><panorama>");
    Store("b", "");
    Store("Tours/c/wrapped", "Installed");
    WriteFile(content / "d/walk.xml", "<krpano title='Virtual Tour'><scene name='s' thumburl='t.png'>"
                                      "<image><cube url='%s.jpg'/></image></scene></krpano>");
    WriteFile(content / "d/t.png", EncodePng(Image(8, 8)));
    WriteFile(content / "e/pano.xml", "<EncryptedXml><Title>Secret</Title><CipherText>AA</CipherText></EncryptedXml>");
    WriteFile(content / "f/pano.xml", TourText("Test", "<panorama id='b'><input tile0url='a.png'/><hotspots>"
                                                       "<hotspot id='q' skinid='ht_question'/></hotspots></panorama>"));
    WriteFile(content / "loose.xml", TourText("Loose"));
    for (auto* passedOver : {".hidden", "half.part"}) Store(passedOver, "No");
    WriteFile(content / "reports/quiz.xml", "<report/>");
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("Loose|A broken one|b|Installed|d|Secret|Test"));
    EXPECT_HAS(TextOf(1, "Reason"), "damaged");
    EXPECT_TRUE(world.StepUntil([] { return HasPicture(4); }));
    EXPECT_EQ(TextOf(6, "Line"), "2 places, with a quiz");
    Work(PartOf(5, "Face"));
    EXPECT_TRUE(started.empty()) << "this edition has no key";

    Store("A broken one", "Mended");
    Menu().GetStorage();
    EXPECT_TRUE(Shows("Loose|Mended|b|Installed|d|Secret|Test"));
}

TEST_F(MainMenuTest, DeletingRemovesNothingButAListedToursOwnFolder) {
    std::string open = Store("open", "Open"), wrapped = Store("papers/tour", "Wrapped");
    std::string elsewhere = Store("../elsewhere", "Linked");
    WriteFile(content / "papers/letter.txt", "mine");
    WriteFile(content / "pano.xml", TourText("Loose"));
    create_directory_symlink(content / "../elsewhere", content / "link");
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("Loose|Linked|Open|Wrapped"));
    std::string late = Store("late", "Not listed yet");
    TourState::SetTour(Address::OfTour(open));
    NodeState::ShowTiles();
    TourMemory::SetFavorite(TourXml(wrapped), true);

    StorageIndex& index = StorageIndex::The();
    auto before = FilesBelow(world.folder / "home");
    for (std::string address : {open, late, elsewhere, "file://" + (content / "pano.xml").string(), std::string()})
        EXPECT_NE(index.Delete(address), "") << address;
    EXPECT_EQ(FilesBelow(world.folder / "home"), before);
    EXPECT_EQ(index.Delete(wrapped) + index.Delete("file://" + (content / "link/pano.xml").string()), "");
    std::erase_if(before, [](auto& file) { return file.find("papers/tour") != file.npos; });
    EXPECT_TRUE(world.StepUntil([&] { return FilesBelow(world.folder / "home") == before; }));
    EXPECT_TRUE(Shows("Loose|Not listed yet|Open"));
    EXPECT_TRUE(TourLists::xmlFilesFavorites.Empty());
}

TEST_F(MainMenuTest, AnotherDeviceStarsTheSameTourWhereverItStandsAndDeletesNone) {
    Store("b", "Ours");
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("Ours"));
    for (auto* part : {"Star", "Bin"}) Work(PartOf(0, part));
    ClickAt(Input::State().mousePosition);
    ASSERT_TRUE(exists(content / "b")) << "a double click is no answer";
    Work(PartOf(0, "Delete"));
    auto clicks = std::exchange(session.clicks, {});

    content = world.folder / "another device";
    Store("a", "Theirs");
    std::string address = Store("b", "Ours");
    StorageManager::SetFolder(content.string());
    ASSERT_TRUE(Shows("Theirs|Ours"));
    for (auto& click : clicks) EXPECT_TRUE(session.Repeat(click)) << click.method;
    world.Run(0.5);
    EXPECT_TRUE(TourMemory::IsFavorite(address) && TourLists::xmlFilesFavorites.Size() == 1);
    auto asks = [&] { return Cards().at(1)->GetObject().FindBelow("Question") != nullptr; };
    EXPECT_TRUE(asks() && exists(content / "b/pano.xml"));
    session.Repeat(clicks.back());
    session.status.obeying = true;
    session.Repeat(clicks.back());
    world.Step();
    EXPECT_FALSE(asks()) << "only the guide is asked";

    session.status = {.viewing = true, .repeating = true};
    session.Repeat(clicks.back());
    world.Step();
    EXPECT_TRUE(asks()) << "the watched visitor is asked";
    session.status = {};
    world.Run(0.1);
    EXPECT_FALSE(asks()) << "here it would be about another tour";
}

TEST_F(MainMenuTest, ATourOnTheWebKeepsNameAndPictureWithoutItsServerAndNoPasswordIsStored) {
    std::optional<WebServer> server(std::in_place);
    server->Serve("/t/pano.xml", {TourText("Far away")});
    server->Serve("/t/a.png", {EncodePng(Image(8, 8))});
    std::string address = server->Address("/t/");
    OpenMenu("Online");
    ASSERT_TRUE(Shows(""));
    StartTour(Address::OfTour(Replace(address, "//", "//me:secret@")), TourType::Online, true, {});
    EXPECT_EQ(KeyValueStore::Get().GetText("OnlineTours")->find("secret"), std::string::npos);
    OpenMenu("Online");
    ASSERT_TRUE(Shows("Far away") && world.StepUntil([] { return HasPicture(0); }));

    server.reset();
    TourCardReader::Forget(address);
    OpenMenu("Online");
    EXPECT_TRUE(Shows("Far away") && world.StepUntil([] { return HasPicture(0); }));
    EXPECT_EQ(TextOf(0, "Line"), "Can't be reached now");
}

TEST_F(MainMenuTest, ACardOfATourFromTheInternetAsksNobodyAtHomeWhoHasItsServersNameByNow) {
    WebServer home;
    home.Serve("/t/pano.xml", {TourText("At home")});
    Address tour = Address::OfTour(home.Address("/t/pano.xml"));
    OpenMenu("Online");
    TourMemory::SetFavorite(TourXml(tour.Text()), true);
    StartTour(tour.AnsweredBy("11.0.0.1"), TourType::Online, true, {});
    for (auto* list : {"Online", "Favorites"}) {
        OpenMenu(list);
        ASSERT_TRUE(world.StepUntil([] { return TextOf(0, "Line") == "Can't be reached now"; })) << list;
    }
    EXPECT_TRUE(home.Requests().empty());
    NodeState::Reset();
    Work(PartOf(0, "Face"));
    EXPECT_EQ(started.size(), 2u) << "its user may open it";

    // It was opened indoors, where the same name means a school's own server.
    TourState::SetTour(tour.AnsweredBy("127.0.0.1"));
    EventManager::onTourConfigLoaded("", "");
    OpenMenu("Online");
    EXPECT_TRUE(Shows("At home"));
}

TEST_F(MainMenuTest, AServerElsewhereFeaturesNothingThatLiesOnThisMachine) {
    WebServer home;
    home.Serve("/t/pano.xml", {TourText("At home")});
    for (bool isElsewhere : {true, false}) {
        OpenMenu();
        TourList& featured = TourLists::xmlFilesFeatured;
        AddFeaturedTour(featured, isElsewhere ? "http://11.0.0.1/list.xml" : home.Address("/list.xml"),
                        {.url = home.Address("/t/pano.xml"), .image = home.Address("/t/a.png")});
        TourMemory::SetFavorite(featured.begin()->second, true);
        Menu().LoadFeatured();
        for (auto* section : {"Featured", "Favorites"}) {
            if (TourLists::currentMenu != section) OpenMenu(section);
            const char* line = isElsewhere ? "Can't be reached now" : "1 place";
            ASSERT_TRUE(world.StepUntil([&] { return !Cards().empty() && TextOf(0, "Line") == line; })) << section;
            EXPECT_EQ(home.Requests().empty(), isElsewhere) << section;
        }
    }
}

TEST_F(MainMenuTest, AFeaturedFolderMayHoldATourOfAnyName) {
    WebServer server;
    server.Serve("/one/pano.xml", {TourText("One")});
    server.Serve("/two/tour.xml", {TourText("Two")});
    OpenMenu();
    for (auto* folder : {"/one/", "/two/"})
        AddFeaturedTour(TourLists::xmlFilesFeatured, server.Address("/list.xml"), {.url = server.Address(folder)});
    Menu().LoadFeatured();
    ASSERT_TRUE(world.StepUntil([] { return TextOf(1, "Title") == "Two" && TextOf(1, "Line") == "1 place"; }));
    for (auto& request : server.Requests()) EXPECT_NE(request.target, "/one/index.html");
    Work(PartOf(1, "Face"));
    EXPECT_EQ(started, std::vector{server.Address("/two/tour.xml")});
}

TEST_F(MainMenuTest, TheListOfSeenToursEndsAndADamagedOneIsEmpty) {
    for (int i = 0; i < 120; i++) TourMemory::AddSeen(TourXml(fmt::format("http://a.b/{}", i)));
    TourMemory::Load();
    EXPECT_EQ(TourLists::xmlFilesOnline.Size(), 100);
    EXPECT_EQ(TourLists::xmlFilesOnline.begin()->first, "http://a.b/119/pano.xml");
    for (auto* text : {"[]", "{", R"({"Items": 3})", R"({"Items": [3, {}, {"XmlFile": null}]})"})
        EXPECT_TRUE(TourMemory::MakeTourDict(text, true).Empty()) << text;
    EXPECT_TRUE(world.Logged("Invalid JSON string"));
}

TEST_F(MainMenuTest, TwoPlayersAtOnceDoNotUndoEachOthersStars) {
    constexpr const char* key = "FavoriteTours";
    KeyValueStore& store = KeyValueStore::Get();
    TourXml first("http://a.b/1.xml"), second("http://a.b/2.xml"), third("http://a.b/3.xml");
    TourMemory::SetFavorite(first, true);
    const std::string one = *store.GetText(key);
    TourMemory::SetFavorite(second, true);
    const std::string two = *store.GetText(key);
    TourMemory::SetFavorite(second, false);

    store.SetText(key, two); // the other player stars the second tour
    TourMemory::SetFavorite(third, true);
    TourMemory::Load();
    EXPECT_EQ(TourLists::xmlFilesFavorites.Size(), 3u);

    store.SetText(key, one); // and now it takes two stars away
    third.title = "Read meanwhile";
    TourMemory::Update(third);
    TourMemory::Load();
    EXPECT_EQ(TourLists::xmlFilesFavorites.Size(), 1u);
}

TEST_F(MainMenuTest, PanelsLeadBackToTheSectionBefore) {
    OpenMenu("Favorites");
    Work(sheet + "Tools/AddTour");
    Work(sheet + "Tools/Settings");
    EXPECT_TRUE(SettingsMenu::IsOpen() && !IsThere(sheet + "Header"));
    Menu().ShowMenuItem("LocalServer");
    EXPECT_TRUE(Menu().LeavePanel());
    EXPECT_FALSE(Menu().LeavePanel() || SettingsMenu::IsOpen());
    TourLists::currentMenu = "About";
    EXPECT_TRUE(Menu().LeavePanel()) << "an edition's own panel";
    EXPECT_FALSE(Menu().LeavePanel());
    EXPECT_EQ(TourLists::currentMenu, "Favorites");
    ASSERT_TRUE(Shows(""));
    Work(sheet + "Cards/EmptyCard/Buttons/Go");
    EXPECT_EQ(TourLists::currentMenu, "Featured");
}

TEST_F(MainMenuTest, AMissingFolderForToursIsNamedUntilAnotherOneIsChosen) {
    StorageManager::missingStoragePath = "/media/stick/Tours/";
    auto words = [&] { return At(sheet + "Cards/EmptyCard/Text").Get<Label>()->Text(); };
    OpenMenu("Storage");
    ASSERT_TRUE(Shows(""));
    EXPECT_TRUE(words().starts_with("/media/stick/Tours/ is not there")) << words();
    StorageManager::SetFolder(StorageManager::internalStoragePath);
    world.Run(0.5);
    ASSERT_TRUE(Shows(""));
    EXPECT_TRUE(words().starts_with("Put a tour into this folder")) << words();
}

TEST_F(MainMenuTest, AMissingFolderForToursIsNamedAlsoWhenAnotherOneHasTours) {
    Store("a", "An old one");
    StorageManager::missingStoragePath = "/media/stick/Tours/";
    OpenMenu("Storage");
    EXPECT_HAS(Message(), "/media/stick/Tours/ is not there");
    EXPECT_TRUE(Shows("An old one"));
    StorageManager::missingStoragePath.clear();
}

TEST_F(MainMenuTest, AnEditionLeavesOutWhatItDoesNotWant) {
    Store("a", "Plain");
    Edition().storageOnly = Edition().useEncryption = true;
    Edition().allowUnencryptedStorage = false;
    OpenMenu("Featured");
    ASSERT_TRUE(Shows("Plain"));
    EXPECT_FALSE(IsThere(sheet + "Tools/AddTour") || IsThere(sheet + "Header/Sections/Featured"));
    EXPECT_FALSE(Cards()[0]->GetObject().FindBelow("Star"));
    EXPECT_EQ(TextOf(0, "Sign"), Look::Icon::locked);

    Edition().storageOnly = false;
    Edition().demoMode = true;
    OpenMenu();
    EXPECT_TRUE(TourLists::currentMenu.empty() && !IsThere(sheet + "Tools/AddTour"));

    Edition().demoMode = false;
    for (auto* each : {&preferences.showFavOnly, &preferences.hideSettings}) each->SetForThisRun(true);
    OpenMenu();
    EXPECT_TRUE(TourLists::currentMenu == "Favorites" && !IsThere(sheet + "Tools/Settings"));
}

TEST_F(MainMenuTest, AnEditionBringsItsOwnToursGalleryOrMenu) {
    Store("a", "Not asked for");
    Edition().useStreamingAssets = true;
    Edition().galleryObject = Object::Create("Gallery");
    OpenMenu("Storage");
    ASSERT_TRUE(world.StepUntil([] { return !Cards().empty() && TextOf(0, "Title") == "Lighthouse Point"; }));
    EXPECT_FALSE(Cards()[0]->GetObject().FindBelow("Bin"));
    preferences.enableGallery.SetForThisRun(false);
    EXPECT_FALSE(Edition().galleryObject->Active());

    Edition().useCustomMenu = true;
    WriteFile(content / "Packages/b.zip", ZipOf({{"pano.xml", TourText("Packed")}}));
    OpenMenu();
    EXPECT_FALSE(MainMenu::Instance());
    EXPECT_TRUE(world.StepUntil([&] { return exists(content / "Tours/b/pano.xml"); }));
}

struct WallOfCards : Component, ICardPositioner {
    void PrepareLayout(int count) override { expected = count; }
    void AddCard(Object& card) override { card.SetParent(&GetObject()); }
    void RemoveCard(Object& card) override { card.Destroy(); }
    void ResetCards() override { GetObject().DestroyChildren(); }
    int expected = 0;
};

TEST_F(MainMenuTest, AnEditionsOwnLayoutGetsPagesOfItsSize) {
    StoreMany(11);
    Edition().menuCardPositioner = Object::Create("Wall");
    OpenMenu("Storage");
    EXPECT_TRUE(Shows("0|1|2|3|4|5|6|7") && world.Logged("can't place cards"));

    auto& wall = Edition().menuCardPositioner->Add<WallOfCards>();
    OpenMenu("Storage");
    ASSERT_TRUE(world.StepUntil([&] { return wall.GetObject().Children().size() == 9; }));
    Work(sheet + "Pages/Next");
    EXPECT_TRUE(wall.expected == 2 && wall.GetObject().Children().size() == 2);
}

} // namespace
} // namespace lumora
