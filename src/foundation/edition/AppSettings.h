/*
 * Gathers the switches, names, addresses, keys and measures that make one edition of the player
 * differ from another. Nearly all of it is plain data with defaults, which other code reads. Many
 * features take several settings together: a switch that allows them, an address or a file, and
 * sometimes a key, so that turning on the switch alone may not be enough. Lists of nested settings
 * describe start tours for kinds of devices and the edition's own dialogs. Three references at the
 * end point to scene objects and are filled while the program runs.
 */
#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/storage/TourType.h"

#include <string>
#include <vector>

namespace lumora {

/// The edition's name, storage, start, features, distances and servers. Fixed for the run, but for `menuEnabled`,
/// `popupMenuEnabled` and `autoStart`, which follow preferences, and `serverFeaturedUrl`, which the server may replace.
/// What is "unused" may stand in an edition's file, for its builds on other systems; this player does not read it.
class AppSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    // Ties one tour to a kind of device, so that a single edition can start different tours on
    // different devices. An entry that names no brand keeps All.
    struct AutoStartAddressEntry : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(XRDeviceBrand, brand, XRDeviceBrand::All, "the kind of device that starts it");
        SETTING(std::string, address, "", "the tour");
    };
    // A panel that an edition describes by data alone, without code. It is opened by its name, and
    // its buttons borrow what they do from the program's own panel.
    struct CustomDialog : SettingsClass {
        using SettingsClass::SettingsClass;
        // Declared ahead of the list of buttons, because the type of that list needs its name.
        struct Button : SettingsClass {
            using SettingsClass::SettingsClass;
            SETTING(std::string, name, "", "what it does: that of a button of the program's own panel");
            SETTING(std::string, text, "", "what stands on it");
        };
        SETTING(std::string, name, "", "by which it is opened");
        SETTING(std::string, title, "", "plain text, or a term of the languages");
        SETTING(std::string, message, "", "the same");
        // The order carries meaning: of two buttons the second is white, and a single button is
        // the last one too, so it is white as well.
        SETTING(std::vector<Button>, buttons, {}, "from the left; the last one is white. None: a click closes it");
        SETTING(bool, isolateCamera, false, "in a headset nothing else is seen meanwhile");
        // Leave this and inTourOnly both off for a panel that is seen in both places. They exclude
        // each other, so at most one of them should be on.
        SETTING(bool, inMenuOnly, false, "it is not seen in a tour");
        SETTING(bool, inTourOnly, false, "it is not seen in the menu");
    };

    // The product and its maker.
    SETTING(std::string, appName, "Default app name", "the product's name");
    SETTING(std::string, appNameServer, "Default app name", "the name of its guide's station");
    SETTING(std::string, appManagerName, "Server", "how the guide's station calls itself on the splash");
    SETTING(std::string, appClientName, "Client", "unused: how a visitor's device calls itself");
    SETTING(std::string, companyName, "Orvex", "who makes it");
    SETTING(std::string, cloudProjectId, "", "unused: the project in the maker's cloud services");
    // One of three things that the server interface needs: useApiV2 must be on, serverUrlV2 must
    // hold an address, and this key must not be empty.
    SECRET(apiKey, "key of the server interface, hexadecimal; empty: the interface is off");
    SETTING(bool, useGlobalVersion, false, "unused: the version is that of all editions");
    SETTING(std::string, version, "0.0.0", "unused: the edition's own version");
    SETTING(int, versionNumber, 0, "unused: the same as a number that grows");
    // A whole number, unlike the dotted text of version, so that older and newer can be told by a
    // plain comparison. At 0, no version number from 0 upwards is too old.
    SETTING(int, minVersionForConnection, 0, "the oldest version that may join a guided session");
    SETTING(bool, brandedVersion, true, "a client's edition, not the general product");
    // Editions that both keep the default have the same code, so this setting does not part them
    // in a shared network. Give each product a code of its own.
    SETTING(std::string, projectCode, "Undefined", "devices with another code are not seen in the network");
    SETTING(std::string, supportsPano2vrVersion, "7", "the newest version of tours that can be read");

    // The edition's builds.
    SETTING(std::string, oculusAppId, "", "unused: id in that store");
    SETTING(std::string, appIdentifier, "com.duzovoza.default", "package name on desktops");
    SETTING(std::string, appIdentifierServer, "com.duzovoza.default", "the same for the guide's station");
    SETTING(std::string, androidAppIdentifier, "com.duzovoza.default", "unused: package name on Android");
    SETTING(std::string, androidAppIdentifierServer, "com.duzovoza.default",
            "unused: the same for the guide's station");
    SETTING(std::string, iOSappIdentifier, "com.duzovoza.default", "unused: package name on iOS");
    SETTING(std::string, iOSappIdentifierServer, "com.duzovoza.default", "unused: the same for the guide's station");
    SETTING(std::string, appIdentifierPico, "com.duzovoza.duzovozapico", "unused: package name on Pico");
    SETTING(std::string, signingTeamId, "", "unused: the team that signs builds");
    SETTING(float, targetIOSVersion, 13, "unused: the oldest iOS that runs it");
    SETTING(std::string, iosLocationDescription, "", "unused: why it asks for the place of the device");
    SETTING(int, currentAndroidTargetLevel, 0, "the Android level of the running build");
    // The first number is the oldest level and the second the target, here 26 and 29. The three
    // Android pairs for Quest, Vive and phones, and the one for tablets, are built alike.
    SETTING(glm::vec2, picoAndroidLevels, glm::vec2(26, 29), "unused: Android levels on Pico: oldest and target");
    SETTING(glm::vec2, oculusAndroidLevels, glm::vec2(26, 29), "unused: Android levels on Quest");
    SETTING(glm::vec2, waveAndroidLevels, glm::vec2(26, 29), "unused: Android levels on Vive");
    SETTING(glm::vec2, cardboardAndroidLevels, glm::vec2(26, 33), "unused: Android levels on phones");
    SETTING(glm::vec2, tabletAndroidLevels, glm::vec2(26, 33), "unused: Android levels on tablets");

    // Storage.
    SETTING(std::string, localStorageSubFolder, "DUZovoza", "the folder with the user's tours");
    SETTING(std::string, localSettingsSubFolder, "", "the folder for what outlives the program; empty: with the tours");
    SETTING(bool, useManagedFilesOnQuest, false, "tours lie in the Quest's managed files");
    SETTING(bool, useExternalStorage, true, "tours may lie on a card");
    SETTING(bool, useHiddenStorage, false, "tours lie in the program's private folder");
    // Overrides useHiddenStorage upwards only: at level 29 that switch still decides, while at 30
    // and above the private folder is used even if it is false.
    SETTING(int, forceHiddenStorageLevel, 30, "from this Android level on they always do");
    // Chooses between two places, so changing it in an edition that is already in use makes the
    // program look for tours in another folder than the one where they were put.
    SETTING(bool, useWindowsDocuments, true,
            "on desktops tours lie in the user's documents, else in the program's own folder");
    SETTING(bool, saveCopyrightFile, true, "a copyright notice is written into the private folder");
    SETTING(bool, storageOnly, false, "the menu shows stored tours only");
    SETTING(bool, useStreamingAssets, false, "the menu lists the tours that come with the program");
    SETTING(bool, useAssetBundles, false, "unused: tours come from the program's asset packages");
    SETTING(bool, useEncryptedTextures, false, "unused: pictures in asset packages are enciphered");
    SETTING(bool, allowMovies, false, "unused: the menu also lists the films in \"Movies/\"");
    SETTING(bool, overrideVideosFromStorage, false, "stored tours take their films from storage");
    SETTING(bool, usePublicLog, false, "a log for the user is written beside the tours");

    // Counting the program's use.
    SETTING(bool, useAnalytics, false, "use is counted");
    SETTING(bool, allowHeatmaps, false, "where visitors look may be recorded");
    // The endpoint, the address and the site id belong together. They start empty or at 0, so
    // useAnalytics alone does not say where counts go or what they are for.
    SETTING(std::string, matomoEndPoint, "", "where counts are sent");
    SETTING(std::string, matomoAppUrl, "", "the address that they are counted for");
    SETTING(int, matomoSiteId, 0, "the site that they are counted for");
    SETTING(bool, anonymizeData, false, "they tell nothing about the device");
    SETTING(std::string, debugButtonTextValue, "Lumora", "text of the debug button");
    // A negative switch: true, the default, means that the button is absent. The text in
    // debugButtonTextValue matters only once this is false.
    SETTING(bool, disableDebugButton, true, "there is no debug button");

    // Enciphered tours.
    SETTING(bool, useEncryption, false, "stored tours can be enciphered");
    // This and allowUnencryptedOnline decide separately by where a tour comes from. With
    // useEncryption on and both left true, plain tours still open beside enciphered ones; to shut
    // plain tours out, both must be false.
    SETTING(bool, allowUnencryptedStorage, true, "plain tours from storage open");
    SETTING(bool, allowUnencryptedOnline, true, "plain tours from the web open");
    SECRET(encKey, "key of the tours' cipher");
    SECRET(encIV, "initialisation vector of older enciphered tours");
    // Four bytes take eight hexadecimal digits. The mask belongs to the key and the vector that
    // are stored with it: if it alone is changed, other values result from them, and tours that
    // were enciphered before no longer match.
    SECRET(encMask, "four bytes, in hexadecimal digits, that are laid over key and vector");
    SETTING(bool, autoEncryptAlways, false, "unused: stored tours are enciphered at each start");
    SETTING(bool, autoEncryptOnFirstRun, false, "unused: the same at the first start only");
    SETTING(bool, autoEncryptOnAppUpdate, false, "unused: the same at the first start of a new version");

    // Start, view and device.
    SETTING(bool, startInVR, true, "headsets start in the headset's view");
    SETTING(bool, startInVRStandalone, false, "so do desktops and the guide's station");
    SETTING(bool, startInVRCardboard, false, "so do phones");
    SETTING(bool, startInHeadsetIfFound, false, "a flat start goes over into a headset that is connected");
    SETTING(bool, canExitVR, true, "the headset's view can be left");
    SETTING(bool, cardboardPortrait, false, "phones outside the headset's view stand upright");
    SETTING(bool, allowHands, false, "hands may be tracked");
    SETTING(bool, allowDualControllers, false, "two controllers may be used");
    SETTING(float, startFOV, 60, "vertical field of view on flat screens, in degrees");
    // Lower limit for wheel and pinch. A smaller angle means a closer view, so this is the limit
    // of zooming in and zoomMaxBound that of zooming out. Keep startFOV between the two; the
    // default 60 lies 50 degrees from either.
    SETTING(float, zoomMinBound, 10, "the narrowest view that wheel and pinch reach, in degrees");
    SETTING(float, zoomMaxBound, 110, "the widest one");
    // The sign sets the direction: a notch of +1 turns a view of 60 degrees into 58, which is
    // closer. After 25 such notches the view is at 10, the default zoomMinBound. A positive value
    // would turn the wheel's direction round.
    SETTING(float, mouseZoomSpeed, -2, "degrees that a notch of the wheel adds to the view");
    // Fingers that move by 100 pixels change the view by 100 * 0.1 = 10 degrees.
    SETTING(float, touchZoomSpeed, 0.1f, "degrees for each pixel that two fingers come closer");
    // A size without direction, as there is a button for each way. From 60 degrees, ten steps of 5
    // lead to 10 or to 110.
    SETTING(float, zoomInOutFov, 5, "degrees of a step by button");
    SETTING(float, dialogScaleCardboardNonVR, 1.5f, "scale of dialogs on phones outside the headset's view");
    SETTING(glm::vec2, screenScaleStandalone, glm::vec2(2560, 1600), "reference size of flat canvases on desktops");
    SETTING(glm::vec2, screenScaleCardboard, glm::vec2(800, 600), "the same on phones");
    SETTING(glm::vec2, screenScaleTablet, glm::vec2(800, 600), "the same on tablets");
    SETTING(float, skinScale, 1, "scale of a tour's skin");
    SETTING(bool, useDefaultScreenCanvases, true, "the built-in screen canvases are shown");
    SETTING(bool, allowTilt, false, "the view may be tilted");
    SETTING(bool, useTilt, false, "recentring also corrects the tilt");

    // Pointers. Pictures are files in the edition's folder.
    SETTING(std::string, mouseIcon, "", "picture of a visitor's pointer in a guided session");
    SETTING(Colour, mouseIconColor, Colour(1), "its colour");
    // Goes together with mouseIconSize. A picture 200 wide whose middle is 90 to the side reaches
    // from -10 to 190, and with -90 from -190 to 10 in height, so the point lies 10 units inside
    // one corner, as the tip of an arrow does. A new size needs a new offset to keep the tip
    // there.
    SETTING(glm::vec2, mouseIconOffset, glm::vec2(90, -90), "from the point to the picture's middle");
    SETTING(glm::vec2, mouseIconSize, glm::vec2(200, 200), "its size");
    SETTING(std::string, reticleSprite, "", "picture at the laser's end");

    // Features.
    SETTING(bool, useButtonSounds, false, "buttons sound");
    // A file name that is looked up in the folder of each tour, so tours can bring different
    // sounds under the same name.
    SETTING(std::string, tourHoverFile, "", "in each tour's folder: heard instead when a button is pointed at");
    SETTING(std::string, tourClickFile, "", "and when it is pressed");
    SETTING(bool, allowDownload, false, "tours can be fetched onto the device");
    SETTING(bool, allowInternet, true, "the web may be used");
    // Says that the web is needed, while allowInternet says that it may be used. An edition that
    // turns this on must leave allowInternet on.
    SETTING(bool, internetRequired, false, "nothing works without it");
    SETTING(bool, allowWebServer, false, "unused: stored tours can be read from other devices");
    SETTING(int, webServerPort, 8081, "unused: on this port");
    SETTING(bool, allowNetworking, true, "devices find each other in the local network");
    SETTING(bool, allowVelaStreaming, false, "the guide can see what a headset shows");
    SETTING(bool, allowRemoteControl, true, "a guide can lead headsets");
    SETTING(bool, allowElearning, true, "quizzes and learning content");
    SETTING(bool, allowMicrophone, true, "guided sessions may use the microphone");
    SETTING(bool, allowCamera, false, "unused: the device's camera may be used; never by a web page");
    SETTING(bool, allowPano2VRServer, true, "unused: the menu can list tours of an authoring tool in the network");
    SETTING(bool, allowDemoContent, false, "an empty menu offers example tours");
    // Needs allowDemoContent as well; with either one left at its default, no example tours are
    // offered.
    SETTING(std::string, demoContentAddress, "", "a zip archive of their folders; empty: none are offered");
    SETTING(bool, allowModels, false, "3D models of nodes");
    SETTING(bool, allowSkin, false, "a tour's own skin");
    SETTING(bool, allowZip, false, "packed tours");
    SETTING(bool, allowWeb, true, "web pages");
    SETTING(bool, allowGameLogic, true, "a tour's scripts");
    SETTING(bool, allowTourOverlays, true, "a tour's own screen overlays");
    // The name is empty by default, so allowTourOverlays, though on, finds no descriptions until
    // an edition names the file.
    SETTING(std::string, tourSettingsFile, "", "the file beside a tour that describes them; empty: none is looked for");
    SETTING(bool, allowTourCategories, false, "unused: the menu sorts tours by category");
    SETTING(bool, allowRTLText, true, "unused: scripts written from right to left");
    SETTING(bool, allowArrows, true, "arrows call the eye to what the guide shows");
    SETTING(bool, allowTourTranslation, false, "a tour's own languages");
    SETTING(std::string, defaultLanguage, "", "the interface's language until a user chooses one; empty: the system's");
    SETTING(bool, allowMagnifier, false, "the magnifying glass");
    SETTING(bool, legacyQuizRemapToSkin, true, "old quiz hotspots get the skin's question templates");
    SETTING(bool, blockOnlineTours, false, "hotspots that lead to tours on the web are not drawn");
    SETTING(bool, useLogin, false, "users log in");
    // Blanks part one entry from the next, so a name must not contain one. A list of two reads
    // NAME:HASH NAME:HASH.
    SECRET(accounts,
           "who may sign in, where an edition has its own list: NAME:HASH for each, with blanks between them");
    // Makes the grid available, while useGridGallery makes the menu show it. Both are off by
    // default.
    SETTING(bool, allowGridGallery, false, "the menu can show its cards as a grid");
    SETTING(bool, useGridGallery, false, "it does");
    SETTING(bool, allowCustomGallery, false, "unused: the menu file's own gallery");
    SETTING(bool, inActivityTimerEnabled, false, "something happens when nobody uses it for a while");

    // How tours behave. Distances in metres.
    SETTING(bool, videoExitToGallery, false, "a panorama film that ends with \"exit\" leads to the menu");
    SETTING(std::string, userAgent, "Mozilla/5.0 (Windows NT 10.0; Win64; x64; rv:69.0) Gecko/20100101 Firefox/69.0",
            "how it introduces itself to web servers");
    SETTING(bool, ignoreXmlGlobalAudio, false, "no sound for the whole tour");
    SETTING(bool, closeOpenHotspots, false, "opening a hotspot closes the others");
    // The outermost of these distances. By default opened media and questions come first at 2
    // metres, then hotspots at 9, areas at 10, pictures and films in the panorama at 100, and the
    // panorama itself at 200. Keep that order when changing one: what is farther away than the
    // panorama lies behind it.
    SETTING(float, panoImageDistance, 200, "distance of the panorama");
    // Nearer than the 10 metres of areas, so a hotspot in the same direction as an area stands in
    // front of it.
    SETTING(float, hotspotTargetDistance, 9, "distance of hotspots");
    SETTING(float, polyHotspotTargetDistance, 10, "distance of areas");
    SETTING(float, audioTargetDistance, 1, "distance of sounds");
    SETTING(float, questionTargetDistance, 2, "distance of questions");
    SETTING(float, mediaOverlayDistance, 100, "distance of pictures and films in the panorama");
    SETTING(float, mediaTargetDistance, 2, "distance of opened media");
    SETTING(float, panoControlAngle, 20, "how far below the eyes a panorama film's controls lie, in degrees");

    // E-mail.
    SECRET(emailApiKey, "key of the service that sends e-mail");
    SETTING(std::string, emailApiUrl, "", "address of that service");
    SETTING(std::string, emailTo, "", "who gets quiz reports");
    SETTING(std::string, emailFrom, "", "who sends them");
    SETTING(std::string, emailReplyTo, "", "who gets the answers");

    // Servers.
    SETTING(bool, useApiV2, false, "the server interface is used; it needs an address and a key");
    SETTING(bool, useFileTokenStore, false, "its tokens are kept in a file");
    SETTING(std::string, serverUrlV2, "", "its address");
    SETTING(std::string, serverUrl, "", "address of the older tour manager");
    SETTING(bool, customFeaturedTours, false, "the edition has its own list of featured tours");
    SETTING(std::string, serverFeaturedUrl, "", "address of that list");
    // Holds the list itself, not an address, so that there is something to show when
    // serverFeaturedUrl gives no answer.
    SETTING(std::string, serverFeaturedFallbackString, "", "the list when it cannot be fetched");
    SETTING(std::string, updateCheckUrl, "",
            "address that knows the newest version of the program; empty: none is asked");
    // At 3600 the question is asked once an hour. It goes to updateCheckUrl, so while that is
    // empty the interval has no effect.
    SETTING(float, updateCheckInterval, 0, "seconds from one question to the next; 0: only at the start");
    SETTING(std::string, updatePageUrl, "", "the page that offers the newest version");
    SETTING(std::string, serverSettings, "", "JSON table of settings, until the server sends one");

    // Start and menu.
    SETTING(bool, autoStart, false, "a tour starts instead of the menu");
    // Comes second to the edition's own choice: it matters where no start tour is named.
    SETTING(bool, startWithSampleTour, false, "without one of its own, the tour that comes with the player does");
    // Goes by the text of the address and not by the autoStart switch: a tour at
    // "tours/autostart-hall" is meant, however it was opened.
    SETTING(bool, menuDisabledOnAutostart, false, "no menu in a tour whose address has \"autostart\" in it");
    SETTING(std::string, autoStartAddress, "", "the tour that starts");
    SETTING(std::vector<AutoStartAddressEntry>, autoStartAddressList, {}, "other ones for kinds of devices");
    // Has to fit the start address, since the same text can mean a place in storage or somewhere
    // else. Change both together.
    SETTING(TourType, startTourType, TourType::Storage, "where its address points");
    SETTING(bool, menuEnabled, true, "there is a menu of tours");
    SETTING(bool, demoMode, false, "the menu shows no pages and adds no tours");
    SETTING(bool, useCustomMenu, false, "the edition brings its own menu");
    SETTING(bool, customMenuPanorama, true, "unused: the menu has its own panorama");
    SETTING(bool, menuLogoEnabled, true, "the menu shows the logo");
    SETTING(bool, popupMenuEnabled, true, "there is a menu in a tour");
    SETTING(bool, hideCeilingFloor, true, "unused: the menu's ceiling and floor are hidden in a tour");
    SETTING(std::string, menuSettingsFile, "vr-settings.xml", "file with the menu and with settings of one device");
    SETTING(std::string, menuTitleText, "", "title of the menu");
    // The first card goes to place 0, the second to 8, the third to 1, and so on from both ends
    // inwards until the ninth takes 4. Each place from 0 to 8 occurs once, and a repeated number
    // would give two cards one place. The parentheses are needed: braces do not keep the
    // preprocessor from splitting macro arguments at commas.
    SETTING(std::vector<int>, menuFillOrder, (std::vector{0, 8, 1, 7, 2, 6, 3, 5, 4}), "places of the cards, in turn");
    SETTING(bool, menuPreviewSort, true, "cards stand in the order of their files' names");
    SETTING(bool, useDefaultPreviewImage, false, "a card without a picture takes \"preview.jpg\" from its tour");

    // A panel here with the name of one of the program's own is taken instead of it; under a new
    // name it is an additional one.
    SETTING(std::vector<CustomDialog>, customDialogCanvas, {}, "panels that come before the program's own of a name");

    /// Objects that the edition has put into the scene. Components that it places there register them, by SceneRole.
    Ref<Object> cardboardMenu, galleryObject, menuCardPositioner;
};

} // namespace lumora
