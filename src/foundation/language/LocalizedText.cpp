#include "foundation/language/LocalizedText.h"

#include "engine/scene/Object.h"
#include "engine/ui/Graphic.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

void LocalizedText::OnEnable() {
    LanguageTools::onLanguageChanged.Remove(*this);
    LanguageTools::onLanguageChanged.Add(*this, [this] { Show(); });
    Show();
}

void LocalizedText::SetTerm(std::string newTerm, std::vector<std::string> newArguments) {
    term = std::move(newTerm);
    arguments = std::move(newArguments);
    Show();
}

void LocalizedText::Show() {
    auto* label = GetObject().Get<Label>();
    if (!label || term.empty()) return;
    std::string text = LanguageTools::GetTranslation(term, {}, arguments);
    if (text != label->Text()) label->SetText(text);
}

} // namespace lumora
