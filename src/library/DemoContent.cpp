/*
 * Offers the example tours when the device has none, and downloads, unpacks and moves them into
 * the tours folder. LookAtDevice starts Offer, which waits until the lists are complete and then
 * shows a dialog; the answers, connected in Awake, start Fetch or lead to adding a tour. Fetch is
 * kept in a handle and its download in a member, so that Stop can end both from a dialog's button.
 */
#include "library/DemoContent.h"

#include "content/InternetManager.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/ServerSettings.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/MainMenu.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"
#include "library/TourPackageManager.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {

namespace {

/// The edition's address, unless its server names another one.
std::string ExamplesAddress() {
    // A named address that is not a web address is ignored, and the edition's own is used.
    const std::string* named = ServerSettings::Settings.Find("DemoUrl");
    return named && IsWebAddress(*named) ? *named : Customization::Get().appSettings.demoContentAddress;
}

bool ExamplesOffered() {
    const AppSettings& settings = Customization::Get().appSettings;
    return settings.allowDemoContent && !ExamplesAddress().empty() && InternetManager::internetAllowed &&
           !StorageManager::preferredStoragePath.empty();
}

/// Where no tours can be added, the empty section itself says enough.
void TellNoTours() {
    const AppSettings& settings = Customization::Get().appSettings;
    if (!settings.storageOnly && !settings.demoMode) Dialogs::Get().ShowDialog("NoTours", {}, {});
}

/// Moves the example tours into the folder, each as a whole, without replacing any. Returns their number.
int MoveExamples(const Path& unpacked, const Path& tours) {
    // The folders are collected first, because moving entries out of a directory while iterating
    // over it gives unreliable results.
    std::vector<Path> found;
    for (auto& entry : std::filesystem::directory_iterator(unpacked))
        if (entry.is_directory() && !TourFileBelow(entry).empty()) found.push_back(entry);
    for (const Path& folder : found)
        if (!exists(tours / folder.filename())) std::filesystem::rename(folder, tours / folder.filename());
    // This also deletes examples that were not moved because a folder of that name exists.
    std::filesystem::remove_all(unpacked);
    // Folders that were already there count too: fetching the same examples again is a success,
    // while 0 means that the package held no tour.
    return int(found.size());
}

} // namespace

void DemoContent::Awake() {
    if (!Claim(*this)) return;
    auto listen = [this](const char* dialog, std::function<void(const std::string&)> answer) {
        if (DialogPanel* panel = DialogManager::GetDialog(dialog)) panel->onButton.Add(*this, std::move(answer));
    };
    listen("NoTours", [](auto&) { MainMenu::The().ShowMenuItem("AddTour"); });
    listen("DemoContent", [this](auto& button) {
        // Every answer except "Fetch" counts as a refusal, after which the user still learns how
        // to get a tour.
        if (button != "Fetch") return TellNoTours();
        fetching = StartRoutine(Fetch());
    });
    for (const char* dialog : {"WaitForInternet", "DownloadingContent"}) listen(dialog, [this](auto&) { Stop(); });
}

void DemoContent::LookAtDevice() {
    if (std::exchange(looked, true)) return;
    // This is an early check that avoids waiting for nothing; Offer decides again once the storage
    // is listed.
    if (ExamplesOffered() || StorageIndex::The().OwnTours().Empty()) StartRoutine(Offer());
}

Routine DemoContent::Offer() {
    // Unpacking may still add tours, so the device is judged only after it, and no dialog covers
    // the splash screen.
    co_await Until([] { return SplashController::splashFinished && TourPackageManager::The().unpackingFinished; });
    StorageIndex& index = StorageIndex::The();
    if (!index.Listed()) index.Refresh();
    co_await Until([&index] { return index.Listed(); });
    if (!TourLists::xmlFilesStorage.Empty()) co_return;
    if (ExamplesOffered())
        Dialogs::Get().ShowDialog("DemoContent", {}, {});
    else if (TourLists::xmlFilesFeatured.Empty() && TourLists::xmlFilesOnline.Empty())
        TellNoTours();
}

Routine DemoContent::Fetch() {
    // The wait has no time limit. It ends when the internet is there, or through Stop when the
    // user answers the dialog.
    if (!InternetManager::internetAccessible) Dialogs::Get().ShowDialog("WaitForInternet", {}, {});
    while (!InternetManager::internetAccessible) co_await Seconds(0.5);
    Dialogs::Get().CloseDialog("WaitForInternet");

    auto words = [](float fraction) {
        return LanguageTools::GetTranslation("Dialog/DownloadingPercentage", {}, {std::to_string(int(fraction * 100))});
    };
    Dialogs::Get().ShowDialog("DownloadingContent", {}, words(0));
    // Lists leave out hidden folders.
    std::string tours = TourPackageManager::toursPath, unpacked = tours + ".examples/";
    download = DownloadManager::DownloadAndUnpack(Address::OfProgram(ExamplesAddress()), unpacked, {}, unpacked);
    download->DeleteAfterUnpack = true;
    // The fraction is cut to whole percent, so 0.427 is shown as 42.
    download->DownloadProgress.Add(*this, [words](auto&, float fraction) {
        DialogManager::UpdateDialog("DownloadingContent", {}, words(fraction));
    });
    using enum DownloadState;
    // This relies on the order of DownloadState: Complete and whatever follows it count as ended.
    co_await Until([this] { return download->State == None || download->State >= Complete; });

    std::string error = ReasonForUser(download->ErrorMessage);
    int count = 0;
    if (download->State == Complete) {
        // Moving works on the disk, so a worker does it. If it fails, there is no value, the count
        // stays 0 and the failure's reason is shown.
        auto moved =
            co_await Workers::Run([unpacked, tours](std::stop_token) { return MoveExamples(unpacked, tours); });
        count = moved.value.value_or(0);
        // After a successful move this text is used only if the count is 0, as a higher count
        // leaves before the retry dialog.
        error = moved ? LanguageTools::GetTranslation("DemoContent/Empty") : ReasonForUser(moved.error);
    }
    Dialogs::Get().CloseDialog("DownloadingContent");
    if (count > 0) co_return MainMenu::The().ShowMenuItem("Storage");
    Dialogs::Get().ShowRetry(error, LanguageTools::GetTranslation("DemoContent/Failed"),
                             [self = Ref<DemoContent>(*this)] {
                                 // The dialog may outlive this component, hence the check. The new
                                 // routine goes into the same handle, so Stop reaches a repeated
                                 // try as well.
                                 if (self) self->fetching = self->StartRoutine(self->Fetch());
                             });
}

void DemoContent::Stop() {
    // The routine is stopped before the download: otherwise it could see the cancelled download as
    // ended and offer a retry to a user who just gave up.
    fetching.Stop();
    if (download) download->CancelDownload();
}

} // namespace lumora
