#pragma once

#include <QString>

// Some work needs the database to itself: verification, archives, conversions. Every program at work in a database
// shares a lock on BIN/session.lock; whoever wants it alone takes it whole. It ends with its holder, however that ends.

/// At logon. Throws while another program has the database to itself.
void JoinDatabase();
void LeaveDatabase();

/// Takes the database for this program alone. False when others work in it; `refusal` then names them.
bool LockOutOthers(QString *refusal = nullptr);
void AllowLogins();

/// Sole use for its lifetime; throws the refusal when others work.
class SoleUse {
public:
    SoleUse();
    ~SoleUse() { AllowLogins(); }
    SoleUse(const SoleUse &) = delete;
    SoleUse &operator=(const SoleUse &) = delete;
};
