#include "import/bufferfile/bufferfile.h"

#include "base/errors.h"
#include "base/text.h"

QStringList splitBufferLine(const QString &line)
{
    QStringList fields;
    QString value;
    bool atStart = true;
    bool quoted = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        const QChar c = line[i];
        if (atStart && c == u'"') {
            quoted = true;
            atStart = false;
        } else if (quoted && c == u'"') {
            const bool isLast = i + 1 == line.size();
            if (!isLast && line[i + 1] == u'"') {
                value += c;
                ++i;
                continue;
            }
            if (!isLast && line[i + 1] != u';')
                throw Error("Nastąpił błąd odczytu danych nr 2 w linii:#13#10#" + ShortenMiddle(line, 1000)
                            + "#13#10#Niepoprawna struktura znaków \" lub ; ");
            fields << std::exchange(value, {});
            quoted = false;
            atStart = true;
            ++i;
        } else if (!quoted && c == u';') {
            fields << std::exchange(value, {});
            atStart = true;
        } else {
            value += c;
            atStart = false;
        }
    }
    return fields;
}

QString bufferField(const QString &text)
{
    QString field = text;
    if (field.contains(u';') || field.startsWith(u'"'))
        field = u'"' + field.replace(u'"', "\"\"") + u'"';
    return EncodeLineBreaks(field) + u';';
}

namespace {

/// Puts lines where they belong, one after the other.
class Sorter {
public:
    explicit Sorter(BufferFile &file) : m_file(file) { }

    void takeMarker(const QString &marker)
    {
        if (marker == "*W") {
            m_section = m_hadOwners ? Section::None : Section::Owners;
            m_hadOwners = true;
        } else if (marker == "*F") {
            m_file.firms.emplaceBack();
            m_file.holders.clear(); // those behind the last firm count
            m_section = Section::Firm;
            m_hadContractors = m_hadHolders = false;
        } else if (marker == "*K") {
            m_section = m_hadContractors || m_hadHolders ? Section::None : Section::Contractors;
            m_hadContractors = true;
        } else if (marker == "*U") {
            m_section = m_hadHolders ? Section::None : Section::Holders;
            m_hadHolders = true;
        } else {
            m_section = Section::None;
        }
        m_hadSection = true;
    }

    void takeBlank() const
    {
        if (!m_hadSection || m_section == Section::Firm)
            throw Error("Struktura pliku jest nieprawidłowa");
    }

    void take(BufferRecord record)
    {
        if (m_file.first.line == 0)
            m_file.first = record;
        switch (m_section) {
        case Section::None:
            break;
        case Section::Owners:
            m_file.owners << record;
            break;
        case Section::Firm:
            if (BufferFile::Firm &block = m_file.firms.last(); block.firm.line == 0)
                block.firm = record;
            else if (record.field(1) == "R")
                block.accounts << record;
            break;
        case Section::Contractors:
            (m_file.firms.isEmpty() ? m_file.contractors : m_file.firms.last().contractors) << record;
            break;
        case Section::Holders:
            if (record.field(1) != "P") {
                m_file.holders.append({record, {}});
            } else if (!m_file.holders.isEmpty()) {
                record.fields.removeFirst();
                m_file.holders.last().shares << record;
            }
            break;
        }
    }

    void checkFirms() const
    {
        for (const BufferFile::Firm &block : m_file.firms)
            if (block.firm.field(1).isEmpty())
                throw Error("Struktura pliku jest nieprawidłowa");
    }

private:
    enum class Section { None, Owners, Firm, Contractors, Holders };
    BufferFile &m_file;
    Section m_section = Section::None;
    bool m_hadSection = false;
    bool m_hadOwners = false;
    bool m_hadContractors = false; ///< in this firm's block
    bool m_hadHolders = false;
};

} // namespace

BufferFile BufferFile::parse(const QByteArray &contents, CodePage page)
{
    QByteArray text = contents;
    while (!text.isEmpty() && QByteArrayView("\r\n\x1a ").contains(text.back())) // programs for DOS mark the end so
        text.chop(1);
    if (text.isEmpty() || text.contains('\0'))
        throw Error("Nie można odczytać podanego pliku");

    BufferFile file;
    Sorter sorter(file);
    for (const QByteArray &bytes : text.split('\n')) {
        ++file.lines;
        const QString line = decode(bytes.endsWith('\r') ? bytes.chopped(1) : bytes, page);
        if (line.trimmed().isEmpty()) {
            sorter.takeBlank();
        } else if (line.startsWith(u'*') && line.size() < 4) {
            sorter.takeMarker(line);
        } else {
            BufferRecord record{file.lines, splitBufferLine(line)};
            if (page == CodePage::Cp852)
                for (QString &field : record.fields)
                    field = DecodeLineBreaks(field);
            sorter.take(std::move(record));
        }
    }
    sorter.checkFirms();
    return file;
}
