import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Advertisement } from "../../records/settings/advertisement";
import { AdvertisementSettings1950 } from "./advertisement-page";

async function pictureFile(width: number, height: number, type: string): Promise<File> {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  canvas.getContext("2d")?.fillRect(0, 0, width, height);
  const bytes = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
  return new File([bytes ?? ""], "logo", { type });
}

test("lines and a picture are made to fit before they are saved, and what is no picture changes nothing", async () => {
  const saved: Advertisement[] = [];
  let isRefused = true;
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    view.render(
      <AdvertisementSettings1950
        value={{ logo: "", left: "", right: "" }}
        onSave={(advertisement) => {
          saved.push(advertisement);
          return !isRefused;
        }}
        tr={(german) => german}
      />,
    ),
  );
  const status = () => document.querySelector("[data-field-id1988='3003']")?.textContent;
  const preview = () => document.querySelector<HTMLImageElement>(".spectrum-header > img");
  const logo = page.getByLabelText("Logo auswählen (JPG / PNG)");

  await userEvent.fill(page.getByLabelText(/^Text links/), `${"a".repeat(130)}\nzwei\ndrei`);
  await userEvent.upload(logo, await pictureFile(3000, 1500, "image/png"));
  await expect.poll(() => preview()?.naturalWidth).toBe(960);
  expect(preview()?.naturalHeight).toBe(480);
  // Its bytes are not what it calls itself.
  await userEvent.upload(logo, await pictureFile(10, 10, "image/jpeg"));
  await expect.poll(status).toBe("Bitte eine gültige JPG- oder PNG-Datei bis 8 MB auswählen.");

  const save = page.getByRole("button", { name: "Speichern" });
  await userEvent.click(save);
  expect(status()).toBe("Die Einstellungen konnten nicht gespeichert werden.");
  isRefused = false;
  await userEvent.click(save);
  expect(status()).toBe("Gespeichert");
  expect(saved.at(-1)).toEqual({ logo: preview()?.src, left: `${"a".repeat(120)}\nzwei`, right: "" });
  flushSync(() => view.unmount());
});
