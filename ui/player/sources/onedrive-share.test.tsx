import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { OwnedCloudStatus1990 } from "../../../shared/music";
import { failure, installMusicHost, testSettings } from "../testing/music-host";
import { PrivateOneDriveSettings2001 } from "./onedrive-share";

const status: OwnedCloudStatus1990 = { editable: true, configured: false, restartRequired: false };
const LINK = "https://1drv.ms/f/c/secret";

test("only a link that was just checked can be saved, and it is gone from the page afterwards", async () => {
  const onChanged = vi.fn();
  const host = installMusicHost({
    privateSourceStatus2001: () => ({ ...status, errorCode: "source_settings_reenter" }),
    privateSourceCheck3000: () => ({ ...status, verified: true, empty: true }),
    privateSourceSave2001: () => {
      throw failure("onedrive_source_changed");
    },
  });
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(() => {
    flushSync(() => root.unmount());
    host.remove();
  });
  root.render(<PrivateOneDriveSettings2001 lang="de" onChanged={onChanged} />);
  const alert = page.getByRole("alert");
  const save = page.getByRole("button", { name: "Geprüfte Verbindung speichern" });
  await expect.element(alert).toHaveTextContent("auf diesem Windows-Konto nicht gelesen");
  await page.getByRole("button", { name: "Freigabelink" }).click();
  const field = page.getByLabelText("Freigabelink");
  await field.fill(` ${LINK} `);
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("status")).toHaveTextContent("Der Musikordner ist noch leer.");
  await field.fill(`${LINK}x`);
  await expect.element(save).toBeDisabled();

  await field.fill(LINK);
  await userEvent.keyboard("{Enter}");
  await save.click();
  await expect.element(alert).toHaveTextContent("Die Freigabe hat sich geändert.");
  await expect.element(save).toBeDisabled();
  host.answers.privateSourceSave2001 = () => ({
    ...status,
    configured: true,
    verified: true,
    settings: testSettings(),
  });
  await page.getByRole("button", { name: "Verbindung prüfen" }).click();
  await save.click();
  await expect.element(page.getByText("Gespeichert.")).toBeVisible();
  expect(onChanged).toHaveBeenCalledOnce();
  expect(document.body.innerHTML).not.toContain(LINK);
  expect(host.asked.at(-1)?.fields).toEqual({ link: LINK });

  // The folder's titles come when all of them are found, unless something goes wrong on the way.
  host.answers.privateSourceStatus2001 = () => ({ ...status, configured: true, listed: 1200 });
  await expect.element(page.getByText("1.200 Titel gefunden")).toBeVisible();
  host.answers.privateSourceStatus2001 = () => ({
    ...status,
    configured: true,
    errorCode: "onedrive_access",
  });
  await expect.element(alert).toHaveTextContent("Kein Lesezugriff");
});
