// Loaded before a test program (LD_PRELOAD): notes each text that it gives to SQLite in $SQL_LOG/<program>.<process>,
// once, as "<callers, hex>|<text>" with a NUL behind it. tools/checksql reads them.
#define _GNU_SOURCE
#include <dlfcn.h>
#include <errno.h>
#include <execinfo.h>
#include <fcntl.h>
#include <pthread.h>
#include <sqlite3.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

enum { places = 1 << 16 };

static int isNew(const char *text, size_t length)
{
    static uint64_t seen[places];
    uint64_t hash = 1469598103934665603u;
    for (size_t i = 0; i < length; ++i)
        hash = (hash ^ (unsigned char)text[i]) * 1099511628211u;
    for (unsigned at = hash % places, tries = 0; tries < 64; ++tries, at = (at + 1) % places) {
        if (seen[at] == hash)
            return 0;
        if (!seen[at]) {
            seen[at] = hash;
            return 1;
        }
    }
    return 1;
}

static void note(const char *text, size_t length)
{
    static pthread_mutex_t alone = PTHREAD_MUTEX_INITIALIZER;
    static int out = -1;
    static pid_t owner;
    pthread_mutex_lock(&alone);
    if (owner != getpid()) { // a program that forks goes on in a file of its own
        char name[400];
        owner = getpid();
        snprintf(name, sizeof name, "%s/%s.%d", getenv("SQL_LOG"), program_invocation_short_name, owner);
        out = open(name, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    }
    if (isNew(text, length)) {
        void *callers[24];
        const int depth = backtrace(callers, 24);
        char *record = malloc(length + 24 * 18 + 2), *end = record;
        for (int i = 2; i < depth; ++i) {
            Dl_info info;
            if (dladdr(callers[i], &info) && info.dli_fname && strstr(info.dli_fname, "test_"))
                end += sprintf(end, "%lx,", (long)((char *)callers[i] - (char *)info.dli_fbase));
        }
        *end++ = '|';
        memcpy(end, text, length);
        end += length;
        *end++ = 0;
        if (write(out, record, (size_t)(end - record)) < 0) { // the check then says that texts are missing
        }
        free(record);
    }
    pthread_mutex_unlock(&alone);
}

int sqlite3_prepare_v3(sqlite3 *db, const char *sql, int bytes, unsigned flags, sqlite3_stmt **made, const char **rest)
{
    static __typeof__(sqlite3_prepare_v3) *real;
    if (!real)
        real = (__typeof__(real))dlsym(RTLD_NEXT, "sqlite3_prepare_v3");
    const int result = real(db, sql, bytes, flags, made, rest);
    if (result == SQLITE_OK && sql && getenv("SQL_LOG"))
        note(sql, bytes < 0 ? strlen(sql) : strnlen(sql, (size_t)bytes));
    return result;
}
