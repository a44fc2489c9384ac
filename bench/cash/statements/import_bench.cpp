// Statements with 5,000 payments, read into the books of a firm that waits for 50,000.

#include "../../limits.h"
#include "base/files.h"
#include "cash/importcontractor.h"
#include "cash/statements/statementimport.h"
#include "contractors/kdm.h"
#include "core/session.h"
#include "ledger/dtmksiega.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "support/uncounted.h"
#include <QElapsedTimer>

namespace {

constexpr int contractors = 500, invoices = 50'000, payments = 5'000;

QString accountOf(int contractor)
{
    return "11102010680000" + QString::number(100000000000 + contractor);
}

struct WaitingFirm : StatementUser {
    WaitingFirm()
    {
        makeBooks(database(), {.contractors = contractors, .documents = invoices, .year = 2024});
        session().setFirm({1, "FIRMA", database().firmFolder()});
        database().exec(R"(UPDATE firm."PLATNOSC" SET "Paid"=NULL,"PaidWaluta"=NULL,"@IKP"=0,"Data"=NULL,"Rodzaj"=0,
                           "ToPayWaluta"="ToPay","ToPayKurs"=1,"@IWalutaToPay"=1)");
        storeUncounted(R"(UPDATE firm."KSIEGA" SET "@IFakt"="@I","Kurs"=1,"@IWaluta"=1)");
        for (int contractor = 1; contractor <= contractors; ++contractor)
            dataModule<TKDM>().addAccount(contractor, accountOf(contractor));
        SetImportContractor(1);
        storeUncounted(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","@IWaluta")
                          VALUES(77,1,'BANK','11102010680000111111111111',1))");
        storeUncounted(R"(INSERT INTO firm."KASA"("@I","Rodzaj","@IBankAcc","@IWaluta","Od","Do")
                          VALUES(9999,1,77,1,'2025-01-01T00:00:00','2025-01-31T23:59:00'))");
        dataModule<TdtmKsiega>();
    }
    bool agree(const StatementPlan &) override { return true; }
    Choice contractorOf(const StatementEntry &) override { return {}; }
    int unidentifiedContractor() override { return 1; }

    double secondsFor(const QString &system, const QByteArray &bytes, int toRead = payments)
    {
        const QString file = db.folder() + "/statement.txt";
        replaceFile(file, bytes);
        QElapsedTimer time;
        time.start();
        const ImportedPayments counts = importStatement(file, system, statementReport(9999), *this);
        return counts.read == toRead ? double(time.elapsed()) / 1000 : 1e9;
    }

    AgreeingUser user;
    OpenDatabase db;
};

} // namespace

/// Each payment is known by its account.
static void readStatement(benchmark::State &state)
{
    WaitingFirm firm;
    QByteArray file = ":20:250115\r\n:25:11102010680000111111111111\r\n:28C:15\r\n";
    for (int i = 0; i < payments; ++i)
        file += ":61:2501150115CN" + QByteArray::number(i + 1) + ",00NTRF\r\n:86:020<20FV " + QByteArray::number(i)
            + "<27FIRMA<38" + accountOf(i % contractors + 1).toLatin1() + "\r\n";
    file += ":62F:C250115PLN1,00\r\n";
    for (auto _ : state) {
        Limits::atMost(state, "seconds", firm.secondsFor("Multibank (MT940)", file), 10);
        Limits::atMost(state, "again_seconds", firm.secondsFor("Multibank (MT940)", file, 0), 1);
    }
}
BENCHMARK(readStatement)->Iterations(1)->Unit(benchmark::kSecond);

/// Each payment names its invoice and pays it.
static void payInvoices(benchmark::State &state)
{
    WaitingFirm firm;
    QByteArray file;
    const auto rows = database().select(
        R"(SELECT "@IDoc","ToPay" FROM firm."PLATNOSC" WHERE "@IDoc">0 AND "ToPay">0 ORDER BY "@I" LIMIT ?1)",
        {payments});
    for (const QVariantList &row : rows)
        file += "|P|,1,|15-01-2025|,,|BANK|,,,," + QByteArray::number(row[1].toDouble(), 'f', 2) + ",,,0,20250115,1,,"
            + row[0].toByteArray() + ",,,,|PLN|\r\n";
    for (auto _ : state)
        Limits::atMost(state, "seconds", firm.secondsFor("ProfiPIEK", file), 30);
}
BENCHMARK(payInvoices)->Iterations(1)->Unit(benchmark::kSecond);

int main(int count, char **arguments)
{
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
