#pragma once

// What the command line asks of systemd. The unit's file lies beside the program; systemd links it into its folders.
namespace ZQTVService {

bool Install(); // and start it; one that is installed already is only started
bool Start();   // false when it runs already
void Stop();    // waits until it has stopped, half a minute at most
void Delete();

} // namespace ZQTVService
