#include "engine/files/filepages.h"

#include "engine/database_p.h"
#include <QStringDecoder>
#include <bit>

namespace {

constexpr int headSize = 100;
constexpr qint64 usualPageSize = 4096;
constexpr int branchPage = 5;
constexpr int leafPage = 13;

/// What is being read makes no sense.
struct Damaged { };

/// Numbers and runs of bytes, one after another; throws `Damaged` beyond the end.
class Reader {
public:
    explicit Reader(QByteArrayView bytes, qint64 from = 0) : m_bytes(bytes) { take(from); }

    QByteArrayView take(qint64 count)
    {
        if (count < 0 || count > m_bytes.size() - m_place)
            throw Damaged();
        m_place += count;
        return m_bytes.sliced(m_place - count, count);
    }
    qint64 number(int size) ///< without a sign, unless it has eight bytes
    {
        quint64 value = 0;
        for (const char byte : take(size))
            value = value << 8 | quint8(byte);
        return qint64(value);
    }
    qint64 varint()
    {
        quint64 value = 0;
        for (int i = 0; i < 8; ++i) {
            const auto byte = quint64(number(1));
            value = value << 7 | (byte & 0x7F);
            if (byte < 0x80)
                return qint64(value);
        }
        return qint64(value << 8 | quint64(number(1)));
    }
    qsizetype place() const { return m_place; }

private:
    QByteArrayView m_bytes;
    qsizetype m_place = 0;
};

QVariant readStored(Reader &body, qint64 type)
{
    if (type == 0)
        return {};
    if (type >= 1 && type <= 6) {
        const int size = type <= 4 ? int(type) : type == 5 ? 6 : 8;
        const int unused = 64 - 8 * size;
        return body.number(size) << unused >> unused; // brings the sign
    }
    if (type == 7)
        return std::bit_cast<double>(body.number(8));
    if (type == 8 || type == 9)
        return type - 8;
    if (type < 12)
        throw Damaged();
    const QByteArrayView bytes = body.take((type - 12) / 2);
    if (type % 2 == 0)
        return bytes.toByteArray();
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    if (utf8.hasError())
        throw Damaged();
    return text;
}

/// A record is the list of its values' types, then the values.
QVariantList readRecord(QByteArrayView record)
{
    Reader types(record);
    const qint64 typesEnd = types.varint();
    Reader body(record, typesEnd);
    QVariantList values;
    while (types.place() < typesEnd)
        values.append(readStored(body, types.varint()));
    if (values.isEmpty() || types.place() != typesEnd || body.place() != record.size())
        throw Damaged();
    return values;
}

/// The bytes in the gaps between the cells of a page.
qsizetype sizeOfGaps(QByteArrayView page, qint64 first)
{
    qsizetype size = 0;
    for (qint64 place = first; place != 0;) {
        Reader gap(page, place);
        const qint64 next = gap.number(2);
        size += gap.number(2);
        if (next != 0 && next <= place)
            throw Damaged();
        place = next;
    }
    return size;
}

} // namespace

FilePages::FilePages(QByteArray bytes) : m_bytes(std::move(bytes))
{
    // The head's word holds only where the first page is of that size: a garbled one would cost every row.
    const qint64 told = hasHead() ? Reader(m_bytes, 16).number(2) : 0;
    for (const qint64 size : {told >= 512 ? told : usualPageSize, usualPageSize}) {
        m_pageSize = size;
        m_reached.resize(size_t((m_bytes.size() + size - 1) / size + 1));
        if (const std::optional<Page> first = parse(1); first && first->whole)
            break;
    }
    m_free = freePages();
}

bool FilePages::hasHead() const
{
    return m_bytes.size() >= headSize && m_bytes.startsWith("SQLite format 3");
}

int FilePages::userVersion() const
{
    const qint64 version = hasHead() ? Reader(m_bytes, 60).number(4) : 0;
    return isVersion(version) ? int(version) : 0;
}

QByteArrayView FilePages::bytesOf(qint64 page) const
{
    if (page < 1 || page >= qint64(m_reached.size()))
        return {};
    const QByteArrayView rest = QByteArrayView(m_bytes).sliced((page - 1) * m_pageSize);
    return rest.first(std::min(rest.size(), m_pageSize)); // a file that was cut may end in a part of one
}

