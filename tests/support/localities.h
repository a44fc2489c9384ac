#pragma once

#include "base/files.h"
#include "core/opendatabase.h"
#include "support/server.h"
#include <QTemporaryDir>

/// Writes a file of a pre-filled dictionary into the open database, "MSC" gives PreMSC.csv, or among the documents of
/// who works on a server. Answers its path.
inline QString prefill(const QString &table, const QByteArray &lines)
{
    static const QTemporaryDir home;
    if (areTestsOnServer())
        qputenv("HOME", home.path().toUtf8());
    const QString file = (areTestsOnServer() ? home.path() : database().root()) + "/PREFILES/Pre" + table + ".csv";
    replaceFile(file, lines);
    return file;
}

/// Made-up places: 1 and 2 are both "Wólka", in łódzkie and in zachodnio-pomorskie; 3, "Żabno", has no voivodeship.
inline void prefillLocalities()
{
    prefill("MSC", "@I;NMSC;IGMN\n1;Wólka;1001012\n2;Wólka;3201012\n3;Żabno;9901012\n");
    prefill("GMN", "IGMN;IPOW;NGMN\n1001012;1001;Dolna\n3201012;3201;Górna\n9901012;9901;Obca\n");
    prefill("POW", "IPOW;IWOJ;NPOW\n1001;10;dolny\n3201;32;górny\n9901;99;obcy\n");
}
