import fc from "fast-check";
import { test } from "vitest";
import { type Answer, type Computer, createSyncWorld, type SyncWorld } from "./testing/sync-world";

/** More of them, for a longer look: `VITE_SYNC_HISTORIES=20000 npx vitest run --project page sync-histories`. */
const { VITE_SYNC_HISTORIES = "300" } = (import.meta as { env?: Record<string, string> }).env ?? {};
const numRuns = Number(VITE_SYNC_HISTORIES);

interface Step {
  what: (typeof STEPS)[number];
  at: number;
  medium: number;
  share: number;
}

const STEPS = [
  "edit title",
  "edit title",
  "edit year",
  "make another kind of it",
  "delete",
  "carry",
  "carry",
  "sync",
  "sync",
  "sync",
  "lose the answer",
  "get killed",
  "fail",
  "save a backup",
  "restore the backup",
  "save the program's data",
  "bring the program's data back",
  "copy the program",
  "move the folder",
] as const;

const anyStep: fc.Arbitrary<Step> = fc.record({
  what: fc.constantFrom(...STEPS),
  at: fc.nat(3),
  medium: fc.nat(2),
  share: fc.nat(20),
});

const answerBy =
  (share: number): Answer =>
  ({ key }) =>
    (key.length + share) % 2 === 0 ? "local" : "remote";

async function take(world: SyncWorld, { what, at, medium, share }: Step): Promise<void> {
  const { computers } = world;
  const computer = computers[at % computers.length] as Computer;
  const id = `m${medium + 1}`;
  if (what === "edit title") world.edit(computer, id, "title");
  else if (what === "edit year") world.edit(computer, id, "year");
  else if (what === "make another kind of it") world.rebuild(computer, id, share);
  else if (what === "delete") world.remove(computer, id);
  else if (what === "carry") world.carry(computer, share);
  else if (what === "sync") await world.sync(computer, answerBy(share), "done");
  else if (what === "lose the answer") await world.sync(computer, answerBy(share), "unanswered");
  else if (what === "get killed") await world.sync(computer, answerBy(share), "killed");
  else if (what === "fail") await world.sync(computer, answerBy(share), "failed");
  else if (what === "save a backup") computer.backup = computer.items;
  else if (what === "restore the backup") world.restoreBackup(computer);
  else if (what === "save the program's data") {
    const { items, bases, deletions } = computer;
    computer.savedData = { items, bases, deletions };
  } else if (what === "bring the program's data back") Object.assign(computer, computer.savedData);
  else if (what === "copy the program") {
    const { items, bases, deletions } = computers[share % computers.length] as Computer;
    Object.assign(computer, { items, bases, deletions, deviceId: world.next("computer-copy-") });
  } else computer.place = world.next("place");
}

test(
  "whatever computers change and however files travel, all agree at the end and no edit vanishes unasked",
  async () => {
    await fc.assert(
      fc.asyncProperty(
        fc.integer({ min: 2, max: 4 }),
        fc.array(anyStep, { maxLength: 30 }),
        fc.nat(1),
        async (count, steps, share) => {
          const world = createSyncWorld(count);
          for (const step of steps) await take(world, step);
          await world.settle(answerBy(share));
          await world.checkEnd();
        },
      ),
      { numRuns },
    );
  },
  numRuns * 1000,
);
