import { errorCode } from "../shared/errors";
import { reduceLanguage, TRANSLATION_ORDER, type Translations } from "../shared/languages";

/** The texts that the host itself shows. */
const HOST_TEXTS: Readonly<Record<string, Translations>> = {
  "Musikordner auswählen": [
    "Select music folder",
    "Muziekmap selecteren",
    "Choisir le dossier musical",
    "Seleccionar carpeta de música",
    "Selecionar pasta de música",
    "Выбрать папку с музыкой",
    "Επιλογή φακέλου μουσικής",
  ],
  "Ersatz-Musikordner auswählen": [
    "Select fallback music folder",
    "Reservemuziekmap selecteren",
    "Choisir le dossier musical de secours",
    "Seleccionar carpeta de música alternativa",
    "Selecionar pasta de música alternativa",
    "Выбрать резервную папку с музыкой",
    "Επιλογή εφεδρικού φακέλου μουσικής",
  ],
  "Datei speichern": [
    "Save file",
    "Bestand opslaan",
    "Enregistrer un fichier",
    "Guardar archivo",
    "Guardar ficheiro",
    "Сохранить файл",
    "Αποθήκευση αρχείου",
  ],
  "Bisherigen Bestand sichern": [
    "Back up the collection as it was",
    "Huidige collectie back-uppen",
    "Sauvegarder la collection actuelle",
    "Guardar copia de la colección actual",
    "Guardar cópia da coleção atual",
    "Сохранить копию прежней коллекции",
    "Αντίγραφο ασφαλείας της έως τώρα συλλογής",
  ],
  "Datei öffnen": [
    "Open file",
    "Bestand openen",
    "Ouvrir un fichier",
    "Abrir archivo",
    "Abrir ficheiro",
    "Открыть файл",
    "Άνοιγμα αρχείου",
  ],
  "Klangfach-Dateien": [
    "Klangfach files",
    "Klangfach-bestanden",
    "Fichiers Klangfach",
    "Archivos de Klangfach",
    "Ficheiros Klangfach",
    "Файлы Klangfach",
    "Αρχεία Klangfach",
  ],
  "Alle Dateien": [
    "All files",
    "Alle bestanden",
    "Tous les fichiers",
    "Todos los archivos",
    "Todos os ficheiros",
    "Все файлы",
    "Όλα τα αρχεία",
  ],
  "Deine Daten wurden zuletzt mit einer neueren Version von Klangfach geöffnet. Falls dieser älteren etwas fehlt, liegt hier eine Kopie:":
    [
      "Your data was last opened with a newer version of Klangfach. If anything is missing in this older one, there is a copy here:",
      "Je gegevens zijn het laatst met een nieuwere versie van Klangfach geopend. Mocht deze oudere iets missen, dan staat hier een kopie:",
      "Vos données ont été ouvertes la dernière fois avec une version plus récente de Klangfach. S’il manque quelque chose dans cette ancienne version, une copie se trouve ici :",
      "Tus datos se abrieron por última vez con una versión más reciente de Klangfach. Si en esta versión anterior falta algo, aquí hay una copia:",
      "Os seus dados foram abertos pela última vez com uma versão mais recente do Klangfach. Se faltar algo nesta versão mais antiga, há uma cópia aqui:",
      "Данные в последний раз открывались в более новой версии Klangfach. Если в этой старой версии чего-то не хватает, копия лежит здесь:",
      "Τα δεδομένα σας άνοιξαν τελευταία με νεότερη έκδοση του Klangfach. Αν κάτι λείπει σε αυτή την παλαιότερη, εδώ υπάρχει αντίγραφο:",
    ],
  "Ein Update von Klangfach wurde unterbrochen": [
    "An update of Klangfach was interrupted",
    "Een update van Klangfach is onderbroken",
    "Une mise à jour de Klangfach a été interrompue",
    "Se interrumpió una actualización de Klangfach",
    "Uma atualização do Klangfach foi interrompida",
    "Обновление Klangfach было прервано",
    "Μια ενημέρωση του Klangfach διακόπηκε",
  ],
  "Das Update konnte nicht rückgängig gemacht werden. Klangfach läuft deshalb mit Dateien aus zwei Versionen. Bitte starte den Computer neu und öffne Klangfach noch einmal. Erscheint dieser Hinweis wieder, führe das Setup von Klangfach noch einmal aus. Deine Sammlung und deine Musik bleiben dabei erhalten.":
    [
      "The update could not be undone, so Klangfach is running with files of two versions. Please restart the computer and open Klangfach again. If this message comes back, run the Klangfach set-up again. Your collection and your music are kept.",
      "De update kon niet ongedaan worden gemaakt. Klangfach draait daarom met bestanden van twee versies. Start de computer opnieuw op en open Klangfach nog eens. Verschijnt deze melding weer, voer dan het installatieprogramma van Klangfach nog eens uit. Je collectie en je muziek blijven behouden.",
      "La mise à jour n’a pas pu être annulée. Klangfach fonctionne donc avec des fichiers de deux versions. Redémarrez l’ordinateur et rouvrez Klangfach. Si ce message réapparaît, exécutez à nouveau le programme d’installation de Klangfach. Votre collection et votre musique sont conservées.",
      "No se pudo deshacer la actualización, por lo que Klangfach funciona con archivos de dos versiones. Reinicia el ordenador y vuelve a abrir Klangfach. Si este aviso aparece de nuevo, vuelve a ejecutar el instalador de Klangfach. Tu colección y tu música se conservan.",
      "Não foi possível anular a atualização, por isso o Klangfach funciona com ficheiros de duas versões. Reinicie o computador e volte a abrir o Klangfach. Se este aviso reaparecer, execute novamente o instalador do Klangfach. A sua coleção e a sua música são mantidas.",
      "Отменить обновление не удалось, поэтому Klangfach работает с файлами двух версий. Перезагрузите компьютер и снова откройте Klangfach. Если сообщение появится опять, запустите программу установки Klangfach ещё раз. Коллекция и музыка сохранятся.",
      "Η ενημέρωση δεν μπόρεσε να αναιρεθεί, γι’ αυτό το Klangfach εκτελείται με αρχεία δύο εκδόσεων. Επανεκκινήστε τον υπολογιστή και ανοίξτε ξανά το Klangfach. Αν το μήνυμα εμφανιστεί πάλι, εκτελέστε ξανά το πρόγραμμα εγκατάστασης του Klangfach. Η συλλογή και η μουσική σας διατηρούνται.",
    ],
  "Die Datei ist in einem anderen Programm geöffnet. Schließe sie dort, oder wähle einen anderen Namen.": [
    "The file is open in another program. Close it there, or choose another name.",
    "Het bestand is in een ander programma geopend. Sluit het daar, of kies een andere naam.",
    "Le fichier est ouvert dans un autre programme. Fermez-le, ou choisissez un autre nom.",
    "El archivo está abierto en otro programa. Ciérralo allí o elige otro nombre.",
    "O ficheiro está aberto noutro programa. Feche-o aí ou escolha outro nome.",
    "Файл открыт в другой программе. Закройте его там или выберите другое имя.",
    "Το αρχείο είναι ανοιχτό σε άλλο πρόγραμμα. Κλείστε το εκεί ή επιλέξτε άλλο όνομα.",
  ],
  "Dort ist kein Platz mehr. Schaffe Platz, oder wähle einen anderen Ort.": [
    "There is no space left there. Free some, or choose another place.",
    "Daar is geen ruimte meer. Maak ruimte vrij, of kies een andere plek.",
    "Il n’y a plus de place à cet endroit. Libérez-en, ou choisissez un autre emplacement.",
    "Ahí ya no queda espacio. Libera espacio o elige otro lugar.",
    "Já não há espaço nesse local. Liberte espaço ou escolha outro local.",
    "Там больше нет места. Освободите место или выберите другую папку.",
    "Δεν υπάρχει πια χώρος εκεί. Ελευθερώστε χώρο ή επιλέξτε άλλη θέση.",
  ],
  Druckliste: [
    "Print list",
    "Afdruklijst",
    "Liste à imprimer",
    "Lista para imprimir",
    "Lista para impressão",
    "Печатный список",
    "Λίστα εκτύπωσης",
  ],
  "Die vorbereitete Liste drucken oder als PDF-Datei speichern.": [
    "Print the prepared list or save it as a PDF file.",
    "Druk de voorbereide lijst af of sla deze op als PDF.",
    "Imprimez la liste préparée ou enregistrez-la en PDF.",
    "Imprime la lista preparada o guárdala como PDF.",
    "Imprima a lista preparada ou guarde-a como PDF.",
    "Распечатайте подготовленный список или сохраните его в PDF.",
    "Εκτυπώστε την έτοιμη λίστα ή αποθηκεύστε την ως PDF.",
  ],
  Drucken: ["Print", "Afdrukken", "Imprimer", "Imprimir", "Imprimir", "Печать", "Εκτύπωση"],
  "Als PDF speichern": [
    "Save as PDF",
    "Opslaan als PDF",
    "Enregistrer au format PDF",
    "Guardar como PDF",
    "Guardar como PDF",
    "Сохранить в PDF",
    "Αποθήκευση ως PDF",
  ],
  Abbrechen: ["Cancel", "Annuleren", "Annuler", "Cancelar", "Cancelar", "Отмена", "Ακύρωση"],
  "PDF speichern": [
    "Save PDF",
    "PDF opslaan",
    "Enregistrer le PDF",
    "Guardar PDF",
    "Guardar PDF",
    "Сохранить PDF",
    "Αποθήκευση PDF",
  ],
  "Der Ausdruck konnte nicht abgeschlossen werden.": [
    "Printing could not be completed.",
    "Het afdrukken kon niet worden voltooid.",
    "L’impression n’a pas pu être terminée.",
    "No se pudo completar la impresión.",
    "Não foi possível concluir a impressão.",
    "Не удалось завершить печать.",
    "Δεν ήταν δυνατή η ολοκλήρωση της εκτύπωσης.",
  ],
  "Die Druckliste konnte nicht gedruckt oder als PDF gespeichert werden.": [
    "The print list could not be printed or saved as a PDF.",
    "De afdruklijst kon niet worden afgedrukt of als PDF opgeslagen.",
    "La liste n’a pas pu être imprimée ni enregistrée en PDF.",
    "No se pudo imprimir la lista ni guardarla como PDF.",
    "Não foi possível imprimir a lista nem guardá-la como PDF.",
    "Не удалось распечатать список или сохранить его в PDF.",
    "Δεν ήταν δυνατή η εκτύπωση της λίστας ή η αποθήκευσή της ως PDF.",
  ],
  "Die Anleitung oder der Link konnte nicht geöffnet werden.": [
    "The guide or link could not be opened.",
    "De handleiding of link kon niet worden geopend.",
    "Le guide ou le lien n’a pas pu être ouvert.",
    "No se pudo abrir la guía o el enlace.",
    "Não foi possível abrir o guia ou a ligação.",
    "Не удалось открыть руководство или ссылку.",
    "Δεν ήταν δυνατό να ανοίξει ο οδηγός ή ο σύνδεσμος.",
  ],
  Ausschneiden: ["Cut", "Knippen", "Couper", "Cortar", "Cortar", "Вырезать", "Αποκοπή"],
  Kopieren: ["Copy", "Kopiëren", "Copier", "Copiar", "Copiar", "Копировать", "Αντιγραφή"],
  Einfügen: ["Paste", "Plakken", "Coller", "Pegar", "Colar", "Вставить", "Επικόλληση"],
  Anleitung: ["Guide", "Handleiding", "Guide", "Guía", "Guia", "Руководство", "Οδηγός"],
  "Klangfach konnte nicht starten": [
    "Klangfach could not start",
    "Klangfach kon niet starten",
    "Klangfach n’a pas pu démarrer",
    "Klangfach no pudo iniciarse",
    "Não foi possível iniciar o Klangfach",
    "Не удалось запустить Klangfach",
    "Δεν ήταν δυνατή η εκκίνηση του Klangfach",
  ],
};

/** What helps when a file couldn't be saved, where the system says why. */
export function savingAdvice(error: unknown, language: string): string | undefined {
  switch (errorCode(error)) {
    case "file_held":
      return tr(
        "Die Datei ist in einem anderen Programm geöffnet. Schließe sie dort, oder wähle einen anderen Namen.",
        language,
      );
    case "ENOSPC":
      return tr("Dort ist kein Platz mehr. Schaffe Platz, oder wähle einen anderen Ort.", language);
    default:
      return undefined;
  }
}

/** A host text in the language of a code such as "fr" or "EN-gb"; German wherever there is no translation. */
export function tr(text: string, language = "de"): string {
  const position = (TRANSLATION_ORDER as readonly unknown[]).indexOf(reduceLanguage(language));
  return HOST_TEXTS[text]?.[position] ?? text;
}
