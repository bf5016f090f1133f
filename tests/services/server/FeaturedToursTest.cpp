/*
 * Checks how the lists of featured tours are fetched, filtered, shared and kept for later starts.
 * Fetch runs the manager to its end and returns what the callback heard; Listed shortens the
 * shared list to text for comparison. The tours come either from the server's JSON or from an XML
 * file whose address the edition sets. The last test hands XML to TourFeed directly, without a
 * request.
 */
#include "services/ServedEdition.h"
#include "services/server/FeaturedToursManager.h"
#include "services/server/TourFeed.h"

#include "foundation/ports/AppInfo.h"

namespace lumora {
namespace {

struct FeaturedTours : ServedEdition {
    std::string Fetch() {
        std::string heard;
        Complete(FeaturedToursManager::Instance().FetchTours([&](bool success) { heard += success ? "yes" : "no"; }));
        return heard;
    }
    static std::string Listed(const TourList& list = TourLists::xmlFilesFeatured) {
        std::string text;
        for (auto& [address, tour] : list) text += address.substr(address.rfind('/', address.rfind('/') - 1)) + " ";
        return text;
    }
    void ServeTours(const char* tours) { server.Answer("/tours/featured.php", {.body = tours}); }
    // Mixes good entries with an empty address, a duplicate and a bare number. Two tours remain
    // for the list, the packed one belongs to the asset bundles, and an address ending in a slash
    // gets "pano.xml" added.
    static constexpr const char* two = R"({"tours": [
        {"title": "One", "url": "https://x/one/", "image_url": "p.jpg"}, {"url": ""}, {"url": "https://x/one/"}, 5,
        {"url": "https://x/two/a.xml"}, {"url": "https://x/packed/", "is_asset_bundle": true}]})";
};

TEST_F(FeaturedTours, OfTheServerAreSharedForAWhileAndKeptOverRuns) {
    ServeTours(two);
    EXPECT_EQ(Fetch(), "yes");
    EXPECT_EQ(Listed(), "/one/pano.xml /two/a.xml ");
    EXPECT_EQ(Listed(TourLists::xmlFilesAssetBundles), "/packed/pano.xml ");
    const TourXml& one = TourLists::xmlFilesFeatured["https://x/one/pano.xml"];
    // The image has a relative address and is resolved against the place of the list, hence
    // "/tours/p.jpg".
    EXPECT_TRUE(one.title == "One" && one.isFeatured && one.imageFile == server.Address("/tours/p.jpg"));
    // Emptying the list shows that the second fetch fills it again. The one request counted below
    // means the tours came from the earlier answer.
    TourLists::xmlFilesFeatured.Clear();
    EXPECT_EQ(Fetch(), "yes");
    EXPECT_EQ(Listed(), "/one/pano.xml /two/a.xml ");
    EXPECT_EQ(server.Taken("/tours/featured.php").size(), 1u);

    // The next start, while the server fails.
    for (WebServer::Answer wrong :
         {WebServer::Answer{.status = 503}, {.body = "<html/>"}, {.body = R"({"tours": {}})"}}) {
        // Resetting manager and lists leaves only what was stored. The fetch reports "no", yet the
        // tours of the last good answer appear.
        FeaturedToursManager::Reset();
        TourLists::Reset();
        server.Answer("/tours/featured.php", wrong);
        EXPECT_EQ(Fetch(), "no");
        EXPECT_EQ(Listed(), "/one/pano.xml /two/a.xml ");
        EXPECT_TRUE(world.Logged("[FeaturedToursManager] Fetch failed"));
    }
}

TEST_F(FeaturedTours, OfAnEditionsOwnFileFollowItsAddressAndASignInPageTakesNothing) {
    edition.customFeaturedTours = true;
    // No fetch is started on this manager, so it never learns whether the server names another
    // file. The tours wait about three seconds for that and then use the address at hand.
    AppConfigManager config;
    // The second tour repeats the first and the third has no address, so one is left.
    server.Plain().Serve("/a/list.xml", {.body = "<lumora><tourlist_featured><tour url='one/'/><tour url='one/'/>"
                                                 "<tour/></tourlist_featured></lumora>"});
    server.Plain().Serve("/b/list.xml", {.body = "<html><body>Sign in</body></html>"});
    preferences.featuredToursUrl.SetForThisRun(server.Address("/a/list.xml"));
    double asked = Time::UnscaledNow();
    EXPECT_EQ(Fetch(), "yes");
    EXPECT_NEAR(Time::UnscaledNow() - asked, 3, 0.5) << "the server could have named another file";
    EXPECT_EQ(Listed(), "/one/pano.xml ");

    server.Plain().Serve("/a/list.xml", {.body = "<html><body>Sign in</body></html>"});
    FeaturedToursManager::Reset();
    EXPECT_EQ(Fetch(), "no");
    EXPECT_EQ(Listed(), "/one/pano.xml ");
    // The stored list belongs to the first address. For another one it must not stand in, even
    // though this fetch fails.
    preferences.featuredToursUrl.SetForThisRun(server.Address("/b/list.xml"));
    EXPECT_EQ(Fetch(), "no");
    EXPECT_EQ(Listed(), "") << "those were another file's";
    EXPECT_TRUE(world.Logged("there is no list of tours in it"));

    // A proper answer without a list differs from a foreign page: it succeeds and empties the
    // list. The expected text is therefore "yes" with nothing after it.
    server.Plain().Serve("/a/list.xml", {.body = "<lumora><clientdata/></lumora>"});
    preferences.featuredToursUrl.SetForThisRun(server.Address("/a/list.xml"));
    EXPECT_EQ(Fetch() + Listed(), "yes") << "it features none any more";
}

TEST_F(FeaturedTours, CanDependOnTheDeviceAndTheVersion) {
    auto chosen = [](int version, const char* lists) {
        AppInfo::appVersionCode = version;
        // The expected texts hold only the list, so Apply must also return an empty text.
        return TourFeed::Apply(std::string("<x>") + lists + "</x>", "https://x/") + Listed();
    };
    const char* variants =
        "<tourlist_vr><tour url='plain/'/><variant max_version_code='200'><tour url='old/'/></variant>"
        "<variant min_version_code='150'><tour url='new/'/></variant></tourlist_vr>";
    // Version 180 fits both variants, since it is at most 200 and at least 150, and the later one
    // wins. Version 120 fits only the first. In both cases the variant replaces the plain tour.
    EXPECT_EQ(chosen(180, variants), "/new/pano.xml ");
    EXPECT_EQ(chosen(120, variants), "/old/pano.xml ");
    const char* two =
        "<tourlist_vr><tour url='vr/'/></tourlist_vr><tourlist_featured><tour url='f/'/></tourlist_featured>";
    EXPECT_EQ(chosen(1, two), "/vr/pano.xml ");
    // With both lists in the same XML, the device decides: a tablet takes the featured list where
    // the default device takes the other.
    LumoraConfig::Get().buildForBrand = XRDeviceBrand::Tablet;
    EXPECT_EQ(chosen(1, two), "/f/pano.xml ");
}

} // namespace
} // namespace lumora
