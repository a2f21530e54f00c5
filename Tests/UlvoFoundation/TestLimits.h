#pragma once
#include <csignal>
#include <sys/resource.h>
#include <unistd.h>

// Files can't grow beyond the given size, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t inSize) : mHandler(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &mLimit);
        const rlimit limit{inSize, mLimit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    FullDisk(const FullDisk&) = delete;
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &mLimit);
        std::signal(SIGXFSZ, mHandler);
    }

private:
    void (*mHandler)(int);
    rlimit mLimit;
};

// The administrator may write everything; tests of permissions are for somebody else.
class OrdinaryUser {
public:
    OrdinaryUser()
    {
        if (mUser == 0 && seteuid(65534) != 0) mUser = 1;
    }
    OrdinaryUser(const OrdinaryUser&) = delete;
    ~OrdinaryUser()
    {
        if (mUser == 0 && seteuid(0) != 0) std::abort();
    }

private:
    uid_t mUser = geteuid();
};
