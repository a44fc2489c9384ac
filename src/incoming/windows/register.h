#pragma once

class WindowRegistry;

void registerIncomingWindows(WindowRegistry &windows);
