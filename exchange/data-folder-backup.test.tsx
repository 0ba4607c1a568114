import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { REQUEST_CHANNELS } from "../shared/bridge";
import { drawWithRoot } from "../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../ui/shell/root/testing/start-root";
import { BackupPage } from "./backup-page";

let program: TestRoot;
let clear = () => {};
afterEach(() => {
  clear();
  program.stop();
});

test("a copy of the data folder shows how far it is, and the person can stop it", async () => {
  program = await startTestRoot({ items: [] });
  let copying: string | undefined;
  const tell = (requestId: string, result: object) => {
    const detail = { requestId, success: true, result };
    setTimeout(() => window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.paths.answer, { detail })));
  };
  window.KFNative = {
    ...window.KFNative,
    pathRequest1950(requestId, json) {
      const { action } = JSON.parse(json);
      if (action === "saveDataBackup") copying = requestId;
      else if (action === "dataBackupProgress") tell(requestId, copying ? { percent: 42 } : {});
      else if (action === "stopDataBackup") {
        tell(requestId, {});
        tell(copying ?? "", { cancelled: true });
        copying = undefined;
      }
    },
  };
  clear = drawWithRoot(program.root, <BackupPage />);
  await page.getByRole("button", { name: "Klangfach-Daten sichern" }).click();
  await expect.element(page.getByRole("progressbar")).toHaveAttribute("value", "42");
  await page.getByRole("button", { name: "Abbrechen" }).click();
  await expect.element(page.getByRole("progressbar")).not.toBeInTheDocument();
  expect(program.root.state.get()).toMatchObject({ busy: false, errorText: "", noticeText: "" });
});
