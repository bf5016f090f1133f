#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/ports/Dialogs.h"
#include "ui/dialogs/DialogPanel.h"

#include <map>

namespace lumora {

/// The program's own panels by name, in any letter case: the edition's, "TourDialog", and those of BuildNamedDialogs.
/// For messages see ErrorManager. While a panel asks something, nothing behind it answers.
class DialogManager : public Component, public Singleton<DialogManager>, public Dialogs {
public:
    /// Makes all panels, closed, and the messages too. Call this once.
    static DialogManager& Build();

    void Awake() override;
    void Update() override;
    void OnDestroy() override;

    void ShowError(std::string_view message, std::string_view title, float timeout, std::function<void()> onOk,
                   std::function<void()> onCancel, std::string_view colour) override;
    void ShowLostPlace(std::string_view message, std::string_view title) override;
    void ShowRetry(std::string_view message, std::string_view title, std::function<void()> onRetry,
                   bool ofPlace) override;
    /// Without a title or a message, the panel's own text stays. The panel closes after `timeout` seconds; 0: never.
    void ShowDialog(std::string_view name, std::optional<std::string> title, std::optional<std::string> message,
                    float timeout) override;
    void ShowDialog(std::string_view name) { ShowDialog(name, {}, {}, 0); }
    void CloseDialog(std::string_view name) override;

    /// Changes a panel's texts; a closed panel stays closed.
    static void UpdateDialog(std::string_view name, std::optional<std::string> title,
                             std::optional<std::string> message);
    static bool IsDialogOpen(std::string_view name);
    /// A panel by its name, to add functions to its buttons or to read its texts. Null, with a line in the log, when
    /// there is none.
    static DialogPanel* GetDialog(std::string_view name);
    static void CloseDialogs();
    /// The first action of the back control and Escape: leaves the topmost panel or message. False when none is open.
    static bool GoBack();

    /// The panel that was opened last, in lower case; empty when none is open.
    static inline std::string currentOpenDialog;

    /// Adds a panel of an edition or of a higher folder, and closes it. When two have the same name, the first one
    /// counts.
    void Register(DialogPanel& panel);
    /// The parent of all panels.
    Rectangle& CanvasPlace() const { return *canvas; }

private:
    /// The message that shows, else the topmost panel; null when nothing shows.
    const DialogPanel* Foremost() const;
    bool Answers(const PointerEvent& event) const;
    void FindCurrent();

    Ref<Rectangle> canvas;
    std::map<std::string, Ref<DialogPanel>> dialogs;
};

} // namespace lumora
