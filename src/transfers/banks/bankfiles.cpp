#include "transfers/banks/bankfiles.h"

#include "base/files.h"
#include "base/text.h"
#include "transfers/accountforms.h"
#include "transfers/transferrules.h"
#include <QFileInfo>
#include <map>

namespace {

/// "/home/jan/Przelewy.txt" as what stands before and behind a number.
struct FileName {
    explicit FileName(const QString &path)
    {
        const QFileInfo info(path);
        folder = info.path() + '/';
        name = info.completeBaseName();
        extension = info.suffix().isEmpty() ? QString() : '.' + info.suffix();
    }
    QString beside(const QString &other) const { return folder + other + extension; }

    QString folder, name, extension;
};

QByteArray fileOf(const QStringList &lines, CodePage page)
{
    return lines.isEmpty() ? QByteArray() : encode(lines.join("\r\n") + "\r\n", page);
}

/// Some files don't tell which account pays: the user chooses it in the bank's program.
bool namesPayer(Row transfer, const BankSystem &system, const ExportOptions &options, const PayerData &payer)
{
    const auto line = [&] { return system.line(TransferExportRecord(transfer, 1, system, options, payer)); };
    const QString before = line();
    transfer.set("Nr rachunku zleceniodawcy", "12345678-9");
    return line() != before;
}

/// Why the system doesn't take the transfer; "" when it does.
QString refusal(const Row &transfer, const BankSystem &system, const ExportOptions &options, const PayerData &payer)
{
    const int kind = transfer["Rodzaj"].asInteger();
    const QString currency = transfer["Waluta"].asString();
    const int account = transfer["@IBankAccZlec"].asInteger();
    const auto own = std::ranges::find(payer.accounts, account, &PayerData::Account::id);
    if (account > 0 && own != payer.accounts.end() && own->system && *own->system != system.name)
        return own->system->isEmpty() ? "przelewy z tego rachunku są drukowane"
                                      : "przelewy z tego rachunku są eksportowane do systemu " + *own->system;
    if (kind < 0 || kind > 2)
        return "nieznany rodzaj przelewu";
    if (kind == TransferExportRecord::Zus && system.kinds != Kinds::All)
        return "ten system nie przyjmuje przelewów do ZUS";
    if (kind == TransferExportRecord::Tax && system.kinds == Kinds::OnlyOrdinary)
        return "ten system nie przyjmuje przelewów podatkowych";
    if (!system.namesCurrency && !currency.isEmpty() && currency != "PLN")
        return "ten system przyjmuje tylko przelewy w złotych";
    if (!transfer["Zus"].asBoolean() && transfer["Nr rachunku odbiorcy"].asString().isEmpty())
        return "nieokreślony numer rachunku odbiorcy";
    if (transfer["Nr rachunku zleceniodawcy"].asString().isEmpty() && namesPayer(transfer, system, options, payer))
        return "nieokreślony numer rachunku zleceniodawcy";
    if (transfer["Kwota"].asCurrency().rounded().sign() <= 0)
        return "kwota nie jest większa od zera";
    return {};
}

/// Deposit forms aren't for banks' programs, and nothing goes there twice.
bool isWaiting(const Row &transfer)
{
    return transfer["WP"].asString() == "P" && !transfer["Wyeksportowany"].asBoolean();
}

} // namespace

bool isTakenBy(const BankSystem &system, const Row &transfer, const ExportOptions &options, const PayerData &payer)
{
    return isWaiting(transfer) && refusal(asBanksTakeIt(transfer), system, options, payer).isEmpty();
}

BankFiles makeBankFiles(const QList<Row> &transfers, const BankSystem &system, const ExportOptions &options,
                        const PayerData &payer, const QString &path, const std::function<void()> &step)
{
    BankFiles result;
    const CodePage page = codePageOf(system, options);
    QStringList header, lines, contractors;
    std::map<QString, QStringList> byBank;
    int ordinal = 0;
    for (const Row &row : transfers) {
        if (step)
            step();
        const Row transfer = asBanksTakeIt(row);
        const TransferExportRecord record(transfer, ++ordinal, system, options, payer);
        if (ordinal == 1 && system.header)
            header << system.header(record);
        if (system.contractor)
            contractors << system.contractor(record);
        if (!isWaiting(transfer))
            continue;
        if (const QString reason = refusal(transfer, system, options, payer); !reason.isEmpty()) {
            result.leftOut << describedTransfer(transfer) + " - " + reason;
            continue;
        }
        lines << system.line(record);
        byBank[record.PayerBankNumber] << lines.last();
        result.written << transfer["@I"].asInteger();
    }

    const FileName name(path);
    const qsizetype count = DigitsOnly(options.text(Option::RowsPerFile)).toInt();
    result.numbered = count > 0;
    if (!result.numbered || lines.size() < count)
        result.files.push_back({path, fileOf(header + lines, page)});
    else
        for (qsizetype at = 0; at < lines.size(); at += count)
            result.files.push_back({name.beside(name.name + QString::number(at / count + 1)),
                                    fileOf(header + lines.mid(at, count), page)});
    if (const QVariant common = options.value(Option::CommonFile); common.isValid() && !common.toBool())
        for (const auto &[bank, ofBank] : byBank)
            if (bank.size() == 8)
                result.files.push_back({name.beside(bank), fileOf(ofBank, page)});
    if (system.contractor)
        result.files.push_back(
            {name.folder + "kontrahenci.txt", fileOf(QStringList("Kontrahenci|MAZOVIA") + contractors, page)});
    return result;
}

void storeBankFiles(const BankFiles &bankFiles, const QString &path)
{
    std::vector<std::unique_ptr<NewFile>> drafts;
    for (const BankFiles::File &file : bankFiles.files) {
        drafts.push_back(std::make_unique<NewFile>(findPath(file.path)));
        drafts.back()->put(file.contents);
    }
    for (const auto &draft : drafts)
        draft->takePlace();

    if (!bankFiles.numbered)
        return;
    // Parts of an earlier export would be sent again. They are numbered from 1 on: others that end with digits stay.
    const FileName name(path);
    const auto isWritten = [&](const QString &file) {
        return std::ranges::find(bankFiles.files, file, &BankFiles::File::path) != bankFiles.files.end();
    };
    if (!isWritten(path))
        QFile::remove(findPath(path));
    for (int part = 1;; ++part)
        if (const QString file = name.beside(name.name + QString::number(part));
            !isWritten(file) && !QFile::remove(findPath(file)))
            break;
}
