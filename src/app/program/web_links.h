// The program's pages on the web sites of its maker. Where these are, the settings say (section "ServiceHosts"); until
// they do, no page opens and nothing is sent.
#pragma once

#include <string>

enum class LMakerHost { Site, SecondSite, Help, Downloads };

// Addresses; "" while their host isn't set up.
std::string BuildMakerUrl(LMakerHost host, const std::string& path);  // path: "/ru/index.html"
std::string BuildPageUrl(const std::string& path);   // "+ru/index": on the main site; without a plus, on the second one
std::string BuildHelpUrl(const std::string& topic);  // in the manual that came with the program, or on the web
std::string BuildProductUrl();                       // the program's home page
std::string BuildNewsletterUrl();

void OpenAddress(const std::string& address);         // in the browser; for "" it tells the user that it isn't set up
void OpenForeignAddress(const std::string& address);  // that came over the net: only if it is a page on the web

void ConnectHelp();  // from now on corelib/os/help.h opens its pages this way
