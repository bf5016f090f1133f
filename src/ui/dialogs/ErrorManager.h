#pragma once

#include "ui/dialogs/DialogPanel.h"

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Shows messages to the user, one at a time, in the order in which they came.
class ErrorManager : public Component, public Singleton<ErrorManager> {
public:
    struct ErrorMessage {
        std::string title, text;
        /// In seconds; 0: until a button is pressed.
        float timeout = 0;
        /// Called for the buttons. The second button exists only when `onCancel` is set. Neither is called when the
        /// time runs out.
        std::function<void()> onOk, onCancel;
        /// The colour of the badge before the title, as GetColorFromString reads it; empty: the edition's colour for
        /// failures.
        std::string color;
        /// The texts on the buttons: terms of LanguageTools, or plain text.
        std::string okText = "Dialog/OK", cancelText = "Dialog/Cancel";
        /// The message is about a place or a tour that did not open. It is withdrawn when another one opens.
        bool ofPlace = false;
    };

    /// Also makes the panel, closed. Call this once.
    static ErrorManager& Build(Object& parent);

    void Awake() override;

    /// Very long texts are cut.
    static void ShowError(std::string_view msg, std::string_view title, float timeout = 0,
                          std::function<void()> onOk = {}, std::function<void()> onCancel = {},
                          std::string_view color = {});
    /// For buttons with texts of their own.
    static void ShowError(ErrorMessage message);
    /// Nothing is cut, and the message is queued even while messages are switched off.
    void QueueError(ErrorMessage message);

    void OK() { Answer(&ErrorMessage::onOk); }
    void Cancel() { Answer(&ErrorMessage::onCancel); }
    /// Answers all messages that have come by now, as if the user did not care.
    void CancelAll();
    /// Withdraws messages about places, which are no longer true: a guide has led the user on, or the connection is
    /// back.
    void WithdrawThoseOfPlaces();
    /// For a tour that begins anew. Messages about a place are not answered, as that could end the program.
    void CloseAll();
    bool IsShowing() const { return currentMessage.has_value(); }
    DialogPanel& Panel() const { return *panel; }

private:
    void ShowNext();
    void CloseOrNext();
    void Answer(std::function<void()> ErrorMessage::*callback);

    std::deque<ErrorMessage> messageQueue;
    std::optional<ErrorMessage> currentMessage;
    Ref<DialogPanel> panel;
    Look::BadgeParts badge;
    Look::ButtonParts okButton, cancelButton;
    RoutineHandle timeIsOver;
};

} // namespace lumora
