#pragma once

#include <QString>
#include <ostream>

// So that a failed test shows texts, not lists of their bytes. Every test file has this in front.

inline std::ostream &operator<<(std::ostream &out, const QString &text)
{
    return out << text.toStdString();
}

inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << '"' << text << '"';
}
