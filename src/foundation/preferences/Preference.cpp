#include "foundation/preferences/Preference.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/SecretStore.h"
#include "engine/base/Texts.h"

namespace lumora {

namespace {

// Conversions for each type of value. The last argument only selects the type. On and off are stored as 1 and 0.

bool ReadAs(std::string_view text, bool) { return text == "1" || EqualsIgnoringCase(text, "true"); }
int ReadAs(std::string_view text, int) { return ReadInteger(text).value_or(0); }
float ReadAs(std::string_view text, float) { return float(ReadNumber(text).value_or(0)); }
std::string ReadAs(std::string_view text, const std::string&) { return std::string(text); }

std::string AsText(int value) { return std::to_string(value); }
std::string AsText(float value) { return WriteNumber(value); }
std::string AsText(const std::string& value) { return value; }

std::optional<int> LoadAs(const std::string& name, int) { return KeyValueStore::Get().GetInteger(name); }
std::optional<float> LoadAs(const std::string& name, float) { return KeyValueStore::Get().GetFloat(name); }
std::optional<std::string> LoadAs(const std::string& name, const std::string&) {
    return KeyValueStore::Get().GetText(name);
}
std::optional<bool> LoadAs(const std::string& name, bool) {
    auto number = KeyValueStore::Get().GetInteger(name);
    return number ? std::optional(*number == 1) : std::nullopt;
}

void Keep(const std::string& name, int value) { KeyValueStore::Get().SetInteger(name, value); }
void Keep(const std::string& name, float value) { KeyValueStore::Get().SetFloat(name, value); }
void Keep(const std::string& name, const std::string& value) { KeyValueStore::Get().SetText(name, value); }

} // namespace

AnyPreference::AnyPreference(std::string_view name, std::function<Value()> askStandard, NumberRange range)
    : name(name), askStandard(std::move(askStandard)), range(range) {
    All().push_back(this);
}

AnyPreference::~AnyPreference() { std::erase(All(), this); }

std::vector<AnyPreference*>& AnyPreference::All() {
    static std::vector<AnyPreference*> all;
    return all;
}

std::string AnyPreference::Text() const {
    return std::visit([](auto& value) { return AsText(value); }, Find(Scope::Global));
}

const AnyPreference::Value& AnyPreference::Find(Scope scope) const {
    for (size_t i = size_t(scope); i < values.size(); i++)
        if (values[i]) return *values[i];
    return Standard();
}

const AnyPreference::Value& AnyPreference::Standard() const {
    if (!standard) standard = askStandard();
    return *standard;
}

AnyPreference::Value AnyPreference::Read(std::string_view text) const {
    return std::visit([text](auto& type) -> Value { return ReadAs(text, type); }, Standard());
}

void AnyPreference::Forget() {
    IsPassword(name) ? SecretStore::Remove(name) : KeyValueStore::Get().Remove(name);
    values[size_t(Scope::Global)].reset();
    onChange(Scope::Global);
}

void AnyPreference::Put(Scope scope, Value value, bool store) {
    if (auto* number = std::get_if<float>(&value)) *number = std::clamp(*number, range.lowest, range.highest);
    if (store) Store(value);
    values[size_t(scope)] = std::move(value);
    onChange(scope);
}

std::optional<AnyPreference::Value> AnyPreference::Stored() const {
    if (IsPassword(name)) return SecretStore::Get(name);
    auto load = [this](auto& type) -> std::optional<Value> { return LoadAs(name, type); };
    return std::visit(load, Standard());
}

void AnyPreference::Store(const Value& value) const {
    if (!IsPassword(name)) return std::visit([this](auto& typed) { Keep(name, typed); }, value);
    auto& password = std::get<std::string>(value);
    password.empty() ? SecretStore::Remove(name) : void(SecretStore::Set(name, password));
}

} // namespace lumora
