/*
 * Builds one row of a settings page from the parts in Look and keeps its small text and its
 * control in step with the state it depends on. After Create has laid out the row, Explain, Show
 * and OnlyWhile store a text, a function or a condition and return the row, so that they can be
 * chained. Each of them ends in Update, which asks the functions anew at every call and so needs
 * no notice when a setting changes.
 */
#include "library/settings/SettingsRow.h"

#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

SettingsRow& SettingsRow::Create(std::string name, Rectangle& page, std::string_view words) {
    constexpr float height = 72;
    Rectangle& place = *Look::AddRow(std::move(name), page, 24).Get<Rectangle>();
    auto& size = place.GetObject().Add<LayoutElement>();
    size.smallest.y = size.preferred.y = height;
    auto& row = place.GetObject().Add<SettingsRow>();

    LineLayout& column = Look::AddColumn("Words", place, 0);
    column.fillAcross = true;
    Rectangle& texts = *column.Get<Rectangle>();
    Look::TakeRest(texts);
    Look::AddText("Name", texts, words, Look::OneLine(Look::name), Customization::Get().colorSettings.uiMenuTextColor);
    TextStyle plain = Look::small;
    plain.tags = false;
    plain.maxLines = 2;
    row.smallText = Look::AddText("Small", texts, {}, plain, Look::mist);
    // Inactive to match its empty text: Update leaves the label alone as long as the text stays
    // the same.
    row.smallText->GetObject().SetActive(false);

    row.end = Look::AddRow("Control", place, 8).Get<Rectangle>();
    row.end->GetObject().Add<CanvasGroup>();
    Rectangle& line =
        Rectangle::Create("Line", place).SetAnchors({0, 1}, {1, 1}).SetSizeOffset({0, 1}).SetPosition({0, 0.5f});
    // Without this the row would lay the line out as one more item beside the words and the
    // control.
    line.GetObject().Add<LayoutElement>().ignore = true;
    Look::AddPlate(line, 0, Look::rise).pointerTarget = false;
    row.line = line.GetObject();
    return row;
}

SettingsRow& SettingsRow::Explain(std::string words) {
    explanation = std::move(words);
    Update();
    return *this;
}

SettingsRow& SettingsRow::Show(std::function<std::string()> text) {
    value = std::move(text);
    Update();
    return *this;
}

SettingsRow& SettingsRow::OnlyWhile(std::function<bool()> holds, std::string otherwise) {
    conditions.push_back({std::move(holds), std::move(otherwise)});
    Update();
    return *this;
}

void SettingsRow::Update() {
    // The first failing condition in the order of adding decides, and those after it are not
    // asked.
    auto failed = std::ranges::find_if(conditions, [](auto& condition) { return !condition.holds(); });
    // A failed condition without a reason disables the control but leaves the usual small text in
    // place.
    bool usable = failed == conditions.end(), explains = usable || failed->reason.empty();
    end->Get<CanvasGroup>()->interactable = usable;
    std::string text = explains ? explanation : failed->reason;
    if (explains && value)
        text = value();
    else if (LanguageTools::HasTranslation(text))
        text = LanguageTools::GetTranslation(text);
    if (text == smallText->Text()) return;
    smallText->SetText(text);
    smallText->GetObject().SetActive(!text.empty());
}

} // namespace lumora
