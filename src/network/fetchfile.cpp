#include "network/fetchfile.h"

std::function<QByteArray(const QString &address)> &fetchFile()
{
    static std::function<QByteArray(const QString &address)> fetch;
    return fetch;
}
