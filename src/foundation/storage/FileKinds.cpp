#include "foundation/storage/FileKinds.h"

#include "engine/base/Texts.h"

#include <map>

namespace lumora {

std::string FileKinds::GetMimeType(std::string_view ending) {
    static const std::map<std::string, std::string> types{
        {".html", "text/html"},        {".htm", "text/html"},       {".css", "text/css"},
        {".csv", "text/csv"},          {".vtt", "text/vtt"},        {".js", "text/javascript"},
        {".mjs", "text/javascript"},   {".txt", "text/plain"},      {".xml", "text/xml"},
        {".json", "application/json"}, {".pdf", "application/pdf"}, {".wasm", "application/wasm"},
        {".png", "image/png"},         {".jpg", "image/jpeg"},      {".jpeg", "image/jpeg"},
        {".gif", "image/gif"},         {".webp", "image/webp"},     {".svg", "image/svg+xml"},
        {".bmp", "image/bmp"},         {".tif", "image/tiff"},      {".tiff", "image/tiff"},
        {".mp3", "audio/mpeg"},        {".ogg", "audio/ogg"},       {".wav", "audio/wav"},
        {".m4a", "audio/mp4"},         {".flac", "audio/flac"},     {".mp4", "video/mp4"},
        {".m4v", "video/mp4"},         {".webm", "video/webm"},     {".ogv", "video/ogg"},
        {".3gp", "video/3gpp"},        {".flv", "video/x-flv"},     {".m3u8", "application/vnd.apple.mpegurl"},
        {".woff", "font/woff"},        {".woff2", "font/woff2"},
    };
    auto type = types.find(LowerAscii(ending));
    return type == types.end() ? "application/octet-stream" : type->second;
}

} // namespace lumora
