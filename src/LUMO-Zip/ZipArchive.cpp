/*
 * Opens a zip archive with libzip and lists its entries once, in the constructor, after their
 * names are decoded and checked. Where names are neither declared as UTF-8 nor valid as such, the
 * text of the archive's own XML files helps to find their code page. Reading then unpacks one
 * listed entry through the caller's buffer and holds it to the size in the list. Failures of the
 * library become ZipException, with a fault of the disk kept apart from a damaged archive.
 */
#include "LUMO-Zip/ZipArchive.h"

#include "LUMO-Zip/NamesInZip.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"

#include <fstream>
#include <sys/stat.h>
#include <zip.h>

namespace lumora {

namespace {

/// `system`: the number of the system's own error, for a file that can't be read.
ZipException WhyNotOpen(int code, int system = 0) {
    using enum ZipErrorKind;
    switch (code) {
    case ZIP_ER_NOENT: return {NotFound, "Zip file can't be found"};
    case ZIP_ER_MULTIDISK: return {InvalidArchive, "The archive is split into several files"};
    case ZIP_ER_OPEN:
    case ZIP_ER_READ: return {Io, Failure::OfSystem(system, "The archive can't be read")};
    default: return {InvalidArchive, "The archive is cut short or damaged"};
    }
}

/// An archive that is cut short still does.
bool BeginsAsArchive(const Path& file) {
    // The zeros stay when the file is shorter than two bytes or can't be read, so the comparison
    // fails.
    char start[2]{};
    std::ifstream(file, std::ios::binary).read(start, sizeof start);
    return std::string_view(start, sizeof start) == "PK";
}

/// The entry's name without anything that could lead out of a folder; empty for the archive's own top folder.
std::string SafeName(const std::string& written) {
    std::string name = Replace(written, "\\", "/");
    auto names = Split(name, "/");
    // Whole names are compared, so "a/../b" is refused and "a..b" is not. A colon in second place
    // is a drive, as in "C:/a".
    if (name.starts_with('/') || name.find(':') == 1 || std::ranges::count(names, ".."))
        throw ZipException(ZipErrorKind::UnsafeEntryPath, "The archive names a file outside its folder: " + written);
    // "./a//b/" becomes "a/b", and "./" becomes empty.
    std::erase_if(names, [](auto& part) { return part.empty() || part == "."; });
    return Join(names, "/");
}

} // namespace

ZipArchive::ZipArchive(const Path& file) : archive(nullptr, zip_discard) {
    int code = 0;
    archive.reset(zip_open(file.c_str(), ZIP_RDONLY, &code));
    // Taken at once, because the check below opens the file again and may change errno.
    int system = errno;
    // The library finds an archive by the directory at its end, so one that is cut short is "no
    // zip" to it as well. The first two bytes tell the two cases apart.
    if (code == ZIP_ER_NOZIP && !BeginsAsArchive(file))
        throw ZipException(ZipErrorKind::InvalidArchive,
                           Failure{Failure::Kind::UnknownKind, "The file is no zip archive"});
    if (!archive) throw WhyNotOpen(code, system);
    for (uint64_t index = 0; auto& name : Names()) List(index++, name);
}

std::vector<std::string> ZipArchive::Names() const {
    std::vector<std::string> names, undeclared;
    std::vector<size_t> places;
    for (int64_t index = 0; index < zip_get_num_entries(archive.get(), 0); index++) {
        const char* name = zip_get_name(archive.get(), uint64_t(index), ZIP_FL_ENC_RAW);
        // The library changes only names that aren't declared to be UTF-8.
        const char* asOldFormat = zip_get_name(archive.get(), uint64_t(index), ZIP_FL_ENC_STRICT);
        if (!name || !asOldFormat) throw WhyNotOpen(ZIP_ER_INCONS);
        names.emplace_back(asOldFormat);
        // Equal bytes mean that the name is declared as UTF-8 or is plain ASCII, and there is
        // nothing to decode.
        if (names.back() == name) continue;
        undeclared.emplace_back(name);
        places.push_back(size_t(index));
    }
    // A Mac writes UTF-8 without saying so.
    if (!std::ranges::all_of(undeclared, IsUtf8)) undeclared = DecodeNamesInZip(undeclared, Texts());
    // When no code page fits, `undeclared` comes back empty, this loop does nothing, and the
    // library's own reading of the names stays.
    for (size_t i = 0; i < undeclared.size(); i++) names[places[i]] = undeclared[i];
    return names;
}

std::string ZipArchive::Texts() const {
    // All XML files share these 16 MB. One that doesn't fit is skipped, and smaller ones after it
    // may still be read.
    uint64_t room = 16 << 20;
    std::string texts;
    for (int64_t index = 0; index < zip_get_num_entries(archive.get(), 0); index++) {
        zip_stat_t entry;
        if (zip_stat_index(archive.get(), uint64_t(index), 0, &entry) != 0 || entry.size > room ||
            !EndsWithIgnoringCase(entry.name, ".xml"))
            continue;
        room -= entry.size;
        std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive.get(), entry.index, 0),
                                                                zip_fclose);
        std::string text(entry.size, ' ');
        if (file && zip_fread(file.get(), text.data(), text.size()) > 0) texts += UnescapeUrl(XmlInUtf8(text)) + "\n";
    }
    return texts;
}

