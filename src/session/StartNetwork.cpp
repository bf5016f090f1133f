#include "session/StartNetwork.h"

namespace lumora {

void StartNetwork::StartServer(int) {}
void StartNetwork::StopServer() {}
void StartNetwork::ConnectToServer(std::string_view) {}
void StartNetwork::DisconnectFromServer() {}
std::string StartNetwork::ValidateAddress(std::string_view address) { return std::string(address); }

} // namespace lumora
