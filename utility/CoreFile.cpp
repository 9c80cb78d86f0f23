/*
 * Writes an ELF core file of the calling process that holds chosen ranges rather than all its
 * memory. WriteCoreFile forks, waits for the child and judges the dump by its exit status. In the
 * child a Writer stops the parent's other threads, picks ranges from the parent's memory map,
 * gathers the notes and then writes headers and memory. These steps share fixed lists and must
 * keep their order: the stack pointers of the stopped threads choose ranges, and the number and
 * size of ranges and notes decide where memory begins in the file.
 */
#include "utility/CoreFile.h"

#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <sys/prctl.h>
#include <sys/procfs.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <sys/vfs.h>
#include <sys/wait.h>
#include <unistd.h>
#ifdef __x86_64__
#include <asm/prctl.h>
#endif

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <ctime>

// Everything below Writer runs in a copy of a process that may have crashed inside malloc: static memory and system
// calls only.
namespace utility::system {

namespace {

// Ranges, file offsets and the step over unreadable memory all count in this unit.
constexpr std::uintptr_t kPage = 4096;
// Counted upwards from the stack pointer, so a deeper stack keeps its innermost calls and loses
// the outermost.
constexpr std::uintptr_t kLongestStack = 2 << 20;
constexpr std::uintptr_t kLongestZeroedData = 4 << 20;

// Never allocates and never moves its items, so pointers to them stay valid while it lives. An
// item that comes when the list is full is dropped silently, and the dump goes on without it.
template <class T, std::size_t Capacity>
struct FixedList {
    T items[Capacity];
    std::size_t size = 0;

    void Add(const T& item)
    {
        if (size < Capacity)
            items[size++] = item;
    }
    T* begin() { return items; }
    T* end() { return items + size; }
};

// Half-open: end is the first address behind the range.
struct Range {
    std::uintptr_t begin = 0;
    std::uintptr_t end = 0;
};

struct Mapping : Range {
    bool is_writable = false;
    bool is_executable = false;
    std::uintptr_t offset = 0;
    std::uintptr_t inode = 0;
    bool is_vdso = false;
};

// Only points to its name and data, which must stay in place until WriteHeaders has written them.
struct Note {
    const char* name;
    std::uint32_t type;
    const void* data;
    std::size_t size;
};

// Reads a file of /proc line by line.
class LineReader {
public:
    explicit LineReader(const char* path) : file_(open(path, O_RDONLY | O_CLOEXEC)) {}
    ~LineReader() { close(file_); }

    // The next line, cut to what fits.
    const char* Next()
    {
        // The result lies in line_ and holds until the next call. Of a longer line the first 511
        // characters are kept and the rest is read and skipped, so the next call starts at a true
        // line start. A last line without a line break is not returned.
        std::size_t length = 0;
        for (char character = 0; Take(character);) {
            if (character == '\n') {
                line_[length] = 0;
                return line_;
            }
            if (length + 1 < sizeof line_)
                line_[length++] = character;
        }
        return nullptr;
    }

private:
    bool Take(char& character)
    {
        if (position_ == size_) {
            position_ = 0;
            size_ = read(file_, buffer_, sizeof buffer_);
            // A failed read counts as the end, so a file that could not be opened just has no
            // lines. The zero keeps position_ and size_ equal, which makes a further call read
            // again rather than use old bytes.
            if (size_ <= 0)
                return size_ = 0, false;
        }
        character = buffer_[position_++];
        return true;
    }

