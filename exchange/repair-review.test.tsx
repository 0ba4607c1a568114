import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { PersonalRepairPreview, RepairConflict } from "../documents/repair-plan";
import { medium } from "../records/testing/media";
import { RootContext } from "../ui/shell/root/context";
import { createOpenChoices } from "../ui/shell/root/open-choices";
import type { Root } from "../ui/shell/root/types";
import { PersonalRepairReview, type PersonalRepairReviewProps } from "./repair-review";

const conflicts: RepairConflict[] = [
  { id: "1", key: "year", current: "1988", proposed: "" },
  { id: "1", key: "discs", current: 0, proposed: 2 },
  { id: "gone", key: "year", current: "1988", proposed: "1987" },
];
const none = { catalogConflicts: 0, releaseConflicts: 0, catalogAdded: 0, releasesAdded: 0, changed: true };
const preview: PersonalRepairPreview = {
  ...none,
  conflicts,
  updatedFields: 4,
  updatedRecords: 3,
  added: 2,
  preserved: 1,
  qualified: true,
};

test("own values are kept unless their owner replaces them, one by one", () => {
  const page = document.body.appendChild(document.createElement("div"));
  const view = createRoot(page);
  const openChoices = createOpenChoices();
  const onConfirm = vi.fn<PersonalRepairReviewProps["onConfirm"]>();
  const show = (change: Partial<PersonalRepairPreview> = {}) =>
    flushSync(() =>
      view.render(
        <RootContext value={{ openChoices } as Root}>
          <PersonalRepairReview
            items={[medium("1", { title: "Kreise" })]}
            preview={{ ...preview, ...change }}
            tr={(german) => german}
            onConfirm={onConfirm}
            onCancel={() => {}}
          />
        </RootContext>,
      ),
    );
  const confirm = () => page.querySelector<HTMLButtonElement>("button.primary");
  const actions = () => onConfirm.mock.lastCall?.[0].map(({ action }) => action);
  show();
  const [first, second, third] = [...page.querySelectorAll("fieldset")].map(({ textContent }) => textContent);
  expect(first).toContain(
    "AnnaKreiseFachnummer: 1 · Mediennummer: 1Gespeicherter Wert1988Originalwert aus ExcelKeine Angabe",
  );
  expect(second).toContain("Gespeicherter Wert0Originalwert aus Excel2");
  expect(third).toContain("Keine AngabeOhne AlbumtitelFachnummer: — · Mediennummer: —");

  page.querySelectorAll<HTMLInputElement>('[data-field-key1988="replace"] input')[2]?.click();
  confirm()?.click();
  expect(onConfirm).toHaveBeenCalledWith(
    conflicts.map((conflict, index) => ({ ...conflict, action: index === 2 ? "replace" : "keep" })),
  );

  expect(openChoices.state.get().held).toHaveLength(1);

  show({ conflicts: [...conflicts] });
  confirm()?.click();
  expect(actions()).toEqual(["keep", "keep", "keep"]);
  expect(openChoices.state.get().held).toEqual([]);
  show({ qualified: false });
  expect(confirm()?.disabled).toBe(true);
  expect(page.querySelectorAll("input:enabled")).toHaveLength(0);
  flushSync(() => view.unmount());
  page.remove();
});
