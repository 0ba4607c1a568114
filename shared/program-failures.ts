/**
 * Why the program could not be installed or updated. The messages themselves are German and name each cause;
 * whoever shows them says what they mean for the user, in that user's language.
 */
import { type Language, TRANSLATION_ORDER, type Translations } from "./languages";

type EightTexts = readonly [german: string, ...Translations];

interface Meaning {
  readonly texts: Translations;
  readonly messages: readonly string[];
  /** What to do, where the texts leave that open. */
  readonly advice?: EightTexts;
  /** German readers see each cause in its own words, and here what it means for them. */
  readonly germanHelp?: string;
}

const TRY_LATER: EightTexts = [
  "Versuche es später noch einmal.",
  "Please try again later.",
  "Probeer het later opnieuw.",
  "Réessayez plus tard.",
  "Inténtalo más tarde.",
  "Tente mais tarde.",
  "Повторите попытку позже.",
  "Δοκιμάστε ξανά αργότερα.",
];
const TRY_AGAIN: EightTexts = [
  "Versuche es noch einmal.",
  "Please try again.",
  "Probeer het opnieuw.",
  "Réessayez.",
  "Inténtalo de nuevo.",
  "Tente novamente.",
  "Повторите попытку.",
  "Δοκιμάστε ξανά.",
];
const CHECK_OR_SET_UP: EightTexts = [
  "Suche noch einmal nach Updates, oder führe das Setup von Klangfach noch einmal aus. Deine Sammlung und deine Musik bleiben dabei erhalten.",
  "Please check for updates again, or run the Klangfach set-up again. Your collection and your music are kept.",
  "Zoek opnieuw naar updates of voer het installatieprogramma van Klangfach nog eens uit. Je collectie en je muziek blijven behouden.",
  "Recherchez à nouveau les mises à jour ou exécutez à nouveau le programme d’installation de Klangfach. Votre collection et votre musique sont conservées.",
  "Vuelve a buscar actualizaciones o a ejecutar el instalador de Klangfach. Tu colección y tu música se conservan.",
  "Procure novamente atualizações ou execute novamente o instalador do Klangfach. A sua coleção e a sua música são mantidas.",
  "Проверьте обновления ещё раз или снова запустите программу установки Klangfach. Коллекция и музыка сохранятся.",
  "Ελέγξτε ξανά για ενημερώσεις ή εκτελέστε ξανά το πρόγραμμα εγκατάστασης του Klangfach. Η συλλογή και η μουσική σας διατηρούνται.",
];

/** What is said where nothing but another installation helps. */
export const PROGRAM_DAMAGED =
  "Programmdateien fehlen oder sind beschädigt. Bitte führe das Setup von Klangfach noch einmal aus. Deine Sammlung und deine Musik bleiben dabei erhalten.";

/** Chromium's sandbox starts no process from there, and the program would end without a word. */
export const ON_NETWORK_DRIVE =
  "Von einem Netzlaufwerk kann Klangfach nicht starten. Sein Ordner muss auf diesem Computer oder einer angeschlossenen Festplatte liegen. Deine Musik darf auf dem Netzlaufwerk bleiben.";