    int file_;
    char buffer_[4096];
    char line_[512];
    ssize_t position_ = 0;
    ssize_t size_ = 0;
};

// "/proc/PID/NAME"
struct ProcPath {
    ProcPath(pid_t process, const char* name)
    {
        // The digits come out last first and are copied backwards: 472 is stored as 2, 7, 4 and
        // written as 472.
        char digits[16];
        int count = 0;
        for (; process > 0; process /= 10)
            digits[count++] = static_cast<char>('0' + process % 10);
        char* end = stpcpy(text, "/proc/");
        while (count > 0)
            *end++ = digits[--count];
        stpcpy(stpcpy(end, "/"), name);
    }
    char text[64];
};

Mapping ParseMapping(const char* line)
{
    // Takes a line such as "7000-9000 rw-p 2000 08:01 55 /lib/x". After the second number rest is
    // at the blank before "rw-p", so rest[2] is the 'w' and rest + 5 the blank before the offset.
    // An inode of 0 means that no file is behind the mapping.
    Mapping mapping;
    char* rest = nullptr;
    mapping.begin = std::strtoul(line, &rest, 16);
    mapping.end = std::strtoul(rest + 1, &rest, 16);
    mapping.is_writable = rest[2] == 'w';
    mapping.is_executable = rest[3] == 'x';
    mapping.offset = std::strtoul(rest + 5, &rest, 16);
    rest = std::strchr(rest + 1, ' '); // behind the device
    mapping.inode = rest ? std::strtoul(rest, &rest, 10) : 0;
    mapping.is_vdso = rest && std::strstr(rest, "[vdso]");
    return mapping;
}

// What differs between processors: how a signal saves the registers, and which of them is the stack's.
#ifdef __aarch64__
constexpr Elf64_Half kMachine = EM_AARCH64;
constexpr auto kStackRegister = &user_regs_struct::sp;

user_regs_struct RegistersOf(const ucontext_t& context)
{
    const mcontext_t& from = context.uc_mcontext;
    user_regs_struct to = {};
    std::memcpy(to.regs, from.regs, sizeof to.regs);
    to.sp = from.sp, to.pc = from.pc, to.pstate = from.pstate;
    return to;
}
#else
constexpr Elf64_Half kMachine = EM_X86_64;
constexpr auto kStackRegister = &user_regs_struct::rsp;

user_regs_struct RegistersOf(const ucontext_t& context)
{
    const greg_t* from = context.uc_mcontext.gregs;
    user_regs_struct to = {};
    auto value = [&](int index) { return static_cast<unsigned long long>(from[index]); };
    to.r8 = value(REG_R8), to.r9 = value(REG_R9), to.r10 = value(REG_R10), to.r11 = value(REG_R11);
    to.r12 = value(REG_R12), to.r13 = value(REG_R13), to.r14 = value(REG_R14), to.r15 = value(REG_R15);
    to.rdi = value(REG_RDI), to.rsi = value(REG_RSI), to.rbp = value(REG_RBP), to.rbx = value(REG_RBX);
    to.rdx = value(REG_RDX), to.rax = value(REG_RAX), to.rcx = value(REG_RCX), to.rsp = value(REG_RSP);
    // All ones in orig_rax mean that the thread was not in a system call, so a debugger does not
    // try to restart one.
    to.rip = value(REG_RIP), to.eflags = value(REG_EFL), to.orig_rax = ~0ULL;
    to.cs = 0x33, to.ss = 0x2b;
    // The signal's context lacks this base, without which thread-local variables can't be found.
    // The child inherits it from the thread that forked, so asking for its own gives the right
    // one.
    syscall(SYS_arch_prctl, ARCH_GET_FS, &to.fs_base);
    return to;
}
#endif

class Writer {
public:
    Writer(pid_t process, pid_t thread, const siginfo_t* signal, const ucontext_t& context)
        : process_(process), thread_(thread), signal_(signal), context_(context)
    {
    }

