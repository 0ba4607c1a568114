import type { Language } from "../../shared/languages";

/** What is said about a window in trouble. */
interface RecoveryTexts {
  hangs: string;
  crashed: string;
  wait: string;
  restart: string;
  quit: string;
  reopen: string;
  close: string;
  /** What a restart of the program may cost. */
  loss: string;
}

const rows: Readonly<Record<Language, readonly string[]>> = {
  de: [
    "Klangfach reagiert nicht mehr.",
    "Die Anzeige wurde unterbrochen.",
    "Weiter warten",
    "Neu starten",
    "Beenden",
    "EQ neu öffnen",
    "EQ schließen",
    "Ungespeicherte Eingaben können beim Neustart verloren gehen.",
  ],
  en: [
    "Klangfach is not responding.",
    "The display was interrupted.",
    "Keep waiting",
    "Restart",
    "Exit",
    "Reopen EQ",
    "Close EQ",
    "Unsaved entries may be lost when restarting.",
  ],
  nl: [
    "Klangfach reageert niet.",
    "De weergave is onderbroken.",
    "Blijven wachten",
    "Opnieuw starten",
    "Afsluiten",
    "EQ heropenen",
    "EQ sluiten",
    "Niet-opgeslagen invoer kan bij het herstarten verloren gaan.",
  ],
  fr: [
    "Klangfach ne répond plus.",
    "L’affichage a été interrompu.",
    "Patienter",
    "Redémarrer",
    "Quitter",
    "Rouvrir l’EQ",
    "Fermer l’EQ",
    "Les saisies non enregistrées peuvent être perdues au redémarrage.",
  ],
  es: [
    "Klangfach no responde.",
    "La visualización se ha interrumpido.",
    "Seguir esperando",
    "Reiniciar",
    "Salir",
    "Reabrir EQ",
    "Cerrar EQ",
    "Las entradas sin guardar pueden perderse al reiniciar.",
  ],
  pt: [
    "Klangfach não responde.",
    "A apresentação foi interrompida.",
    "Continuar a aguardar",
    "Reiniciar",
    "Sair",
    "Reabrir EQ",
    "Fechar EQ",
    "As entradas não guardadas podem perder-se ao reiniciar.",
  ],
  ru: [
    "Klangfach не отвечает.",
    "Отображение было прервано.",
    "Подождать",
    "Перезапустить",
    "Завершить",
    "Открыть EQ заново",
    "Закрыть EQ",
    "Несохранённые данные могут быть потеряны при перезапуске.",
  ],
  el: [
    "Το Klangfach δεν αποκρίνεται.",
    "Η εμφάνιση διακόπηκε.",
    "Αναμονή",
    "Επανεκκίνηση",
    "Έξοδος",
    "Άνοιγμα EQ ξανά",
    "Κλείσιμο EQ",
    "Οι μη αποθηκευμένες καταχωρίσεις μπορεί να χαθούν κατά την επανεκκίνηση.",
  ],
};

export function recoveryTexts(language: Language): RecoveryTexts {
  const [hangs = "", crashed = "", wait = "", restart = "", quit = "", reopen = "", close = "", loss = ""] =
    rows[language] ?? rows.de;
  return { hangs, crashed, wait, restart, quit, reopen, close, loss };
}