export const programFailures: readonly Meaning[] = [
  {
    texts: [
      "Klangfach can’t start from a network drive. Its folder has to be on this computer or on a connected disk. Your music can stay on the network drive.",
      "Klangfach kan niet vanaf een netwerkstation starten. De map moet op deze computer of op een aangesloten schijf staan. Je muziek mag op het netwerkstation blijven.",
      "Klangfach ne peut pas démarrer depuis un lecteur réseau. Son dossier doit se trouver sur cet ordinateur ou sur un disque connecté. Votre musique peut rester sur le lecteur réseau.",
      "Klangfach no puede iniciarse desde una unidad de red. Su carpeta debe estar en este ordenador o en un disco conectado. Tu música puede seguir en la unidad de red.",
      "O Klangfach não pode iniciar a partir de uma unidade de rede. A pasta tem de estar neste computador ou num disco ligado. A sua música pode ficar na unidade de rede.",
      "Klangfach не запускается с сетевого диска. Его папка должна лежать на этом компьютере или на подключённом диске. Музыка может оставаться на сетевом диске.",
      "Το Klangfach δεν μπορεί να ξεκινήσει από μονάδα δικτύου. Ο φάκελός του πρέπει να βρίσκεται σε αυτόν τον υπολογιστή ή σε συνδεδεμένο δίσκο. Η μουσική σας μπορεί να μείνει στη μονάδα δικτύου.",
    ],
    messages: [ON_NETWORK_DRIVE],
  },
  {
    texts: [
      "Program files are missing or damaged. Please run the Klangfach set-up again. Your collection and your music are kept.",
      "Programmabestanden ontbreken of zijn beschadigd. Voer het installatieprogramma van Klangfach nog eens uit. Je collectie en je muziek blijven behouden.",
      "Des fichiers du programme sont manquants ou endommagés. Exécutez à nouveau le programme d’installation de Klangfach. Votre collection et votre musique sont conservées.",
      "Faltan archivos del programa o están dañados. Vuelve a ejecutar el instalador de Klangfach. Tu colección y tu música se conservan.",
      "Faltam ficheiros do programa ou estão danificados. Execute novamente o instalador do Klangfach. A sua coleção e a sua música são mantidas.",
      "Файлы программы отсутствуют или повреждены. Запустите программу установки Klangfach ещё раз. Коллекция и музыка сохранятся.",
      "Αρχεία του προγράμματος λείπουν ή είναι κατεστραμμένα. Εκτελέστε ξανά το πρόγραμμα εγκατάστασης του Klangfach. Η συλλογή και η μουσική σας διατηρούνται.",
    ],
    messages: [PROGRAM_DAMAGED],
  },
  {
    texts: [
      "The update server can’t be reached. Please check your internet connection.",
      "De updateserver is niet bereikbaar. Controleer je internetverbinding.",
      "Serveur de mises à jour injoignable. Vérifiez votre connexion Internet.",
      "No se puede acceder al servidor de actualizaciones. Comprueba tu conexión a internet.",
      "Não é possível aceder ao servidor de atualizações. Verifique a ligação à internet.",
      "Сервер обновлений недоступен. Проверьте подключение к интернету.",
      "Ο διακομιστής ενημερώσεων δεν είναι προσβάσιμος. Ελέγξτε τη σύνδεσή σας στο διαδίκτυο.",
    ],
    messages: ["Updateserver nicht erreichbar. Bitte die Internetverbindung prüfen."],
  },
  {
    texts: [
      "The update server took too long to answer",
      "De updateserver antwoordde niet op tijd",
      "Le serveur de mises à jour a mis trop de temps à répondre",
      "El servidor de actualizaciones tardó demasiado en responder",
      "O servidor de atualizações demorou demasiado a responder",
      "Сервер обновлений слишком долго не отвечал",
      "Ο διακομιστής ενημερώσεων άργησε πολύ να απαντήσει",
    ],
    advice: TRY_LATER,
    messages: ["Updatesuche dauerte zu lange"],
  },
  {
    texts: [
      "The download of the update is incomplete",
      "De update is niet volledig gedownload",
      "Le téléchargement de la mise à jour est incomplet",
      "La descarga de la actualización está incompleta",
      "A transferência da atualização está incompleta",
      "Обновление загружено не полностью",
      "Η λήψη της ενημέρωσης δεν ολοκληρώθηκε",
    ],
    advice: TRY_AGAIN,
    messages: ["Unvollständiger Updatedownload"],
  },
  {
    texts: [
      "The update server’s answer can’t be used. Please try again later.",
      "Het antwoord van de updateserver is onbruikbaar. Probeer het later opnieuw.",
      "La réponse du serveur de mises à jour est inutilisable. Réessayez plus tard.",
      "La respuesta del servidor de actualizaciones no es válida. Inténtalo más tarde.",
      "A resposta do servidor de atualizações não pode ser usada. Tente mais tarde.",
      "Ответ сервера обновлений непригоден. Повторите попытку позже.",
      "Η απάντηση του διακομιστή ενημερώσεων δεν είναι έγκυρη. Δοκιμάστε ξανά αργότερα.",
    ],
    germanHelp: "Die Antwort des Updateservers ist unbrauchbar. Versuche es später noch einmal.",
    messages: [
      "Ungültige Weiterleitung",
      "Unzulässige Programmupdateadresse",
      "Keine aktuellen Update-Metadaten verfügbar",
      "Keine eindeutigen DIZ-Programmupdate-Metadaten gefunden",
      "Die veröffentlichte DIZ-Programmversion ist nicht zuverlässig bestimmbar",
      "Ungültige Updateversion",
      "Ungültige technische Programmkennung",
      "Ungültige Update-Antwort",
      "Widersprüchliche Update-Antwort",
      "Update zu groß",
    ],
  },
  {
    texts: [
      "The update is damaged or was changed, and is not installed. Please check for updates again.",
      "De update is beschadigd of gewijzigd en wordt niet geïnstalleerd. Zoek opnieuw naar updates.",
      "La mise à jour est endommagée ou a été modifiée ; elle n’est pas installée. Relancez la recherche.",
      "La actualización está dañada o se ha modificado y no se instala. Vuelve a buscar actualizaciones.",
      "A atualização está danificada ou foi alterada e não é instalada. Procure atualizações novamente.",
      "Обновление повреждено или изменено и не устанавливается. Проверьте обновления ещё раз.",
      "Η ενημέρωση είναι κατεστραμμένη ή έχει αλλάξει και δεν εγκαθίσταται. Αναζητήστε ξανά ενημερώσεις.",
    ],
    germanHelp: "Das Update ist beschädigt und wird nicht installiert. Suche noch einmal nach Updates.",
    messages: [
      "Update wurde geändert; bitte erneut suchen",
      "Versionsprüfung fehlgeschlagen",
      "Update wurde nach der Prüfung verändert",
      "Geprüfte Updatesteuerung wurde verändert",
      "Die Updatekonfiguration hat sich verändert.",
      "Ungültiger Updateauftrag.",
      "Unsicherer Dateipfad im Update",
      "Eindeutige Programm-Paketprüfung fehlt",
      "Ungeprüfte Zusatzdateien im Update",
      "Unbekannte Paketdatei",
      "Paketprüfung zu groß",
      "Ungültige Paketprüfung",
      "Falsches Programm-Updatepaket",
      "Technische Programmkennung widerspricht der Paketprüfung",
      "Persönliche oder unzulässige Datei im Programmupdate",
      "Programmidentität ist widersprüchlich",
      "Öffentliches Update enthält private Startvorgaben",
      "Neutrale Startvorgaben müssen vor dem Programm geladen werden",
      "Private Sammlung im öffentlichen Update",
      "Private Korrekturdaten im Update",
      "Ungültige öffentliche Beispiele",
      "Keine vollständige einzelne ZIP-Datei",
      "Ungültiger ZIP-Dateiname",
      "Widersprüchlicher ZIP-Dateikopf",
      "Widersprüchlicher ZIP-Dateiname",
      "Widersprüchliche ZIP-Dateigröße",
      "ZIP-Daten beschädigt",
      "ZIP-Prüfsumme stimmt nicht",
      "Ungültige Updategröße",
      "Ungültiges ZIP-Verzeichnis",
      "ZIP-Verzeichnis beschädigt",
      "ZIP-Eintrag beschädigt",
      "Unsicheres Updatearchiv",
      "Zusätzliche ZIP-Verzeichniseinträge",
      "Überlappende ZIP-Dateien",
      "Die Paketprüfung stimmt nicht mit der geprüften Installation überein.",
      "Verknüpfung in den Update-Programmdateien.",
    ],
  },
  {
    texts: [
      "The saved program version is damaged or incomplete and can’t be used.",
      "De opgeslagen programmaversie is beschadigd of onvolledig en kan niet worden gebruikt.",
      "La version enregistrée du programme est endommagée ou incomplète et ne peut pas être utilisée.",
      "La versión guardada del programa está dañada o incompleta y no se puede usar.",
      "A versão guardada do programa está danificada ou incompleta e não pode ser usada.",
      "Сохранённая версия программы повреждена или неполна, использовать её нельзя.",
      "Η αποθηκευμένη έκδοση του προγράμματος είναι κατεστραμμένη ή ελλιπής και δεν μπορεί να χρησιμοποιηθεί.",
    ],
    germanHelp:
      "Dieser gespeicherte Programmstand ist beschädigt und wird nicht verwendet. Klangfach bleibt, wie es ist.",
    messages: [
      "Ungültiger Verweis auf einen Programmstand.",
      "Die Programmstandsicherung wurde verändert.",
      "Eine Programmstandsicherung darf keine privaten Rechte festlegen.",
      "Ungeprüfte Zusatzdatei in der Programmstandsicherung.",
      "Unzulässige Datei in der Programmstandsicherung.",
      "Die Programmstandsicherung ist unvollständig.",
      "Die gesicherte Programmkennung stimmt nicht überein.",
      "Die ausgewählte Programmstandsicherung wurde verändert.",
      "Ungültige Programmstand-Historie.",
      "Widersprüchliche Programmstand-Historie.",
      "Ungeordnete Programmstand-Historie.",
      "Ungültige Programmstand-Hinweise.",
      "Ungültige geprüfte Programmstandfolge",
      "Das Paket gehört nicht zu dem bereits geprüften Programmstand.",
      "Das Paket weicht vom gespeicherten Programmstand ab.",
      "Der ausgewählte Programmstand ist nicht mehr unverändert verfügbar.",
      "Die alte Vorversionssicherung ist nicht eindeutig zugeordnet.",
      "Die alte Vorversionssicherung wurde verändert.",
      "Ungültige alte Vorversionssicherung.",
      "Die alte Vorversionssicherung enthält keine vollständig geprüfte Programmidentität.",
      "Unzulässige Datei in der alten Vorversionssicherung.",
      "Die alte Vorversionssicherung ist unvollständig.",
      "Ungeprüfte Zusatzdatei in der alten Vorversionssicherung.",
      "Widersprüchliche alte Programmkennung.",
    ],
  },
  {
    texts: [
      "This older program version is not among the saved ones.",
      "Deze oudere programmaversie staat niet bij de opgeslagen versies.",
      "Cette ancienne version du programme ne fait pas partie des versions enregistrées.",
      "Esta versión anterior del programa no está entre las guardadas.",
      "Esta versão anterior do programa não está entre as guardadas.",
      "Этой старой версии программы нет среди сохранённых.",
      "Αυτή η παλαιότερη έκδοση του προγράμματος δεν είναι μεταξύ των αποθηκευμένων.",
    ],
    messages: [
      "Dieser ältere Programmstand ist nicht in den zwei geprüften gespeicherten Ständen enthalten.",
      "Dieser ältere Programmstand ist nicht als geprüfter Stand gespeichert.",
      "Der gewählte Programmstand liegt außerhalb der zwei gespeicherten Schritte.",
      "Bitte zuerst einen näheren gespeicherten Programmstand wählen. Es sind höchstens zwei Versionsstände pro Wechsel erlaubt.",
    ],
  },
  {
    texts: [
      "This program version uses another data folder. Its backup is kept, but it can’t be used with your present data.",
      "Deze programmaversie gebruikt een andere gegevensmap. De back-up blijft bewaard, maar werkt niet met je huidige gegevens.",
      "Cette version utilise un autre dossier de données. Sa sauvegarde est conservée, mais elle ne convient pas à vos données actuelles.",
      "Esta versión usa otra carpeta de datos. Su copia se conserva, pero no sirve para tus datos actuales.",
      "Esta versão usa outra pasta de dados. A cópia é mantida, mas não serve para os seus dados atuais.",
      "Эта версия использует другую папку данных. Её копия сохраняется, но с нынешними данными она не работает.",
      "Αυτή η έκδοση χρησιμοποιεί άλλον φάκελο δεδομένων. Το αντίγραφό της διατηρείται, αλλά δεν λειτουργεί με τα τωρινά δεδομένα σας.",
    ],
    messages: [
      "Dieser Programmstand verwendet einen anderen Datenordner. Seine Sicherung bleibt erhalten; eine Rückmigration persönlicher Daten wird nicht durchgeführt.",
    ],
  },
  {
    texts: [
      "The installer could not begin. Klangfach stays open and unchanged; please try again.",
      "Het installatieprogramma kon niet beginnen. Klangfach blijft geopend en ongewijzigd; probeer het opnieuw.",
      "L’installation n’a pas pu commencer. Klangfach reste ouvert et inchangé ; réessayez.",
      "La instalación no pudo comenzar. Klangfach sigue abierto y sin cambios; inténtalo de nuevo.",
      "A instalação não pôde começar. O Klangfach continua aberto e inalterado; tente novamente.",
      "Установка не началась. Klangfach остаётся открытым и без изменений; повторите попытку.",
      "Η εγκατάσταση δεν ξεκίνησε. Το Klangfach παραμένει ανοιχτό και αμετάβλητο· δοκιμάστε ξανά.",
    ],
    germanHelp: "Klangfach bleibt geöffnet und unverändert. Versuche es noch einmal.",
    messages: [
      "Status zu groß",
      "Status gehört nicht zu diesem Update",
      "Der Installationshelfer hat einen Fehler gemeldet.",
      "Die Updatevorbereitung wurde abgebrochen.",
      "Die Bereitschaft des Installationshelfers stimmt nicht mit der Updatesperre überein.",
      "Der Installationshelfer hat nicht rechtzeitig geantwortet. Klangfach bleibt geöffnet.",
      "Die Vorbereitung dauerte zu lange. Bitte erneut versuchen.",
      "Der Programmstandwechsel konnte nicht sicher vorbereitet werden.",
      "Programmdateien wurden während der Sicherung verändert.",
    ],
  },
  {
    texts: [
      "Another update of Klangfach is running or not finished yet. Please try again later.",
      "Een andere update van Klangfach is bezig of nog niet voltooid. Probeer het later opnieuw.",
      "Une autre mise à jour de Klangfach est en cours ou inachevée. Réessayez plus tard.",
      "Otra actualización de Klangfach está en curso o sin terminar. Inténtalo más tarde.",
      "Outra atualização do Klangfach está em curso ou por terminar. Tente mais tarde.",
      "Другое обновление Klangfach ещё выполняется или не завершено. Повторите попытку позже.",
      "Μια άλλη ενημέρωση του Klangfach εκτελείται ή δεν έχει ολοκληρωθεί. Δοκιμάστε ξανά αργότερα.",
    ],
    germanHelp:
      "Ein anderes Update von Klangfach läuft oder ist noch nicht beendet. Versuche es später noch einmal.",
    messages: [
      "Updatesuche läuft bereits",
      "Ein anderes Klangfach-Update läuft bereits.",
      "Ein anderes Klangfach-Update hat die Updatesperre übernommen.",
      "Die vorhandene Updatesperre muss zuerst geprüft werden.",
      "Die vorhandene Updatesperre ist ungültig.",
      "Die Updatesperre hat sich während der Prüfung geändert.",
      "Ein Update muss zuerst abgeschlossen oder geprüft werden.",
      "Der Updatestatus hat sich geändert.",
    ],
  },
  {
    texts: [
      "This works only on Windows, in a Klangfach that was started from Klangfach.exe.",
      "Dit werkt alleen in Windows, in een Klangfach dat met Klangfach.exe is gestart.",
      "Cela ne fonctionne que sous Windows, dans un Klangfach lancé par Klangfach.exe.",
      "Esto solo funciona en Windows, en un Klangfach iniciado con Klangfach.exe.",
      "Isto só funciona no Windows, num Klangfach iniciado com Klangfach.exe.",
      "Это работает только в Windows, если Klangfach запущен через Klangfach.exe.",
      "Αυτό λειτουργεί μόνο στα Windows, όταν το Klangfach έχει ξεκινήσει από το Klangfach.exe.",
    ],
    germanHelp: "Das geht nur unter Windows, in einem Klangfach, das mit Klangfach.exe gestartet wurde.",
    messages: [
      "Der Windows-Updater benötigt Windows",
      "Das Update muss aus der regulären Klangfach.exe gestartet werden",
      "Der Programmstandwechsel benötigt Windows.",
      "Der Programmstandwechsel muss aus Klangfach.exe gestartet werden.",
    ],
  },
  {
    texts: [
      "The files of this Klangfach can’t be checked reliably, so nothing was changed.",
      "De bestanden van deze Klangfach kunnen niet betrouwbaar worden gecontroleerd; er is niets gewijzigd.",
      "Les fichiers de ce Klangfach ne peuvent pas être vérifiés avec certitude ; rien n’a été modifié.",
      "Los archivos de este Klangfach no se pueden comprobar con seguridad; no se ha cambiado nada.",
      "Os ficheiros deste Klangfach não podem ser verificados com segurança; nada foi alterado.",
      "Файлы этого Klangfach нельзя надёжно проверить, поэтому ничего не изменено.",
      "Τα αρχεία αυτού του Klangfach δεν μπορούν να ελεγχθούν με ασφάλεια· δεν άλλαξε τίποτα.",
    ],
    germanHelp:
      "Die Dateien dieses Klangfachs lassen sich nicht sicher prüfen, deshalb wurde nichts verändert.",
    messages: [
      "Lokaler Updatepfad liegt außerhalb des Programms",
      "Die Programmstand-Identität ist ungültig.",
      "Ungültige Programmstandsicherung.",
      "Die Programmstandsicherung gehört nicht eindeutig zu Klangfach.",
      "Die vorhandene Klangfach-Ausgabe konnte nicht eindeutig geprüft werden.",
      "Der aktive Programmstand stimmt nicht mit der gesicherten Historie überein.",
      "Der aktive Programmstand stimmt nicht mit der Historie überein.",
      "Widersprüchliche Kennung bei einer Wiederholungsinstallation.",
      "Eine unterbrochene Programmaktualisierung muss zuerst wiederhergestellt werden.",
      "Lokale Updateeingabe ist keine reguläre Datei",
      "Lokale Updateeingabe wurde verändert",
      "Private Startvorgaben sind ungültig",
      "Private Startvorgaben sind zu groß",
      "Vorhandene private Startvorgaben sind nicht eindeutig lesbar",
      "Die Transaktionssicherung wurde verändert.",
      "Ungültige Programmtransaktion.",
      "Unzulässiger Wiederanlaufpfad.",
      "Ungültiger Wiederanlaufverweis.",
      "Ungültige Wiederanlaufprüfung.",
      "Die Originaldateien der unterbrochenen Aktualisierung sind beschädigt.",
      "Verknüpfte Programmdateien verhindern eine sichere Programmstandsicherung.",
      "Verknüpfte Programmdateien verhindern eine sichere Sicherung.",
      "Die Programm-Transaktionssicherung konnte nicht geprüft werden.",
      "Eine Programmtransaktion darf keine persönlichen Daten ersetzen.",
      "Der Klangfach-Einstellungsordner konnte nicht bestimmt werden.",
    ],
  },
  {
    texts: [
      "The setting for updates could not be read or saved",
      "De instelling voor updates kon niet worden gelezen of opgeslagen",
      "Le réglage des mises à jour n’a pas pu être lu ou enregistré",
      "No se pudo leer o guardar el ajuste de actualizaciones",
      "Não foi possível ler ou guardar a definição das atualizações",
      "Не удалось прочитать или сохранить настройку обновлений",
      "Δεν ήταν δυνατή η ανάγνωση ή η αποθήκευση της ρύθμισης ενημερώσεων",
    ],
    messages: [
      "Update-Einstellung konnte nicht gelesen werden",
      "Update-Einstellung wurde nicht bestätigt",
      "Ungültige Update-Einstellung",
    ],
  },
  {
    texts: [
      "Please check for a newer update first",
      "Zoek eerst naar een nieuwere update",
      "Recherchez d’abord une mise à jour plus récente",
      "Busca primero una actualización más reciente",
      "Procure primeiro uma atualização mais recente",
      "Сначала проверьте наличие нового обновления",
      "Αναζητήστε πρώτα μια νεότερη ενημέρωση",
    ],
    messages: ["Bitte zuerst ein neueres Update suchen"],
  },
  {
    texts: [
      "Klangfach is being updated. Please wait until the update is finished.",
      "Klangfach wordt bijgewerkt. Wacht tot de update klaar is.",
      "Klangfach est en cours de mise à jour. Veuillez attendre la fin de la mise à jour.",
      "Klangfach se está actualizando. Espera a que termine la actualización.",
      "O Klangfach está a ser atualizado. Aguarde até a atualização terminar.",
      "Klangfach обновляется. Подождите, пока обновление завершится.",
      "Το Klangfach ενημερώνεται. Περιμένετε μέχρι να ολοκληρωθεί η ενημέρωση.",
    ],
    messages: ["Klangfach wird gerade aktualisiert. Bitte warte, bis das Update beendet ist."],
  },
  {
    texts: [
      "Links in the data folder can’t be copied.",
      "Koppelingen in de gegevensmap worden niet gekopieerd.",
      "Les liens du dossier de données ne sont pas copiés.",
      "Los enlaces de la carpeta de datos no se copian.",
      "As ligações na pasta de dados não são copiadas.",
      "Ссылки в папке данных не копируются.",
      "Οι σύνδεσμοι στον φάκελο δεδομένων δεν αντιγράφονται.",
    ],
    messages: ["Verknüpfungen im Datenordner werden nicht übernommen."],
  },
  {
    texts: [
      "The data folder contains too many files.",
      "De gegevensmap bevat te veel bestanden.",
      "Le dossier de données contient trop de fichiers.",
      "La carpeta de datos contiene demasiados archivos.",
      "A pasta de dados contém demasiados ficheiros.",
      "В папке данных слишком много файлов.",
      "Ο φάκελος δεδομένων περιέχει πάρα πολλά αρχεία.",
    ],
    messages: ["Der Datenordner enthält zu viele Dateien."],
  },
  {
    texts: [
      "The data copy is incomplete, or the original has changed.",
      "De kopie van de gegevens is niet volledig of het origineel is gewijzigd.",
      "La copie des données est incomplète ou l’original a été modifié.",
      "La copia de los datos está incompleta o el original ha cambiado.",
      "A cópia dos dados está incompleta ou o original foi alterado.",
      "Копия данных неполна, или оригинал изменился.",
      "Το αντίγραφο των δεδομένων δεν είναι πλήρες ή το πρωτότυπο άλλαξε.",
    ],
    messages: ["Die Datenkopie ist nicht vollständig oder das Original wurde verändert."],
  },
  {
    texts: [
      "Please close all windows of Klangfach and try again.",
      "Sluit alle vensters van Klangfach en probeer het opnieuw.",
      "Fermez toutes les fenêtres de Klangfach et réessayez.",
      "Cierra todas las ventanas de Klangfach e inténtalo de nuevo.",
      "Feche todas as janelas do Klangfach e tente novamente.",
      "Закройте все окна Klangfach и повторите попытку.",
      "Κλείστε όλα τα παράθυρα του Klangfach και δοκιμάστε ξανά.",
    ],
    messages: [
      "Bitte alle laufenden Klangfach-Fenster schließen und das Setup erneut starten.",
      "Bitte Klangfach schließen, damit die unterbrochene Programmaktualisierung wiederhergestellt werden kann.",
      "Klangfach hat sich für das Update nicht beendet.",
    ],
  },
  {
    texts: [
      "Klangfach can’t be installed in this folder.",
      "In deze map kan Klangfach niet worden geïnstalleerd.",
      "Klangfach ne peut pas être installé dans ce dossier.",
      "Klangfach no se puede instalar en esta carpeta.",
      "Não é possível instalar o Klangfach nesta pasta.",
      "В эту папку установить Klangfach нельзя.",
      "Το Klangfach δεν μπορεί να εγκατασταθεί σε αυτόν τον φάκελο.",
    ],
    messages: [
      "Hier wurde kein vorhandenes Klangfach gefunden.",
      "Bitte einen regulären Klangfach-Ordner wählen.",
      "Bitte einen eigenen Klangfach-Programmordner wählen.",
      "Bitte den bisherigen installierten Klangfach-Ordner wählen, nicht die Programmdateien dieses Updates.",
    ],
    advice: [
      "Bitte einen leeren Ordner wählen oder den, in dem Klangfach schon installiert ist.",
      "Please choose an empty folder, or the one in which Klangfach is installed already.",
      "Kies een lege map of de map waarin Klangfach al is geïnstalleerd.",
      "Choisissez un dossier vide ou celui où Klangfach est déjà installé.",
      "Elige una carpeta vacía o aquella en la que Klangfach ya está instalado.",
      "Escolha uma pasta vazia ou aquela onde o Klangfach já está instalado.",
      "Выберите пустую папку или ту, в которой Klangfach уже установлен.",
      "Επιλέξτε έναν κενό φάκελο ή αυτόν όπου είναι ήδη εγκατεστημένο το Klangfach.",
    ],
  },
  {
    texts: [
      "The path to the Klangfach folder goes through a link.",
      "De weg naar de map van Klangfach loopt via een koppeling.",
      "Le chemin vers le dossier de Klangfach passe par un lien.",
      "La ruta a la carpeta de Klangfach pasa por un enlace.",
      "O caminho para a pasta do Klangfach passa por uma ligação.",
      "Путь к папке Klangfach ведёт через ссылку.",
      "Η διαδρομή προς τον φάκελο του Klangfach περνά από σύνδεσμο.",
    ],
    messages: ["Verknüpfungen sind keine Updateeingaben"],
    advice: [
      "Bitte Klangfach in einem Ordner installieren, zu dem keine Verknüpfung führt.",
      "Please install Klangfach in a folder that is reached without one.",
      "Installeer Klangfach in een map die zonder koppeling bereikbaar is.",
      "Installez Klangfach dans un dossier accessible sans lien.",
      "Instala Klangfach en una carpeta a la que se llegue sin enlaces.",
      "Instale o Klangfach numa pasta acessível sem ligações.",
      "Установите Klangfach в папку, к которой ведёт путь без ссылок.",
      "Εγκαταστήστε το Klangfach σε φάκελο όπου φτάνετε χωρίς σύνδεσμο.",
    ],
  },
  {
    texts: [
      "The existing data of Klangfach can’t be taken over reliably. It stays as it is.",
      "De bestaande gegevens van Klangfach kunnen niet betrouwbaar worden overgenomen. Ze blijven zoals ze zijn.",
      "Les données existantes de Klangfach ne peuvent pas être reprises avec certitude. Elles restent telles quelles.",
      "Los datos existentes de Klangfach no se pueden traspasar con seguridad. Quedan como están.",
      "Os dados existentes do Klangfach não podem ser transferidos com segurança. Ficam como estão.",
      "Имеющиеся данные Klangfach нельзя надёжно перенести. Они остаются без изменений.",
      "Τα υπάρχοντα δεδομένα του Klangfach δεν μπορούν να μεταφερθούν με ασφάλεια. Παραμένουν ως έχουν.",
    ],
    germanHelp: "Die bisherigen Daten von Klangfach bleiben, wie sie sind.",
    messages: [
      "Am Ziel liegen andere Klangfach-Daten. Wähle den Ordner des aktiven Datenstands.",
      "Der bisherige Datenordner konnte nicht eindeutig bestimmt werden.",
      "Die Kennung des bisherigen Datenordners stimmt nicht.",
      "Die Dateneinstellung ist zu groß.",
      "Die Daten haben sich während der Prüfung verändert.",
      "Eine kopierte Datendatei stimmt nicht mit dem Original überein.",
      "Ein vorhandener Coververweis ist ungültig.",
      "Das vorhandene Coververzeichnis ist ungültig.",
    ],
  },
  {
    texts: [
      "DIZ - Update stopped",
      "DIZ - Update gestopt",
      "DIZ - Mise à jour arrêtée",
      "DIZ - Actualización detenida",
      "DIZ - Atualização interrompida",
      "DIZ - Обновление остановлено",
      "DIZ - Η ενημέρωση σταμάτησε",
    ],
    messages: ["DIZ - Aktualisierung angehalten"],
  },
  {
    texts: [
      "The program files are unchanged. Klangfach starts again.",
      "De programmabestanden zijn ongewijzigd. Klangfach wordt weer gestart.",
      "Les fichiers du programme sont inchangés. Klangfach redémarre.",
      "Los archivos del programa no han cambiado. Klangfach se inicia de nuevo.",
      "Os ficheiros do programa não foram alterados. O Klangfach é iniciado novamente.",
      "Файлы программы не изменены. Klangfach запускается снова.",
      "Τα αρχεία του προγράμματος δεν άλλαξαν. Το Klangfach ξεκινά ξανά.",
    ],
    messages: ["Die bisherigen Programmdateien wurden geprüft. Klangfach wird wieder gestartet."],
  },
  {
    texts: [
      "All data and all saved program files are kept.",
      "Alle gegevens en alle opgeslagen programmabestanden blijven bewaard.",
      "Toutes les données et tous les fichiers de programme enregistrés sont conservés.",
      "Se conservan todos los datos y todos los archivos de programa guardados.",
      "Todos os dados e todos os ficheiros de programa guardados são mantidos.",
      "Все данные и все сохранённые файлы программы остаются на месте.",
      "Όλα τα δεδομένα και όλα τα αποθηκευμένα αρχεία του προγράμματος διατηρούνται.",
    ],
    messages: ["Alle verbliebenen Daten und Programmsicherungen bleiben erhalten."],
  },
  {
    texts: [
      "The data is still in the form of an earlier version. Please run the Klangfach set-up, which takes it over.",
      "De gegevens hebben nog de vorm van een eerdere versie. Voer het installatieprogramma van Klangfach uit; dat neemt ze over.",
      "Les données ont encore la forme d’une version antérieure. Lancez l’installation de Klangfach, qui les reprendra.",
      "Los datos aún tienen la forma de una versión anterior. Ejecuta el instalador de Klangfach, que los traspasará.",
      "Os dados ainda têm a forma de uma versão anterior. Execute o instalador do Klangfach, que os transferirá.",
      "Данные ещё в виде прежней версии. Запустите программу установки Klangfach: она их перенесёт.",
      "Τα δεδομένα έχουν ακόμη τη μορφή παλαιότερης έκδοσης. Εκτελέστε την εγκατάσταση του Klangfach, που θα τα μεταφέρει.",
    ],
    messages: ["Bitte das Klangfach-Setup zur Datenübernahme ausführen."],
  },
  {
    texts: [
      "The private part of this package is damaged or doesn’t belong here. Nothing was changed.",
      "Het persoonlijke deel van dit pakket is beschadigd of hoort hier niet. Er is niets gewijzigd.",
      "La partie privée de ce paquet est endommagée ou n’a pas sa place ici. Rien n’a été modifié.",
      "La parte privada de este paquete está dañada o no corresponde aquí. No se ha cambiado nada.",
      "A parte privada deste pacote está danificada ou não pertence aqui. Nada foi alterado.",
      "Личная часть этого пакета повреждена или сюда не относится. Ничего не изменено.",
      "Το ιδιωτικό μέρος αυτού του πακέτου είναι κατεστραμμένο ή δεν ανήκει εδώ. Δεν άλλαξε τίποτα.",
    ],
    messages: [
      "Der private Musikindex gehört zur privaten Installation.",
      "Die private Klangfach-Ausgabe konnte nicht vorbereitet werden.",
      "Die private Musiksammlung konnte nicht geprüft werden.",
      "Ein Dateipfad ist im privaten Musikindex doppelt enthalten.",
      "Die Titelzahl des privaten Musikindex stimmt nicht.",
      "Die Prüfsumme des privaten Musikindex stimmt nicht.",
      "Der private Musikindex hat ein unbekanntes Datenformat.",
      "Zu viele Dateien im privaten Musikindex.",
      "Ungültiger Dateiname im privaten Musikindex.",
      "Der private Musikindex ist unvollständig oder beschädigt.",
    ],
  },
];