    bool Write(const char* path)
    {
        // Threads stop first, so that their stacks hold still and their stack pointers are known
        // to CollectMemory. CollectNotes needs the first thread, and WriteHeaders sets the offset
        // that WriteMemory starts from.
        StopThreads();
        CollectMemory();
        CollectNotes();
        int file = open(path, O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
        return file >= 0 && HasRoom(file) && WriteHeaders(file) && WriteMemory(file);
    }

private:
    // The calling thread comes first: debuggers show it as the one that the dump is about.
    void StopThreads()
    {
        // This thread is waiting for the child in WriteCoreFile, so its registers now would show
        // only that; those at the signal come from the context.
        AddThread(thread_, RegistersOf(context_));
        int folder = open(ProcPath(process_, "task").text, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        alignas(8) char buffer[4096];
        // Reads the folder by the bare system call, as opendir would allocate. In each record the
        // length is at byte 16 and the name at byte 19; "." and ".." turn into 0 and are skipped.
        for (long size = 0; (size = syscall(SYS_getdents64, folder, buffer, sizeof buffer)) > 0;) {
            for (long at = 0; at < size;) {
                unsigned short length = 0;
                std::memcpy(&length, buffer + at + 16, sizeof length);
                auto thread = static_cast<pid_t>(std::atoi(buffer + at + 19)); // the name
                user_regs_struct registers = {};
                if (thread > 0 && thread != thread_ && Stop(thread, registers))
                    AddThread(thread, registers);
                at += length;
            }
        }
        close(folder);
    }

    bool Stop(pid_t thread, user_regs_struct& registers)
    {
        // Seizing alone does not stop a thread, the interrupt does. Nothing here lets the threads
        // go again: the kernel does so when the child, their tracer, ends.
        if (ptrace(PTRACE_SEIZE, thread, nullptr, nullptr) != 0 ||
            ptrace(PTRACE_INTERRUPT, thread, nullptr, nullptr) != 0)
            return false;
        // Waits about half a second at most, 500 pauses of 1 ms, so that a thread stuck in the
        // kernel can't hold up the dump. Such a thread is left out. Without __WALL waitpid would
        // not report threads that are not ordinary children.
        for (int tries = 0; waitpid(thread, nullptr, __WALL | WNOHANG) != thread; ++tries) {
            if (tries == 500)
                return false;
            timespec pause = {0, 1'000'000};
            nanosleep(&pause, nullptr);
        }
        iovec signature = {signature_bits_, sizeof signature_bits_};
        // Where the processor or kernel has no such mask the call fails, the bits stay zero and
        // AddNotes leaves the note out.
        ptrace(PTRACE_GETREGSET, thread, NT_ARM_PAC_MASK, &signature); // the same for all threads
        iovec target = {&registers, sizeof registers};
        return ptrace(PTRACE_GETREGSET, thread, NT_PRSTATUS, &target) == 0;
    }

    void AddThread(pid_t thread, const user_regs_struct& registers)
    {
        // Every thread gets the signal's number, though only the first one received it. threads_
        // and stacks_ grow together.
        elf_prstatus status = {};
        status.pr_pid = thread;
        status.pr_ppid = process_;
        status.pr_cursig = static_cast<short>(signal_ ? signal_->si_signo : 0);
        status.pr_info.si_signo = status.pr_cursig;
        std::memcpy(&status.pr_reg, &registers, sizeof status.pr_reg);
        threads_.Add(status);
        stacks_.Add(registers.*kStackRegister);
    }

    void CollectMemory()
    {
        LineReader maps(ProcPath(process_, "maps").text);
        Mapping before;
        while (const char* line = maps.Next()) {
            Mapping here = ParseMapping(line);
            const bool continues = here.begin == before.end;
            // The map is sorted by address, so a stack pointer belongs to the first mapping that
            // ends above it. With a guard at 7000-8000 and a top of 7f80, top becomes 8000 and the
            // next mapping, the stack itself, takes it.
            for (std::uintptr_t& top : stacks_) {
                if (top < before.end || top >= here.end)
                    continue;
                // The 128 bytes may reach into the page below: a top of 7040 gives 6fc0, and Add
                // then begins at 6000.
                if (here.is_writable)
                    Add(top - 128, std::min(here.end, top + kLongestStack)); // with the red zone below it
                else
                    top = here.end; // it has overflowed: the stack lies behind its guard
            }
            if (here.is_vdso)
                Add(here.begin, here.end);
            if (here.inode && here.offset == 0)
                Add(here.begin, here.begin + kPage); // says which build of the file it is
            if (here.inode && here.is_writable) {
                Add(here.begin, here.end);
                // What the loader has filled in and then made read-only
                if (continues && before.inode == here.inode && !before.is_executable)
                    Add(before.begin, before.end);
            }
            // Writable memory without a file directly behind a module's writable data is its
            // zero-initialised part. It is capped, since huge static arrays would swell the dump.
            if (!here.inode && here.is_writable && continues && before.inode && before.is_writable)
                Add(here.begin, std::min(here.end, here.begin + kLongestZeroedData));
            before = here;
        }
        // The loader's list of modules, from which a debugger knows them, and where the program names it.
        for (const link_map* module = _r_debug.r_map; module; module = module->l_next) {
            auto node = reinterpret_cast<std::uintptr_t>(module);
            auto name = reinterpret_cast<std::uintptr_t>(module->l_name);
            auto dynamic = reinterpret_cast<std::uintptr_t>(module->l_ld);
            Add(dynamic, dynamic + kPage);
            Add(node, node + sizeof *module);
            Add(name, name + std::strlen(module->l_name) + 1);
        }
        MergeRanges();
    }

    void Add(std::uintptr_t begin, std::uintptr_t end)
    {
        // Widens to whole pages: 1234 to 2001 (hex) becomes 1000 to 3000. WriteMemory relies on
        // this when it steps over a page.
        ranges_.Add({begin / kPage * kPage, (end + kPage - 1) / kPage * kPage});
    }

    void MergeRanges()
    {
        // Joins ranges that overlap or touch, so that no page is written twice: 1000-3000,
        // 2000-5000 and 5000-6000 become 1000-6000. Sorting by begin makes one pass enough. An
        // empty list stays empty.
        std::sort(ranges_.begin(), ranges_.end(), [](const Range& a, const Range& b) { return a.begin < b.begin; });
        std::size_t kept = 0;
        for (std::size_t i = 1; i < ranges_.size; ++i) {
            if (ranges_.items[i].begin <= ranges_.items[kept].end)
                ranges_.items[kept].end = std::max(ranges_.items[kept].end, ranges_.items[i].end);
            else
                ranges_.items[++kept] = ranges_.items[i];
        }
        ranges_.size = std::min(ranges_.size, kept + 1);
    }

    void CollectNotes()
    {
        int file = open(ProcPath(process_, "auxv").text, O_RDONLY | O_CLOEXEC);
        ssize_t size = read(file, auxiliary_vector_, sizeof auxiliary_vector_);
        close(file);
        file = open(ProcPath(process_, "comm").text, O_RDONLY | O_CLOEXEC);
        ssize_t name = read(file, program_.pr_fname, sizeof program_.pr_fname - 1);
        if (name > 0)
            program_.pr_fname[name - 1] = 0; // the line's end
        close(file);
        program_.pr_pid = process_;

        // The process-wide notes follow the first thread, the other threads come last. The notes
        // point into threads_, so it must be complete by now.
        AddNotes(threads_.items[0]);
        notes_.Add({"CORE", NT_PRPSINFO, &program_, sizeof program_});
        if (signal_)
            notes_.Add({"CORE", NT_SIGINFO, signal_, sizeof *signal_});
        if (size > 0)
            notes_.Add({"CORE", NT_AUXV, auxiliary_vector_, static_cast<std::size_t>(size)});
        for (std::size_t i = 1; i < threads_.size; ++i)
            AddNotes(threads_.items[i]);
    }

    void AddNotes(const elf_prstatus& thread)
    {
        notes_.Add({"CORE", NT_PRSTATUS, &thread, sizeof thread});
        // Repeated for each thread, as a debugger counts the notes behind an NT_PRSTATUS as that
        // thread's.
        if (signature_bits_[0])
            notes_.Add({"LINUX", NT_ARM_PAC_MASK, signature_bits_, sizeof signature_bits_});
    }

    // And as much again: on a full disk nobody can save anything, the next start neither, a place in a film.
    bool HasRoom(int file)
    {
        std::uintptr_t size = 0;
        for (const Range& range : ranges_)
            size += range.end - range.begin;
        struct statfs disk = {};
        // If the free space can't be found out, the dump is tried anyway.
        return fstatfs(file, &disk) != 0 || disk.f_bavail * static_cast<std::uintptr_t>(disk.f_bsize) >= 2 * size;
    }

    // Notes are aligned to 4 bytes: "CORE" with its zero has 5 and takes 8.
    static std::size_t Padded(std::size_t size) { return (size + 3) / 4 * 4; }

    bool WriteHeaders(int file)
    {
        std::size_t notes_size = 0;
        for (const Note& note : notes_)
            notes_size += sizeof(Elf64_Nhdr) + Padded(std::strlen(note.name) + 1) + Padded(note.size);

        Elf64_Ehdr header = {};
        std::memcpy(header.e_ident, ELFMAG, SELFMAG);
        header.e_ident[EI_CLASS] = ELFCLASS64;
        header.e_ident[EI_DATA] = ELFDATA2LSB;
        header.e_ident[EI_VERSION] = EV_CURRENT;
        header.e_type = ET_CORE;
        header.e_machine = kMachine;
        header.e_version = EV_CURRENT;
        header.e_phoff = sizeof header;
        header.e_ehsize = sizeof header;
        header.e_phentsize = sizeof(Elf64_Phdr);
        header.e_phnum = static_cast<Elf64_Half>(ranges_.size + 1);
        // The file holds the ELF header, the program headers, the notes and, from the next page
        // on, the memory. With 3 ranges there are 4 program headers, so the notes begin at 64 + 4
        // * 56 = 288; with 1000 bytes of notes memory begins at 4096. This sum must match what is
        // written below byte for byte.
        const std::size_t notes_offset = sizeof header + header.e_phnum * sizeof(Elf64_Phdr);
        memory_offset_ = (notes_offset + notes_size + kPage - 1) / kPage * kPage;

        Elf64_Phdr part = {};
        part.p_type = PT_NOTE;
        part.p_offset = notes_offset;
        part.p_filesz = notes_size;
        bool written = Put(file, &header, sizeof header) && Put(file, &part, sizeof part);
        part.p_type = PT_LOAD;
        part.p_flags = PF_R | PF_W;
        part.p_align = kPage;
        // Each range follows the one before without a gap, just as WriteMemory lays them out.
        part.p_offset = memory_offset_;
        for (const Range& range : ranges_) {
            part.p_vaddr = range.begin;
            part.p_filesz = part.p_memsz = range.end - range.begin;
            written = written && Put(file, &part, sizeof part);
            part.p_offset += part.p_filesz;
        }
        for (const Note& note : notes_) {
            // The sizes in the header leave out the padding, which a reader adds by itself.
            Elf64_Nhdr note_header = {static_cast<Elf64_Word>(std::strlen(note.name) + 1),
                                      static_cast<Elf64_Word>(note.size), note.type};
            written = written && Put(file, &note_header, sizeof note_header) &&
                      PutPadded(file, note.name, note_header.n_namesz) && PutPadded(file, note.data, note.size);
        }
        return written;
    }

    static bool Put(int file, const void* data, std::size_t size)
    {
        // A partial write, as on a full disk, counts as a failure; writing nothing succeeds.
        return write(file, data, size) == static_cast<ssize_t>(size);
    }

    static bool PutPadded(int file, const void* data, std::size_t size)
    {
        return Put(file, data, size) && Put(file, "\0\0\0", Padded(size) - size);
    }

    // What can't be read stays a hole in the file, which reads as zeros.
    bool WriteMemory(int file)
    {
        int memory = open(ProcPath(process_, "mem").text, O_RDONLY | O_CLOEXEC);
        if (memory < 0)
            memory = open("/proc/self/mem", O_RDONLY | O_CLOEXEC); // our copy, as it was at the crash
        auto offset = static_cast<off_t>(memory_offset_);
        for (const Range& range : ranges_) {
            for (std::uintptr_t at = range.begin; at < range.end;) {
                // In the mem file the position is the address. Reading may stop before an
                // unreadable page; the next try then fails there and skips just that page. Address
                // and file offset move by the same step, or all later memory would appear at wrong
                // addresses.
                ssize_t size = pread(memory, buffer_, std::min(sizeof buffer_, range.end - at), static_cast<off_t>(at));
                if (size > 0 && pwrite(file, buffer_, static_cast<std::size_t>(size), offset) != size)
                    return false;
                const std::uintptr_t step = size > 0 ? static_cast<std::uintptr_t>(size) : kPage;
                at += step;
                offset += static_cast<off_t>(step);
            }
        }
        // When the last pages were skipped nothing has been written there, so the file must be
        // lengthened to what its headers promise.
        return ftruncate(file, offset) == 0;
    }

    pid_t process_;
    pid_t thread_;
    const siginfo_t* signal_;
    const ucontext_t& context_;
    FixedList<elf_prstatus, 512> threads_;
    FixedList<std::uintptr_t, 512> stacks_;
    FixedList<Range, 16384> ranges_;
    // Enough for 512 threads with two notes each and the three of the process: 1027.
    FixedList<Note, 1040> notes_;
    std::uint64_t signature_bits_[2] = {}; // of return addresses, where the processor signs them
    elf_prpsinfo program_ = {};
    char auxiliary_vector_[1024];
    std::size_t memory_offset_ = 0;
    char buffer_[64 * 1024];
};

} // namespace

bool WriteCoreFile(const char* path, const siginfo_t* signal, const ucontext_t& context)
{
    // Both must be asked before the fork, as the child would get its own numbers.
    const pid_t process = getpid();
    const auto thread = static_cast<pid_t>(syscall(SYS_gettid));
    // Some kernels let only an ancestor trace a process, and the child is none. It has to come
    // before the fork, or the child might try too early.
    prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY, 0, 0, 0); // for the moment: the child stops our threads
    // Unlike fork, this runs no registered fork handlers, which might wait for a lock that the
    // crashed thread holds.
    const pid_t child = _Fork();
    if (child == 0) {
        // The child inherits the handlers; a fault in it must end it rather than begin another
        // dump.
        for (int fault : {SIGSEGV, SIGBUS, SIGABRT, SIGALRM})
            ::signal(fault, SIG_DFL);
        // The parent waits without a limit, so this ends a child that hangs. An alarm of the
        // parent is not inherited.
        alarm(30);
        // Writer is several hundred kilobytes large, too much for a signal handler's stack.
        alignas(Writer) static char memory[sizeof(Writer)];
        Writer* writer = new (memory) Writer(process, thread, signal, context);
        // Leaves without exit handlers and without flushing the copied stdio buffers, which belong
        // to the parent.
        _exit(writer->Write(path) ? 0 : 1);
    }
    // Stays -1 when the fork or the wait fails, which then counts as a failed dump. Zero comes
    // only from a child that ended by itself with success, not from one killed by a signal.
    int status = -1;
    while (child > 0 && waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    prctl(PR_SET_PTRACER, 0, 0, 0, 0);
    if (status != 0)
        unlink(path); // half a dump tells nothing, and would push out a whole one
    return status == 0;
}

} // namespace utility::system
