#pragma once

#include "editions/zor/TourDownloads.h"
#include "library/CardFace.h"

#include <optional>
#include <string_view>
#include <tuple>

namespace lumora {

class ZOR_Preview;

/// The button on a tour's card for its copy on this device. It starts the download, shows the progress, and deletes the
/// copy after a question. TourDownloads does the work.
class ZOR_DownloadTour : public Component {
public:
    /// Closes a question that was left open.
    void OnEnable() override { CloseConfirmation(); }
    void Update() override { UpdateButtons(); }

    /// Called when the card knows its tour.
    void Init();
    void UpdateButtons();

    void Download();
    /// Cancelling and deleting both lead to DeleteDownload, because a partial download is deleted too.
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
    /// The state for which `control` was chosen; none: it is chosen anew.
    std::optional<std::tuple<Step, bool>> chosenFor;
    Ref<Object> confirmationPanel;
};

} // namespace lumora
