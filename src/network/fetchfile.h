#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

/// Fetches a file by HTTPS, or throws what went wrong. The program gives it at its start; without it the rules that
/// fetch something do without.
std::function<QByteArray(const QString &address)> &fetchFile();
