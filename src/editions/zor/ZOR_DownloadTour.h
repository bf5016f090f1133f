#pragma once

#include "editions/zor/TourDownloads.h"
#include "library/CardFace.h"

#include <string_view>
#include <tuple>

namespace lumora {

class ZOR_Preview;

/// The control on a tour's card for its copy on this device: fetches it, tells how far it is, and takes it away after a
/// question. The work itself is done by TourDownloads.
class ZOR_DownloadTour : public Component {
public:
    /// A question that was left open is not asked again.
    void OnEnable() override { CloseConfirmation(); }
    void Update() override { UpdateButtons(); }

    /// Once the card knows its tour.
    void Init();
    void UpdateButtons();

    void Download();
    /// Both lead to DeleteDownload: what has been fetched so far goes, too.
    void RequestCancelDownload();
    void RequestDeleteDownload();
    void CloseConfirmation();
    void DeleteDownload();

private:
    enum class Control { None, Download, Cancel, Delete, Retry };
    using Step = TourDownloads::Step;
    Control FindControl(Step step, bool online) const;
    void ShowControl(Control wanted);
    std::string Words(const TourDownloads::Work& work) const;
    void Press();
    void Ask(std::string_view heading, std::string_view no, std::string_view yes);

    Ref<ZOR_Preview> preview;
    CardFace::Tool tool;
    Ref<Ring> progress;
    Control control = Control::None;
    /// What the control was chosen for.
    std::tuple<Step, bool> chosenFor{Step::Deleting, false};
    Ref<Object> confirmationPanel;
};

} // namespace lumora
