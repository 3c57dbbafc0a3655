// Sets the callbacks that download library files and send crash logs, since lower layers can't include the web client.
// Crash logs are sent only if the settings name a server for them.
#pragma once

void ConnectWebClient();
