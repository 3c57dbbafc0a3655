// Builds and opens the addresses of the program's pages on the maker's web sites. The hosts are in the settings
// (section "ServiceHosts"). If a host is missing there, no page opens and nothing is sent.
#pragma once

#include <string>

enum class LMakerHost { Site, SecondSite, Help, Downloads };

// These return "" if the host isn't set up.
std::string BuildMakerUrl(LMakerHost host, const std::string& path);  // for example "/ru/index.html"
// "+ru/index" is on the main site; without a plus, the page is on the second site.
std::string BuildPageUrl(const std::string& path);
// A page of the installed manual, or of the help site if the manual doesn't have the topic. Never "".
std::string BuildHelpUrl(const std::string& topic);
// An article of the knowledge base. Until its host is set up, the manual answers most of the same questions.
std::string BuildArticleUrl(const std::string& number);
std::string BuildProductUrl();  // the program's home page
std::string BuildNewsletterUrl();

void OpenAddress(const std::string& address);  // opens the browser; for "", tells the user that the page isn't set up
// For addresses received over the network; opens nothing but web pages.
void OpenForeignAddress(const std::string& address);

void ConnectHelp();  // makes corelib/os/help.h open these pages
