#include "base/memory.h"

#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

void useLargePages()
{
    constexpr int growth = 512 << 20, apart = 32 << 20; // bytes; larger pieces are taken and given back one by one
    constexpr std::uintptr_t page = 2 << 20;
    if (mallopt(M_MMAP_THRESHOLD, apart) == 0 || mallopt(M_TOP_PAD, growth) == 0)
        return;
    void *volatile piece = std::malloc(apart / 2); // the heap grows by `growth` with it
    std::free(piece);
    const auto end = reinterpret_cast<std::uintptr_t>(sbrk(0));
    const std::uintptr_t begin = (end - growth + page - 1) / page * page;
    madvise(reinterpret_cast<void *>(begin), end - begin, MADV_HUGEPAGE);
}

void giveMemoryBack()
{
    malloc_trim(0);
    useLargePages();
}
