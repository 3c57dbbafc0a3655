/*
 * Holds two fixed tables, one of programs and one of tasks that can be done with them, and gives
 * read access to both. A task refers to its program by name, and FindSuiteProgram turns that name
 * into a row of the first table. The suite's other code builds its tabs, program lists and
 * suggestions from these rows and keeps pointers to them instead of copies. That works because
 * both tables are constants that last as long as the program runs.
 */
#include "app/suite/catalogue.h"

#include <algorithm>

#include "corelib/text/strings.h"

namespace {

// The name is the key that tasks use, so a changed name must be changed in the tasks as well. The
// page must end with a slash, because the launcher appends index.html to it directly:
// "+clipvane/ru/" becomes /clipvane/ru/index.html on the second site, and "sonvelt/ru/" becomes
// /sonvelt/ru/index.html on the main one. The position in this table doesn't decide the order on
// screen. Diktavo with 65 is shown before Recordune with 60 if both or neither are installed,
// although it stands below it here. Programs with 0 follow those with a number and are sorted by
// title.
constexpr LSuiteProgram kPrograms[] = {
    {"Morvane", "Morvane редактор анимации", "+animation/ru/", 0, "Анимация фигур, текста, фотографий и видео."},
    {"Clipvane", "Clipvane видеоредактор", "+clipvane/ru/", 100,
     "Монтаж видео на нескольких дорожках, переходы, титры и эффекты."},
    {"Sonvelt", "Sonvelt звуковой редактор", "sonvelt/ru/", 95,
     "Запись и обработка звука: обрезка, очистка от шума, эффекты."},
    {"Pictavo", "Pictavo программа для рисования", "+pictavo/ru/", 90,
     "Рисунки, логотипы и иллюстрации из кривых, которые не теряют четкости."},
    {"Fotarelle", "Fotarelle фоторедактор", "+fotarelle/ru/", 85,
     "Исправление цвета, кадрирование, ретушь и коллажи из фотографий."},
    {"Vidomorf", "Vidomorf конвертер видео", "+vidomorf/ru/", 80,
     "Преобразование фильмов для телефонов, телевизоров и веб-страниц."},
    {"Skrinavo", "Skrinavo запись экрана", "+skrinavo/ru/", 75,
     "Запись окна или всего экрана вместе с голосом для уроков и презентаций."},
    {"Labelune", "Labelune дизайнер обложек", "labelune/ru/", 0, "Этикетки и обложки для дисков, готовые к печати."},
    {"Multravo", "Multravo студия звукозаписи", "multravo/ru/", 70,
     "Сведение музыки, голоса и инструментов на любом числе дорожек."},
    {"Beatorel", "Beatorel диджейский пульт", "beatorel/ru/", 0,
     "Плавные переходы между песнями и эффекты во время вечеринки."},
    {"Recordune", "Recordune запись звука", "recordune/ru/", 60,
     "Запись с микрофона или линейного входа одной кнопкой."},
    {"Strimvelt", "Strimvelt запись радио", "strimvelt/ru/", 0,
     "Прослушивание и запись передач интернет-радио по расписанию."},
    {"Tonvara", "Tonvara генератор тонов", "tonvara/ru/", 0,
     "Синусоиды, шумы и качающиеся частоты для проверки звуковой техники."},
    {"Diktavo", "Diktavo диктофон", "diktavo/ru/", 65,
     "Надиктовка писем и отчетов с отправкой тому, кто их напечатает."},
    {"Skribelt", "Skribelt расшифровка записей", "skribelt/ru/", 55,
     "Проигрыватель с педалью и горячими клавишами для тех, кто печатает со слуха."},
    {"Fonelark", "Fonelark автоответчик", "fonelark/ru/", 0, "Отвечает на звонки и сохраняет сообщения."},
    {"Fakturel", "Fakturel счета и накладные", "fakturel/ru/", 50,
     "Счета, предложения и напоминания об оплате для небольших фирм."},
    {"Skladovo", "Skladovo учет товаров", "skladovo/ru/", 45, "Остатки на складах, заказы и поставщики."},
    {"Kassarel", "Kassarel касса", "kassarel/ru/", 0, "Продажи, чеки и отчеты для магазина или кафе."},
    {"Rasplano", "Rasplano планировщик маршрутов", "rasplano/ru/", 0,
     "Кратчайший путь для поездки с многими остановками."},
    {"Kontarel", "Kontarel бухгалтерия", "kontarel/ru/", 0, "Доходы, расходы и отчеты для владельца фирмы."},
    {"Kamerune", "Kamerune видеонаблюдение", "kamerune/ru/", 0, "Запись с камер, когда перед ними что-то движется."},
    {"Diskavelt", "Diskavelt запись дисков", "+diskavelt/ru/", 40, "Музыкальные диски, диски с данными и фильмами."},
    {"Slidovane", "Slidovane слайд-шоу", "+slidovane/ru/", 35, "Показ фотографий с музыкой, титрами и переходами."},
    {"Ikonavo", "Ikonavo редактор иконок", "ikonavo/ru/", 0, "Значки для программ и веб-страниц во всех размерах."},
    {"Kolajune", "Kolajune фотомозаика", "kolajune/ru/", 0, "Картина из сотен маленьких фотографий."},
    {"Arhivelt", "Arhivelt архиватор", "arhivelt/ru/", 30, "Сжатие файлов и распаковка архивов всех видов."},
    {"Kopivane", "Kopivane резервные копии", "kopivane/ru/", 0, "Копирование важных папок на другой диск или сервер."},
    {"Klavishto", "Klavishto клавиатурный тренажер", "klavishto/ru/", 0, "Уроки и игры для быстрой печати вслепую."},
    {"Shifravo", "Shifravo шифрование файлов", "shifravo/ru/", 0, "Защита файлов паролем перед отправкой."},
    {"Audimorf", "Audimorf конвертер аудио", "audimorf/ru/", 25,
     "Преобразование музыки и записей между форматами целыми папками."},
    {"Fotomorf", "Fotomorf конвертер изображений", "fotomorf/ru/", 20,
     "Формат, размер и поворот сотен фотографий за один раз."},
    {"Dokumorf", "Dokumorf конвертер документов", "dokumorf/ru/", 0, "Документы, книги и PDF из одного вида в другой."},
};

// Categories are compared by their text, which is also the title of the tab and the value saved as
// the last selected tab. After a change of wording, a saved value no longer matches and the
// launcher falls back to the first tab. The command for the other programs passes "Видео" as a
// literal, which must stay equal to the text here.
constexpr char kPopular[] = "Популярные", kAudio[] = "Аудио", kDictation[] = "Надиктовка", kBusiness[] = "Бизнес",
               kVideo[] = "Видео", kGraphics[] = "Графика", kUtilities[] = "Утилиты", kConverters[] = "Конвертеры";

// The first row of each category decides where its tab stands, so the popular tasks come first and
// the converters last. A program may appear several times in a category: the two audio rows of
// Sonvelt become one entry with two tasks. It may also appear in several categories, as Diskavelt
// does in four. A row whose program name isn't in the table above still counts as a task, but
// ListSuitePrograms makes no entry for it, so a misspelt name vanishes from the launcher without
// an error.
constexpr LSuiteTask kTasks[] = {
    {kPopular, "Clipvane", "Смонтировать фильм"},
    {kPopular, "Sonvelt", "Обработать звуковой файл"},
    {kPopular, "Fotarelle", "Исправить фотографию"},
    {kPopular, "Pictavo", "Нарисовать логотип"},
    {kPopular, "Vidomorf", "Преобразовать видео"},
    {kPopular, "Skrinavo", "Записать экран"},
    {kPopular, "Diskavelt", "Записать диск"},
    {kPopular, "Morvane", "Создать анимацию"},

    {kAudio, "Sonvelt", "Убрать шум из записи"},
    {kAudio, "Sonvelt", "Вырезать часть песни"},
    {kAudio, "Multravo", "Свести несколько дорожек"},
    {kAudio, "Recordune", "Записать звук с микрофона"},
    {kAudio, "Beatorel", "Провести вечеринку"},
    {kAudio, "Strimvelt", "Записать интернет-радио"},
    {kAudio, "Tonvara", "Проверить колонки"},
    {kAudio, "Audimorf", "Преобразовать музыку"},
    {kAudio, "Diskavelt", "Записать музыкальный диск"},

    {kDictation, "Diktavo", "Надиктовать письмо"},
    {kDictation, "Diktavo", "Отправить запись на расшифровку"},
    {kDictation, "Skribelt", "Напечатать текст со слуха"},
    {kDictation, "Recordune", "Записать совещание"},
    {kDictation, "Fonelark", "Принимать голосовые сообщения"},
    {kDictation, "Klavishto", "Научиться печатать быстрее"},

    {kBusiness, "Fakturel", "Выставить счет"},
    {kBusiness, "Fakturel", "Напомнить об оплате"},
    {kBusiness, "Skladovo", "Вести учет товаров"},
    {kBusiness, "Kassarel", "Продавать в магазине"},
    {kBusiness, "Kontarel", "Вести бухгалтерию"},
    {kBusiness, "Rasplano", "Спланировать доставку"},
    {kBusiness, "Fonelark", "Отвечать на звонки"},

    {kVideo, "Clipvane", "Добавить титры и переходы"},
    {kVideo, "Clipvane", "Наложить музыку на видео"},
    {kVideo, "Morvane", "Оживить рисунок"},
    {kVideo, "Vidomorf", "Подготовить видео для телефона"},
    {kVideo, "Skrinavo", "Записать видеоурок"},
    {kVideo, "Slidovane", "Сделать слайд-шоу из фотографий"},
    {kVideo, "Kamerune", "Наблюдать за домом"},
    {kVideo, "Diskavelt", "Записать фильм на диск"},
    {kVideo, "Labelune", "Оформить обложку фильма"},

    {kGraphics, "Pictavo", "Нарисовать иллюстрацию"},
    {kGraphics, "Fotarelle", "Кадрировать фотографию"},
    {kGraphics, "Fotarelle", "Убрать красные глаза"},
    {kGraphics, "Kolajune", "Сложить мозаику из фотографий"},
    {kGraphics, "Slidovane", "Показать фотографии с музыкой"},
    {kGraphics, "Ikonavo", "Нарисовать значок"},
    {kGraphics, "Labelune", "Напечатать этикетку для диска"},
    {kGraphics, "Fotomorf", "Уменьшить много фотографий"},

    {kUtilities, "Arhivelt", "Распаковать архив"},
    {kUtilities, "Kopivane", "Сделать резервную копию"},
    {kUtilities, "Shifravo", "Защитить файлы паролем"},
    {kUtilities, "Diskavelt", "Записать файлы на диск"},
    {kUtilities, "Klavishto", "Освоить слепую печать"},
    {kUtilities, "Skrinavo", "Снять изображение экрана"},
    {kUtilities, "Rasplano", "Проложить маршрут"},

    {kConverters, "Vidomorf", "Преобразовать фильм в MP4"},
    {kConverters, "Audimorf", "Преобразовать запись в MP3"},
    {kConverters, "Audimorf", "Извлечь звук из видео"},
    {kConverters, "Fotomorf", "Преобразовать фотографии"},
    {kConverters, "Dokumorf", "Сохранить документ как PDF"},
    {kConverters, "Dokumorf", "Подготовить электронную книгу"},
};

}  // namespace

// The span refers to the table itself, so pointers to its elements stay valid. The launcher relies
// on this when it finds the entry of a featured task by comparing addresses instead of texts.
std::span<const LSuiteTask> GetSuiteTasks() { return kTasks; }

// Searches from the top and returns the first match, so names must differ by more than case. Each
// call for the same program returns the same address, which ListSuitePrograms uses to gather the
// tasks of one program in one entry.
const LSuiteProgram* FindSuiteProgram(std::string_view name) {
    const auto found =
        std::ranges::find_if(kPrograms, [&](const LSuiteProgram& program) { return EqualNoCase(program.name, name); });
    // The end of the array is a pointer past the last row and must not be read, so it is turned
    // into null for callers to test.
    return found == std::end(kPrograms) ? nullptr : found;
}
