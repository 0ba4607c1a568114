import { defineKeyedTexts } from "./define";

/** The buttons that save a manual. */
export const manualTexts = defineKeyedTexts([
  [
    "manual",
    "PDF-Handbuch speichern",
    "Save PDF manual",
    "PDF-handleiding opslaan",
    "Enregistrer le manuel PDF",
    "Guardar manual PDF",
    "Guardar manual PDF",
    "Сохранить руководство PDF",
    "Αποθήκευση εγχειριδίου PDF",
  ],
  [
    "flyer",
    "PDF-Flyer speichern",
    "Save PDF flyer",
    "PDF-flyer opslaan",
    "Enregistrer le dépliant PDF",
    "Guardar folleto PDF",
    "Guardar folheto PDF",
    "Сохранить буклет PDF",
    "Αποθήκευση φυλλαδίου PDF",
  ],
]);

/** Sentences of the guide that lead to another page; its way through the menus takes the place of {path}. */
export const helpPathTexts = defineKeyedTexts([
  [
    "newMedium",
    "Öffne {path}. Fülle die Felder manuell oder per Mikrofon aus. Prüfe die Angaben und tippe Speichern.",
    "Open {path}. Fill in the fields by hand or with the microphone. Check the details and tap Save.",
    "Open {path}. Vul de velden met de hand of met de microfoon in. Controleer de gegevens en tik op Opslaan.",
    "Ouvrez {path}. Remplissez les champs à la main ou au microphone. Vérifiez les données et appuyez sur Enregistrer.",
    "Abre {path}. Rellena los campos a mano o con el micrófono. Revisa los datos y toca Guardar.",
    "Abra {path}. Preencha os campos à mão ou com o microfone. Verifique os dados e toque em Guardar.",
    "Откройте {path}. Заполните поля вручную или голосом. Проверьте данные и нажмите «Сохранить».",
    "Ανοίξτε {path}. Συμπληρώστε τα πεδία με το πληκτρολόγιο ή με το μικρόφωνο. Ελέγξτε τα στοιχεία και πατήστε Αποθήκευση.",
  ],
  [
    "trackFields",
    "Jedes Lied hat eigene Felder für Position, Titel, Interpret und Laufzeit. Werk, Seite und Jahr sind optional. Unter {path} schaltest du die Zähler ein. Ausblenden löscht keine Werte.",
    "Each track has its own fields for position, title, artist and duration. Work, side and year are optional. Switch on the counter readings under {path}. Hiding them deletes no values.",
    "Elk nummer heeft eigen velden voor positie, titel, artiest en speelduur. Werk, kant en jaar zijn optioneel. Onder {path} zet je de tellerstanden aan. Verbergen verwijdert geen waarden.",
    "Chaque piste a ses propres champs pour la position, le titre, l’artiste et la durée. L’œuvre, la face et l’année sont facultatives. Activez les compteurs sous {path}. Les masquer ne supprime aucune valeur.",
    "Cada canción tiene campos propios para la posición, el título, el intérprete y la duración. La obra, la cara y el año son opcionales. Activa los contadores en {path}. Ocultarlos no elimina ningún valor.",
    "Cada faixa tem campos próprios para a posição, o título, o intérprete e a duração. A obra, o lado e o ano são opcionais. Ative os contadores em {path}. Ocultá-los não elimina nenhum valor.",
    "У каждой композиции свои поля: позиция, название, исполнитель и длительность. Произведение, сторона и год необязательны. Счётчики включаются здесь: {path}. Скрытие не удаляет значения.",
    "Κάθε κομμάτι έχει δικά του πεδία για θέση στη σειρά, τίτλο, καλλιτέχνη και διάρκεια. Έργο, πλευρά και έτος είναι προαιρετικά. Ενεργοποιήστε τους μετρητές από: {path}. Η απόκρυψη δεν διαγράφει τιμές.",
  ],
  [
    "tapeCounters",
    "Die Bandgeschwindigkeit wird nur bei TB erfasst und im Treffer angezeigt. Anfangszählerstände für MC und TB schaltest du unter {path} ein. Die Werte bleiben beim Ausschalten gespeichert.",
    "The tape speed is recorded for TB only and shown in the result. Switch on the start counters for MC and TB under {path}. The values stay saved when you switch them off.",
    "De bandsnelheid wordt alleen bij TB vastgelegd en in het resultaat getoond. De beginstanden voor MC en TB zet je aan onder {path}. De waarden blijven bij het uitschakelen bewaard.",
    "La vitesse de bande n’est saisie que pour TB et s’affiche dans le résultat. Activez les compteurs de début pour MC et TB sous {path}. Les valeurs restent enregistrées quand vous les désactivez.",
    "La velocidad de cinta solo se registra en TB y se muestra en el resultado. Activa los contadores iniciales para MC y TB en {path}. Los valores siguen guardados al desactivarlos.",
    "A velocidade da fita só é registada em TB e aparece no resultado. Ative os contadores iniciais para MC e TB em {path}. Os valores continuam guardados ao desativá-los.",
    "Скорость ленты указывается только для TB и видна в результатах. Начальные счётчики для MC и TB включаются здесь: {path}. При выключении значения сохраняются.",
    "Η ταχύτητα ταινίας καταχωρίζεται μόνο για TB και εμφανίζεται στο αποτέλεσμα. Ενεργοποιήστε τις αρχικές ενδείξεις μετρητή για MC και TB από: {path}. Οι τιμές παραμένουν αποθηκευμένες όταν τις απενεργοποιήσετε.",
  ],
]);
