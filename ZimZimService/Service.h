#pragma once

// The service at work: it tells systemd its states and serves every client of its socket on a thread of its own.
//
// The socket is /run/vemo/zqtv-vemoclient-pc-srv (SOCK_SEQPACKET), open to every user of the machine. A request is one
// message of UTF-16LE text, and so is its reply; Requests.h says which there are.
namespace ZQTVService {

// Returns when the service has stopped. False when it was not systemd that started the program.
bool Run();

} // namespace ZQTVService
