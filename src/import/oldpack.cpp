#include "import/oldpack.h"

#include "base/codepages.h"
#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "base/systemreason.h"
#include "import/unpackedsize.h"
#include <QRegularExpression>
#include <QtEndian>

namespace {

constexpr qsizetype labelSize = 13;
constexpr qsizetype valueSize = 50;
constexpr qsizetype lineSize = labelSize + valueSize + 2;

quint16 word(const QByteArray &bytes, qsizetype at)
{
    return qFromLittleEndian<quint16>(bytes.constData() + at);
}

/// 98 v h l stands for h*256+l times v; every other byte for itself.
QByteArray unpacked(const QByteArray &packed, qsizetype size)
{
    constexpr char marker = char(0x98);
    QByteArray plain;
    plain.reserve(size);
    for (qsizetype at = 0; at < packed.size() && plain.size() < size; ++at) {
        if (packed[at] != marker || at + 3 >= packed.size()) {
            plain.append(packed[at]);
            continue;
        }
        const qsizetype times = uchar(packed[at + 2]) * 256 + uchar(packed[at + 3]);
        plain.append(std::min(times, size - plain.size()), packed[at + 1]);
        at += 3;
    }
    return plain;
}

} // namespace

QString checkedFileName(const QString &name)
{
    static const QRegularExpression plain(R"(\A(?!\.\.?\z)[^/\\\x00-\x1F]+\z)");
    if (!plain.match(name).hasMatch())
        throw Error("Archiwum zawiera niedozwoloną nazwę zbioru: " + name);
    return name;
}

OldPack::OldPack(const QString &file) : m_file(findPath(file))
{
    if (!m_file.open(QIODevice::ReadOnly))
        throw Error(ErrorKind::FileError,
                    "Błąd otwarcia zbioru: " + file + " (" + systemReason(m_file.errorString()) + ")");
    QString size;
    const std::pair<const char *, QString *> values[]{
        {"Program", &program},  {"Wersja", &version}, {"Firma", &firm},     {"Uzytkownik", &user}, {"Start", &started},
        {"Opis", &description}, {"+", &description},  {"Haslo", &password}, {"RPK Rozmiar", &size}};
    constexpr int mostLines = 20;
    bool isDescribed = false;
    for (int i = 0; i < mostLines; ++i) {
        QByteArray line = m_file.read(lineSize);
        if (line.startsWith("-----")) { // it is a byte shorter
            m_files = m_file.pos() - 1;
            break;
        }
        if (line.size() < lineSize)
            break;
        if (uchar(line[0]) == 0xFF) {
            isDescribed = true;
            line[0] = ' ';
        }
        const QByteArray label = line.first(labelSize).trimmed();
        const QByteArray value = line.sliced(labelSize, valueSize);
        for (const auto &[name, member] : values)
            if (label == QByteArray(name) + ':')
                *member += decodeWin1250(value.first(qstrnlen(value.constData(), valueSize)));
    }
    if (!isDescribed)
        description = "Starsza wersja archiwum nie zawierająca opisu ani hasła";
    m_end = size.trimmed().toLongLong();
    if (m_files == 0 || !program.contains("lidvar", Qt::CaseInsensitive))
        throw Error("Wybrany zbiór nie zawiera archiwum lub jest kontynuacją archiwum (2 lub kolejną częścią).\r\n\r\n"
                    "Wybierz inny zbiór i spróbuj ponownie.");
}

bool OldPack::isGeneral() const
{
    return PolishUpperCase(firm).startsWith("DANE OGÓLNE");
}

void OldPack::fail() const
{
    throw Error(ErrorKind::FileError, "Uszkodzone archiwum " + m_file.fileName());
}

QByteArray OldPack::take(qint64 size)
{
    const QByteArray bytes = m_file.read(size);
    if (bytes.size() != size)
        fail();
    return bytes;
}

OldPack::State OldPack::unpackInto(const QString &folder)
{
    constexpr qsizetype nameSize = 13;
    ForceFolders(folder);
    UnpackedSize size(m_file.fileName());
    m_file.seek(m_files);
    while (m_file.size() - m_file.pos() >= nameSize) { // less is the checksum
        const QByteArray entry = take(nameSize);
        const QByteArray name = entry.sliced(1, std::min<qsizetype>(uchar(entry[0]), nameSize - 1));
        const QString path = folder + '/' + checkedFileName(decodeWin1250(name));
        qint64 left = qFromLittleEndian<quint32>(take(4).constData());
        size.add(left);
        checkRoomFor(path, left);
        NewFile file(path, FileAccess::OnlyOwner);
        while (left > 0) {
            const QByteArray sizes = take(4);
            const QByteArray block = unpacked(take(word(sizes, 2)), word(sizes, 0));
            if (block.isEmpty() || block.size() != word(sizes, 0) || block.size() > left)
                fail();
            file.put(block);
            left -= block.size();
        }
        file.takePlace();
    }
    const qint64 end = m_file.pos();
    if (!m_file.atEnd() && isChecksum(end))
        return State::Sound;
    if (end != m_end)
        return State::Cut;
    return m_file.size() == end ? State::Sound : State::Changed; // some were made without a checksum
}

/// Whether the file ends there with the sum of all bytes before.
bool OldPack::isChecksum(qint64 place)
{
    quint64 sum = 0;
    m_file.seek(0);
    for (qint64 at = 0; at < place;) {
        const QByteArray bytes = take(std::min<qint64>(place - at, 1 << 16));
        for (const char c : bytes) {
            ++at;
            if (const auto byte = uchar(c); byte != 0)
                sum += byte + quint64(at) / byte;
        }
    }
    const QByteArray trailer = m_file.readAll();
    return trailer.size() == sizeof sum && qFromLittleEndian<quint64>(trailer.constData()) == sum;
}
