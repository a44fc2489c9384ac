#include "support/oldfiles.h"

#include "base/codepages.h"
#include <QDateTime>
#include <QFile>
#include <stdexcept>
extern "C" {
#include <paradox.h>
}

namespace {

struct Kind {
    char letter, type;
    int size;
};
constexpr Kind kinds[]{{'A', pxfAlpha, 0},     {'D', pxfDate, 4},    {'S', pxfShort, 2},    {'I', pxfLong, 4},
                       {'$', pxfCurrency, 8},  {'N', pxfNumber, 8},  {'L', pxfLogical, 1},  {'T', pxfTime, 4},
                       {'@', pxfTimestamp, 8}, {'+', pxfAutoInc, 4}, {'M', pxfMemoBLOb, 0}, {'G', pxfGraphic, 0}};

const Kind &kindOf(char letter)
{
    return *std::find_if(std::begin(kinds), std::end(kinds), [=](const Kind &kind) { return kind.letter == letter; });
}

int daysOf(QDate date)
{
    return int(QDate(1, 1, 1).daysTo(date)) + 1;
}

void put(pxdoc_t *table, char *cell, int size, char type, const QVariant &value)
{
    if (value.isNull())
        return;
    switch (type) {
    case 'A':
        return PX_put_data_alpha(table, cell, size, encode(value.toString(), CodePage::Cp852).data());
    case 'M':
    case 'G':
        return PX_put_data_bytes(table, cell, size, value.toByteArray().leftJustified(size, '\0', true).data());
    case 'S':
        return PX_put_data_short(table, cell, size, short(value.toInt()));
    case 'L':
        return PX_put_data_byte(table, cell, size, char(value.toBool()));
    case 'D':
        return PX_put_data_long(table, cell, size, daysOf(value.toDate()));
    case 'T':
        return PX_put_data_long(table, cell, size, value.toTime().msecsSinceStartOfDay());
    case '@':
        return PX_put_data_double(table, cell, size,
                                  daysOf(value.toDateTime().date()) * 86'400'000.0
                                      + value.toDateTime().time().msecsSinceStartOfDay());
    case '$':
    case 'N':
        return PX_put_data_double(table, cell, size, value.toDouble());
    default:
        return PX_put_data_long(table, cell, size, value.toInt());
    }
}

} // namespace

/// What `PX_write_primary_index` wants to have: a table of the key.
static void writeKeyFile(pxdoc_t *table, const QString &path)
{
    pxdoc_t *keys = PX_new();
    auto *field = static_cast<pxfield_t *>(keys->malloc(keys, sizeof(pxfield_t), "fields"));
    *field = table->px_head->px_fields[0];
    field->px_fname = PX_strdup(keys, field->px_fname);
    if (PX_create_file(keys, field, 1, QFile::encodeName(path).constData(), pxfFileTypPrimIndex) < 0
        || PX_write_primary_index(table, keys) < 0)
        throw std::runtime_error("no key file was made");
    PX_close(keys);
    PX_delete(keys);
}

void OldFile::write(const QString &path) const
{
    pxdoc_t *table = PX_new();
    auto *fields = static_cast<pxfield_t *>(table->malloc(table, sizeof(pxfield_t) * columns.size(), "fields"));
    int rowSize = 0;
    for (size_t i = 0; i < columns.size(); ++i) {
        const Kind &kind = kindOf(columns[i].type);
        fields[i] = {PX_strdup(table, encode(columns[i].name, CodePage::Cp852).constData()), kind.type,
                     kind.size > 0 ? kind.size : columns[i].size, 0};
        rowSize += fields[i].px_flen;
    }
    if (PX_create_file(table, fields, int(columns.size()), QFile::encodeName(path).constData(),
                       hasKeyFile ? pxfFileTypIndexDB : pxfFileTypNonIndexDB)
        < 0)
        throw std::runtime_error("no table was made");
    table->px_head->px_doscodepage = codePage;
    for (const QVariantList &row : rows) {
        QByteArray bytes(rowSize, '\0');
        int place = 0;
        for (size_t i = 0; i < columns.size(); place += fields[i++].px_flen)
            put(table, bytes.data() + place, fields[i].px_flen, columns[i].type, row.value(qsizetype(i)));
        PX_put_record(table, bytes.data());
    }
    if (hasKeyFile) {
        table->px_head->px_primarykeyfields = 1;
        writeKeyFile(table, path.chopped(2) + "PX");
    }
    PX_close(table);
    PX_delete(table);
}

static QByteArray number(quint64 value, int size)
{
    QByteArray bytes;
    for (int i = 0; i < size; ++i)
        bytes += char(value >> 8 * i);
    return bytes;
}

QByteArray oldPack(const QString &firm, const std::vector<std::pair<QByteArray, QByteArray>> &files,
                   const QByteArray &started)
{
    const auto line = [](const char *label, const QByteArray &value) {
        return QByteArray(label).rightJustified(11) + ": " + value.leftJustified(50, '\0') + "\r\n";
    };
    const auto head = [&](qsizetype size) {
        return line("Program", "LIDVAR").replace(0, 1, "\xFF") + line("Wersja", "2.05 (1)")
            + line("Firma", encodeWin1250(firm)) + line("Uzytkownik", "JAN") + line("Start", started)
            + line("Opis", "przed") + line("+", " zmian\xB9") + line("RPK Rozmiar", QByteArray::number(size))
            + QByteArray(39, '-').leftJustified(62, '\0') + "\r\n";
    };
    const qsizetype headSize = head(0).size();
    QByteArray pack = head(0);
    for (const auto &[name, contents] : files) {
        pack += char(name.size()) + name.leftJustified(12, 'x') + number(quint32(contents.size()), 4);
        for (qsizetype at = 0; at < contents.size(); at += 4096) {
            QByteArray block = contents.mid(at, 4096);
            const qsizetype size = block.size();
            block.replace("\x98", QByteArray("\x98\x98\0\1", 4));
            pack += number(quint32(size), 2) + number(quint32(block.size()), 2) + block;
        }
    }
    pack.replace(0, headSize, head(pack.size()));
    quint64 sum = 0;
    for (qsizetype i = 0; i < pack.size(); ++i)
        if (const auto byte = uchar(pack[i]); byte != 0)
            sum += byte + quint64(i + 1) / byte;
    return pack + number(sum, 8);
}
