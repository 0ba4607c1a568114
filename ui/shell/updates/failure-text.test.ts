import { expect, test } from "vitest";
import { updateFailureText } from "./failure-text";

test.each([
  ["en", "Updateserver antwortet mit HTTP 503", "The update server answers with HTTP 503"],
  ["en", "ZIP-Daten beschädigt", /^The update is damaged/],
  [
    "ru",
    "Der Installationshelfer wurde vorzeitig beendet (Code 5). EACCES",
    /завершилась .* \(Code 5\). EACCES$/,
  ],
  ["de", "Dateiprüfung fehlgeschlagen: a.js", "Dateiprüfung fehlgeschlagen: a.js"],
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
  expect(updateFailureText(language, new Error(message))).toEqual(
    typeof text === "string" ? text : expect.stringMatching(text),
  );
});
