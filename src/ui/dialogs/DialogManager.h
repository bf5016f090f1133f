#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/ports/Dialogs.h"
#include "ui/dialogs/DialogPanel.h"

#include <map>

namespace lumora {

/// The program's own panels by name, in any letter case: the edition's, "TourDialog", and those of BuildNamedDialogs.
/// Messages are ErrorManager's. While a panel asks something, nothing behind it answers.
class DialogManager : public Component, public Singleton<DialogManager>, public Dialogs {
public:
    /// Makes them all, closed, and the messages too. Once.
    static DialogManager& Build();

    void Awake() override;
    void Update() override;
    void OnDestroy() override;

    void ShowError(std::string_view message, std::string_view title, float timeout, std::function<void()> onOk,
                   std::function<void()> onCancel, std::string_view colour) override;
    void ShowRetry(std::string_view message, std::string_view title, std::function<void()> onRetry,
                   bool ofPlace) override;
    /// Without a title or a message the panel's own stays. After `timeout` seconds it closes by itself; 0: never.
    void ShowDialog(std::string_view name, std::optional<std::string> title, std::optional<std::string> message,
                    float timeout) override;
    void ShowDialog(std::string_view name) { ShowDialog(name, {}, {}, 0); }
    void CloseDialog(std::string_view name) override;

    /// Changes its texts; a closed one stays closed.
    static void UpdateDialog(std::string_view name, std::optional<std::string> title,
                             std::optional<std::string> message);
    static bool IsDialogOpen(std::string_view name);
    /// To add what its buttons do, and to read what stands on it. Null, and a line in the log, for none.
    static DialogPanel* GetDialog(std::string_view name);
    static void CloseDialogs();
    /// What the back control and Escape do first: leaves the topmost panel or message. False when none is open.
    static bool GoBack();

    /// The one that was opened last, in lower case; empty when none is open.
    static inline std::string currentOpenDialog;

    /// Takes in a panel of an edition or of a higher folder, closed. The first one of a name counts.
    void Register(DialogPanel& panel);
    /// Where panels lie.
    Rectangle& CanvasPlace() const { return *canvas; }

private:
    /// The message, else the topmost panel; null when nothing shows.
    const DialogPanel* Foremost() const;
    bool Answers(const PointerEvent& event) const;
    void FindCurrent();

    Ref<Rectangle> canvas;
    std::map<std::string, Ref<DialogPanel>> dialogs;
};

} // namespace lumora
