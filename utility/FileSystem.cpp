#include "utility/FileSystem.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cwctype>
#include <filesystem>
#include <fstream>
#include <optional>

#include "utility/Encrypt.h"
#include "utility/File.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace utility::fs {

namespace {

using std::filesystem::directory_iterator;
using std::filesystem::path;
using string::s2ws;
using string::ws2s;

path ToPath(const std::wstring& text)
{
    return ws2s(text);
}
std::wstring ToText(const path& path)
{
    return s2ws(path.native());
}

path ProgramFile()
{
    std::error_code ignored;
    return std::filesystem::read_symlink("/proc/self/exe", ignored);
}

// Calls visit(entry) for everything in the folder; false when it can't be listed. What visit deletes is no problem.
template <class Visit>
bool ForEachEntry(const path& folder, Visit visit)
{
    std::error_code error;
    directory_iterator entry(folder, error);
    if (error)
        return false;
    for (; entry != directory_iterator(); entry.increment(error))
        visit(*entry);
    return true;
}

bool IsFolder(const std::filesystem::directory_entry& entry)
{
    std::error_code ignored;
    return entry.symlink_status(ignored).type() == std::filesystem::file_type::directory;
}

bool IsPlainFile(const std::filesystem::directory_entry& entry)
{
    std::error_code ignored;
    return entry.is_regular_file(ignored);
}

void Delete(const path& file)
{
    unlink(file.c_str());
}

std::int64_t SizeOf(const path& folder)
{
    std::int64_t sum = 0;
    ForEachEntry(folder, [&](const auto& entry) {
        struct stat status = {};
        if (IsFolder(entry))
            sum += SizeOf(entry.path());
        else if (lstat(entry.path().c_str(), &status) == 0 && S_ISREG(status.st_mode))
            sum += status.st_size;
    });
    return sum;
}

bool ClearTree(const path& folder)
{
    return ForEachEntry(folder, [](const auto& entry) {
        if (IsFolder(entry))
            ClearTree(entry.path());
        else
            Delete(entry.path());
    });
}

std::vector<std::string> SplitRow(std::string_view line)
{
    std::vector<std::string> fields;
    if (line.empty())
        return fields;
    // A comma splits when an even number of quotes follows it: that is, when as many stand before it as in the
    // whole line, counted by twos.
    const auto quotes = std::count(line.begin(), line.end(), '"');
    long before = 0;
    fields.emplace_back();
    for (char character : line) {
        before += character == '"';
        if (character == ',' && (quotes - before) % 2 == 0)
            fields.emplace_back();
        else
            fields.back() += character;
    }
    return fields;
}

// How a value is written into a desktop entry; control characters have no place there.
std::optional<std::string> EntryValue(const std::wstring& text)
{
    std::string result;
    for (char character : ws2s(text)) {
        if (static_cast<unsigned char>(character) < 0x20)
            return std::nullopt;
        result += character;
        if (character == '\\')
            result += character;
    }
    return result;
}

// One argument of a desktop entry's command.
std::wstring Quoted(const std::wstring& argument)
{
    std::wstring result = L"\"";
    for (const wchar_t character : argument) {
        if (std::wstring_view(L"\"`$\\").find(character) != std::wstring_view::npos)
            result += L'\\';
        result += character;
    }
    return result + L'"';
}

std::wstring WithNewName(const std::wstring& file, const std::wstring& new_name)
{
    auto slash = file.rfind('/');
    return slash == std::wstring::npos ? L"" : file.substr(0, slash + 1) + new_name;
}

std::wstring Lower(std::wstring text)
{
    std::transform(text.begin(), text.end(), text.begin(),
                   [](wchar_t character) { return static_cast<wchar_t>(std::towlower(std::wint_t(character))); });
    return text;
}

} // namespace

std::wstring FileSystem::get_appdata_dir()
{
    return BaseFolder("XDG_DATA_HOME", "/.local/share") + L"vemo/";
}
std::wstring FileSystem::get_album_cache_dir()
{
    return get_appdata_dir() + L"album/";
}
std::wstring FileSystem::get_user_cache_dir()
{
    return get_appdata_dir() + L"user/";
}
std::wstring FileSystem::get_history_cache_dir()
{
    return get_appdata_dir() + L"history/";
}
std::wstring FileSystem::get_search_cache_dir()
{
    return get_appdata_dir() + L"search/";
}
std::wstring FileSystem::get_update_cache_dir()
{
    return get_appdata_dir() + L"update/";
}
std::wstring FileSystem::get_news_cache_dir()
{
    return get_appdata_dir() + L"news/";
}
std::wstring FileSystem::get_danmu_cache_dir()
{
    return get_appdata_dir() + L"danmu/";
}
std::wstring FileSystem::get_simplified_danmu_cache_dir()
{
    return get_appdata_dir() + L"simplified_danmu/";
}
std::wstring FileSystem::get_log_dir()
{
    return get_appdata_dir() + L"log/";
}
std::wstring FileSystem::get_dump_dir()
{
    return get_appdata_dir() + L"DMP/";
}
std::wstring FileSystem::get_video_dir()
{
    return get_appdata_dir() + L"VIDEO/";
}
std::wstring FileSystem::get_subtitle_cache_dir()
{
    return get_appdata_dir() + L"subtitle/";
}
std::wstring FileSystem::get_crash_report_dir()
{
    return get_appdata_dir() + L"crash/";
}
std::wstring FileSystem::get_local_appdata_dir()
{
    return BaseFolder("XDG_CACHE_HOME", "/.cache") + L"vemo/";
}
std::wstring FileSystem::get_local_history_cache_dir()
{
    return get_local_appdata_dir() + L"history/";
}

