#pragma once

#include <QFile>
#include <QStringList>
#include <vector>

double now(); ///< seconds, the same for all processes of this computer

/// A document as its user saw it when he pressed OK, or when he deleted it.
struct SeenDocument {
    int firm = 0;
    int entry = 0;
    QString number;
    QStringList positions; ///< their net amounts, sorted
    bool isDeleted = false;
};

/// What the user of one station was told, in a file outside the database: also what he heard just before a kill. Each
/// line is on the disk before the station goes on.
class Journal {
public:
    explicit Journal(const QString &file);

    int lines() const { return m_lines; } ///< when it was opened; more after each kill
    /// OK was pressed. The document carries the mark that this answers.
    QString tries(const SeenDocument &document);
    void isStored(const QString &mark) { write({"stored", time(), mark}); }
    void isRefused(const QString &mark) { write({"refused", time(), mark}); }
    void paid(int firm, int cashItem); ///< a receipt was written
    void told(const QString &text); ///< by a message
    void waited(const QString &click, double begun, double ended); ///< after each click

private:
    static QString time() { return QString::number(now(), 'f', 3); }
    void write(const QStringList &words, bool isDurable = true);

    QFile m_file;
    double m_starved = 0;
    int m_lines = 0;
    int m_marks = 0;
};

/// Such a file read back.
struct StationsStory {
    explicit StationsStory(const QString &file);

    struct Attempt {
        SeenDocument document;
        QString mark;
        double begun = 0;
        double ended = 0;
        enum { Unknown, Stored, Refused } outcome = Unknown; ///< as its user was told; unknown to one who was killed
    };
    struct Wait {
        QString click;
        double begun, ended;
        double starved; ///< of it, seconds in which other programs had this computer's processors
    };
    struct Told {
        QString text;
        double when;
    };
    std::vector<Attempt> attempts;
    std::vector<std::pair<int, int>> cashItems; ///< firm, "@I" in KP
    std::vector<Wait> waits;
    std::vector<Told> texts;
};
