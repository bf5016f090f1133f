/*
 * Builds and runs a panel in which a guide edits a working copy of the encoder settings and two
 * network ports. Sliders, fields and preset buttons write into that copy, and UpdateUIFromSettings
 * then shows it again in the sliders and fields, so that they agree. ShowSettings has to fill the
 * copy and the port fields before the panel opens. OK stores the ports in the preferences and
 * hands the settings to VelaEncoderSettings, which sends them to the headset.
 */
#include "streaming/station/VelaEncoderSettingsUI.h"

#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/NetworkTools.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "ui/dialogs/DialogManager.h"

#include <algorithm>
#include <cmath>

namespace lumora {

// The slider width holds for a panel at its full width of 1040; FitWidth shortens the sliders from
// there.
static constexpr float settingsWidth = 1040, settingsFieldWidth = 104, settingsSliderWidth = 176;

// The words take the width that is left, which pushes the controls that callers add to the
// returned row to its right end.
static Rectangle& AddSettingsRow(Rectangle& place, const char* words) {
    LineLayout& line = Look::AddRow(words, place, 16);
    line.alignment = {0, 0.5f};
    Rectangle& row = *line.Get<Rectangle>();
    Look::TakeRest(Look::AddText("Words", row, words, Look::OneLine(Look::text)).Place());
    return row;
}

/// A guide's computer has a real keyboard, and the one on the screen would cover other fields.
static VRInputField& AddOwnField(std::string name, Rectangle& place) {
    VRInputField& field = Look::AddField(std::move(name), place, settingsFieldWidth);
    field.shared = field.asksForKeyboard = false;
    return field;
}

// The menu becomes a component of the dialog manager's object, while the panel is placed on the
// canvas. The pointers must be set before BuildContent, which already uses the panel. They do not
// own anything, so the settings and the manager have to live as long as the menu.
VelaEncoderSettingsUI& VelaEncoderSettingsUI::Build(VelaEncoderSettings& settings, VelaNetworkManager& manager) {
    DialogManager& dialogs = DialogManager::The();
    DialogPanel& panel = DialogPanel::Create("EncoderSettings", dialogs.CanvasPlace(), "LiveView/Settings", {});
    auto& menu = dialogs.GetObject().Add<VelaEncoderSettingsUI>();
    menu.settings = &settings;
    menu.manager = &manager;
    menu.panel = &panel;
    menu.BuildContent();
    dialogs.Register(panel);
    return menu;
}

// A row is described by one function that reads its value from the settings as a float, one that
// writes it back, and its number of decimals. Neither function captures anything, since Row holds
// them as plain function pointers.
void VelaEncoderSettingsUI::BuildContent() {
    using Data = EncoderSettingsData;
    Rectangle& place = *panel->Get<Rectangle>();
    panel->message->GetObject().SetActive(false);
    AddPresets(place);
    Rectangle& columns = *Look::AddRow("Columns", place, 40).Get<Rectangle>();
    auto addColumn = [&](const char* name) -> Rectangle& {
        LineLayout& column = Look::AddColumn(name, columns, 8);
        column.fillAcross = true;
        Look::TakeRest(*column.Get<Rectangle>());
        return *column.Get<Rectangle>();
    };
    Rectangle &picture = addColumn("Picture"), &rest = addColumn("Rest");
    // Sizes are snapped in both directions: a typed 1084 within the limits is stored and shown as
    // 1088, and a stored 1084 is shown as 1088 too.
    AddRow(picture, "LiveView/Width",
           {[](const Data& data) { return float(Snap(float(data.resolutionX))); },
            [](Data& data, float value) { data.resolutionX = Snap(value); }, 0});
    AddRow(picture, "LiveView/Height",
           {[](const Data& data) { return float(Snap(float(data.resolutionY))); },
            [](Data& data, float value) { data.resolutionY = Snap(value); }, 0});
    AddRow(picture, "LiveView/FrameRate",
           {[](const Data& data) { return data.fps; }, [](Data& data, float value) { data.fps = value; }, 1});
    AddRow(picture, "LiveView/Quality",
           {[](const Data& data) { return float(data.quality); },
            [](Data& data, float value) { data.quality = int(value); }, 0});
    AddRow(rest, "LiveView/PartAcross",
           {[](const Data& data) { return data.viewScaleX; }, [](Data& data, float value) { data.viewScaleX = value; },
            2});
    AddRow(rest, "LiveView/PartUpright",
           {[](const Data& data) { return data.viewScaleY; }, [](Data& data, float value) { data.viewScaleY = value; },
            2});
    AddRow(rest, "LiveView/Keyframes",
           {[](const Data& data) { return float(data.maxKeyframeInterval); },
            [](Data& data, float value) { data.maxKeyframeInterval = int(value); }, 0});
    AddSoundRow(rest);
    Rectangle& portRow = AddSettingsRow(place, "LiveView/Ports");
    AddPort(portRow, "LiveView/ListenPort", preferences.velaClientPort);
    AddPort(portRow, "LiveView/DiscoveryPort", preferences.discoveryPort);
    panel->AddButton("Cancel", "LiveView/Cancel");
    panel->AddButton("OK", "LiveView/Ok", true);
    // Cancel needs no handling here, because the edits have touched only the panel's own copy and
    // fields.
    panel->onButton.Add(*this, [this](const std::string& name) {
        if (name == "OK") Accept();
    });
    // The parent is watched and not the panel, whose size FitWidth sets itself. The direct call
    // below gives the first width without waiting for a resize.
    place.GetObject().Parent()->Get<Rectangle>()->onResized.Add(*this, [this] { FitWidth(); });
    FitWidth();
}

/// In a narrow window the sliders become shorter, and finally disappear.
void VelaEncoderSettingsUI::FitWidth() {
    // With a parent 928 wide the room is 880, and the sliders get 176 - 160 / 2 = 96, the shortest
    // that is still shown. With 848 the room is 800, which would leave 56, so they are hidden and
    // the fields remain.
    constexpr float fromEdge = 24, shortestSlider = 96;
    Rectangle& place = *panel->Get<Rectangle>();
    float room = place.GetObject().Parent()->Get<Rectangle>()->Size().x - 2 * fromEdge;
    float width = std::clamp(room, 480.0f, settingsWidth);
    place.SetSizeOffset({width, place.SizeOffset().y});
    // Both columns give up half of the missing width.
    float sliderWidth = settingsSliderWidth - (settingsWidth - width) / 2;
    auto fit = [&](VRSlider& slider) {
        slider.Get<LayoutElement>()->preferred.x = std::max(sliderWidth, shortestSlider);
        slider.Get<Rectangle>()->MarkDirty();
    };
    for (Row& row : rows) {
        fit(*row.slider);
        row.slider->GetObject().SetActive(sliderWidth >= shortestSlider);
    }
    // The sound slider keeps at least the shortest width and is not hidden, because its row has no
    // field to type in.
    fit(*soundSlider);
}

// The sound rate is saved before CopyFrom and put back after it, so that a preset changes the
// picture but leaves the chosen sound.
void VelaEncoderSettingsUI::AddPresets(Rectangle& place) {
    Rectangle& row = AddSettingsRow(place, "LiveView/Preset");
    auto add = [&](const char* words, EncoderSettingsData (*preset)()) {
        Look::AddButton(words, row, words).button->onClick.Add(*this, [this, preset] {
            int sound = currentSettings.audioSampleRate;
            currentSettings.CopyFrom(preset());
            currentSettings.audioSampleRate = sound;
            UpdateUIFromSettings();
        });
    };
    add("LiveView/Low", &EncoderSettingsData::Low);
    add("LiveView/Medium", &EncoderSettingsData::Medium);
    add("LiveView/High", &EncoderSettingsData::High);
}

void VelaEncoderSettingsUI::AddRow(Rectangle& place, const char* words, Row row) {
    // Finds the limits by trial: a value far outside is written into fresh settings, ClampValues
    // pulls it back, and what is then read is the limit. So a range that changes in
    // EncoderSettingsData reaches the slider and the field by itself.
    auto nearestAllowed = [&](float value) {
        EncoderSettingsData data;
        row.write(data, value);
        data.ClampValues();
        return row.read(data);
    };
    // Has to lie beyond the range of each row and still fit into an int, since some rows convert
    // the value.
    constexpr float beyondAll = 1e6f;
    const float lowest = nearestAllowed(-beyondAll), highest = nearestAllowed(beyondAll);
    Rectangle& line = AddSettingsRow(place, words);
    row.slider = Look::AddSlider("Slider", line, settingsSliderWidth);
    row.slider->SetLimits(lowest, highest);
    row.slider->wholeNumbers = row.decimals == 0;
    row.field = AddOwnField("Field", line);
    row.field->SetContent(row.decimals == 0 ? InputField::Content::Integer : InputField::Content::Decimal);
    // Copied out of the row, so that the handlers do not refer to the parameter, which is gone
    // after this call.
    auto write = row.write;
    auto take = [this, write](float value) {
        write(currentSettings, value);
        UpdateUIFromSettings();
    };
    row.slider->onChanged.Add(*this, take);
    // A typed number is clamped first, since the write functions do not check ranges. Text that is
    // no number changes nothing, and the field gets the current value back.
    row.field->onEndEdit.Add(*this, [=, this](const std::string& typed) {
        if (auto number = ReadNumber(typed))
            take(std::clamp(float(*number), lowest, highest));
        else
            UpdateUIFromSettings();
    });
    rows.push_back(row);
}

void VelaEncoderSettingsUI::AddSoundRow(Rectangle& place) {
    Rectangle& line = AddSettingsRow(place, "LiveView/Sound");
    soundSlider = Look::AddSlider("Slider", line, settingsSliderWidth);
    soundSlider->wholeNumbers = true;
    // The slider moves over positions in the table of valid rates, not over the rates: with five
    // entries it would go from 0 to 4.
    soundSlider->SetLimits(0, float(std::size(EncoderSettingsData::validAudioSampleRates)) - 1);
    soundText = Look::AddText("Rate", line, {}, Look::OneLine(Look::name));
    soundText->GetObject().Add<LayoutElement>().preferred.x = settingsFieldWidth;
    soundSlider->onChanged.Add(*this, [this](float position) {
        currentSettings.audioSampleRate = EncoderSettingsData::validAudioSampleRates[size_t(position)];
        UpdateUIFromSettings();
    });
}

void VelaEncoderSettingsUI::AddPort(Rectangle& place, const char* words, Preference<int>& preference) {
    Look::AddText(words, place, words, Look::OneLine(Look::small), Look::mist);
    VRInputField& field = AddOwnField(preference.name, place);
    field.SetContent(InputField::Content::Integer);
    // Keeps the address of the preference, which must therefore outlive this menu.
    ports.push_back({&preference, field});
}

// For 1084, 135.5 becomes 136 and gives 1088; for 1092, 136.5 becomes 136 as well and also gives
// 1088.
int VelaEncoderSettingsUI::Snap(float size) { return int(std::nearbyint(size / 8)) * 8; }

// Starts from the guide's settings each time, which discards edits that were made earlier and then
// cancelled.
void VelaEncoderSettingsUI::ShowSettings() {
    currentSettings = settings->Settings();
    for (PortField& port : ports)
        port.field->SetText(std::to_string(NetworkTools::GetPortPref(*port.preference)), false);
    UpdateUIFromSettings();
    panel->Open();
}

// Has to follow each change of currentSettings, or the slider and the field of a row would show
// different values.
void VelaEncoderSettingsUI::UpdateUIFromSettings() {
    for (Row& row : rows) {
        float value = row.read(currentSettings);
        row.slider->SetValue(value, false);
        row.field->SetText(WriteFixed(value, row.decimals), false);
    }
    auto& rates = EncoderSettingsData::validAudioSampleRates;
    auto chosen = std::ranges::find(rates, currentSettings.audioSampleRate);
    // A rate that is missing from the table is shown as no sound, while the copy keeps it.
    // Position 0 is used for no sound, so the table is expected to begin with 0.
    int rate = chosen == std::end(rates) ? 0 : *chosen;
    soundSlider->SetValue(rate == 0 ? 0 : float(chosen - std::begin(rates)), false);
    soundText->SetText(rate == 0 ? LanguageTools::GetTranslation("LiveView/NoSound")
                                 : fmt::format("{} kHz", rate / 1000));
}

// The settings are applied before the request, because the request sends those that were applied.
void VelaEncoderSettingsUI::Accept() {
    SavePorts();
    settings->ApplySettings(currentSettings);
    settings->RequestEncoderSettings();
}

/// Stores the ports. An invalid one leaves the stored port.
void VelaEncoderSettingsUI::SavePorts() {
    // Each port is judged alone, so a bad one holds back neither the other port nor the settings.
    // 1024 and 65535 are still taken; 80 or an empty field is refused and logged.
    for (PortField& port : ports) {
        auto number = ReadInteger(port.field->Text());
        if (number && *number >= 1024 && *number <= 65535)
            port.preference->Set(*number);
        else
            VelaLogging::Log(fmt::format("Rejected invalid {} value '{}', restoring stored value",
                                         port.preference->name, port.field->Text()),
                             "VelaEncoderSettingsUI");
    }
    // Read back from the preference and not from the field, so that after a refused entry the
    // manager keeps working with the stored port.
    manager->clientSettings.clientListenPort = NetworkTools::GetPortPref(preferences.velaClientPort);
}

} // namespace lumora
