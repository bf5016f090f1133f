#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// How a headset encodes its live view. A station stores its choice, sends it to a headset, and gets the same record
/// back as the answer.
struct EncoderSettingsData {
    /// The purpose of a message with these settings: "setEncoderSettings", or "encoderSettingsConfirmed".
    std::string action;
    /// The port at which the asking station listens.
    int clientListenPort = 0;
    std::string clientIP;

    int resolutionX = 1280, resolutionY = 720;
    float fps = 20;
    int quality = 50;
    /// The part of the view that is sent.
    float viewScaleX = 1, viewScaleY = 1;
    /// In frames.
    int maxKeyframeInterval = 30;
    /// 0: no sound.
    int audioSampleRate = 0;

    bool AudioEnabled() const { return audioSampleRate > 0; }
    /// The rates from which the guide chooses.
    static constexpr int validAudioSampleRates[] = {0, 16000, 24000, 48000};

    static EncoderSettingsData Low();
    static EncoderSettingsData Medium();
    static EncoderSettingsData High();

    /// The station's stored choice; Medium before there is one.
    static EncoderSettingsData Load();
    void Save() const;

    /// The fields by name, in their order.
    std::string ToJson() const;
    static std::optional<EncoderSettingsData> FromJson(std::string_view json);
    std::string ToString() const;

    /// Forces each value into its limits. The rate of the sound has none: a headset takes the nearest that it can send.
    void ClampValues();
    /// The mistake in the first value outside its limits; empty when there is none.
    std::string Validate() const;

    /// Copies everything except the fields for a message.
    void CopyFrom(const EncoderSettingsData& other);
    EncoderSettingsData AsSettingsRequest() const { return As("setEncoderSettings"); }
    EncoderSettingsData AsSettingsConfirmation() const { return As("encoderSettingsConfirmed"); }

    bool HasChanged(const EncoderSettingsData& other, float epsilon = 0.001f) const;
    /// Whether an encoder must be started anew. It can take over the other values while it runs.
    bool NeedsEncoderRestart(const EncoderSettingsData& other, float epsilon = 0.01f) const;

private:
    EncoderSettingsData As(std::string_view newAction) const;
};

} // namespace lumora
