#pragma once

#include "images/ImageView.h"
#include "ui/look/Look.h"

namespace lumora {

/// The row of a headset that the station knows: the tour that it shows, and when it was last heard.
class RemoteElement : public Component {
public:
    enum class Status { Off, Inactive, Active };
    static constexpr float height = 64;

    static RemoteElement& Create(Rectangle& list, std::string ip);
    void Update() override;

    const std::string& DeviceIp() const { return deviceIp; }
    const std::string& DeviceId() const { return deviceId; }
    /// Valid also while the row is hidden.
    Status GetStatus() const;
    static Status StatusAfter(double secondsOfSilence);

    void Delete();
    void Connect();

private:
    void RefreshElement();
    void LoadPreview();
    Routine FetchPreview(Address address);
    void ShowPreview(ImageRequest request);

    std::string deviceIp, deviceId, currentTour, previewUrl;
    Ref<Label> textIp, textDetails, imageText;
    Ref<ImageView> image;
    Ref<Graphic> iconOnline;
    Ref<VRButton> deleteButton;
    RoutineHandle fetching;
};

} // namespace lumora
