#pragma once

#include "foundation/edition/SettingsReader.h"

namespace lumora {

/// Declares a field of a settings class by its type, name, default and meaning. This line is all that there is: files
/// are read by it, mistakes in them are named by it, and the list of all settings is made of it.
#define SETTING(Type, name, value, meaning) Type name = Field<Type>(#name, value, meaning)
/// A key or token, empty by default. It never comes from the edition's own file.
#define SECRET(name, meaning) std::string name = Secret(#name, meaning)

/// Base of the classes whose values an edition fixes. Made without a reader, one holds its defaults. A class may be the
/// field of another one; where a file names it, the rest of it has its own defaults, so its value there is `{}`.
class SettingsClass {
public:
    SettingsClass() = default;
    explicit SettingsClass(SettingsReader& reader) : settingsReader(&reader) {}

protected:
    template <class T> T Field(const char* name, T value, const char* meaning) const {
        if (settingsReader) settingsReader->Take(name, value, meaning);
        return value;
    }
    std::string Secret(const char* name, const char* meaning) const {
        return settingsReader ? settingsReader->TakeSecret(name, meaning) : std::string();
    }

private:
    friend class SettingsReader;
    SettingsReader* settingsReader = nullptr; // only while the fields are made
};

} // namespace lumora
