import type { Language } from "../../shared/languages";
import { defineKeyedTexts } from "./define";
import { keyedText } from "./read";

/** Exchanging the collection with a phone, and updating the program. */
export const exchangeTexts1020 = defineKeyedTexts([
  [
    "permission",
    "Bestätige gegebenenfalls die Windows-Berechtigungsabfrage für das Programmupdate.",
    "Confirm any Windows permission prompt for the program update.",
    "Bevestig zo nodig de Windows-vraag om toestemming voor de programma-update.",
    "Confirmez, le cas échéant, la demande d’autorisation de Windows pour la mise à jour.",
    "Confirma, si aparece, la solicitud de permiso de Windows para la actualización.",
    "Confirme, se surgir, o pedido de permissão do Windows para a atualização.",
    "При необходимости подтвердите запрос Windows на обновление программы.",
    "Επιβεβαιώστε, αν εμφανιστεί, το αίτημα άδειας των Windows για την ενημέρωση.",
  ],
  [
    "installer",
    "Bestätige das Update im Windows-Installationsdialog. Eine Deinstallation ist nicht erforderlich.",
    "Confirm the update in the Windows installation dialog. Uninstalling is not required.",
    "Bevestig de update in het installatievenster van Windows. Verwijderen is niet nodig.",
    "Confirmez la mise à jour dans la fenêtre d’installation de Windows. Aucune désinstallation n’est nécessaire.",
    "Confirma la actualización en el cuadro de instalación de Windows. No hace falta desinstalar.",
    "Confirme a atualização na janela de instalação do Windows. Não é necessário desinstalar.",
    "Подтвердите обновление в окне установки Windows. Удалять программу не нужно.",
    "Επιβεβαιώστε την ενημέρωση στο παράθυρο εγκατάστασης των Windows. Δεν χρειάζεται απεγκατάσταση.",
  ],
  [
    "restarting",
    "Update geprüft. Klangfach startet neu; die Schutzkopien bleiben erhalten.",
    "Update verified. Klangfach will restart; safety copies are retained.",
    "Update gecontroleerd. Klangfach start opnieuw; de veiligheidskopieën blijven behouden.",
    "Mise à jour vérifiée. Klangfach redémarre ; les copies de protection sont conservées.",
    "Actualización comprobada. Klangfach se reinicia; las copias de protección se conservan.",
    "Atualização verificada. O Klangfach vai reiniciar; as cópias de proteção são mantidas.",
    "Обновление проверено. Klangfach перезапустится; защитные копии сохранятся.",
    "Η ενημέρωση ελέγχθηκε. Το Klangfach επανεκκινείται· τα αντίγραφα προστασίας διατηρούνται.",
  ],
  [
    "attachments",
    "Übertragen werden Tonträger, Liedlisten und Cover-Adressen; lokale Bildcache-Dateien und Zugangsdaten bleiben auf ihrem Gerät.",
    "Media, tracks and cover URLs are transferred; local image-cache files and credentials stay on their device.",
    "Dragers, tracklijsten en hoesadressen worden overgedragen; lokale afbeeldingsbestanden en inloggegevens blijven op hun apparaat.",
    "Les supports, les listes de pistes et les adresses des pochettes sont transférés ; les images locales et les identifiants restent sur leur appareil.",
    "Se transfieren los medios, las listas de canciones y las direcciones de las portadas; las imágenes locales y las credenciales se quedan en su dispositivo.",
    "São transferidos os suportes, as listas de faixas e os endereços das capas; as imagens locais e as credenciais ficam no respetivo dispositivo.",
    "Передаются носители, списки композиций и адреса обложек; локальные изображения и данные для входа остаются на своём устройстве.",
    "Μεταφέρονται τα μέσα, οι λίστες κομματιών και οι διευθύνσεις εξωφύλλων· οι τοπικές εικόνες και τα στοιχεία σύνδεσης μένουν στη συσκευή τους.",
  ],
  [
    "save",
    "Austauschdatei speichern",
    "Save exchange file",
    "Uitwisselbestand opslaan",
    "Enregistrer le fichier d’échange",
    "Guardar archivo de intercambio",
    "Guardar ficheiro de troca",
    "Сохранить файл обмена",
    "Αποθήκευση αρχείου ανταλλαγής",
  ],
  [
    "open",
    "Austauschdatei einlesen",
    "Read exchange file",
    "Uitwisselbestand inlezen",
    "Lire un fichier d’échange",
    "Leer archivo de intercambio",
    "Ler ficheiro de troca",
    "Прочитать файл обмена",
    "Ανάγνωση αρχείου ανταλλαγής",
  ],
  [
    "note",
    "Datei und WLAN führen die Sammlungen zusammen. Gleichzeitige Änderungen benötigen deine Entscheidung. Vor dem Übernehmen wird eine Schutzsicherung gespeichert.",
    "Files and Wi-Fi merge both collections. Concurrent edits require your choice. A safety backup is saved before applying.",
    "Bestand en wifi voegen de collecties samen. Bij gelijktijdige wijzigingen beslis jij. Vóór het overnemen wordt een veiligheidsback-up opgeslagen.",
    "Le fichier et le Wi-Fi fusionnent les deux collections. Les modifications simultanées demandent votre décision. Une sauvegarde de protection est enregistrée avant l’application.",
    "El archivo y la wifi combinan ambas colecciones. Los cambios simultáneos requieren tu decisión. Antes de aplicar se guarda una copia de protección.",
    "O ficheiro e o Wi-Fi combinam as duas coleções. As alterações simultâneas exigem a sua decisão. Antes de aplicar é guardada uma cópia de proteção.",
    "Файл и Wi-Fi объединяют коллекции. Одновременные изменения требуют вашего решения. Перед применением сохраняется защитная копия.",
    "Το αρχείο και το Wi-Fi συγχωνεύουν τις συλλογές. Οι ταυτόχρονες αλλαγές απαιτούν την απόφασή σας. Πριν από την εφαρμογή αποθηκεύεται αντίγραφο προστασίας.",
  ],
  [
    "host",
    "WLAN am PC starten",
    "Start Wi-Fi on PC",
    "Wifi op de pc starten",
    "Démarrer le Wi-Fi sur le PC",
    "Iniciar wifi en el PC",
    "Iniciar Wi-Fi no PC",
    "Запустить Wi-Fi на ПК",
    "Έναρξη Wi-Fi στον υπολογιστή",
  ],
  [
    "connect",
    "Verbinden und Vorschau laden",
    "Connect and load preview",
    "Verbinden en voorbeeld laden",
    "Se connecter et charger l’aperçu",
    "Conectar y cargar la vista previa",
    "Ligar e carregar a pré-visualização",
    "Подключиться и загрузить предпросмотр",
    "Σύνδεση και φόρτωση προεπισκόπησης",
  ],
  [
    "address",
    "PC-Adresse",
    "PC address",
    "Pc-adres",
    "Adresse du PC",
    "Dirección del PC",
    "Endereço do PC",
    "Адрес ПК",
    "Διεύθυνση υπολογιστή",
  ],
  [
    "code",
    "Kopplungscode",
    "Pairing code",
    "Koppelcode",
    "Code d’association",
    "Código de emparejamiento",
    "Código de emparelhamento",
    "Код сопряжения",
    "Κωδικός σύζευξης",
  ],
  [
    "stop",
    "WLAN beenden",
    "Stop Wi-Fi",
    "Wifi stoppen",
    "Arrêter le Wi-Fi",
    "Detener wifi",
    "Parar Wi-Fi",
    "Остановить Wi-Fi",
    "Διακοπή Wi-Fi",
  ],
  [
    "preview",
    "Vorschau",
    "Preview",
    "Voorbeeld",
    "Aperçu",
    "Vista previa",
    "Pré-visualização",
    "Предпросмотр",
    "Προεπισκόπηση",
  ],
  ["added", "Neu", "New", "Nieuw", "Nouveau", "Nuevo", "Novo", "Новые", "Νέα"],
  [
    "edited",
    "Geändert",
    "Changed",
    "Gewijzigd",
    "Modifié",
    "Modificado",
    "Alterado",
    "Изменённые",
    "Αλλαγμένα",
  ],
  [
    "deleted",
    "Gelöscht",
    "Deleted",
    "Verwijderd",
    "Supprimé",
    "Eliminado",
    "Eliminado",
    "Удалённые",
    "Διαγραμμένα",
  ],
  [
    "local",
    "Hier behalten",
    "Keep here",
    "Hier behouden",
    "Conserver ici",
    "Conservar aquí",
    "Manter aqui",
    "Оставить здешнее",
    "Διατήρηση εδώ",
  ],
  [
    "remote",
    "Andere übernehmen",
    "Use other",
    "Andere overnemen",
    "Utiliser l’autre",
    "Usar la otra",
    "Usar a outra",
    "Взять другое",
    "Χρήση της άλλης",
  ],
  [
    "apply",
    "Sichern und zusammenführen",
    "Back up and merge",
    "Back-up maken en samenvoegen",
    "Sauvegarder et fusionner",
    "Guardar copia y combinar",
    "Guardar cópia e combinar",
    "Сохранить копию и объединить",
    "Αντίγραφο και συγχώνευση",
  ],
  ["cancel", "Abbrechen", "Cancel", "Annuleren", "Annuler", "Cancelar", "Cancelar", "Отмена", "Ακύρωση"],
  [
    "saved",
    "Austauschdatei gespeichert.",
    "Exchange file saved.",
    "Uitwisselbestand opgeslagen.",
    "Fichier d’échange enregistré.",
    "Archivo de intercambio guardado.",
    "Ficheiro de troca guardado.",
    "Файл обмена сохранён.",
    "Το αρχείο ανταλλαγής αποθηκεύτηκε.",
  ],
  [
    "done",
    "Zusammenführung gespeichert.",
    "Merge saved.",
    "Samenvoeging opgeslagen.",
    "Fusion enregistrée.",
    "Combinación guardada.",
    "Combinação guardada.",
    "Объединение сохранено.",
    "Η συγχώνευση αποθηκεύτηκε.",
  ],
  [
    "waiting",
    "Hier gespeichert; am anderen Gerät die Vorschau bestätigen.",
    "Saved here; confirm the preview on the other device.",
    "Hier opgeslagen; bevestig het voorbeeld op het andere apparaat.",
    "Enregistré ici ; confirmez l’aperçu sur l’autre appareil.",
    "Guardado aquí; confirma la vista previa en el otro dispositivo.",
    "Guardado aqui; confirme a pré-visualização no outro dispositivo.",
    "Здесь сохранено; подтвердите предпросмотр на другом устройстве.",
    "Αποθηκεύτηκε εδώ· επιβεβαιώστε την προεπισκόπηση στην άλλη συσκευή.",
  ],
  [
    "network",
    "Beide Geräte müssen im gleichen privaten WLAN sein. Starte am PC und gib seine angezeigte Adresse und den Code am Handy ein. Der Code gilt nur für diese Sitzung.",
    "Both devices must use the same private Wi-Fi. Start on the PC and enter its address and code on the phone. The code is session-only.",
    "Beide apparaten moeten op hetzelfde privé-wifinetwerk zitten. Start op de pc en voer het getoonde adres en de code in op de telefoon. De code geldt alleen voor deze sessie.",
    "Les deux appareils doivent utiliser le même Wi-Fi privé. Démarrez sur le PC, puis saisissez l’adresse et le code affichés sur le téléphone. Le code ne vaut que pour cette session.",
    "Ambos dispositivos deben estar en la misma wifi privada. Inicia en el PC e introduce en el móvil la dirección y el código que muestra. El código solo vale para esta sesión.",
    "Ambos os dispositivos têm de estar na mesma rede Wi-Fi privada. Inicie no PC e introduza no telemóvel o endereço e o código mostrados. O código só é válido para esta sessão.",
    "Оба устройства должны быть в одной частной сети Wi-Fi. Запустите обмен на ПК и введите на телефоне показанные адрес и код. Код действует только для этого сеанса.",
    "Και οι δύο συσκευές πρέπει να είναι στο ίδιο ιδιωτικό Wi-Fi. Ξεκινήστε στον υπολογιστή και δώστε στο κινητό τη διεύθυνση και τον κωδικό που εμφανίζονται. Ο κωδικός ισχύει μόνο για αυτή τη συνεδρία.",
  ],
  [
    "update",
    "Update suchen",
    "Check for updates",
    "Naar updates zoeken",
    "Rechercher une mise à jour",
    "Buscar actualizaciones",
    "Procurar atualizações",
    "Проверить обновления",
    "Έλεγχος για ενημερώσεις",
  ],
  [
    "install",
    "Update installieren",
    "Install update",
    "Update installeren",
    "Installer la mise à jour",
    "Instalar actualización",
    "Instalar atualização",
    "Установить обновление",
    "Εγκατάσταση ενημέρωσης",
  ],
  [
    "current",
    "Kein neueres Update verfügbar.",
    "No newer update available.",
    "Geen nieuwere update beschikbaar.",
    "Aucune mise à jour plus récente n’est disponible.",
    "No hay ninguna actualización más reciente.",
    "Não há nenhuma atualização mais recente.",
    "Более новых обновлений нет.",
    "Δεν υπάρχει νεότερη ενημέρωση.",
  ],
  [
    "available",
    "Update verfügbar",
    "Update available",
    "Update beschikbaar",
    "Mise à jour disponible",
    "Actualización disponible",
    "Atualização disponível",
    "Доступно обновление",
    "Διαθέσιμη ενημέρωση",
  ],
  [
    "failed",
    "Vorgang fehlgeschlagen",
    "Operation failed",
    "Bewerking mislukt",
    "Échec de l’opération",
    "La operación ha fallado",
    "A operação falhou",
    "Не удалось выполнить операцию",
    "Η εργασία απέτυχε",
  ],
]);

export type ExchangeTextKey =
  | "permission"
  | "installer"
  | "restarting"
  | "attachments"
  | "save"
  | "open"
  | "note"
  | "host"
  | "connect"
  | "address"
  | "code"
  | "stop"
  | "preview"
  | "added"
  | "edited"
  | "deleted"
  | "local"
  | "remote"
  | "apply"
  | "cancel"
  | "saved"
  | "done"
  | "waiting"
  | "network"
  | "update"
  | "install"
  | "current"
  | "available"
  | "failed";

export function translateExchangeText1020(language: Language, key: ExchangeTextKey): string {
  return keyedText(exchangeTexts1020, language, key);
}
