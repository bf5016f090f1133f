#pragma once

#include "streaming/liveview/EncoderSettingsData.h"
#include "ui/dialogs/DialogPanel.h"

#include <vector>

namespace lumora {

class VelaEncoderSettings;
class VelaNetworkManager;

/// The panel with the guide's settings for the picture of headsets, and the ports of the station. Nothing is stored or
/// sent before OK is pressed.
class VelaEncoderSettingsUI : public Component {
public:
    static VelaEncoderSettingsUI& Build(VelaEncoderSettings& settings, VelaNetworkManager& manager);

    void ShowSettings();

    /// The nearest multiple of 8, which codecs need; halves go to the even one.
    static int Snap(float size);

private:
    /// A value with a slider and a field.
    struct Row {
        float (*read)(const EncoderSettingsData&);
        void (*write)(EncoderSettingsData&, float);
        int decimals;
        Ref<VRSlider> slider;
        Ref<VRInputField> field;
    };
    struct PortField {
        Preference<int>* preference;
        Ref<VRInputField> field;
    };
    void BuildContent();
    void FitWidth();
    void AddPresets(Rectangle& place);
    void AddRow(Rectangle& place, const char* words, Row row);
    void AddSoundRow(Rectangle& place);
    void AddPort(Rectangle& place, const char* words, Preference<int>& preference);
    void UpdateUIFromSettings();
    void SavePorts();
    void Accept();

    VelaEncoderSettings* settings = nullptr;
    VelaNetworkManager* manager = nullptr;
    DialogPanel* panel = nullptr;
    /// The settings that the panel shows.
    EncoderSettingsData currentSettings;
    std::vector<Row> rows;
    std::vector<PortField> ports;
    Ref<VRSlider> soundSlider;
    Ref<Label> soundText;
};

} // namespace lumora
