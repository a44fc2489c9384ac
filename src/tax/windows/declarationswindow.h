#pragma once

#include "edecl/filing.h"
#include "tax/windows/typedovermarks.h"
#include "ui/windows/tlprform.h"
#include <functional>

class QCheckBox;

/// The declarations of the working year, one row a month or quarter. Their data module makes the rows and reckons them;
/// here the user looks at them, beginning with the one he works in, completes and closes them, prints and sends them. A
/// row is closed after the one before it, and opened again after the one behind it, so that what one carries to the
/// next stays true.
///
/// The table has the columns "Rok", "Miesiac", "Closed", "FullReady" and "STATUS". A window names its settings as in
/// `TLPRForm` and its entry by `setPages`; from its constructor it calls `makeCommands` after its own first buttons.
class DeclarationsWindow : public TLPRForm {
    Q_OBJECT

public:
    explicit DeclarationsWindow(QWidget *parent = nullptr);

    static int year(); ///< whose declarations show: that in which the working period begins

    void ToggleClosed(); ///< "Zamknij deklarację", or "Otwórz deklarację"
    void toggleReady(); ///< "Gotowa do wysłania", of a closed row
    void PrnBtnClick() override;

protected:
    // --- What a window says of its rows. The table stands on the row that is meant
    virtual bool isQuarterly() const = 0;
    virtual bool isFiled() const { return true; } ///< it is handed in, not only reckoned
    /// The first month of the year, from 0, in which the firm was here: empty ones before it needn't be closed.
    virtual int firstMonth() const { return 0; }
    /// What speaks against closing, for the user to decide about all of it at once. Throws what forbids it.
    virtual QStringList doubtsBeforeClosing() { return {}; }
    /// Completes the row with what else changes; it is in edit and about to be stored.
    virtual void closedChanged(bool closed) { Q_UNUSED(closed) }
    /// The transfer that pays the row and hasn't left yet: "230,00, 31-01-2014".
    virtual QString waitingTransfer() const { return {}; }
    virtual bool isOutdated() const { return false; } ///< others have written in the books since it was reckoned
    virtual void reckonAnew() { } ///< for a row whose figures may be older than the books

    // --- Parts
    bool followBooks(); ///< before it is closed, printed or paid. Answers whether the current row has other amounts now
    void setPages(QTabWidget &pages); ///< the entry: under the period and the state of the declaration
    void makeCommands(); ///< the button that closes and opens
    /// Before the current row is sent: it must be closed, and marked as ready where the office wants that.
    void checkMaySend() const;
    /// Takes the e-declaration of the current row to the tax office: the one that is signed or on its way already, else
    /// a new one that `write` puts into a file. A correction takes the place of one that the office has confirmed.
    void fileDeclaration(EdekTyp type, bool correction, const std::function<void(const QString &file)> &write);
    std::unique_ptr<TypedOverMarks> Marks; ///< shown anew with every change of the row; a window may leave it out

    void FormShow() override;
    void MainPageChange() override;
    void followRow() override;
    void GridPopupMenuPopup() override;
    bool LGridKeyDown(QKeyEvent &key) override;
    bool PozycjaKeyDown(QKeyEvent &key) override;

private:
    bool closeKey(const QKeyEvent &key);
    bool hasAmounts() const; ///< the current row
    void checkOrder();
    QList<Currency> amounts() const;
    void refuseChangedMeanwhile();
    bool isUpToDate(bool closing);
    QString questionBeforeOpening() const;
    void store(const std::function<void()> &change);

    int m_year = 0; ///< shown
    QAction *m_close = nullptr;
    QCheckBox *m_ready = nullptr;
};
