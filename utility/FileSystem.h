#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace utility::fs {

// Where the programs keep the user's data, and the file operations that they share. Folder functions end in "/" and
// create nothing.
class FileSystem {
public:
    // The product's folder, $XDG_DATA_HOME/vemo/, and what lies in it.
    static std::wstring get_appdata_dir();
    static std::wstring get_album_cache_dir();
    static std::wstring get_user_cache_dir();
    static std::wstring get_history_cache_dir();
    static std::wstring get_search_cache_dir();
    static std::wstring get_update_cache_dir();
    static std::wstring get_news_cache_dir();
    static std::wstring get_danmu_cache_dir();
    static std::wstring get_simplified_danmu_cache_dir();
    static std::wstring get_log_dir();
    static std::wstring get_dump_dir();
    static std::wstring get_video_dir();
    static std::wstring get_subtitle_cache_dir();
    static std::wstring get_crash_report_dir();
    // The same below $XDG_CACHE_HOME.
    static std::wstring get_local_appdata_dir();
    static std::wstring get_local_history_cache_dir();

    // The folder of the running program, also when a library asks.
    static std::wstring get_appinstall_dir();         // without a "/" at its end
    static std::wstring GetCurrentProcessDirectory(); // with one

    // These three throw.
    static void save_string_file(const std::wstring& path, const std::string& content);
    static void load_string_file(const std::wstring& path, std::string& content);
    // Commas inside double quotes do not split; the quotes stay.
    static std::vector<std::vector<std::string>> read_csv_file(const std::wstring& path);

    // 1 when the whole content is safely on the disk. Until then the old file stays as it was, whatever happens.
    static int save_local_string_file(const std::wstring& path, const std::string& content);
    // Appends to the content. 0 when the file is missing, unreadable or being written by a download.
    static int load_local_string_file(const std::wstring& path, std::string& content);

    // What stands in a desktop entry that starts the target; nothing when one of the texts has no place there.
    static std::string fs_link_text(const std::wstring& name, const std::wstring& target, const std::wstring& arguments,
                                    const std::wstring& icon);

    // True when it made this one folder, false when it was there; throws otherwise.
    static bool create_diretory(const std::wstring& path);
    static bool path_file_exists(const std::wstring& path); // a file or a folder
    static bool path_is_folder(const std::wstring& path);
    // 1 for a place where a disk is mounted.
    static int IsPathOfDisk(const std::wstring& path);

    static std::string get_url_file_ext(const std::string& url);
    // The cache file of an address: the MD5 of the address, the suffix, "." and the address's extension.
    static std::wstring generate_file_name(const std::string& url, const std::string& suffix);
    static std::wstring get_file_name(const std::string& path);
    static std::wstring get_file_name(const std::wstring& path);
    // The first plain file whose name begins with the prefix and contains the part.
    static std::wstring find_file_name(const std::wstring& folder, const std::wstring& prefix,
                                       const std::wstring& part);

    static std::int64_t get_file_size(const std::wstring& path);
    static std::int64_t get_directory_size(const std::wstring& folder);

    // Deletes plain files and leaves folders; links are not followed. The first goes into subfolders.
    static int clear_directory(const std::wstring& folder);
    static int clear_directory(const std::wstring& folder, const std::wstring& part);

    // Gives the file another name in its folder; 0 when that name is taken.
    static int rename_local_file(const std::wstring& path, const std::wstring& new_name, std::wstring& new_path);
    static int rename_file_path(const std::wstring& path, const std::wstring& new_name, std::wstring& new_path);
};

// The path of a file as data files and stored rows name it: "\" and another letter case are accepted.
std::wstring LocalPath(const std::wstring& stored);

// A name from outside (the last part of an address, a title) as the name of one file in a folder of ours. Empty when
// it can't be one: no name, "." or "..", a separator, a control character, or too long.
std::wstring SafeFileName(const std::wstring& outside);

// Moves a file; false when the target exists.
bool MoveFileTo(const std::wstring& from, const std::wstring& to);

// Waits until a file and its name are on the disk, which can be pulled out then. False when that failed.
bool SecureFile(const std::wstring& path);

} // namespace utility::fs
