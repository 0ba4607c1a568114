import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, vi } from "vitest";
import { fakePowerShell } from "../host/processes/testing/fake-powershell";
import { linuxProgramTest } from "./linux-program-test";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

/** Notes what is said to the person, and hears what the test says. */
const speechShell = `
request=$(cat)
case "$request" in
  *'"mode":"speak"'*) echo "$request" >> "$SystemRoot/spoken"; echo '{"success":true}' ;;
  *) while ! mv "$SystemRoot/said" "$SystemRoot/heard" 2>/dev/null; do sleep 0.05; done; cat "$SystemRoot/heard" ;;
esac`;

linuxProgramTest(
  "a person asks for an album, enters a medium by voice and stops entering another",
  async () => {
    const { SystemRoot } = fakePowerShell(speechShell);
    vi.stubEnv("SystemRoot", SystemRoot);
    onTestFinished(() => void vi.unstubAllEnvs());
    const spoken = () => {
      const file = join(SystemRoot, "spoken");
      const requests = existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
      return requests.map((request) => JSON.parse(request).text as string);
    };
    const say = async (text: string) => {
      writeFileSync(join(SystemRoot, "saying"), JSON.stringify({ success: true, text }));
      renameSync(join(SystemRoot, "saying"), join(SystemRoot, "said"));
      await expect.poll(() => existsSync(join(SystemRoot, "said"))).toBe(false);
    };
    const answer = async (question: string, text: string) => {
      await expect.poll(() => spoken().at(-1)).toContain(question);
      await say(text);
    };

    using folder = createProgramFolder();
    await using program = startProgram(folder);
    const page = await program.page();
    await click(page, "Deutsch");
    await page.locator("button.primary").click();
    await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Sammlung durchsuchen");
    await click(page, "Ja, Demodaten laden");
    await expect.poll(() => count(page)).toBe("100 Treffer");

    await page.getByRole("button", { name: "Suchfrage sprechen" }).click();
    await say("Äh, wo steht denn das Album Wir bleiben bis zum Regen von Kranichzug?");
    await expect.poll(() => count(page)).toBe("1 Treffer");
    await expect.poll(spoken).toEqual(["Kranichzug. Wir bleiben bis zum Regen. Fach 1 · Nummer 3."]);

    await click(page, "Medium hinzufügen", "Geführte Spracheingabe");
    await answer("Welches Medium", "Eine Platte.");
    await answer("Interpret", "Odile Vauclair");
    await answer("Album", "Le quai");
    await answer("Regalfach", "12");
    await answer("Plattennummer", "4");
    await answer("Erscheinungsjahr", "1974");
    await page.getByText("Bitte Angaben prüfen und anschließend speichern.").waitFor();
    await click(page, "Speichern");
    await page.getByRole("button", { name: "Suchfrage sprechen" }).click();
    await say("Hab ich die Platte Le quai von Odile Vauclair?");
    await expect.poll(() => spoken().at(-1)).toBe("Odile Vauclair. Le quai. Fach 12 · Platten-Nummer 4.");

    await click(page, "Medium hinzufügen", "Geführte Spracheingabe");
    await answer("Welches Medium", "Musikkassette");
    await answer("Interpret", "Abbruch.");
    await click(page, "Abbrechen · 1 von 2", "Jetzt abbrechen · 2 von 2");
    await expect.poll(() => page.locator("[data-field=artist]").isEnabled()).toBe(true);
    expect(await page.locator("[data-field=artist]").inputValue()).toBe("");
    expect(await page.locator("[data-field=kind]").inputValue()).toBe("MC");
    expect(spoken().at(-1)).toContain("Interpret");
  },
  180_000,
);

function count(page: Page): Promise<string | null> {
  return page.locator("h2[role=status]").textContent();
}
