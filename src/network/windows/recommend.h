#pragma once

#include <QDialog>

class QLabel;
class QLineEdit;
class QPlainTextEdit;

/// Recommends the program to a friend by e-mail, which the online service sends.
class TfrmZnajomy : public QDialog {
    Q_OBJECT

public:
    explicit TfrmZnajomy(QWidget *parent = nullptr);

private:
    void readRecommendation();
    void send();

    QLabel *m_heading;
    QLineEdit *m_name;
    QLineEdit *m_email;
    QLineEdit *m_friend;
    QPlainTextEdit *m_text;
    QLabel *m_rules;
    bool m_promotion = false;
};
