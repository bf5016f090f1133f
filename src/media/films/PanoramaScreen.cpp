/*
 * Surrounds its object with a film by means of two renderers, one on the layer of each eye. They
 * share one mesh and differ in the part of the frame that their material shows.
 */
#include "media/films/PanoramaScreen.h"

namespace lumora {

void PanoramaScreen::Show(const VideoPlayer& player, const FilmLayout& layout, float distance) {
    // Showing again replaces the former eyes instead of adding two more.
    Hide();
    MeshPtr mesh = layout.BuildMesh(player.FrameSize());
    for (bool right : {false, true}) {
        Object& object = Object::Create(right ? "RightEye" : "LeftEye", GetObject());
        object.SetLayer(right ? Layer::RightEye : Layer::LeftEye);
        object.SetLocalScale(distance);
        auto& eye = object.Add<MeshRenderer>();
        eye.mesh = mesh;
        eye.material = std::make_shared<Material>("panorama-film");
        // Without depth, things drawn later cover the film however near its mesh is.
        eye.material->testDepth = eye.material->writeDepth = false;
        eye.material->queue = 1000;
        eye.material->Set("_Part", layout.PartOf(right));
        player.GivePlanes(*eye.material);
        eyes.push_back(eye);
    }
    // The materials are new, so a grayscale chosen earlier has to be set on them again.
    SetGrayscale(grayscale);
}

void PanoramaScreen::Hide() {
    // The list is emptied first, so IsShown is false from here on. An eye that is already gone is
    // skipped.
    for (auto& eye : std::exchange(eyes, {}))
        if (eye) eye->GetObject().Destroy();
}

void PanoramaScreen::SetGrayscale(bool on) {
    grayscale = on;
    for (auto& eye : eyes) eye->material->Set("_Grayscale", on ? 1 : 0);
}

} // namespace lumora
