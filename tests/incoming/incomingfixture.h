#pragma once

#include "base/files.h"
#include "incoming/documentimport.h"
#include "support/booksfixture.h"

/// A firm with books of 2024 and two contractors. Documents say whether they are paid.
struct IncomingTest : BooksTest {
    IncomingTest()
    {
        WorkDates dates;
        dates.date = QDate(2024, 5, 15);
        dates.periodBegin = QDate(2024, 1, 1);
        dates.periodEnd = QDate(2024, 12, 31);
        session().setDates(dates);
        storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Nip","Nip1","Uwagi","Kraj")
                          VALUES(21,'ŻÓŁĆ','5210000109','5210000109','stały odbiorca',0),
                                (22,'Młyn Gąska','5540000207','5540000207',NULL,0))");
    }

    QString fileOf(const QByteArray &content, const QString &name = "import.txt") const
    {
        const QString file = db.folder() + '/' + name;
        replaceFile(file, content);
        return file;
    }
    /// Imports it as the window does; what became of each document is in `intake.results`.
    void read(const QByteArray &content) { intake.run(fileOf(content)); }

    DocumentImport intake;
};
