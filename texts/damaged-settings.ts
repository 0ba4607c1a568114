import { defineKeyedTexts } from "./define";

/** For what can't run because its settings can't be read. They stay as they are until the person moves them away. */
export const damagedSettingsTexts = defineKeyedTexts([
  [
    "settings",
    "Die gespeicherten Einstellungen sind beschädigt. Beende Klangfach, verschiebe {file} in einen anderen Ordner und öffne es wieder.",
    "The saved settings are damaged. Close Klangfach, move {file} to another folder and open it again.",
    "De opgeslagen instellingen zijn beschadigd. Sluit Klangfach af, verplaats {file} naar een andere map en open het opnieuw.",
    "Les réglages enregistrés sont endommagés. Quittez Klangfach, déplacez {file} dans un autre dossier et rouvrez-le.",
    "Los ajustes guardados están dañados. Cierra Klangfach, mueve {file} a otra carpeta y vuelve a abrirlo.",
    "As definições guardadas estão danificadas. Feche o Klangfach, mova {file} para outra pasta e volte a abri-lo.",
    "Сохранённые настройки повреждены. Закройте Klangfach, переместите {file} в другую папку и откройте программу снова.",
    "Οι αποθηκευμένες ρυθμίσεις είναι κατεστραμμένες. Κλείστε το Klangfach, μετακινήστε το {file} σε άλλον φάκελο και ανοίξτε το ξανά.",
  ],
]);
