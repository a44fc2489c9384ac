#pragma once

class CurrentEntry;

void checkRateKnown(const CurrentEntry &entry); ///< throws where a foreign amount can't be reckoned in zł
void askAboutFarRates(const CurrentEntry &entry); ///< that were typed, and are far from those of other days
