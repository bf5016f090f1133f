/*
 * Merges what several editions place into one list, and later builds it in the scene. Keep fills
 * objectsToPlace; PlaceAll wraps that list as a settings source and reads it. The reading itself
 * does the work: each PlacedObject finds or makes its object while it is constructed, then runs
 * the makers in the table, which add the components.
 */
#include "foundation/edition/Placement.h"

#include "engine/ui/Rectangle.h"
#include "foundation/values/ScenePaths.h"

namespace lumora {

namespace {

/// All objects that the editions place.
Json objectsToPlace = Json::array();

/// Whether two places describe the same component on the same object.
bool IsSame(const Json& one, const Json& other) {
    auto place = [](const Json& object) { return object.contains("at") ? object["at"] : Json(""); };
    if (place(one) != place(other)) return false;
    // One shared component is enough. Fields like "position" are lists, not objects, so they don't
    // count.
    auto isShared = [&](auto& field) { return field.value().is_object() && other.contains(field.key()); };
    auto fields = one.items();
    return std::any_of(fields.begin(), fields.end(), isShared);
}

} // namespace

PlacedObject::PlacedObject(SettingsReader& reader) : SettingsClass(reader) {
    // The fields are filled before this body runs, so FindOrMake can already use them.
    Object* object = reader.findsObjects ? FindOrMake() : nullptr;
    // The table is a map: components are added in the order of their class names, not in that of
    // the file.
    for (auto& [name, row] : Placement::table) reader.TakeClass(name, row.meaning, [&] { row.make(reader, object); });
}

Object* PlacedObject::FindOrMake() const {
    size_t slash = at.rfind('/');
    bool onTop = slash == at.npos;
    Object* parent = onTop ? nullptr : GetObjectForEdition(at.substr(0, slash));
    if (!onTop && !parent) return nullptr;
    // "Menu/Logo" gives "Logo". Without a slash, npos + 1 wraps to 0 and the whole path is the
    // name.
    std::string name = at.empty() ? "Edition" : at.substr(slash + 1);
    // An object that exists is returned as it is; position, rotation, size and scale touch only a
    // new one.
    if (Object* there = onTop ? FindInScene(name) : parent->Child(name)) return there;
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

void Placement::Keep(const std::vector<SettingsSource>& editions) {
    objectsToPlace = Json::array();
    for (auto& edition : editions) {
        const Json* placement = FindMember(edition.values, "Placement");
        const Json* objects = placement ? FindMember(*placement, "objects") : nullptr;
        if (!objects) continue;
        // Only entries of earlier editions can be merged into; two entries of one edition stay
        // separate.
        size_t ofOthers = objectsToPlace.size();
        for (auto& object : *objects) {
            // Worked out anew for each object, as push_back may invalidate iterators.
            auto end = objectsToPlace.begin() + long(ofOthers);
            auto same = std::find_if(objectsToPlace.begin(), end, [&](auto& other) { return IsSame(other, object); });
            if (same != end)
                same->merge_patch(object);
            else
                objectsToPlace.push_back(object);
        }
    }
}

void Placement::PlaceAll() {
    SettingsSource all;
    all.values["Placement"]["objects"] = objectsToPlace;
    SettingsReader reader({all});
    reader.findsObjects = true;
    reader.Read<Placement>();
}

} // namespace lumora
