// Reads damaged buffer files, one after the other. Each must be read or refused with an error for the user; whatever
// else happens ends the program. A file that did so is found again by its seed.

#include "engine/table.h"
#include "import/bufferfile/bufferfields.h"
#include "support/open_database.h"
#include <QCoreApplication>
#include <iostream>
#include <random>

namespace {

// Every input begins as a copy of this text. It has a quoted field with a separator and a doubled
// quote inside, a firm with an account and a contractor, a second firm with little but a name, and
// a closing \x1a.
const QByteArray sound =
    "v3.08\r\n*W\r\nNowak;Ewa;;;02-03-1970;5210001103;;paszport;\"a;\"\"b\"\"\";;Polska;\r\n*F\r\n"
    "Firma;a@$%b;634;123;Tak;Nie;Nie;01-01-2020;osoba fizyczna;\r\nR;Bank;12 34;;Tak;\r\n*K\r\n"
    "Klient;779;Tak;Nie;Tak;a@$%85-001 b;Niemcy;;;;14;Przelew;stali;zakup;;8;\r\n*F\r\nDruga;;;;\r\n"
    "*K\r\n*U\r\nNowak;Ewa;5210001103;;\r\nP;Firma;634;123;01-01-2020;;33.3333;\r\n\x1a";

// The generator is seeded with nothing but the seed, and each choice draws from it in turn. An
// added, dropped or reordered draw therefore gives a known seed another file.
class Damage {
public:
    explicit Damage(unsigned seed) : m_random(seed) { }

    QByteArray file()
    {
        QByteArray text = sound;
        for (int changes = below(8) + 1; changes > 0; --changes)
            change(text);
        return text;
    }
    // A limit of 0 yields 0, which keeps the modulo from dividing by zero once the text has been
    // cut down to nothing.
    int below(qsizetype limit) { return limit > 0 ? int(m_random() % std::size_t(limit)) : 0; }

private:
    void change(QByteArray &text)
    {
        // The zero byte is given with a length, since a plain literal would end at it and be
        // empty.
        static const QList<QByteArray> telling{";",
                                               "\"",
                                               "\"\"",
                                               "\r\n",
                                               "\n",
                                               "*F\n",
                                               "*K\n",
                                               "*U\n",
                                               "*W\n",
                                               "*",
                                               "P;",
                                               "R;",
                                               "@$%",
                                               QByteArray("\0", 1),
                                               "\x1a",
                                               "\xe5",
                                               "-99999999999999999999",
                                               "1e999",
                                               "nan",
                                               "31-02-0000",
                                               "\xff"};
        // The upper end is included, so a text of 10 bytes gives 0 to 10 and an insertion may also
        // append. Overwriting needs a byte to be there, hence its check.
        const int place = below(text.size() + 1);
        switch (below(5)) {
        case 0:
            text.insert(place, telling[below(telling.size())]);
            break;
        case 1:
            text.remove(place, below(40));
            break;
        case 2:
            if (place < text.size())
                text[place] = char(below(256));
            break;
        case 3:
            text.insert(place, text.mid(below(text.size()), below(200)));
            break;
        case 4:
            text.insert(place, QByteArray(below(5000), char(below(256))));
            break;
        }
    }

    std::mt19937 m_random;
};

/// Into a row that is never stored.
void readRecord(BufferKind kind, const char *table, const QList<BufferRecord> &records, BufferNames &names)
{
    if (records.isEmpty())
        return;
    Table row(database(), table);
    row.open();
    row.append();
    // Runs on an exception too, so a refused record leaves no half-filled row behind.
    const auto forgotten = qScopeGuard([&] { row.cancel(); });
    readBufferRecord(kind, records.last().fields, row, names);
}

bool isRead(const QByteArray &text, CodePage page, BufferNames &names)
{
    // Only Error counts as a refusal. Any other exception passes through to main, which doesn't
    // catch it.
    try {
        const BufferFile file = BufferFile::parse(text, page);
        readRecord(BufferKind::Owner, "OWNERS", file.owners, names);
        for (const BufferFile::Firm &firm : file.firms) {
            readRecord(BufferKind::Firm, "FIRM", {firm.firm}, names);
            readRecord(BufferKind::BankAccount, "BANKACC", firm.accounts, names);
            readRecord(BufferKind::Contractor, "KONTRAH", firm.contractors, names);
        }
        return true;
    } catch (const Error &) {
        return false;
    }
}

} // namespace

// The arguments are the number of files and the first seed: "1 4711" repeats just the file of seed
// 4711.
int main(int argc, char **argv)
{
    const QCoreApplication app(argc, argv);
    const OpenDatabase open;
    const int inputs = argc > 1 ? std::atoi(argv[1]) : 100'000;
    const unsigned first = argc > 2 ? unsigned(std::atoi(argv[2])) : 1;
    BufferNames names(database(), database().firmFolder(), database().firmFolder());
    int read = 0;
    for (unsigned seed = first; seed < first + unsigned(inputs); ++seed) {
        // The flush gets the number out before a crash; the guilty seed then lies within the
        // thousand that starts there.
        if (seed % 1000 == 0)
            std::cout << seed << std::endl;
        // The code page follows from the seed as well, so repeating a seed repeats the whole case.
        read += isRead(Damage(seed).file(), seed % 2 == 0 ? CodePage::Win1250 : CodePage::Cp852, names);
    }
    std::cout << inputs << " files, " << read << " of them read" << std::endl;
}
