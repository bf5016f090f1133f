#include "skin/types/SkinElementInputField.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "LUMO-Tools/ParseCSS.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/types/ElementText.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "ui/widgets/OnScreenKeyboard.h"

namespace lumora {

/// The variable for the answer to a question.
static constexpr const char* answerVariable = "lumo_q_input";

static const bool answerRepeatable = MethodTable::AddRepeatable<SkinElementInputField>(
    "RepeatAnswer", [](SkinElementInputField& field, std::string_view typed) { field.RepeatAnswer(typed); });

static InputField::Content FieldContentNamed(std::string_view name) {
    using enum InputField::Content;
    static constexpr std::pair<std::string_view, InputField::Content> names[] = {
        {"integer", Integer}, {"decimal", Decimal}, {"alphanumeric", Alphanumeric},
        {"name", Name},       {"email", Email},     {"password", Password}};
    for (auto& [known, content] : names)
        if (EqualsIgnoringCase(known, name)) return content;
    return Text;
}

void SkinElementInputField::InitElement() {
    SkinElement& element = Element();
    auto styles = CssDeclarationParser::Parse(element.elementDict.GetDictString("cssstyles"));
    auto style = [&styles](std::string_view name, std::string_view fallback = {}) {
        auto found = styles.find(name);
        return std::string(found != styles.end() ? Trim(found->second) : fallback);
    };
    rawPrefill = style("--prefill");
    rawPlaceholder = style("--placeholder", element.elementDict.GetDictString("text"));
    inHotspot = bool(element.parentHotspot);
    varName = style("--input-var", inHotspot ? answerVariable : element.skin_id);

    Build();
    inputField->SetContent(FieldContentNamed(style("--content-type")));
    inputField->onChanged.Add(*this, [this](const std::string& typed) {
        // Any other typed text may be personal, and is not sent.
        if (IsAnswer()) GuidedSession::Get().SendClick("InputField", GetObject(), Type().name, "RepeatAnswer", typed);
        Write(typed);
    });
    inputField->asksForKeyboard = element.advanced.css_vr_styles.keyboardMode != "off";
    if (inHotspot) inputField->openKeyboard = [this] { OpenKeyboard(); };
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { ShowPlaceholder(); });
    // A button may change the variable to empty the field, or to fill it in.
    SkinEvents::RegisterElementEvent(*this, "variable", varName, [this] {
        if (!writing) Refresh();
    });
    Refresh();
}

/// The question decides about the keys for its answer.
void SkinElementInputField::OpenKeyboard() {
    if (Quiz::Get().IsQuestionElement(GetObject())) return Quiz::Get().ShowKeyboard(inputField->GetObject(), {});
    OnScreenKeyboard::Get().ShowKeyboard(*inputField, inputField->GetWorldAnchorForKeyboard());
}

bool SkinElementInputField::IsAnswer() const {
    const SkinElement* hotspot = Element().parentHotspot.Get();
    return hotspot && hotspot->hotspot && !hotspot->hotspot->lumo_question.empty() && varName == answerVariable;
}

void SkinElementInputField::RepeatAnswer(std::string_view typed) {
    if (!IsAnswer()) return;
    inputField->SetText(typed, false);
    Write(std::string(typed));
}

void SkinElementInputField::Build() {
    ElementText look(Element());
    look.elide = false;
    Rectangle& place = Element().AddGraphic("Field").Fill();
    place.GetObject().Add<Plate>().SetTint(Colour(0)); // so that pointers reach it
    place.GetObject().Add<Clip>();
    auto addLabel = [&](const char* name) -> Label& {
        Rectangle& within = Rectangle::Create(name, place);
        within.Fill(look.paddingLeft, look.paddingBottom, look.paddingRight, look.paddingTop);
        auto& label = within.GetObject().Add<Label>();
        label.pointerTarget = false;
        look.Dress(label);
        return label;
    };
    placeholderText = addLabel("Placeholder");
    placeholderText->SetTint({1, 1, 1, 0.5f});

    inputField = place.GetObject().Add<VRInputField>();
    inputField->shared = false;
    inputField->selectionColour = look.textcolor * Colour(1, 1, 1, 0.3f);
    inputField->SetMultiLine(look.wordwrap);
    inputField->SetParts(addLabel("Text"), placeholderText.Get());
}

std::string SkinElementInputField::Prefill() const {
    return FormatPlaceholders(ProjectTranslation::GetTranslation(rawPrefill), Element());
}

void SkinElementInputField::ShowPlaceholder() {
    std::string shown = FormatSealed(ProjectTranslation::GetTranslation(rawPlaceholder), Element());
    placeholderText->SetText(SkinPlaceholders::ForReaders(shown));
}

void SkinElementInputField::Refresh() {
    if (!inputField) return;
    // The next visitor's may begin with another name.
    if (!inHotspot && !SkinVariables::HasVariable(varName))
        SkinVariables::CreateForUser(varName, "text", Seal(Prefill()));
    ShowPlaceholder();
    const CustomVariable* variable =
        inHotspot ? HotspotVariables::Find(Element(), varName) : SkinVariables::GetVariable(varName);
    inputField->SetText(variable ? variable->textValue : Prefill(), false);
}

void SkinElementInputField::Write(const std::string& typed) {
    Ref<SkinElementInputField> self = this;
    writing = true;
    SetVariable(typed);
    if (self) writing = false;
}

void SkinElementInputField::SetVariable(const std::string& typed) {
    if (!inHotspot) {
        SkinVariables::SetVariableValue(varName, VariableOperation::Set, Seal(typed), false, true);
        return;
    }
    Ref<SkinElement> hotspot = Element().parentHotspot;
    if (!hotspot) return;
    HotspotVariables::SetHotspotVariable(*hotspot, varName, Seal(typed));
    if (hotspot)
        HotspotVariables::SetHotspotVariable(*hotspot, "lumo_q_hasanswer", typed.empty() ? "false" : "true",
                                             VariableType::Boolean);
}

} // namespace lumora
