#pragma once

#include "engine/scene/Object.h"
#include "scripts/ScriptTarget.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Makes an object something that scripts, the skin and other devices can name and command. What it can do is done by
/// the components at and below it that are a ScriptTarget. `VRScript::SetElementId(object, "hs1", "Hotspot")` adds one.
class ElementControl : public Component {
public:
    std::string elementId;
    /// "Hotspot", "Polygon", "Image", "Video", "Audio", "Flare", "Web", or empty.
    std::string elementType;
    std::string elementSkinId, elementSkinType;

    /// Scripts find it from now on. Again, with another name, at any time.
    void InitElement(std::string_view id, std::string_view type, std::string_view skinId = {},
                     std::string_view skinType = {});

    // Whether it is seen: its child "Visual", or all of it.
    void Show();
    void Hide();
    void ToggleShow();
    bool Hidden() const { return hidden; }
    /// Shows it for a while, whatever scripts have said; RestoreShow goes back to that.
    void OverrideShow();
    void RestoreShow();
    /// Fade in and out.
    void ShowImage(float seconds = 1);
    void HideImage(float seconds = 1);

    void Click();
    void ClickOpen();
    void ClickClose();
    void SetTitle(std::string_view title);

    // Sounds, films and web pages.
    void Play(const PlayRequest& request = {});
    void Pause();
    void Stop();
    void TogglePlayPause();
    void Mute();
    void UnMute();
    void ToggleMute();
    /// 0.5 is half as loud to the ear.
    void SetVolume(float volume);
    void SeekTo(double seconds, bool precise = true);
    void SeekMedia(double offset);
    void FreezePlayback();
    void UnfreezePlayback();
    /// Zero without media.
    MediaTime Media() const;

    // Scripts that it owns: they end with it.
    /// `source` says who wants it: the id of a hotspot, for example.
    void ExecuteCommands(std::string_view source, std::string_view commands);
    /// Again and again, so many seconds after the last command.
    void ExecuteRepeatCommands(std::string_view source, std::string_view commands, float interval);
    /// Repeats what a click runs; at most once a second.
    void StartRepeat(std::string_view interval);
    /// What repeats ends before its next round.
    void StopRepeat();

    // What scripts ask on its behalf; texts as they stand in the script.
    /// `operation` is one of = + - * / % < > & | !. A missing variable is made, with a type that fits the value.
    void SetScriptVariable(std::string_view name, std::string_view operation, std::string_view value);
    /// Runs one of the scripts. `comparison` is one of = != < > <= >= contains !contains, as the variable's type
    /// allows.
    void CheckScriptVariable(std::string_view name, std::string_view comparison, std::string_view value,
                             std::string_view trueCommands, std::string_view falseCommands = {});
    /// Opens a node in the next frame. `target` is a pan angle, "#fwd" to keep looking the same way, or empty.
    void Goto(std::string_view nodeId, std::string_view target = {});
    void SetLanguage(std::string_view code);
    void PanoGrayscale(bool on);

    /// A mistake in a script that its author has to see.
    void ShowError(std::string_view message, std::string_view prefix = {}) const;

    // How it stands, for somebody who watches this device: JSON.
    std::string GetState() const;
    void SetState(std::string_view json);

private:
    friend class VRScript;
    Object* Visual() const { return GetObject().FindBelow("Visual"); }
    void SwitchVisible(bool visible);
    void FadeVisual(float from, float to, float seconds);
    bool IsMedia() const { return elementType == "Audio" || elementType == "Video"; }
    bool HasSound() const { return IsMedia() || elementType == "Web"; }
    std::string Format(std::string_view text) const;
    std::vector<ScriptTarget*> Targets() const;

    bool hidden = false, faded = false;
    /// In `VRScript::elementControls`.
    bool listed = false;
};

} // namespace lumora
