/** What the random user did, and what was wrong: each kind of fault with the way there, and a picture. */
import { appendFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";

const STEPS_BEFORE = 15;

export interface Journal {
  step(text: string): void;
  fault(kind: string, detail?: string, page?: Page): Promise<void>;
  /** How often each kind was met. */
  readonly faults: ReadonlyMap<string, number>;
}

export function createJournal(folder: string): Journal {
  mkdirSync(folder, { recursive: true });
  const steps: string[] = [];
  const faults = new Map<string, number>();

  function step(text: string): void {
    steps.push(text);
    appendFileSync(join(folder, "steps.log"), `${new Date().toISOString().slice(11, 19)} ${text}\n`);
  }

  return {
    step,
    faults,
    async fault(kind, detail = "", page) {
      const times = (faults.get(kind) ?? 0) + 1;
      faults.set(kind, times);
      // The second way there often tells which steps matter.
      if (times > 2) return;
      step(`!! ${kind}`);
      console.log(kind);
      const way = steps.slice(-STEPS_BEFORE).join("\n");
      appendFileSync(join(folder, "faults.log"), `\n## ${kind}\n${detail}\n${way}\n`);
      if (times > 1) return;
      const path = join(folder, `${steps.length}.jpg`);
      await page?.screenshot({ path, type: "jpeg", timeout: 5000 }).catch(() => {});
    },
  };
}
