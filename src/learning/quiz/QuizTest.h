#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <vector>

namespace lumora {

/// For testing questions in a headset: makes rays meet only the layer of questions, or everything again. Its three
/// methods can be called by name, from buttons.
class QuizTest : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { QuestionOff(); }

    void QuestionOn();
    void QuestionOff();
    void RandomColor();

    SETTING(std::vector<Ref<Object>>, rayInteractors, {}, "the pointers that are switched");
    SETTING(Ref<Object>, buttonOn, {}, "shown while they meet everything");
    SETTING(Ref<Object>, buttonOff, {}, "shown while they meet only questions");
    SETTING(Ref<Object>, testImage, {}, "a plate or a picture that RandomColor tints");

private:
    void Switch(bool questionMode);
};

} // namespace lumora
