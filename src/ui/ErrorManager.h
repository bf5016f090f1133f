#pragma once

#include "engine/scene/Component.h"
#include "engine/base/Maths.h"

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

class DialogPanel;
class Rectangle;
struct ErrorView;

/// Messages to the user, one at a time, in the order in which they came.
class ErrorManager : public Component, public Singleton<ErrorManager> {
public:
    struct ErrorMessage {
        std::string title, text;
        /// Seconds; 0: until a button is pressed.
        float timeout = 0;
        /// With `onCancel` there are two buttons.
        std::function<void()> onOk, onCancel;
        /// Of the sign before the title, as GetColorFromString reads it; empty: the edition's colour for failures.
        std::string color;
        /// What the buttons say; a term of LanguageTools or plain text.
        std::string okText = "Dialog/OK", cancelText = "Dialog/Cancel";
    };

    /// Makes the panel too, closed.
    static ErrorManager& Build(Object& parent);

    void Awake() override;
    void Update() override;

    /// Very long texts are cut.
    static void ShowError(std::string_view msg, std::string_view title, float timeout = 0,
                          std::function<void()> onOk = {}, std::function<void()> onCancel = {},
                          std::string_view color = {});
    void QueueError(ErrorMessage message);

    void OK();
    /// The same as OK where there is no second button.
    void Cancel();
    bool IsShowing() const { return currentMessage.has_value(); }
    const std::optional<ErrorMessage>& CurrentMessage() const { return currentMessage; }

private:
    void ShowNext();
    void CloseOrNext();
    void Answer(std::function<void()> ErrorMessage::*callback);

    std::deque<ErrorMessage> messageQueue;
    std::optional<ErrorMessage> currentMessage;
    double messageTime = 0;
    std::unique_ptr<ErrorView> view;
};

} // namespace lumora