/**
 * These messages end in a variable part: a number, a path, what the installer noted last. A text that ends in a blank
 * takes it over.
 */
export const programFailureBeginnings: readonly Meaning[] = [
  {
    texts: [
      "The update server answers with HTTP ",
      "De updateserver antwoordt met HTTP ",
      "Le serveur de mises à jour répond par HTTP ",
      "El servidor de actualizaciones responde con HTTP ",
      "O servidor de atualizações responde com HTTP ",
      "Сервер обновлений отвечает HTTP ",
      "Ο διακομιστής ενημερώσεων απαντά με HTTP ",
    ],
    advice: TRY_LATER,
    messages: ["Updateserver antwortet mit HTTP "],
  },
  {
    texts: [
      "A program file is missing, damaged or not allowed: ",
      "Een programmabestand ontbreekt, is beschadigd of niet toegestaan: ",
      "Un fichier du programme est manquant, endommagé ou non autorisé : ",
      "Falta un archivo del programa, está dañado o no está permitido: ",
      "Um ficheiro do programa falta, está danificado ou não é permitido: ",
      "Файл программы отсутствует, повреждён или недопустим: ",
      "Ένα αρχείο του προγράμματος λείπει, είναι κατεστραμμένο ή δεν επιτρέπεται: ",
    ],
    advice: CHECK_OR_SET_UP,
    messages: [
      "Ungültiges Programmdokument: ",
      "Programmabhängigkeit fehlt: ",
      "Web-Programmdatei fehlt: ",
      "Pflichtdatei im Programmupdate fehlt: ",
      "Dateiprüfung fehlgeschlagen: ",
      "Ungültige Programmdatei: ",
      "Die Update-Dateiprüfung ist fehlgeschlagen: ",
      "Pflichtdatei fehlt: ",
      "Ungeprüfte Zusatzdatei im Programmordner: ",
      "Unzulässige Programmdatei im Update: ",
      "Verknüpfung im Programmdateipfad: ",
      "Verknüpfter oder ungültiger Updateordner: ",
      "Eine Programmdatei wurde außerhalb der unterbrochenen Aktualisierung verändert: ",
      "Programmstandsicherung unvollständig oder verändert: ",
      "Das Paket weicht vom gespeicherten Programmstand ab: ",
      "Kopierprüfung fehlgeschlagen: ",
      "Abschlussprüfung fehlgeschlagen: ",
      "Ungültiger vorhandener Klangfach-Pfad: ",
      "Ungültiger Klangfach-Ordner: ",
    ],
  },
  {
    texts: [
      "The installer ended too early ",
      "Het installatieprogramma stopte te vroeg ",
      "Le programme d’installation s’est arrêté trop tôt ",
      "El instalador terminó antes de tiempo ",
      "O instalador terminou antes do tempo ",
      "Программа установки завершилась раньше времени ",
      "Το πρόγραμμα εγκατάστασης τερματίστηκε πρόωρα ",
    ],
    advice: TRY_AGAIN,
    messages: [
      "Der Installationshelfer wurde vorzeitig beendet ",
      "Die Programmstandsprüfung wurde vorzeitig beendet ",
    ],
  },
  {
    texts: [
      "The existing data of Klangfach can’t be read or taken over reliably. It stays as it is: ",
      "De bestaande gegevens van Klangfach kunnen niet betrouwbaar worden gelezen of overgenomen. Ze blijven zoals ze zijn: ",
      "Les données existantes de Klangfach ne peuvent pas être lues ou reprises avec certitude. Elles restent telles quelles : ",
      "Los datos existentes de Klangfach no se pueden leer o traspasar con seguridad. Quedan como están: ",
      "Os dados existentes do Klangfach não podem ser lidos ou transferidos com segurança. Ficam como estão: ",
      "Имеющиеся данные Klangfach нельзя надёжно прочитать или перенести. Они остаются без изменений: ",
      "Τα υπάρχοντα δεδομένα του Klangfach δεν μπορούν να διαβαστούν ή να μεταφερθούν με ασφάλεια. Παραμένουν ως έχουν: ",
    ],
    germanHelp: "Die bisherigen Daten von Klangfach bleiben, wie sie sind.",
    messages: [
      "Ungültige Klangfach-Datendatei: ",
      "Ungültiger Klangfach-Datenordner: ",
      "Der Klangfach-Datenstand ist nicht eindeutig: ",
      "Die Klangfach-Datenkopie konnte nicht geprüft werden: ",
      "Die Datendatei ist kein reguläres Dokument: ",
      "Der Datenordner ist kein regulärer Ordner: ",
    ],
  },
  {
    texts: [
      "Whether Klangfach is still running could not be checked.",
      "Er kon niet worden gecontroleerd of Klangfach nog actief is.",
      "Impossible de vérifier si Klangfach est encore ouvert.",
      "No se pudo comprobar si Klangfach sigue abierto.",
      "Não foi possível verificar se o Klangfach ainda está aberto.",
      "Не удалось проверить, запущен ли ещё Klangfach.",
      "Δεν ήταν δυνατό να ελεγχθεί αν το Klangfach εκτελείται ακόμη.",
    ],
    messages: ["Der Programmstatus konnte nicht sicher geprüft werden. "],
    advice: [
      "Bitte den Computer neu starten und es noch einmal versuchen.",
      "Please restart the computer and try again.",
      "Start de computer opnieuw op en probeer het nog eens.",
      "Redémarrez l’ordinateur et réessayez.",
      "Reinicia el ordenador e inténtalo de nuevo.",
      "Reinicie o computador e tente novamente.",
      "Перезагрузите компьютер и повторите попытку.",
      "Επανεκκινήστε τον υπολογιστή και δοκιμάστε ξανά.",
    ],
  },
  {
    texts: [
      "The files of this set-up don’t belong together. Please download it again.",
      "De bestanden van dit installatieprogramma horen niet bij elkaar. Download het opnieuw.",
      "Les fichiers de ce programme d’installation ne vont pas ensemble. Téléchargez-le à nouveau.",
      "Los archivos de este instalador no corresponden entre sí. Descárgalo de nuevo.",
      "Os ficheiros deste instalador não correspondem entre si. Transfira-o novamente.",
      "Файлы этой программы установки не подходят друг к другу. Загрузите её ещё раз.",
      "Τα αρχεία αυτού του προγράμματος εγκατάστασης δεν ταιριάζουν μεταξύ τους. Κατεβάστε το ξανά.",
    ],
    germanHelp: "Die Dateien dieses Setups gehören nicht zusammen. Lade es noch einmal herunter.",
    messages: ["Kein passendes "],
  },
  {
    texts: [
      "The update could not be undone completely. The original files are in ",
      "De update kon niet volledig ongedaan worden gemaakt. De oorspronkelijke bestanden staan in ",
      "La mise à jour n’a pas pu être entièrement annulée. Les fichiers d’origine se trouvent dans ",
      "La actualización no se pudo deshacer del todo. Los archivos originales están en ",
      "Não foi possível anular totalmente a atualização. Os ficheiros originais estão em ",
      "Отменить обновление полностью не удалось. Исходные файлы лежат в ",
      "Η ενημέρωση δεν αναιρέθηκε πλήρως. Τα αρχικά αρχεία βρίσκονται στο ",
    ],
    messages: ["Die Wiederherstellung ist unvollständig. Originaldateien liegen in "],
    advice: [
      "Ein anderes Programm hält Dateien von Klangfach fest, oder der Ordner ist schreibgeschützt. Sammlung und Musik sind unberührt. Bitte einen Schreibschutz aufheben, den Computer neu starten und Klangfach öffnen: Es stellt sich dann selbst wieder her.",
      "Another program holds files of Klangfach, or the folder is write-protected. Your collection and your music are untouched. Remove any write protection, restart the computer and open Klangfach: it then restores itself.",
      "Een ander programma houdt bestanden van Klangfach vast, of de map is tegen schrijven beveiligd. Je collectie en je muziek zijn onaangeroerd. Hef een schrijfbeveiliging op, start de computer opnieuw op en open Klangfach: het herstelt zichzelf dan.",
      "Un autre programme retient des fichiers de Klangfach, ou le dossier est protégé en écriture. Votre collection et votre musique sont intactes. Levez la protection en écriture, redémarrez l’ordinateur et ouvrez Klangfach : il se rétablira alors de lui-même.",
      "Otro programa retiene archivos de Klangfach, o la carpeta está protegida contra escritura. Tu colección y tu música están intactas. Quita la protección contra escritura, reinicia el ordenador y abre Klangfach: entonces se restablecerá solo.",
      "Outro programa retém ficheiros do Klangfach, ou a pasta está protegida contra escrita. A sua coleção e a sua música estão intactas. Retire a proteção contra escrita, reinicie o computador e abra o Klangfach: ele restabelece-se então sozinho.",
      "Другая программа удерживает файлы Klangfach, или папка защищена от записи. Ваша коллекция и музыка не затронуты. Снимите защиту от записи, перезагрузите компьютер и откройте Klangfach: он восстановится сам.",
      "Άλλο πρόγραμμα κρατά αρχεία του Klangfach ή ο φάκελος προστατεύεται από εγγραφή. Η συλλογή και η μουσική σας είναι άθικτες. Αφαιρέστε την προστασία εγγραφής, επανεκκινήστε τον υπολογιστή και ανοίξτε το Klangfach: τότε αποκαθίσταται μόνο του.",
    ],
  },
];