std::wstring FileSystem::get_appinstall_dir()
{
    return ToText(ProgramFile().parent_path());
}
std::wstring FileSystem::GetCurrentProcessDirectory()
{
    return get_appinstall_dir() + L"/";
}

void FileSystem::save_string_file(const std::wstring& path, const std::string& content)
{
    std::ofstream file;
    file.exceptions(std::ios::failbit | std::ios::badbit);
    file.open(ToPath(path), std::ios::binary);
    file.write(content.data(), static_cast<std::streamsize>(content.size()));
    file.close();
}

void FileSystem::load_string_file(const std::wstring& path, std::string& content)
{
    std::ifstream file;
    file.exceptions(std::ios::failbit | std::ios::badbit);
    file.open(ToPath(path), std::ios::binary);
    content.resize(std::filesystem::file_size(ToPath(path)));
    file.read(content.data(), static_cast<std::streamsize>(content.size()));
}

std::vector<std::vector<std::string>> FileSystem::read_csv_file(const std::wstring& path)
{
    std::string text;
    load_string_file(path, text);
    std::vector<std::vector<std::string>> rows;
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = std::min(text.find_first_of("\r\n", begin), text.size());
        rows.push_back(SplitRow(std::string_view(text).substr(begin, end - begin)));
        // CR LF and LF CR are one break.
        bool pair =
            end + 1 < text.size() && text[end + 1] != text[end] && (text[end + 1] == '\r' || text[end + 1] == '\n');
        begin = end + (pair ? 2 : 1);
    }
    return rows;
}

int FileSystem::save_local_string_file(const std::wstring& path, const std::string& content)
{
    // Through a link, the file that it means is replaced, not the link.
    std::error_code missing;
    auto target = std::filesystem::canonical(ToPath(path), missing);
    if (missing)
        target = ToPath(path);
    else if (!OpenToRead(ToText(target)) && errno == EWOULDBLOCK)
        return 0;

    // What a process that was killed leaves behind goes with the next start, as what downloads leave.
    std::string temporary = target.native() + ".vemo.tmp.XXXXXX";
    File file(mkostemp(temporary.data(), O_CLOEXEC));
    if (!file)
        return 0;
    bool stored = WriteFully(file, content.data(), content.size()) == content.size() && fsync(file.Get()) == 0 &&
                  rename(temporary.c_str(), target.c_str()) == 0;
    if (!stored)
        Delete(temporary);
    return stored;
}

int FileSystem::load_local_string_file(const std::wstring& path, std::string& content)
{
    File file = OpenToRead(path);
    if (!file)
        return 0;
    char buffer[16 * 1024];
    ssize_t size = 0;
    while ((size = ReadFully(file, buffer, sizeof buffer)) > 0)
        content.append(buffer, static_cast<std::size_t>(size));
    return size == 0;
}

std::string FileSystem::fs_link_text(const std::wstring& name, const std::wstring& target,
                                     const std::wstring& arguments, const std::wstring& icon)
{
    std::wstring command = Quoted(target) + (arguments.empty() ? L"" : L" ") + arguments;
    string::replace_all(command, L"%", L"%%");
    const auto name_value = EntryValue(name);
    const auto command_value = EntryValue(command);
    const auto icon_value = EntryValue(icon);
    if (!name_value || !command_value || !icon_value)
        return {};
    return "[Desktop Entry]\nType=Application\nName=" + *name_value + "\nExec=" + *command_value + "\n" +
           (icon_value->empty() ? "" : "Icon=" + *icon_value + "\n");
}

bool FileSystem::create_diretory(const std::wstring& path)
{
    return std::filesystem::create_directory(ToPath(path));
}

bool FileSystem::path_file_exists(const std::wstring& path)
{
    std::error_code ignored;
    return std::filesystem::exists(ToPath(path), ignored);
}

bool FileSystem::path_is_folder(const std::wstring& path)
{
    std::error_code ignored;
    return std::filesystem::is_directory(ToPath(path), ignored);
}

int FileSystem::IsPathOfDisk(const std::wstring& path)
{
    struct stat here = {};
    struct stat above = {};
    return path_is_folder(path) && stat(ws2s(path).c_str(), &here) == 0 &&
           stat((ws2s(path) + "/..").c_str(), &above) == 0 &&
           (here.st_dev != above.st_dev || here.st_ino == above.st_ino);
}

