import { defineKeyedTexts, type KeyedTexts } from "../define";

/** How many titles were played, as "… 3 of 12". */
export const titleCounterTexts3100: KeyedTexts = defineKeyedTexts([
  [
    "current",
    "Es läuft gerade Titel",
    "Now playing track",
    "Nu speelt nummer",
    "Lecture en cours : piste",
    "Suena ahora la pista",
    "Está a tocar a faixa",
    "Сейчас играет трек",
    "Τώρα παίζει το κομμάτι",
  ],
  ["of", "von", "of", "van", "sur", "de", "de", "из", "από"],
  [
    "reset",
    "Zwei Sekunden gedrückt halten, um den Titelzähler zurückzusetzen",
    "Press and hold for two seconds to reset the track counter",
    "Houd twee seconden ingedrukt om de nummerteller op nul te zetten",
    "Maintenez appuyé deux secondes pour remettre le compteur de pistes à zéro",
    "Mantén pulsado dos segundos para poner a cero el contador de pistas",
    "Mantenha premido durante dois segundos para repor o contador de faixas a zero",
    "Удерживайте две секунды, чтобы сбросить счётчик треков",
    "Κρατήστε πατημένο δύο δευτερόλεπτα για μηδενισμό του μετρητή κομματιών",
  ],
]);

/** Where the title that plays comes from. */
export const playerSourceTexts: KeyedTexts = defineKeyedTexts([
  ["source", "Quelle", "Source", "Bron", "Source", "Fuente", "Origem", "Источник", "Πηγή"],
  [
    "show",
    "Quelle anzeigen",
    "Show source",
    "Bron tonen",
    "Afficher la source",
    "Mostrar la fuente",
    "Mostrar a origem",
    "Показать источник",
    "Εμφάνιση πηγής",
  ],
  [
    "hide",
    "Quelle ausblenden",
    "Hide source",
    "Bron verbergen",
    "Masquer la source",
    "Ocultar la fuente",
    "Ocultar a origem",
    "Скрыть источник",
    "Απόκρυψη πηγής",
  ],
  ["local", "Lokal", "Local", "Lokaal", "Local", "Local", "Local", "Локально", "Τοπικά"],
  ["network", "Netzwerk", "Network", "Netwerk", "Réseau", "Red", "Rede", "Сеть", "Δίκτυο"],
  [
    "none",
    "Keine Wiedergabe",
    "Nothing playing",
    "Geen weergave",
    "Aucune lecture",
    "Sin reproducción",
    "Sem reprodução",
    "Нет воспроизведения",
    "Καμία αναπαραγωγή",
  ],
]);
