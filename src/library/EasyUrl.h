#pragma once

#include "foundation/ports/GuidedSession.h"
#include "ui/look/Look.h"

#include <map>
#include <string>
#include <string_view>

namespace lumora {

/// The panel that adds a tour: by a keyword of the PANOKEY service, by a typed address or by a pasted one. The result
/// is always a card; only users start the tour.
class EasyUrl : public Component, public Singleton<EasyUrl> {
public:
    /// Makes the component below `menu`, and its hidden panel in `place`.
    static EasyUrl& Create(Object& menu, Rectangle& place);
    void Awake() override { Claim(*this); }

    // These calls are repeated on the other devices of a guided session.
    void EnableTourInput();
    void DisableTourInput();
    /// "easy", "type" or "paste".
    void SwitchType(const std::string& type);
    void ExecuteInput() { ExecuteInput(tourInputField->Text()); }
    void ExecuteInput(std::string text);

    /// Stops a running search; without one, empties the field.
    void CancelOrClear();
    /// Takes the keyword service's reply.
    void onGetData(std::string_view xmlResult);
    /// `words` is plain text or a term.
    void SetStatus(std::string_view words, const Colour& colour = Look::mist);
    /// The same for what is wrong with the entry. Whoever was typing can correct it at once.
    void Complain(std::string_view words);

    /// While an object of this class exists, the tabs are disabled.
    struct Busy {
        Busy() { Count(1); }
        Busy(const Busy&) = delete;
        ~Busy() { Count(-1); }
        static void Count(int more);
    };

    /// The address of the keyword service and the texts for it, as a server sends them. Without the address there is no
    /// tab for it.
    std::string easyUrlPath, easyUrlInfo, easyUrlStatus, easyUrlPlaceholder;
    struct TourInput {
        std::string lastText, statusText, placeHolder;
        Ref<VRButton> button;
    };
    std::map<std::string, TourInput> tourInputs;
    std::string currentInputType = "type", keyword;
    RoutineHandle executeRoutine;
    Ref<VRInputField> tourInputField;
    Ref<VRButton> typeButton;
    Ref<Label> statusText;

private:
    void BuildTabs(Rectangle& parent);
    void BuildField(Rectangle& parent);
    void ReadServiceTexts();
    void FillField(std::string_view text);
    void LookUp(std::string wanted);
    Routine GoOnTyping();
    Routine GetEasyUrl();
    void ShowLookupError(const Failure& error);
    void Mirror(std::string_view method, std::string_view parameter = {}) const;

    Ref<Object> panel;
    Ref<Label> info;
    int busy = 0;
    /// As it was when the present search began.
    SessionStatus session;
    /// On: the field was left only to make room for the card.
    bool wasTyping = false;
};

} // namespace lumora