std::string FileSystem::get_url_file_ext(const std::string& url)
{
    auto dot = url.rfind('.');
    auto slash = url.rfind('/');
    return dot == std::string::npos || slash == std::string::npos || dot < slash ? "" : url.substr(dot + 1);
}

std::wstring FileSystem::generate_file_name(const std::string& url, const std::string& suffix)
{
    const std::string extension = get_url_file_ext(url.substr(0, url.find_first_of("?#")));
    return url.empty() ? L"" : s2ws(encrypt::md5::GetMD5(url) + suffix + "." + extension);
}

std::wstring FileSystem::get_file_name(const std::string& path)
{
    return s2ws(path.substr(path.rfind('/') + 1));
}

std::wstring FileSystem::get_file_name(const std::wstring& path)
{
    return path.substr(path.find_last_of(L"/\\") + 1);
}

std::wstring FileSystem::find_file_name(const std::wstring& folder, const std::wstring& prefix,
                                        const std::wstring& part)
{
    std::wstring found;
    ForEachEntry(ToPath(folder), [&](const auto& entry) {
        std::wstring name = ToText(entry.path().filename());
        bool fits = name.starts_with(prefix) && name.find(part) != std::wstring::npos && IsPlainFile(entry);
        if (fits && (found.empty() || name < found))
            found = name;
    });
    return found.empty() ? L"" : folder + found;
}

std::int64_t FileSystem::get_file_size(const std::wstring& path)
{
    struct stat status = {};
    return stat(ws2s(path).c_str(), &status) == 0 && S_ISREG(status.st_mode) ? status.st_size : 0;
}

std::int64_t FileSystem::get_directory_size(const std::wstring& folder)
{
    return SizeOf(ToPath(folder));
}

int FileSystem::clear_directory(const std::wstring& folder)
{
    return ClearTree(ToPath(folder));
}

int FileSystem::clear_directory(const std::wstring& folder, const std::wstring& part)
{
    return ForEachEntry(ToPath(folder), [&](const auto& entry) {
        if (!IsFolder(entry) && ToText(entry.path()).find(part) != std::wstring::npos)
            Delete(entry.path());
    });
}

int FileSystem::rename_local_file(const std::wstring& path, const std::wstring& new_name, std::wstring& new_path)
{
    return rename_file_path(path, new_name, new_path) && MoveFileTo(path, new_path);
}

int FileSystem::rename_file_path(const std::wstring& path, const std::wstring& new_name, std::wstring& new_path)
{
    if (!path_file_exists(path) || path.find('/') == std::wstring::npos)
        return 0;
    new_path = WithNewName(path, new_name);
    return 1;
}

std::wstring LocalPath(const std::wstring& stored)
{
    std::wstring local = stored;
    std::replace(local.begin(), local.end(), L'\\', L'/');
    if (local.empty() || FileSystem::path_file_exists(local))
        return local;

    // From the start, take each part as it is or the one that differs only in letter case.
    path result;
    for (const path& part : ToPath(local)) {
        path exact = result / part;
        path found;
        if (FileSystem::path_file_exists(ToText(exact))) {
            result = exact;
            continue;
        }
        const std::wstring wanted = Lower(ToText(part));
        ForEachEntry(result.empty() ? "." : result, [&](const auto& entry) {
            if (Lower(ToText(entry.path().filename())) == wanted)
                found = result / entry.path().filename();
        });
        result = found.empty() ? exact : found;
    }
    return ToText(result);
}

std::wstring SafeFileName(const std::wstring& outside)
{
    constexpr std::size_t kLongestName = 255;
    bool refused = outside == L"." || outside == L".." || ws2s(outside).size() > kLongestName ||
                   std::any_of(outside.begin(), outside.end(), [](wchar_t character) {
                       return character < 0x20 || character == 0x7F || character == '/' || character == '\\';
                   });
    return refused ? L"" : outside;
}

bool MoveFileTo(const std::wstring& from, const std::wstring& to)
{
    const std::string source = ws2s(from);
    const std::string target = ws2s(to);
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    if (errno != EINVAL && errno != EXDEV)
        return false;
    // File systems without that flag, and a target on another disk.
    std::error_code error;
    if (std::filesystem::exists(std::filesystem::symlink_status(target, error)))
        return false;
    std::filesystem::rename(source, target, error);
    if (error == std::errc::cross_device_link) {
        std::filesystem::copy_file(source, target, error);
        if (!error)
            Delete(source);
        else if (error != std::errc::file_exists)
            Delete(target);
    }
    return !error;
}

bool SecureFile(const std::wstring& file)
{
    for (const path& part : {ToPath(file), ToPath(file).parent_path()}) {
        const File opened(open(part.c_str(), O_RDONLY | O_CLOEXEC));
        if (!opened || (fsync(opened.Get()) != 0 && errno != EINVAL)) // not every file system does it for a folder
            return false;
    }
    return true;
}

} // namespace utility::fs
