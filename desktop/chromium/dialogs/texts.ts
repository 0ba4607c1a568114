import { type Language, TRANSLATION_ORDER, type Translations } from "../../../shared/languages";

/** What the dialogs say themselves; titles, questions and most buttons come from the program. */
const DIALOG_TEXTS = {
  Abbrechen: ["Cancel", "Annuleren", "Annuler", "Cancelar", "Cancelar", "Отмена", "Ακύρωση"],
  Öffnen: ["Open", "Openen", "Ouvrir", "Abrir", "Abrir", "Открыть", "Άνοιγμα"],
  Speichern: ["Save", "Opslaan", "Enregistrer", "Guardar", "Guardar", "Сохранить", "Αποθήκευση"],
  "Ordner wählen": [
    "Select folder",
    "Map kiezen",
    "Choisir le dossier",
    "Elegir carpeta",
    "Escolher pasta",
    "Выбрать папку",
    "Επιλογή φακέλου",
  ],
  Ordner: ["Folder", "Map", "Dossier", "Carpeta", "Pasta", "Папка", "Φάκελος"],
  "Eine Ebene höher": [
    "Up one level",
    "Eén niveau omhoog",
    "Dossier parent",
    "Subir un nivel",
    "Subir um nível",
    "На уровень выше",
    "Ένα επίπεδο πάνω",
  ],
  "Neuer Ordner": [
    "New folder",
    "Nieuwe map",
    "Nouveau dossier",
    "Nueva carpeta",
    "Nova pasta",
    "Новая папка",
    "Νέος φάκελος",
  ],
  Anlegen: ["Create", "Maken", "Créer", "Crear", "Criar", "Создать", "Δημιουργία"],
  Ersetzen: ["Replace", "Vervangen", "Remplacer", "Sustituir", "Substituir", "Заменить", "Αντικατάσταση"],
  Name: ["Name", "Naam", "Nom", "Nombre", "Nome", "Имя", "Όνομα"],
  Größe: ["Size", "Grootte", "Taille", "Tamaño", "Tamanho", "Размер", "Μέγεθος"],
  Geändert: ["Modified", "Gewijzigd", "Modifié", "Modificado", "Modificado", "Изменён", "Τροποποίηση"],
  Dateityp: [
    "File type",
    "Bestandstype",
    "Type de fichier",
    "Tipo de archivo",
    "Tipo de ficheiro",
    "Тип файла",
    "Τύπος αρχείου",
  ],
  "Hier gibt es nichts zur Auswahl.": [
    "There is nothing to choose here.",
    "Hier valt niets te kiezen.",
    "Il n’y a rien à choisir ici.",
    "Aquí no hay nada que elegir.",
    "Não há nada para escolher aqui.",
    "Здесь нечего выбрать.",
    "Δεν υπάρχει τίποτα για επιλογή εδώ.",
  ],
  "Das gibt es nicht: {name}": [
    "This does not exist: {name}",
    "Dit bestaat niet: {name}",
    "Ceci n’existe pas : {name}",
    "Esto no existe: {name}",
    "Isto não existe: {name}",
    "Этого не существует: {name}",
    "Αυτό δεν υπάρχει: {name}",
  ],
  "Das lässt sich nicht öffnen: {name}": [
    "This cannot be opened: {name}",
    "Dit kan niet worden geopend: {name}",
    "Impossible d’ouvrir : {name}",
    "No se puede abrir: {name}",
    "Não é possível abrir: {name}",
    "Не удаётся открыть: {name}",
    "Δεν είναι δυνατό το άνοιγμα: {name}",
  ],
  "Diesen Namen gibt es schon: {name}": [
    "This name already exists: {name}",
    "Deze naam bestaat al: {name}",
    "Ce nom existe déjà : {name}",
    "Este nombre ya existe: {name}",
    "Este nome já existe: {name}",
    "Такое имя уже есть: {name}",
    "Αυτό το όνομα υπάρχει ήδη: {name}",
  ],
  "Der Ordner konnte nicht angelegt werden.": [
    "The folder could not be created.",
    "De map kon niet worden gemaakt.",
    "Le dossier n’a pas pu être créé.",
    "No se ha podido crear la carpeta.",
    "Não foi possível criar a pasta.",
    "Не удалось создать папку.",
    "Δεν ήταν δυνατή η δημιουργία του φακέλου.",
  ],
  "Beim Ersetzen geht der bisherige Inhalt verloren.": [
    "Replacing it discards its present contents.",
    "Bij vervangen gaat de huidige inhoud verloren.",
    "Le remplacement efface son contenu actuel.",
    "Al sustituirlo se pierde su contenido actual.",
    "Ao substituí-lo, perde-se o conteúdo atual.",
    "При замене прежнее содержимое будет потеряно.",
    "Με την αντικατάσταση χάνεται το τρέχον περιεχόμενο.",
  ],
} satisfies Record<string, Translations>;

export type DialogTexts = Readonly<Record<keyof typeof DIALOG_TEXTS, string>>;

export function dialogTexts(language: Language): DialogTexts {
  const place = (TRANSLATION_ORDER as readonly string[]).indexOf(language);
  return Object.fromEntries(
    Object.entries(DIALOG_TEXTS).map(([german, translations]) => [german, translations[place] ?? german]),
  ) as DialogTexts;
}
