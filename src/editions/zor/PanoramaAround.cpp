/*
 * Places a panorama around the menu position and hands it to the sheet as its surroundings while
 * its material has a texture. This is checked in each update, so the picture may come late.
 */
#include "editions/zor/PanoramaAround.h"

#include "foundation/ports/ViewDistances.h"
#include "media/films/FilmLayout.h"

namespace lumora {

PanoramaAround& PanoramaAround::AddTo(MenuSheet& sheet) {
    constexpr float distance = 500;
    auto& self = sheet.GetObject().Add<PanoramaAround>();
    self.sheet = sheet;
    self.sphere = Object::CreateInactive(sheet.GetObject().Name() + "Panorama");
    self.sphere->SetPosition(ViewDistances::menuPosition);
    self.sphere->SetLocalScale(distance);
    self.material = std::make_shared<Material>("unlit");
    self.material->Set("_Colour", Colour(1));
    self.material->queue = 1000;
    // Without written depth, the panorama can't hide what is drawn after it.
    self.material->writeDepth = false;
    auto& surface = self.sphere->Add<MeshRenderer>();
    surface.mesh = FilmLayout().BuildMesh({2, 1});
    surface.material = self.material;
    return self;
}

void PanoramaAround::Update() {
    bool shown = material->GetTexture("_Texture") != nullptr;
    sheet->surroundings = shown ? sphere : Ref<Object>();
    // The sheet no longer refers to the sphere, so it is hidden here.
    if (!shown) sphere->SetActive(false);
}

void PanoramaAround::OnDestroy() {
    if (sphere) sphere->Destroy();
}

} // namespace lumora
