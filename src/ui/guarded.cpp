#include "ui/guarded.h"

#include "core/exceptions.h"

void guarded(const std::function<void()> &action)
{
    try {
        action();
    } catch (...) {
        handleCurrentException();
    }
}
