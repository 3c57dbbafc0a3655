// Opens help pages: topics of the manual, articles of the knowledge base and pages of the web site. They do nothing
// until an opener is set when the program starts.
#pragma once

#include <functional>
#include <string>

enum class LHelpPage { Topic, Article, Site };
void SetHelpOpener(std::function<void(LHelpPage kind, const std::string& name)> opener);

void OpenHelpTopic(const std::string& topic);
void OpenKnowledgeBaseArticle(int number);
void OpenPage(const std::string& path);