interface Refusal {
  readonly codes: readonly string[];
  /** Only where one of these was refused. */
  readonly calls?: readonly string[];
  readonly texts: EightTexts;
}

/** What the system says when it refuses to write. */
const refusals: readonly Refusal[] = [
  {
    codes: ["EPERM", "EACCES", "EROFS"],
    calls: ["mkdir", "mkdtemp"],
    texts: [
      "In diesen Ordner darf Klangfach nichts schreiben. Bitte im Setup einen anderen Ordner wählen.",
      "Klangfach isn’t allowed to write to this folder. Please choose another folder in the set-up.",
      "Klangfach mag niet naar deze map schrijven. Kies in het installatieprogramma een andere map.",
      "Klangfach n’a pas le droit d’écrire dans ce dossier. Choisissez-en un autre dans le programme d’installation.",
      "Klangfach no puede escribir en esta carpeta. Elige otra carpeta en el instalador.",
      "O Klangfach não pode escrever nesta pasta. Escolha outra pasta no instalador.",
      "Программе Klangfach нельзя записывать в эту папку. Выберите в программе установки другую.",
      "Δεν επιτρέπεται στο Klangfach να γράψει σε αυτόν τον φάκελο. Επιλέξτε άλλον στο πρόγραμμα εγκατάστασης.",
    ],
  },
  {
    codes: ["EPERM", "EACCES", "EBUSY", "EROFS"],
    texts: [
      "Ein anderes Programm benutzt eine Datei von Klangfach, oder der Ordner ist schreibgeschützt. Bitte andere Programme schließen, notfalls den Computer neu starten und es noch einmal versuchen.",
      "Another program is using a file of Klangfach, or its folder is write-protected. Please close other programs, restart the computer if need be, and try again.",
      "Een ander programma gebruikt een bestand van Klangfach, of de map is tegen schrijven beveiligd. Sluit andere programma’s, start zo nodig de computer opnieuw op en probeer het nog eens.",
      "Un autre programme utilise un fichier de Klangfach, ou son dossier est protégé en écriture. Fermez les autres programmes, redémarrez l’ordinateur si nécessaire et réessayez.",
      "Otro programa está usando un archivo de Klangfach, o su carpeta está protegida contra escritura. Cierra los demás programas, reinicia el ordenador si hace falta e inténtalo de nuevo.",
      "Outro programa está a usar um ficheiro do Klangfach, ou a pasta está protegida contra escrita. Feche os outros programas, reinicie o computador se necessário e tente novamente.",
      "Другая программа использует файл Klangfach, или его папка защищена от записи. Закройте другие программы, при необходимости перезагрузите компьютер и повторите попытку.",
      "Άλλο πρόγραμμα χρησιμοποιεί αρχείο του Klangfach ή ο φάκελός του προστατεύεται από εγγραφή. Κλείστε τα άλλα προγράμματα, επανεκκινήστε τον υπολογιστή αν χρειάζεται και δοκιμάστε ξανά.",
    ],
  },
  {
    codes: ["ENOSPC"],
    texts: [
      "Auf dem Laufwerk ist zu wenig Platz. Bitte Platz schaffen und es noch einmal versuchen.",
      "There is not enough space on the drive. Please free some and try again.",
      "Er is niet genoeg ruimte op de schijf. Maak ruimte vrij en probeer het opnieuw.",
      "Il n’y a pas assez d’espace sur le disque. Libérez-en et réessayez.",
      "No hay espacio suficiente en la unidad. Libera espacio e inténtalo de nuevo.",
      "Não há espaço suficiente na unidade. Liberte espaço e tente novamente.",
      "На диске недостаточно места. Освободите его и повторите попытку.",
      "Δεν υπάρχει αρκετός χώρος στον δίσκο. Ελευθερώστε χώρο και δοκιμάστε ξανά.",
    ],
  },
];

