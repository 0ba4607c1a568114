import { expect, test } from "vitest";
import { updateFailureText } from "./failure-text";

test.each([
  ["en", "Updateserver antwortet mit HTTP 503", /HTTP 503\nPlease try again later\.$/],
  ["de", "Ungültige Weiterleitung", /^Ungültige Weiterleitung\n.* Versuche es später noch einmal\.$/],
  ["en", "ZIP-Daten beschädigt", /^The update is damaged/],
  [
    "ru",
    "Der Installationshelfer wurde vorzeitig beendet (Code 5). EACCES",
    /завершилась .* \(Code 5\). EACCES\nПовторите/,
  ],
  ["de", "Dateiprüfung fehlgeschlagen: a.js", /^Dateiprüfung fehlgeschlagen: a\.js\nSuche noch einmal/],
  [
    "de",
    "EPERM: operation not permitted, rename 'C:\\new' -> 'C:\\Kai's\\main.js'",
    /^Ein anderes Programm .* schreibgeschützt.*\nC:\\Kai's\\main\.js$/,
  ],
  [
    "en",
    "EACCES: permission denied, mkdtemp 'C:\\Program Files\\.diz-install-1'",
    /choose another folder .*\nC:\\Program Files$/,
  ],
  [
    "fr",
    "Die Wiederherstellung ist unvollständig. Originaldateien liegen in C:\\old",
    /se trouvent dans C:\\old\n.* redémarrez l’ordinateur/,
  ],
] as const)("in %s the page says of %s what it means", (language, message, text) => {
  expect(updateFailureText(language, new Error(message))).toMatch(text);
});
