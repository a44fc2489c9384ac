#pragma once

#include <QDialog>
#include <functional>
#include <optional>

class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;

/// A dialog that moves rows between a table and a file: the file's name, "&Start", "&Przerwij", "&Zakończ" and a bar
/// that shows how far it is. While the work runs it can only be broken.
class FileTransferDialog : public QDialog {
    Q_OBJECT

public:
    enum class File { Read, Write };

    /// `filter` is that of the file dialog; `work` names the work beside the bar: "Export:".
    FileTransferDialog(const QString &caption, File file, const QString &filter, const QString &work, QWidget *parent);

    QString fileName() const; ///< without quotes around it
    void setFileName(const QString &name);
    void reject() override; ///< breaks the work while it runs

protected:
    virtual void transfer() = 0; ///< what "&Start" does
    /// Runs the work: the dialog closes after it and tells `done`; an error is told behind `failed`, and it stays.
    void run(const std::function<void()> &work, const QString &done, const QString &failed);
    /// The same for a dialog that tells the end itself. Answers what went wrong: nothing when all is done, "" when the
    /// user gave up or was told already.
    std::optional<QString> attempt(const std::function<void()> &work);
    /// As `run` for a file that is written: it is replaced whole, or stays as it was.
    void writeFile(const std::function<QByteArray()> &contents);
    /// To be called after every row. Throws `broken` once the user broke the work.
    void step(int row, int rows, const QString &broken);
    bool goOn(int row, int rows); ///< the same for work that ends by itself: false once the user broke it
    virtual bool mayBreak() { return true; } ///< asked first: a dialog may ask the user
    bool wasBroken() const { return m_broken; } ///< the work that ran last

    void setSettings(QWidget *settings); ///< under the file's name; to be called once, by the constructor
    QPushButton *addButton(const QString &text, const std::function<void()> &click); ///< behind the usual ones
    QWidget *settings() const { return m_settings; }
    void showWork(const QString &text); ///< beside the bar
    void setFileLabel(const QString &text); ///< in place of "Plik źródłowy:"
    QLineEdit *const FilenameEdit;

private:
    void browse(File file, const QString &filter);
    void setRunning(bool running);

    QString m_work;
    QWidget *m_settings = nullptr;
    QPushButton *m_start = nullptr;
    QPushButton *m_break = nullptr;
    QList<QPushButton *> m_buttons; ///< all of them
    QLabel *m_fileLabel;
    QProgressBar *m_bar;
    QLabel *m_label;
    bool m_running = false;
    bool m_broken = false;
};
