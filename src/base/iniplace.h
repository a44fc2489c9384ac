#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <optional>

/// Where INI files lie that are none of this computer's disk. An `IniStore` whose path begins with "server:" asks here.
class IniPlace {
public:
    virtual ~IniPlace() = default;
    virtual QByteArray stamp(const QString &path) = 0; ///< another one after each change, whoever made it; never empty
    virtual QByteArray contents(const QString &path) = 0; ///< nothing when there is no such file
    /// One at a time: nobody else changes the file while `change` makes the new contents from those that are there, or
    /// nothing when these stay. It may be asked twice: before, by what is known here, whether there is anything to
    /// write.
    using Change = std::function<std::optional<QByteArray>(const QByteArray &)>;
    virtual void update(const QString &path, const Change &change) = 0;
};

/// The place of the database that is open; none while that one lies on a disk.
void setIniPlace(std::function<IniPlace *()> place);
