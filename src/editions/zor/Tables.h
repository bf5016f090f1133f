#pragma once

#include "engine/base/Json.h"

#include <string>

/// The rows of the edition's database. A column that is missing in a row is empty or 0 here.
namespace lumora::DB {

/// A picture of the scene that the database can replace, with the new picture's address.
struct Customization {
    int id = 0;
    std::string keyword, value;
    int version = 0;

    static constexpr const char* table = "quimo_app/info/";
    void EachField(auto&& take) {
        take("id", id);
        take("keyword", keyword);
        take("value", value);
        take("version", version);
    }
};

/// An account, and what it may see.
struct Clients {
    int id = 0, user_id = 0;
    std::string username, comment;
    /// The catalogue of this account; its tours have the same value. If it begins with "venue", the account has a venue
    /// instead of locations.
    std::string catalog;
    /// Local time, as in "2026-12-31 23:59:59".
    std::string login_first, login_last;
    bool HasVenue() const;

    static constexpr const char* table = "quimo_data/client/";
    void EachField(auto&& take) {
        take("id", id);
        take("user_id", user_id);
        take("username", username);
        take("comment", comment);
        take("catalog", catalog);
        take("login_first", login_first);
        take("login_last", login_last);
    }
};

struct Locations {
    int id = 0;
    /// Tours refer to their location by this.
    std::string keyword;
    std::string name, sort;
    /// Addresses of the card's picture, of the header above the location's tours, and of the panorama around them (may
    /// be empty).
    std::string image, header, panorama;

    static constexpr const char* table = "quimo_data/locations/";
    void EachField(auto&& take) {
        take("id", id);
        take("keyword", keyword);
        take("name", name);
        take("sort", sort);
        take("image", image);
        take("header", header);
        take("panorama", panorama);
    }
};

struct Venues {
    int id = 0;
    std::string catalog, name;
    /// Addresses of the venue's logo and of the panorama around its tours.
    std::string image, panorama;

    static constexpr const char* table = "quimo_data/venue/";
    void EachField(auto&& take) {
        take("id", id);
        take("catalog", catalog);
        take("name", name);
        take("image", image);
        take("panorama", panorama);
    }
};

struct Tours {
    int id = 0, menu = 0;
    std::string catalog;
    /// Identifies the tour within its catalogue.
    std::string sort;
    /// The keyword of the tour's location.
    std::string location_keyword;
    /// Addresses of the tour, and of its zip archive for this device.
    std::string tour_url, package_url;

    static constexpr const char* table = "quimo_data/tours/";
    void EachField(auto&& take) {
        take("id", id);
        take("menu", menu);
        take("catalog", catalog);
        take("sort", sort);
        take("location_keyword", location_keyword);
        take("tour_url", tour_url);
        take("package_url", package_url);
    }
};

/// Fields whose value is missing or has the wrong type keep their default.
template <class Row> Row ReadRow(const Json& json) {
    Row row;
    row.EachField([&json](const char* name, auto& value) { Fill(json, name, value); });
    return row;
}

template <class Row> Json WriteRow(Row row) {
    Json json = Json::object();
    row.EachField([&json](const char* name, auto& value) { json[name] = value; });
    return json;
}

} // namespace lumora::DB
