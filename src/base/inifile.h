#pragma once

#include <QByteArray>
#include <QDate>
#include <QMap>
#include <QString>
#include <QStringList>
#include <functional>
#include <optional>
#include <vector>

/// The text of an INI file: sections of "key=value" lines in Windows-1250, or in marked UTF-8 where that lacks a
/// letter, as of a folder called "ольга". Names match in any case, Polish letters included; order, comments and unknown
/// lines stay as they are. Values are kept as given, without quotes or escapes; only a line break, which would end the
/// value, becomes "@$%". Files in use are read and changed through an `IniStore`.
class IniFile {
public:
    IniFile() = default;
    explicit IniFile(QByteArrayView contents);
    static IniFile load(const QString &path); ///< a missing file is an empty one
    QByteArray contents() const;

    bool isChanged() const { return m_changed; } ///< since it was read: some write made a difference
    void setUnchanged() { m_changed = false; }

    std::optional<QString> value(QStringView section, QStringView key) const;
    QStringList sections() const;
    QStringList keys(QStringView section) const;
    bool hasSection(QStringView section) const;

    QString readString(QStringView section, QStringView key, const QString &byDefault = {}) const;
    int readInteger(QStringView section, QStringView key,
                    int byDefault = 0) const; ///< decimal, or "0x" and hexadecimal
    bool readBool(QStringView section, QStringView key, bool byDefault = false) const;
    double readFloat(QStringView section, QStringView key, double byDefault = 0) const;
    /// "dd-mm-yyyy"; the default when missing or empty. Throws ErrorKind::InvalidDate for anything else.
    QDate readDate(QStringView section, QStringView key, QDate byDefault = {}) const;
    QString readMultiline(QStringView section, QStringView key, const QString &byDefault = {}) const;

    void write(QStringView section, QStringView key, const QString &value);
    void write(QStringView section, QStringView key, const char *value) { write(section, key, QString(value)); }
    void write(QStringView section, QStringView key, int value);
    void write(QStringView section, QStringView key, bool value);
    void write(QStringView section, QStringView key, double value);
    void write(QStringView section, QStringView key, QDate value);
    void deleteKey(QStringView section, QStringView key);
    void eraseSection(QStringView section);
    /// Files with the sections for which `part` answers the same, as they are. Lines before the first one have no name.
    QMap<QString, IniFile> parted(const std::function<QString(const QString &section)> &part) const;
    void append(const IniFile &sections);

private:
    struct Line {
        QString key; ///< empty: `value` is the whole line, a comment or a blank
        QString value;
    };
    struct Section {
        QString name; ///< null: the lines before the first section
        std::vector<Line> lines;
    };
    const Section *find(QStringView section) const;
    Section *find(QStringView section) { return const_cast<Section *>(std::as_const(*this).find(section)); }

    std::vector<Section> m_sections;
    bool m_changed = false;
};