const SYSTEM_MESSAGE = /^(E[A-Z]+): [^,]+, (\w+)(?: '(.*?)')?(?: -> '(.*)')?$/;

/**
 * What a failure means for the user, and on a second line what to do or which file it is about. A message that nobody
 * foresaw stays as it is.
 */
export function failureInWords(language: Language, message: string): string {
  const [, code = "", call = "", path = "", newPath = path] = SYSTEM_MESSAGE.exec(message) ?? [];
  const refusal = refusals.find(
    ({ calls, codes }) => codes.includes(code) && (calls?.includes(call) ?? true),
  );
  if (refusal) {
    // Where a folder could not be made, the one around it is meant.
    const place = refusal.calls ? newPath.replace(/[\\/][^\\/]*$/, "") : newPath;
    return lines(inLanguage(refusal.texts, language), place);
  }
  for (const meaning of programFailureBeginnings) {
    const beginning = meaning.messages.find((start) => message.startsWith(start));
    if (beginning === undefined) continue;
    const text = inLanguage([beginning, ...meaning.texts], language);
    return lines(
      text.endsWith(" ") ? text + message.slice(beginning.length) : text,
      adviceOf(meaning, language),
    );
  }
  const meaning = programFailures.find(({ messages }) => messages.includes(message));
  if (!meaning) return message;
  return lines(inLanguage([message, ...meaning.texts], language), adviceOf(meaning, language));
}

function adviceOf({ advice, germanHelp }: Meaning, language: Language): string | undefined {
  if (language === "de" && germanHelp) return germanHelp;
  return advice && inLanguage(advice, language);
}

function inLanguage([german, ...translations]: EightTexts, language: Language): string {
  return translations[(TRANSLATION_ORDER as readonly Language[]).indexOf(language)] ?? german;
}

function lines(...texts: readonly (string | undefined)[]): string {
  return texts.filter(Boolean).join("\n");
}
