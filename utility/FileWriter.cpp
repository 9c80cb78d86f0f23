#include "utility/FileWriter.h"

#include <glog/logging.h>
#include <pthread.h>

#include <algorithm>
#include <filesystem>
#include <thread>
#include <utility>

#include "utility/FileSystem.h"
#include "utility/String.h"

namespace utility::fs {

FileWriter& FileWriter::GetInstance()
{
    static FileWriter& writer = *new FileWriter;
    return writer;
}

FileWriter::FileWriter()
{
    std::thread([this] { Run(); }).detach();
}

void FileWriter::Write(const std::wstring& path, std::string text, Done done)
{
    Add(path, std::move(text), std::move(done));
}

void FileWriter::Remove(const std::wstring& path, Done done)
{
    Add(path, std::nullopt, std::move(done));
}

void FileWriter::Add(const std::wstring& path, std::optional<std::string> text, Done done)
{
    std::lock_guard lock(mutex_);
    auto wish = std::ranges::find(waiting_, path, &Wish::path);
    if (wish == waiting_.end())
        wish = waiting_.insert(wish, {path, {}, {}});
    wish->text = std::move(text);
    if (done)
        wish->done.push_back(std::move(done));
    has_changed_.notify_all();
}

bool FileWriter::Read(const std::wstring& path, std::string& text)
{
    {
        std::lock_guard lock(mutex_);
        const auto waiting = std::ranges::find(waiting_, path, &Wish::path);
        const Wish* newest = waiting != waiting_.end() ? &*waiting : current_ ? &*current_ : nullptr;
        if (newest && newest->path == path) {
            text = newest->text.value_or("");
            return newest->text.has_value();
        }
    }
    text.clear();
    return FileSystem::load_local_string_file(path, text) == 1;
}

bool FileWriter::Finish(std::chrono::milliseconds longest)
{
    std::unique_lock lock(mutex_);
    return has_changed_.wait_for(lock, longest, [this] { return waiting_.empty() && !is_busy_; });
}

void FileWriter::Run()
{
    pthread_setname_np(pthread_self(), "file-writer");
    std::unique_lock lock(mutex_);
    for (;;) {
        has_changed_.wait(lock, [this] { return !waiting_.empty(); });
        is_busy_ = true;
        current_ = std::move(waiting_.front());
        waiting_.pop_front();
        lock.unlock();
        const bool is_done = Fulfil(*current_);
        lock.lock();
        const Wish wish = *std::exchange(current_, std::nullopt); // what could not be written is not read any more
        lock.unlock();
        for (const Done& done : wish.done)
            done(is_done);
        lock.lock();
        is_busy_ = false;
        has_changed_.notify_all();
    }
}

bool FileWriter::Fulfil(const Wish& wish)
{
    const std::filesystem::path file = string::ws2s(wish.path);
    std::error_code ignored;
    std::string there;
    bool is_done = false;
    if (!wish.text) {
        std::filesystem::remove(file, ignored);
        is_done = !FileSystem::path_file_exists(wish.path);
    } else if (FileSystem::load_local_string_file(wish.path, there) && there == *wish.text) {
        is_done = true;
    } else {
        std::filesystem::create_directories(file.parent_path(), ignored);
        is_done = FileSystem::save_local_string_file(wish.path, *wish.text) == 1;
    }
    if (!is_done)
        PLOG(ERROR) << "FileWriter::Fulfil can't " << (wish.text ? "write " : "remove ") << file.native();
    return is_done;
}

} // namespace utility::fs
