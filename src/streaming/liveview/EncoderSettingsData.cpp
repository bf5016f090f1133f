/*
 * Stores, sends, checks and compares the settings of a live view. Two lists of pointers to members
 * do most of the work: one names the fields in JSON, the other gives the limits that both
 * ClampValues and Validate use. Reading text doesn't apply the limits, so whoever calls FromJson
 * must clamp or validate the result, as Load does. The action, port and address belong to a single
 * message, and copies and comparisons leave them out.
 */
#include "streaming/liveview/EncoderSettingsData.h"

#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "foundation/storage/VelaLogging.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

constexpr const char* storedSettings = "EncoderSettings";

// The pointer to a member lets one function read or change this value in any record.
template <class T> struct Limit {
    T EncoderSettingsData::*value;
    const char* name;
    T lowest, highest;
};
using Data = EncoderSettingsData;

/// In the order in which mistakes are told.
template <class F> void ForEachLimit(F apply) {
    apply(Limit<int>{&Data::resolutionX, "Resolution X", 320, 4096});
    apply(Limit<int>{&Data::resolutionY, "Resolution Y", 240, 4096});
    apply(Limit<float>{&Data::fps, "FPS", 1, 60});
    apply(Limit<int>{&Data::quality, "Quality", 10, 100});
    apply(Limit<float>{&Data::viewScaleX, "ViewScaleX", 0.01f, 2});
    apply(Limit<float>{&Data::viewScaleY, "ViewScaleY", 0.01f, 2});
    apply(Limit<int>{&Data::maxKeyframeInterval, "MaxKeyframeInterval", 1, 300});
}

// Writing and reading both use this list, so the names can't differ between them. A field that
// isn't listed is neither stored nor sent.
template <class F> void ForEachField(F apply) {
    apply("action", &Data::action);
    apply("clientListenPort", &Data::clientListenPort);
    apply("clientIP", &Data::clientIP);
    apply("resolutionX", &Data::resolutionX);
    apply("resolutionY", &Data::resolutionY);
    apply("fps", &Data::fps);
    apply("quality", &Data::quality);
    apply("viewScaleX", &Data::viewScaleX);
    apply("viewScaleY", &Data::viewScaleY);
    apply("maxKeyframeInterval", &Data::maxKeyframeInterval);
    apply("audioSampleRate", &Data::audioSampleRate);
}

// What isn't given here keeps its default: the whole view, no sound, and empty fields for a
// message.
Data Preset(int width, int height, float fps, int quality, int keyframes) {
    Data preset;
    preset.resolutionX = width;
    preset.resolutionY = height;
    preset.fps = fps;
    preset.quality = quality;
    preset.maxKeyframeInterval = keyframes;
    return preset;
}

} // namespace

EncoderSettingsData EncoderSettingsData::Low() { return Preset(640, 360, 15, 30, 15); }

EncoderSettingsData EncoderSettingsData::Medium() { return Preset(1280, 720, 30, 70, 30); }

EncoderSettingsData EncoderSettingsData::High() { return Preset(1920, 1080, 30, 80, 60); }

EncoderSettingsData EncoderSettingsData::Load() {
    auto text = KeyValueStore::Get().GetText(storedSettings);
    if (!text) return Medium();
    auto stored = FromJson(*text);
    if (!stored) {
        // The next choice replaces the damaged text, so it is kept under another key.
        KeyValueStore::Get().SetText(std::string(storedSettings) + "Damaged", *text);
        VelaLogging::Error("Failed to load the stored settings", "EncoderSettingsData", "Load");
        return Medium();
    }
    // The stored text can hold values outside the limits.
    stored->ClampValues();
    return *stored;
}

void EncoderSettingsData::Save() const { KeyValueStore::Get().SetText(storedSettings, ToJson()); }

std::string EncoderSettingsData::ToJson() const {
    Json json;
    // The fields have different types, so the function is made anew for each of them.
    ForEachField([&](const char* name, auto field) { json[name] = this->*field; });
    return WriteJson(json);
}

// Starts from the defaults, so a field that Fill leaves alone keeps its default. Text that isn't a
// JSON object gives no settings at all.
std::optional<EncoderSettingsData> EncoderSettingsData::FromJson(std::string_view text) {
    auto json = ParseJson(text);
    if (!json || !json->is_object()) return {};
    EncoderSettingsData data;
    ForEachField([&](const char* name, auto field) { Fill(*json, name, data.*field); });
    return data;
}

std::string EncoderSettingsData::ToString() const {
    return fmt::format("Resolution: {}x{}, FPS: {}, Quality: {}, ViewScale: ({}, {}), MaxKeyframeInterval: {}, "
                       "AudioSampleRate: {}",
                       resolutionX, resolutionY, fps, quality, viewScaleX, viewScaleY, maxKeyframeInterval,
                       audioSampleRate);
}

void EncoderSettingsData::ClampValues() {
    ForEachLimit([this](auto limit) {
        auto& value = this->*limit.value;
        // A quality of 500 becomes 100, and 5 becomes 10. The comparison is written this way round
        // for NaN, which fails it and so gets the lowest value; std::min alone would let it
        // through.
        value = value >= limit.lowest ? std::min(value, limit.highest) : limit.lowest;
    });
}

std::string EncoderSettingsData::Validate() const {
    std::string mistake;
    ForEachLimit([&](auto limit) {
        auto value = this->*limit.value;
        // Only the first mistake is kept. Negating the whole test also catches NaN, for which both
        // comparisons are false. A quality of 5 gives "Quality must be between 10 and 100 (got
        // 5)".
        if (mistake.empty() && !(value >= limit.lowest && value <= limit.highest))
            mistake =
                fmt::format("{} must be between {} and {} (got {})", limit.name, limit.lowest, limit.highest, value);
    });
    return mistake;
}

// Copies the whole record and then puts its own three message fields back, so a new setting is
// copied without a change here. A new field for messages must be added to the list.
void EncoderSettingsData::CopyFrom(const EncoderSettingsData& other) {
    EncoderSettingsData copy = other;
    copy.action = action;
    copy.clientListenPort = clientListenPort;
    copy.clientIP = clientIP;
    *this = copy;
}

// The message starts out empty, and CopyFrom keeps it so for port and address: they are 0 and ""
// here, whatever this record holds. A caller that needs them must fill them in.
EncoderSettingsData EncoderSettingsData::As(std::string_view newAction) const {
    EncoderSettingsData message;
    message.CopyFrom(*this);
    message.action = newAction;
    return message;
}

// Passes its own epsilon on, which by default is finer than that of NeedsEncoderRestart. Going
// from 30 to 30.005 frames a second is a change, but by default no reason to restart.
bool EncoderSettingsData::HasChanged(const EncoderSettingsData& other, float epsilon) const {
    return NeedsEncoderRestart(other, epsilon) || audioSampleRate != other.audioSampleRate ||
           std::abs(viewScaleX - other.viewScaleX) > epsilon || std::abs(viewScaleY - other.viewScaleY) > epsilon;
}

// The scale of the view and the rate of the sound are missing on purpose: a new value that belongs
// to the opened encoder must be added here, others to HasChanged.
bool EncoderSettingsData::NeedsEncoderRestart(const EncoderSettingsData& other, float epsilon) const {
    return resolutionX != other.resolutionX || resolutionY != other.resolutionY || quality != other.quality ||
           maxKeyframeInterval != other.maxKeyframeInterval || std::abs(fps - other.fps) > epsilon;
}

} // namespace lumora