void ZipArchive::List(uint64_t index, const std::string& written) {
    using enum ZipErrorKind;
    zip_stat_t entry;
    if (zip_stat_index(archive.get(), index, 0, &entry) != 0) throw WhyNotOpen(ZIP_ER_INCONS);
    std::string name = SafeName(written);
    if (entry.encryption_method != ZIP_EM_NONE)
        throw ZipException(EncryptedNotSupported, "Password protection is not supported");
    if (entry.comp_method != ZIP_CM_STORE && entry.comp_method != ZIP_CM_DEFLATE)
        throw ZipException(UnsupportedCompression, "The archive is packed in a way that is not supported: " + name);

    uint8_t system = 0;
    uint32_t attributes = 0;
    zip_file_get_external_attributes(archive.get(), index, 0, &system, &attributes);
    // Archives from Unix hold the file's mode in the upper 16 bits. Links go only after the checks
    // above, so a link with an unsafe name still refuses the whole archive.
    if (name.empty() || (system == ZIP_OPSYS_UNIX && S_ISLNK(attributes >> 16))) return;
    // Only the written name tells, since the cleaned one has lost its slash at the end.
    bool isFolder = written.ends_with('/') || written.ends_with('\\');
    entries.push_back({std::move(name), isFolder ? 0 : entry.size, isFolder, index});
}

uint64_t ZipArchive::UnpackedSize() const {
    uint64_t sum = 0;
    // The sum stops at the largest number instead of starting again from 0, whatever sizes the
    // archive declares.
    for (auto& entry : entries) sum += std::min(entry.size, UINT64_MAX - sum);
    return sum;
}

// `buffer` must not be empty: nothing would be read, and an entry with content would count as
// damaged. When this throws, `take` may already have had some of the pieces.
void ZipArchive::Read(const ZipEntry& entry, std::span<char> buffer, bool verifyCrc,
                      const std::function<void(std::string_view)>& take) {
    auto damaged = [&] { return ZipException(ZipErrorKind::Corrupt, "The archive is damaged at " + entry.name); };
    std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive.get(), entry.index, 0), zip_fclose);
    if (!file) throw damaged();
    uint64_t read = 0;
    int64_t count;
    while ((count = zip_fread(file.get(), buffer.data(), buffer.size())) > 0) {
        // Checked before the piece is handed on: with 100 bytes declared and pieces of 64, the
        // second makes 128 and never reaches `take`.
        if ((read += uint64_t(count)) > entry.size) throw damaged();
        take({buffer.data(), size_t(count)});
    }
    zip_error_t* error = zip_file_get_error(file.get());
    int problem = zip_error_code_zip(error);
    // The disk is at fault, and not the archive.
    if (count < 0 && problem == ZIP_ER_READ) throw WhyNotOpen(problem, zip_error_code_system(error));
    // A wrong checksum shows only at the end of the data, when the pieces are already handed out.
    // It can be forgiven, but a wrong length can't.
    bool forgiven = !verifyCrc && problem == ZIP_ER_CRC;
    if ((count < 0 && !forgiven) || read != entry.size) throw damaged();
}

} // namespace lumora
