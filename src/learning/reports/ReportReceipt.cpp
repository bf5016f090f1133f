#include "learning/reports/ReportReceipt.h"

#include "engine/base/Digests.h"
#include "engine/base/Json.h"
#include "foundation/storage/StorageManager.h"

#include <nlohmann/json.hpp>

namespace lumora {

/// The files by channel; empty when the receipt belongs to another report.
static Json NotedFiles(const Path& place, const std::string& reportId) {
    auto receipt = ParseJson(ReadFile(place).value_or(""));
    std::string id;
    bool own = receipt && Fill(*receipt, "report", id) && id == reportId;
    const Json* files = own ? FindMember(*receipt, "files") : nullptr;
    return files && files->is_object() ? *files : Json::object();
}

ReportReceipt::ReportReceipt(std::string reportId)
    : place(Path(StorageManager::configPath) / "LastReport.json"), reportId(std::move(reportId)) {}

Path ReportReceipt::Find(const std::string& channel) const {
    Json files = NotedFiles(place, reportId);
    const Json* noted = FindMember(files, channel);
    std::string file, digest;
    int size = 0;
    if (!noted || !Fill(*noted, "file", file) || !Fill(*noted, "size", size) || !Fill(*noted, "digest", digest))
        return {};
    // A table may have got more rows meanwhile.
    auto content = ReadFile(file);
    bool written = content && Sha256(std::string_view(*content).substr(0, size_t(size))) == digest;
    return written ? Path(file) : Path();
}

void ReportReceipt::Add(const std::string& channel, const ReportText& report) const {
    Json files = NotedFiles(place, reportId);
    files[channel] = {
        {"file", report.file.string()}, {"size", report.content.size()}, {"digest", Sha256(report.content)}};
    WriteFile(place, WriteJson({{"report", reportId}, {"files", std::move(files)}}));
}

} // namespace lumora
