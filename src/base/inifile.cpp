#include "base/inifile.h"

#include "base/codepages.h"
#include "base/dates.h"
#include "base/files.h"
#include "base/formats.h"
#include "base/polish.h"
#include "base/text.h"
#include <QStringDecoder>
#include <algorithm>

IniFile::IniFile(QByteArrayView contents)
{
    const bool isMarked = contents.startsWith(utf8Mark); // what is alike behind the mark belongs to the text
    const QString text = isMarked ? QStringDecoder(QStringDecoder::Utf8, QStringDecoder::Flag::ConvertInitialBom)
                                        .decode(contents.sliced(utf8Mark.size()))
                                  : decodeWin1250(contents);
    auto lines = QStringView(text).split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast(); // the end of the last line is not a line of its own
    for (QStringView line : lines) {
        if (line.endsWith(u'\r'))
            line.chop(1);
        const QStringView trimmed = line.trimmed();
        if (trimmed.startsWith(u'[') && trimmed.endsWith(u']')) {
            m_sections.push_back({trimmed.mid(1, trimmed.size() - 2).toString(), {}});
            continue;
        }
        if (m_sections.empty())
            m_sections.push_back({});
        const auto equals = trimmed.startsWith(u';') || trimmed.startsWith(u'=') ? -1 : line.indexOf(u'=');
        if (equals > 0)
            m_sections.back().lines.push_back(
                {line.left(equals).trimmed().toString(), line.mid(equals + 1).toString()});
        else
            m_sections.back().lines.push_back({{}, line.toString()});
    }
}

IniFile IniFile::load(const QString &path)
{
    return pathExists(path) ? IniFile(readOwnFile(path)) : IniFile();
}

QByteArray IniFile::contents() const
{
    QString text;
    for (const Section &section : m_sections) {
        if (!section.name.isNull())
            text.append('[').append(section.name).append("]\r\n");
        for (const Line &line : section.lines) {
            if (!line.key.isEmpty())
                text.append(line.key).append('=');
            text.append(line.value).append("\r\n");
        }
    }
    const QByteArray bytes = encodeWin1250(text);
    return decodeWin1250(bytes) == text && !bytes.startsWith(utf8Mark) ? bytes : utf8Mark.toByteArray() + text.toUtf8();
}

const IniFile::Section *IniFile::find(QStringView section) const
{
    const auto it = std::find_if(m_sections.begin(), m_sections.end(), [section](const Section &s) {
        return !s.name.isNull() && samePolishText(s.name, section);
    });
    return it == m_sections.end() ? nullptr : &*it;
}

std::optional<QString> IniFile::value(QStringView section, QStringView key) const
{
    if (const Section *found = find(section))
        for (const Line &line : found->lines)
            if (!line.key.isEmpty() && samePolishText(line.key, key))
                return line.value;
    return {};
}

QStringList IniFile::sections() const
{
    QStringList names;
    for (const Section &section : m_sections)
        if (!section.name.isNull())
            names += section.name;
    return names;
}

QStringList IniFile::keys(QStringView section) const
{
    QStringList names;
    if (const Section *found = find(section))
        for (const Line &line : found->lines)
            if (!line.key.isEmpty())
                names += line.key;
    return names;
}

bool IniFile::hasSection(QStringView section) const
{
    return find(section) != nullptr;
}

QString IniFile::readString(QStringView section, QStringView key, const QString &byDefault) const
{
    return value(section, key).value_or(byDefault);
}

int IniFile::readInteger(QStringView section, QStringView key, int byDefault) const
{
    const QString text = readString(section, key).trimmed();
    bool ok = false;
    const int number = text.startsWith("0x", Qt::CaseInsensitive) ? int(text.mid(2).toUInt(&ok, 16)) : text.toInt(&ok);
    return ok ? number : byDefault;
}

bool IniFile::readBool(QStringView section, QStringView key, bool byDefault) const
{
    return readInteger(section, key, byDefault) != 0;
}

double IniFile::readFloat(QStringView section, QStringView key, double byDefault) const
{
    bool ok = false;
    const double number = readString(section, key).trimmed().replace(u',', u'.').toDouble(&ok);
    return ok ? number : byDefault;
}

QDate IniFile::readDate(QStringView section, QStringView key, QDate byDefault) const
{
    const QString text = readString(section, key);
    return text.trimmed().isEmpty() ? byDefault : StrToDateDMY(text);
}

QString IniFile::readMultiline(QStringView section, QStringView key, const QString &byDefault) const
{
    return DecodeLineBreaks(readString(section, key, byDefault));
}

void IniFile::write(QStringView section, QStringView key, const QString &value)
{
    const QString stored = EncodeLineBreaks(value);
    Section *found = find(section);
    if (!found)
        found = &m_sections.emplace_back(Section{"" + section.toString(), {}});
    auto &lines = found->lines;
    const auto line = std::find_if(lines.begin(), lines.end(),
                                   [key](const Line &l) { return !l.key.isEmpty() && samePolishText(l.key, key); });
    if (line != lines.end()) {
        m_changed = m_changed || line->value != stored;
        line->value = stored;
        return;
    }
    auto end = lines.end(); // before the blank lines that part this section from the next
    while (end != lines.begin() && std::prev(end)->key.isEmpty() && std::prev(end)->value.trimmed().isEmpty())
        --end;
    lines.insert(end, {key.toString(), stored});
    m_changed = true;
}

void IniFile::write(QStringView section, QStringView key, int value)
{
    write(section, key, QString::number(value));
}

void IniFile::write(QStringView section, QStringView key, bool value)
{
    write(section, key, QString(value ? "1" : "0"));
}

void IniFile::write(QStringView section, QStringView key, double value)
{
    write(section, key, QString::number(value, 'g', 15).replace(u'.', formats().decimalPoint));
}

void IniFile::write(QStringView section, QStringView key, QDate value)
{
    write(section, key, dateToDMY(value));
}

void IniFile::deleteKey(QStringView section, QStringView key)
{
    if (Section *found = find(section))
        m_changed |=
            std::erase_if(found->lines, [key](const Line &l) { return !l.key.isEmpty() && samePolishText(l.key, key); })
            != 0;
}

void IniFile::eraseSection(QStringView section)
{
    m_changed |=
        std::erase_if(m_sections,
                      [section](const Section &s) { return !s.name.isNull() && samePolishText(s.name, section); })
        != 0;
}

QMap<QString, IniFile> IniFile::parted(const std::function<QString(const QString &section)> &part) const
{
    QMap<QString, IniFile> parts;
    for (const Section &section : m_sections)
        parts[part(section.name)].m_sections.push_back(section);
    return parts;
}

void IniFile::append(const IniFile &sections)
{
    m_sections.insert(m_sections.end(), sections.m_sections.begin(), sections.m_sections.end());
    m_changed |= !sections.m_sections.empty();
}
