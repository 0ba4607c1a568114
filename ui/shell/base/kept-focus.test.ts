/*
 * Runs the focus keeper on the test page's own document and follows one button through being
 * switched off and on. The listener is installed once for the file and removed after the test,
 * together with the elements.
 */
import { afterEach, expect, test } from "vitest";
import { waitFor } from "../../../shared/testing/wait";
import { keepFocus } from "./kept-focus";

const stop = keepFocus(document);
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

test("a control that was switched off gets the focus back, unless the user went elsewhere meanwhile", async () => {
  document.body.innerHTML = "<fieldset><button>Save</button></fieldset><button>Other</button>";
  const group = document.querySelector("fieldset") as HTMLFieldSetElement;
  const [save, other] = document.querySelectorAll("button") as unknown as [HTMLElement, HTMLElement];
  async function switchOff(): Promise<void> {
    save.focus();
    // Disabling the fieldset disables the button in it, though the button's own attribute doesn't
    // change.
    group.disabled = true;
    await waitFor(() => expect(document.activeElement).toBe(document.body));
  }
  await switchOff();
  group.disabled = false;
  await waitFor(() => expect(document.activeElement).toBe(save));

  await switchOff();
  other.focus();
  group.disabled = false;
  // By the next frame the mutation observer has run, so a wrongly returned focus would show.
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(other);
});