/// What stands in them was deleted, or never committed. None when their list is damaged.
QSet<qint64> FilePages::freePages() const
{
    QSet<qint64> free;
    try {
        for (qint64 list = hasHead() ? Reader(m_bytes, 32).number(4) : 0; list != 0 && !free.contains(list);) {
            Reader page(bytesOf(list));
            free.insert(std::exchange(list, page.number(4)));
            for (qint64 count = page.number(4); count > 0; --count)
                free.insert(page.number(4));
        }
    } catch (const Damaged &) {
        return {};
    }
    return free;
}

/// Adds the cell to the page; answers its size.
qsizetype FilePages::parseCell(QByteArrayView bytes, Page &page) const
{
    Reader cell(bytes);
    if (!page.leaf) {
        const qint64 below = cell.number(4);
        page.rows.append(Row{cell.varint(), {}});
        page.below.append(below);
        return cell.place();
    }
    const qint64 size = cell.varint();
    const qint64 key = cell.varint();
    if (size < 0 || size > m_bytes.size())
        throw Damaged();
    qint64 here = size; // a long record goes on in a chain of pages
    if (const qint64 most = m_pageSize - 35; size > most) {
        const qint64 least = (m_pageSize - 12) * 32 / 255 - 23;
        here = least + (size - least) % (m_pageSize - 4);
        here = here <= most ? here : least;
    }
    QByteArray record = cell.take(here).toByteArray();
    qint64 next = here < size ? cell.number(4) : 0;
    while (record.size() < size) {
        Reader chained(bytesOf(next));
        next = chained.number(4);
        record += chained.take(std::min<qint64>(size - record.size(), m_pageSize - 4));
    }
    if (next != 0)
        throw Damaged();
    page.rows.append(Row{key, readRecord(record)});
    return std::max<qsizetype>(cell.place(), 4);
}

/// Nothing when that is no page of a table.
std::optional<FilePages::Page> FilePages::parse(qint64 number) const
{
    const QByteArrayView bytes = bytesOf(number);
    Page page;
    try {
        Reader head(bytes, number == 1 ? headSize : 0);
        const qint64 type = head.number(1);
        if (type != leafPage && type != branchPage)
            return {};
        page.leaf = type == leafPage;
        const qint64 firstGap = head.number(2);
        const qint64 cells = head.number(2);
        qint64 used = head.number(2); // up to the first cell
        used += head.number(1); // in gaps too small to be listed
        const qint64 last = page.leaf ? 0 : head.number(4);
        for (qint64 i = 0; i < cells; ++i) {
            const qint64 place = head.number(2);
            try {
                if (place < head.place() || place >= bytes.size())
                    throw Damaged();
                used += parseCell(bytes.sliced(place), page);
            } catch (const Damaged &) {
                page.whole = false;
            }
        }
        if (!page.leaf)
            page.below.append(last);
        page.whole &= used + sizeOfGaps(bytes, firstGap) == m_pageSize; // else cells are missing from its list
    } catch (const Damaged &) {
        page.whole = false;
    }
    return page;
}

bool FilePages::readTable(qint64 top, const std::function<void(const Rows &)> &take)
{
    return readBranch(top, INT64_MIN, INT64_MAX, 0, take);
}

bool FilePages::readBranch(qint64 number, qint64 above, qint64 upTo, int depth,
                           const std::function<void(const Rows &)> &take)
{
    constexpr int deepest = 20; // SQLite's own limit
    std::optional<Page> page = parse(number);
    if (!page || depth > deepest || bytesOf(number).isEmpty() || m_reached[size_t(number)])
        return false;
    const auto strangers = page->rows.removeIf([&](const Row &row) { return row.key <= above || row.key > upTo; });
    if (strangers > 0 && page->leaf && page->rows.isEmpty())
        return false; // the way led to a page from elsewhere
    m_reached[size_t(number)] = true;
    const bool sound = page->whole && strangers == 0;
    if (page->leaf)
        take(page->rows);
    bool whole = sound;
    for (qsizetype i = 0; i < page->below.size(); ++i) { // the keys of a damaged page limit nothing
        const qint64 from = sound && i > 0 ? page->rows[i - 1].key : above;
        const qint64 to = sound && i < page->rows.size() ? page->rows[i].key : upTo;
        whole &= readBranch(page->below[i], from, to, depth + 1, take);
    }
    return whole;
}

void FilePages::readStrays(const std::function<bool(const Rows &)> &take)
{
    for (size_t number = 1; number < m_reached.size(); ++number) {
        if (m_reached[number] || m_free.contains(qint64(number)))
            continue;
        if (const std::optional<Page> page = parse(qint64(number)); page && page->leaf && !page->rows.isEmpty())
            m_reached[number] = take(page->rows);
    }
}
