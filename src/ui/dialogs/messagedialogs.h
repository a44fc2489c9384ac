#pragma once

#include "core/messages.h"
#include <QDialog>
#include <QStyle>

class QCheckBox;
class QGridLayout;
class QHBoxLayout;
class QLabel;
class QPlainTextEdit;
class QPushButton;

/// A message beside an icon, wrapped at half the width of the screen, over a row of buttons. As wide and high as its
/// contents. A letter presses the button that underlines it, without Alt, as in all questions.
class IconDialog : public QDialog {
public:
    IconDialog(const QString &caption, const QString &text, QWidget *parent);
    void setIcon(QStyle::StandardPixmap icon);

protected:
    QPushButton *addButton(const QString &text, int result);
    void keyPressEvent(QKeyEvent *event) override;

    QGridLayout *m_layout; ///< icon and text in row 0, buttons in row 2
    QHBoxLayout *m_buttons;

private:
    QLabel *m_icon;
};

/// An error or a warning with details that the user can unfold.
class TDetailErrF : public IconDialog {
public:
    TDetailErrF(const QString &text, const QString &details, bool warning, QWidget *parent = nullptr);
    QPushButton *const DetailsBtn;
    QPlainTextEdit *const Memo;

private:
    void toggleDetails();
};

/// A question about a list that may be longer than the screen. Enter and Esc answer "Nie".
class ListQuestion : public IconDialog {
public:
    ListQuestion(const QString &text, const QString &list, QWidget *parent = nullptr);
    bool Execute() { return exec() == int(Answer::Yes); }
};

/// A message that the user can switch off.
class TCondWarnF : public IconDialog {
public:
    TCondWarnF(const QString &text, CondKind kind, QWidget *parent = nullptr);
    CondReply Execute();
    QCheckBox *const CheckBox;

private:
    CondKind m_kind;
};
