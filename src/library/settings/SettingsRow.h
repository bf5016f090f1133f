#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// One line of the settings: what it does at the left, perhaps with small text below, and its control at the right.
class SettingsRow : public Component {
public:
    /// `words` and all other texts here are plain, or terms of LanguageTools.
    static SettingsRow& Create(std::string name, Rectangle& page, std::string_view words);
    void Update() override;

    /// Small text, where the name does not suffice.
    SettingsRow& Explain(std::string words);
    /// Small text that is asked for as long as it is shown; it is never taken as a term or for tags.
    SettingsRow& Show(std::function<std::string()> text);
    /// It can be used only while this holds; else the reason stands in the small text's place, where one is given.
    SettingsRow& OnlyWhile(std::function<bool()> holds, std::string otherwise = {});

    /// A row at the right edge, for the control.
    Rectangle& End() const { return *end; }
    void ShowLineAbove(bool on) { line->SetActive(on); }

private:
    struct Condition {
        std::function<bool()> holds;
        std::string reason;
    };
    std::string explanation;
    std::function<std::string()> value;
    std::vector<Condition> conditions;
    Ref<Rectangle> end;
    Ref<Label> smallText;
    Ref<Object> line;
};

} // namespace lumora
