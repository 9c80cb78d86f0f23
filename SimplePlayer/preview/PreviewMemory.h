#pragma once

#include <cstddef>
#include <memory>
#include <string>

// The memory through which the client hands a record to the preview program, and the mutex that guards it. Each is a
// file that only this user may read. Either side may be stopped or killed at any moment, so nobody waits for ever.
class CPreviewMemory {
public:
    enum Failure { None, MemoryNotOpened, MemoryNotMapped, MutexNotOpened }; // errno says why

    Failure Create(const std::string& memory_file, const std::string& mutex_file); // in place of older ones
    Failure Open(const std::string& memory_file, const std::string& mutex_file);

    // False when the other side holds the mutex for too long, or died with it: the record may be half written then.
    template <class Block>
    bool Write(const Block& block)
    {
        return Copy(memory_.get(), &block, sizeof block);
    }
    template <class Block>
    bool Read(Block& block)
    {
        return Copy(&block, memory_.get(), sizeof block);
    }

private:
    static constexpr std::size_t kSize = 0x4000; // of either file
    struct Unmap {
        void operator()(void* view) const;
    };
    using View = std::unique_ptr<void, Unmap>;

    static Failure Map(const std::string& file, bool create, View& view);
    Failure MapBoth(const std::string& memory_file, const std::string& mutex_file, bool create);
    bool Copy(void* to, const void* from, std::size_t size);

    View memory_;
    View mutex_;
};
