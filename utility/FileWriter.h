#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace utility::fs {

// Writes small files for those who must not wait for a disk, on a thread of its own and one after the other. It begins
// at once; of several texts for one file the newest counts, and a file that holds its text already is left alone.
class FileWriter {
public:
    static FileWriter& GetInstance();

    FileWriter();
    ~FileWriter() = delete; // its thread lives until the process ends
    FileWriter(const FileWriter&) = delete;
    FileWriter& operator=(const FileWriter&) = delete;

    static constexpr std::chrono::seconds kSlowestDisk{10}; // a poor card that a download fills

    // Told on the writer's thread: whether the disk has what was wished, or something newer.
    using Done = std::function<void(bool is_done)>;

    void Write(const std::wstring& path, std::string text, Done done = {}); // makes the folder, too
    void Remove(const std::wstring& path, Done done = {});
    // The newest text, also before it is on the disk. False when there is none.
    bool Read(const std::wstring& path, std::string& text);

    // Waits until the disk has it all, as before the process ends; false when that would take too long.
    bool Finish(std::chrono::milliseconds longest = kSlowestDisk);

private:
    struct Wish {
        std::wstring path;
        std::optional<std::string> text; // without one there shall be no file
        std::vector<Done> done;
    };

    void Add(const std::wstring& path, std::optional<std::string> text, Done done);
    void Run();
    static bool Fulfil(const Wish& wish);

    std::mutex mutex_;
    std::condition_variable has_changed_;
    std::deque<Wish> waiting_; // one for each file
    std::optional<Wish> current_;
    bool is_busy_ = false;
};

} // namespace utility::fs
