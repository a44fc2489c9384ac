#pragma once

#include "base/inifile.h"
#include <functional>

/// An INI file in use, by this and other computers. Reads come from memory while the file on disk is the same; every
/// write is on disk when it returns. A write holds the file's lock, sees what others wrote before it and replaces the
/// file whole, so that of two computers that save at once both keep their values.
class IniStore {
public:
    explicit IniStore(QString path = {}) : m_path(std::move(path)) { }
    void open(const QString &path) { *this = IniStore(path); }
    void close() { *this = IniStore(); }
    bool isOpen() const { return !m_path.isEmpty(); }
    QString path() const { return m_path; }

    const IniFile &read() const; ///< empty while closed or when the file is missing
    /// Many changes in one write, as a window's layout. Does nothing while closed.
    void update(const std::function<void(IniFile &)> &change);
    template <class Value> void write(QStringView section, QStringView key, const Value &value)
    {
        update([&](IniFile &ini) { ini.write(section, key, value); });
    }

private:
    QString m_path;
    mutable IniFile m_contents;
    mutable QByteArray m_stamp; ///< of the file that `m_contents` was read from
};
