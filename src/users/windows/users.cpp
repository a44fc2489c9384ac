#include "users/windows/users.h"

#include "core/messages.h"
#include "core/session.h"
#include "data/dm.h"
#include "engine/server/serverlogins.h"
#include "ui/controls/guarded.h"
#include "users/users.h"
#include "users/windows/passwordedit.h"
#include <QAction>
#include <QFormLayout>
#include <QMenu>
#include <QPushButton>

TUserF::TUserF(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("UserF");
    HelpTopic = "302";
    Table = &DM().UserT;
    IniSection = "User";
    NeedsFirm = false;
    DefaultSearchField = "Nazwa";
    LGrid->setColumns({{"Nazwa", 110}, {"Imię i nazwisko", 170}, {"Grupa", 130}, {"@InUse", 80, "Zalogowany"}});
    makeEntry();
    m_marks.setInterval(2000);
    connect(&m_marks, &QTimer::timeout, this, [this] {
        if (isAnswering(Table->database()))
            guarded([this] { refreshMarks(); });
    });
}

void TUserF::makeEntry()
{
    addFields(
        {{"&Nazwa", "Nazwa", "Identyfikator użytkownika (należy go każdorazowo wpisać przy wejściu do programu)"}});
    FirstEntryControl = entryFields().control("Nazwa");
    auto *password = new PasswordDBEdit(Source, "Haslo");
    password->setToolTip("Hasło zabezpieczjące dostęp");
    addControl("&Hasło", password);
    addFields({{"I&mię", "Imie"},
               {"Naz&wisko", "Nazwisko"},
               {"&Grupa praw dostępu", "Grupa"},
               {"Wymuszaj &zmianę hasła", "@PassChange"}});

    auto *session = new QGroupBox("Sesja");
    auto *rows = new QVBoxLayout(session);
    for (const EntryField &field : {EntryField{"Zalogowany", "@InUse"}, {"Żądanie zakończenia sesji", "@ForceEnd"}}) {
        QWidget *mark = entryFields().make(field);
        mark->setEnabled(false); // written by the programs at work
        rows->addWidget(mark);
    }
    m_disconnect = commandButton("O&dłącz", [this] { disconnectUser(); });
    m_disconnect->setObjectName("Odlacz");
    QSizePolicy room = m_disconnect->sizePolicy();
    room.setRetainSizeWhenHidden(true);
    m_disconnect->setSizePolicy(room);
    rows->addWidget(m_disconnect, 0, Qt::AlignLeft);
    addControl("", session);
}

void TUserF::FormShow()
{
    TLPRForm::FormShow();
    Table->Locate("@I", {CurrentUserNumber()});
    setWindowTitle("UŻYTKOWNICY - " + (*Table)["Nazwa"].asString());
    m_marks.start();
}

void TUserF::FormClose()
{
    m_marks.stop();
    TLPRForm::FormClose();
}

void TUserF::refreshMarks()
{
    if (Table->state() == DatasetState::Browse)
        Table->RefreshKeepPosition();
}

void TUserF::followRow()
{
    const QzTable &user = *Table;
    m_disconnect->setVisible(user["@I"].asInteger() != 1);
    m_disconnect->setEnabled(user["@I"].asInteger() != 1 && IsAdministrator() && !Table->isEditing()
                             && user["@InUse"].asBoolean() && !user["@ForceEnd"].asBoolean());
    entryFields().control("Grupa")->setEnabled(!user["@IRights"].readOnly);
    entryFields().control("@PassChange")->setEnabled(!user["@PassChange"].readOnly);
}

void TUserF::disconnectUser()
{
    const int user = (*Table)["@I"].asInteger();
    if (!userAgrees("Odłączyć użytkownika " + (*Table)["Nazwa"].asString() + "?"))
        return;
    refreshMarks();
    if ((*Table)["@I"].asInteger() == user && (*Table)["@InUse"].asBoolean())
        forceSessionEnd(user);
    refreshMarks();
}

void TUserF::GridPopupMenuPopup()
{
    TLPRForm::GridPopupMenuPopup();
    GridPopupMenu->addSeparator();
    QAction *end = GridPopupMenu->addAction("O&dłącz", this, [this] { guarded([this] { disconnectUser(); }); });
    end->setEnabled(m_disconnect->isEnabled());
    QAction *check = GridPopupMenu->addAction("Sprawdź czy na pewno podłączeni", this,
                                              [this] { guarded([this] { checkUsers(); }); });
    check->setToolTip("Sprawdza czy użytkownicy rzeczywiście pracują w programie");
    check->setEnabled(!Table->isEditing());
}

void TUserF::checkUsers()
{
    const int working = clearDeadMarks();
    Table->RefreshKeepPosition();
    InfoMsg("Sprawdzanie zakończone. Liczba użytkowników pracujących aktualnie w programie: " + QString::number(working)
            + ".");
}
