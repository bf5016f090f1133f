#include "foundation/edition/Placement.h"

#include "engine/scene/World.h"
#include "engine/ui/Rectangle.h"
#include "foundation/values/ScenePaths.h"

namespace lumora {

static SettingsSource editionToPlace;

PlacedObject::PlacedObject(SettingsReader& reader) : SettingsClass(reader) {
    Object* object = reader.findsObjects ? FindOrMake() : nullptr;
    for (auto& [name, row] : Placement::table) reader.TakeClass(name, row.meaning, [&] { row.make(reader, object); });
}

Object* PlacedObject::FindOrMake() const {
    size_t slash = at.rfind('/');
    bool onTop = slash == at.npos;
    Object* parent = onTop ? nullptr : GetGameObjectByPath(at.substr(0, slash));
    if (!onTop && !parent) return nullptr;
    std::string name = at.empty() ? "Edition" : at.substr(slash + 1);
    if (Object* there = onTop ? World::Get().FindByPath(name) : parent->Child(name)) return there;
    auto* canvas = parent ? parent->Get<Rectangle>() : nullptr;
    Object& made = canvas ? Rectangle::Create(name, *canvas, size).GetObject() : Object::Create(name, parent);
    if (canvas)
        made.Get<Rectangle>()->SetPosition(glm::vec2(position)).SetDepth(position.z);
    else
        made.SetLocalPosition(position);
    made.SetLocalRotation(Euler(rotation.x, rotation.y, rotation.z));
    made.SetLocalScale(scale);
    return &made;
}

void Placement::AddRow(std::string name, const char* meaning, Maker make) {
    table[std::move(name)] = {meaning, std::move(make)};
}

void Placement::Keep(SettingsSource edition) { editionToPlace = std::move(edition); }

void Placement::PlaceAll() {
    SettingsReader reader({editionToPlace});
    reader.findsObjects = true;
    reader.Read<Placement>();
}

} // namespace lumora
