#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// A line of the settings: its text at the left, perhaps with small text below, and its control at the right.
class SettingsRow : public Component {
public:
    /// `words`, like all texts here, is plain text or a term of LanguageTools.
    static SettingsRow& Create(std::string name, Rectangle& page, std::string_view words);
    void Update() override;

    /// Adds small text, for settings whose name is not enough.
    SettingsRow& Explain(std::string words);
    /// Adds small text that is asked for again while it is shown. It is never read as a term, and its tags are not
    /// applied.
    SettingsRow& Show(std::function<std::string()> text);
    /// The row is enabled only while `holds` is true. Otherwise `otherwise`, if given, replaces the small text.
    SettingsRow& OnlyWhile(std::function<bool()> holds, std::string otherwise = {});

    /// The place for the control, at the row's right edge.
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
