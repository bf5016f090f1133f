#include "editions/zor/ZOR_DownloadTour.h"

#include "editions/zor/InstalledTours.h"
#include "editions/zor/ZOR_Customization.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "editions/zor/ZOR_Preview.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "ui/look/ButtonTip.h"

#include <fmt/format.h>

namespace lumora {

void ZOR_DownloadTour::Init() {
    constexpr float ringSize = 36, ringLine = 3;
    preview = Get<ZOR_Preview>();
    tool = preview->face.AddTool("Copy", {}, "", 0);
    tool.button->onClick.Add(*this, [this] { Press(); });
    progress = Look::AddProgressRing("Progress", *tool.button->Get<Rectangle>(), ringSize, ringLine, Look::edge);
}

// Look.

void ZOR_DownloadTour::UpdateButtons() {
    const TourDownloads::Work& work = TourDownloads::Of(preview->packageUrl);
    bool online = !ZOR_MenuManager::isOffline && TourDownloads::CanReach(preview->packageUrl);
    if (std::tuple now(work.step, online); now != chosenFor) {
        chosenFor = now;
        bool wasStored = preview->isStored;
        preview->LookForCopy();
        // Without an address on the web, the copy is the first that tells what the tour is called.
        if (preview->isStored && !wasStored) preview->ReadTour();
        ShowControl(FindControl(work.step, online));
    }
    const CardFace& face = preview->face;
    face.ShowTool(tool, control != Control::None);
    std::string words = Words(work);
    face.line->SetText(words);
    face.LeaveRoomFor(control != Control::None, !words.empty());
    // The error message may be long, so it replaces the picture.
    face.reason->SetText(work.error);
    face.noPicture->SetEnabled(work.error.empty());
    face.picture->SetEnabled(work.error.empty() && face.picture->GetTexture());
    progress->SetFill(work.fraction);
}

ZOR_DownloadTour::Control ZOR_DownloadTour::FindControl(Step step, bool online) const {
    if (preview->storagePath.empty() || step == Step::Deleting) return Control::None;
    if (TourDownloads::Of(preview->packageUrl).Running()) return Control::Cancel;
    // Without a connection a deleted tour could not be downloaded again.
    if (!online) return Control::None;
    // The user deletes copies that he has put there himself.
    if (preview->isStored) return InstalledTours::IsInstalled(preview->packageUrl) ? Control::Delete : Control::None;
    if (!Customization::Get().appSettings.allowDownload) return Control::None;
    return step == Step::Failed ? Control::Retry : Control::Download;
}

void ZOR_DownloadTour::ShowControl(Control wanted) {
    static constexpr std::pair<const char*, const char*> looks[] = {{"", ""},
                                                                    {Look::Icon::download, "Descargar"},
                                                                    {Look::Icon::close, "Cancelar la descarga"},
                                                                    {Look::Icon::bin, "Borrar la descarga"},
                                                                    {Look::Icon::startAgain, "Descargar de nuevo"}};
    // An open question was about what could be done before.
    if (std::exchange(control, wanted) != wanted) CloseConfirmation();
    auto [icon, words] = looks[size_t(control)];
    tool.button->GetObject().SetActive(control != Control::None);
    tool.icon->SetText(icon);
    tool.button->Get<ButtonTip>()->SetWords(words);
    progress->GetObject().Parent()->SetActive(control == Control::Cancel);
}

std::string ZOR_DownloadTour::Words(const TourDownloads::Work& work) const {
    std::string percent = fmt::format("{}%", int(work.fraction * 100));
    switch (work.step) {
    case Step::Preparing: return "PREPARING";
    case Step::Queued: return "Queued";
    case Step::Downloading: return "Descargando " + percent;
    case Step::Unpacking: return "Instalando " + percent;
    case Step::Deleting: return "Borrando...";
    case Step::Failed: return "Descarga fallida";
    case Step::None: break;
    }
    if (preview->isStored) return "En este dispositivo";
    return ZOR_MenuManager::isOffline ? "Necesita conexión" : "";
}

// Actions.

void ZOR_DownloadTour::Press() {
    if (control == Control::Download || control == Control::Retry) Download();
    if (control == Control::Cancel) RequestCancelDownload();
    if (control == Control::Delete) RequestDeleteDownload();
}

void ZOR_DownloadTour::Download() {
    TourDownloads::Download(preview->packageUrl, ZOR_Customization::The().clientData.catalog);
}

void ZOR_DownloadTour::RequestCancelDownload() { Ask("¿Cancelar la descarga?", "Seguir", "Cancelar"); }
void ZOR_DownloadTour::RequestDeleteDownload() { Ask("¿Borrar la descarga?", "Conservar", "Borrar"); }

void ZOR_DownloadTour::Ask(std::string_view heading, std::string_view no, std::string_view yes) {
    CloseConfirmation();
    auto asked = CardFace::Ask(*Get<Rectangle>(), heading, no, yes);
    confirmationPanel = asked.place->GetObject();
    Look::AddText("Tour", *asked.place, {}, Untagged(Look::small), Look::mist).SetText(preview->face.title->Text());
    asked.no->onClick.Add(*this, [this] { CloseConfirmation(); });
    asked.yes->onClick.Add(*this, [this] { DeleteDownload(); });
    FontReplacer::ChangeFont(*confirmationPanel);
    bool withKeys = Pointers::Get().Selected();
    preview->face.button->GetObject().SetActive(false);
    if (withKeys) Pointers::Get().Select(&asked.no->GetObject());
}

void ZOR_DownloadTour::CloseConfirmation() {
    if (!confirmationPanel) return;
    Object* selected = Pointers::Get().Selected();
    bool withKeys = selected && selected->IsBelow(*confirmationPanel);
    confirmationPanel->Destroy();
    preview->face.button->GetObject().SetActive(true);
    if (withKeys) Pointers::Get().Select(&preview->face.button->GetObject());
}

void ZOR_DownloadTour::DeleteDownload() {
    CloseConfirmation();
    TourDownloads::Delete(preview->packageUrl);
    // Deleting may be over before the card looks again.
    chosenFor.reset();
}

} // namespace lumora
