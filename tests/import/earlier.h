/*
 * Builds a small installation in a folder for the import tests, and turns a folder's contents into
 * text that can be compared. The constructor lays out the databases first, then writes the user,
 * the firm and the program's name and version. addFirm copies the firm made there, so it builds on
 * that step, and statements go straight into the SQLite files.
 */
#pragma once

#include "base/files.h"
#include "base/inistore.h"
#include "engine/files/fileconnection.h"
#include "support/database.h"
#include <QCryptographicHash>
#include <QDirIterator>

/// An earlier installation on the disk, with the user ADMIN and the firm "STARA" in DANE.1.
class Earlier {
public:
    explicit Earlier(const QString &where, const QString &version = "2.95", const QString &program = "Lidvar")
        : folder(where)
    {
        makeDatabase(folder);
        exec("BIN",
             {R"(INSERT INTO USERS("@I",Nazwa) VALUES(1,'ADMIN'))",
              R"(INSERT INTO FIRM("@I",Nazwa,Katalog,RodzajPodatnika,Ksiegowosc) VALUES(1,'STARA','DANE.1',0,0))"});
        set("BIN/program.ini", "Ogólne", "Nazwa programu", program);
        set("BIN/program.ini", "Ogólne", "Wersja", version);
    }

    QString tables(const QString &name) const { return folder + '/' + name + "/lidvar.db"; }
    /// Past the engine, which would bring the tables up to date.
    void exec(const QString &name, const QStringList &statements) const
    {
        FileConnection file(tables(name));
        // SQLite doesn't wait for the disk then, which is faster; only a crash of the system could
        // cost these rows.
        file.exec("PRAGMA synchronous=OFF");
        for (const QString &sql : statements)
            file.exec(sql);
    }
    void addFirm(int number, const QString &name) const
    {
        const QString own = "DANE." + QString::number(number);
        // The new firm starts with whatever DANE.1 holds at this moment: number 2 becomes DANE.2
        // with the same rows.
        replaceFile(tables(own), readFile(tables("DANE.1")));
        exec("BIN",
             {QString(R"(INSERT INTO FIRM("@I",Nazwa,Katalog,RodzajPodatnika,Ksiegowosc) VALUES(%1,'%2','%3',0,0))")
                  .arg(QString::number(number), name, own)});
    }
    void set(const QString &file, const QString &section, const QString &key, const QString &value) const
    {
        IniStore(folder + '/' + file).write(section, key, value);
    }

    const QString folder;
};

/// Everything below a folder, with a checksum of each file: a line each.
inline QString contentsOf(const QString &folder)
{
    QStringList lines;
    for (QDirIterator all(folder, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         all.hasNext();) {
        const QFileInfo entry(all.next());
        // A folder has no bytes of its own, so it gets the checksum of nothing and is still listed
        // by its path.
        const QByteArray bytes = entry.isFile() ? readFile(entry.filePath()) : QByteArray();
        lines << entry.filePath() + ' '
                + QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex());
    }
    // QDirIterator promises no order; sorted lines make equal contents equal texts.
    lines.sort();
    return lines.join('\n');
}
