#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// The services beside the edition's server: for logs, errors and counts, and the database with its accounts. All are
/// off without an address.
class ServiceSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    /// Comes with the edition.
    static ServiceSettings& Get();

    SETTING(std::string, logglyUrl, "", "takes log lines; {token} in it is the secret logglyToken");
    SECRET(logglyToken, "token of the service that takes log lines");
    SETTING(bool, limitLogTraffic, false, "it gets little more than errors");
    SETTING(std::string, errorUrl, "", "takes errors while the server interface is off");
    SETTING(std::string, measurementUrl, "", "counts starts of the program");
    SETTING(std::string, measurementId, "", "the stream there that they are counted for");
    SECRET(measurementSecret, "key of that stream");
    SETTING(std::string, databaseUrl, "", "the database that viewers log in to; https, or a server on this machine");
    SECRET(databaseKey, "key by which it knows the edition; empty: it needs none");
    SETTING(bool, logDatabase, false, "the log follows what it is asked");
};

} // namespace lumora
