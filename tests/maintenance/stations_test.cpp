// Several computers keep one ledger, and any of them may stop at any moment.

#include "support/agreeing_user.h"
#include "support/bookkeeper.h"
#include "support/booksfixture.h"
#include "support/process.h"
#include <thread>

namespace {

class Stations : public BooksTest { };

} // namespace

TEST_F(Stations, TheBooksAgreeWhoeverStops)
{
    const AgreeingUser agreeing;
    const QString folder = database().root(), firm = database().firmFolder();
    closeDatabase();
    const auto openBooks = [&] {
        openDatabase(folder);
        database().setDurable(false);
        openFirm(firm);
    };
    std::mt19937 random(2014);
    std::unique_ptr<OtherProcess> stations[4];
    for (int stops = 0; stops < 30; ++stops) {
        std::unique_ptr<OtherProcess> &station = stations[random() % std::size(stations)];
        station.reset(); // killed, whatever it does
        station = std::make_unique<OtherProcess>([&, seed = unsigned(random())](const OtherProcess::Line &) {
            openBooks();
            for (Bookkeeper bookkeeper(seed);;)
                bookkeeper.work();
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + random() % 200));
    }
    for (auto &station : stations)
        station.reset();

    openBooks();
    expectAgreement();
}
