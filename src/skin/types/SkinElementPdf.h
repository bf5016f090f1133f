#pragma once

#include "skin/elements/SkinElementSubComponent.h"

namespace lumora {

class MediaOverlay;
class Rectangle;
class ScrollView;

/// The type "pdf": the document that an action has set. Its pages are wide enough to be read, and scroll within the
/// element; below them is a bar to turn them.
class SkinElementPdf : public SkinElementSubComponent {
public:
    void InitElement() override;
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& address, const std::string& kind) override;
    std::optional<std::string> Content() const override { return url; }
    std::string GetState() const override;
    void SetState(std::string_view json) override;
    void OnEnable() override { ShowDocument(); }
    void OnDisable() override;

private:
    void AddBar(Rectangle& frame);
    void ShowDocument();
    void FitPages();

    std::string url;
    Ref<ScrollView> view;
    Ref<MediaOverlay> document;
};

} // namespace lumora
