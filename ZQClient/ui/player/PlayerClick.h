#pragma once

// Tells the operator that the viewer clicked a button of the player.
void SendPlayerClick(const char* button, const char* module);
