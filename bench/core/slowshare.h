#pragma once

/// While it lives, this process and those that it begins reach every file as over a network: 0.2 ms for each question
/// about a lock, 2 ms until something is on the disk.
class SlowShare {
public:
    SlowShare();
    ~SlowShare();
    SlowShare(const SlowShare &) = delete;
    SlowShare &operator=(const SlowShare &) = delete;
};
