#pragma once

#include "engine/scene/Object.h"
#include "scripts/ScriptTarget.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Makes an object an element that scripts, the skin and other devices can name and command. The commands are carried
/// out by the components at and below it that are a ScriptTarget. `VRScript::SetElementId(object, "hs1", "Hotspot")`
/// adds an ElementControl.
class ElementControl : public Component {
public:
    std::string elementId;
    /// "Hotspot", "Polygon", "Image", "Video", "Audio", "Flare", "Web", or empty.
    std::string elementType;
    std::string elementSkinId, elementSkinType;
    /// The name by which authors know the element: a skin's elements have only a skin id.
    const std::string& Name() const { return elementId.empty() ? elementSkinId : elementId; }

    /// From now on scripts can find the element. Call it again at any time to change the name.
    void InitElement(std::string_view id, std::string_view type, std::string_view skinId = {},
                     std::string_view skinType = {});

    // Visibility: of the child "Visual" if there is one, else of the whole object.
    void Show();
    void Hide();
    void ToggleShow();
    bool Hidden() const { return hidden; }
    /// Shows the element for a while, whatever scripts have said. RestoreShow returns to their state.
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
    /// A volume of 0.5 sounds half as loud.
    void SetVolume(float volume);
    void SeekTo(double seconds, bool precise = true);
    void SeekMedia(double offset);
    void FreezePlayback();
    void UnfreezePlayback();
    /// Zeros for an element without media.
    MediaTime Media() const;

    // Scripts that belong to the element and end with it.
    /// `source` names the origin of the commands, such as the id of a hotspot.
    void ExecuteCommands(std::string_view source, std::string_view commands);
    /// Repeats the commands, this many seconds after the last one.
    void ExecuteRepeatCommands(std::string_view source, std::string_view commands, float interval);
    /// Repeats the script of a click, at most once a second.
    void StartRepeat(std::string_view interval);
    /// Repeated scripts end before their next round.
    void StopRepeat();

    // Called by scripts of this element. Texts are given as they stand in the script.
    /// `operation` is one of = + - * / % < > & | !. A missing variable is created, with a type that fits the value.
    void SetScriptVariable(std::string_view name, std::string_view operation, std::string_view value);
    /// Runs one of the two scripts. `comparison` is one of = != < > <= >= contains !contains, as far as the variable's
    /// type allows it.
    void CheckScriptVariable(std::string_view name, std::string_view comparison, std::string_view value,
                             std::string_view trueCommands, std::string_view falseCommands = {});
    /// Opens a node in the next frame. `target` is a pan angle, "#fwd" to keep looking the same way, or empty.
    void Goto(std::string_view nodeId, std::string_view target = {});
    void SetLanguage(std::string_view code);
    void PanoGrayscale(bool on);

    /// Reports a mistake in a script to the tour's author.
    void ShowError(std::string_view message, std::string_view prefix = {}) const;

    // The element's state as JSON, for a user who watches this device.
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
    /// Whether the element stands in `VRScript::elementControls`.
    bool listed = false;
};

} // namespace lumora
