/*
 * Plays random histories of edits, syncs, phone exchanges and mishaps on simulated computers and
 * checks that they agree afterwards. fast-check draws lists of steps, `take` turns each step into
 * calls on a world from `createSyncWorld`, and the test then lets the devices meet again before it
 * checks. A world carries its state from step to step, so each run makes a new one and awaits its
 * steps in order. The fixed histories run as examples beside the random ones.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { canonicalJson } from "../shared/json";
import { randomCases } from "../shared/testing/random-cases";
import { type Answer, type Computer, createSyncWorld, type SyncWorld } from "./testing/sync-world";

const cases = randomCases(100);

/**
 * The numbers are raw draws that `take` fits to the world, so a step is valid however many
 * computers there are. `share` has several uses: it tips the answers to conflicts, picks the
 * computer to copy from and picks the field that is edited on the phone.
 */
interface Step {
  what: (typeof STEPS | typeof PHONE_STEPS | typeof MIXED_STEPS)[number];
  at: number;
  medium: number;
  share: number;
}

/**
 * `constantFrom` gives every entry the same chance, so a repeated entry is a weight: "sync" comes
 * up in 3 of 20 draws, "delete" in 1 of 20.
 */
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
  "empty the folder",
] as const;

/**
 * No step here syncs or carries files, so changes pass between devices only through an exchange
 * with the phone.
 */
const PHONE_STEPS = [
  "edit title",
  "edit year",
  "delete",
  "edit on the phone",
  "edit on the phone",
  "delete on the phone",
  "exchange",
  "exchange",
  "exchange",
  "restore the backup",
  "save the program's data",
  "bring the program's data back",
  "copy the program",
] as const;

/** Earlier versions lose deletions by themselves, and edits when their data go back. */
const MIXED_STEPS = [
  "edit title",
  "edit title",
  "edit year",
  "carry",
  "carry",
  "sync",
  "sync",
  "sync",
  "edit on the phone",
  "exchange",
  "exchange",
  "update",
] as const;

/** The phone joins fields plainly, and refuses what becomes of two kinds. */
const ALL_STEPS = [...STEPS.filter((what) => what !== "make another kind of it"), ...PHONE_STEPS];

/**
 * Only three media exist, m1 to m3, so that separate devices often change the same one.
 */
const stepOf = (steps: readonly Step["what"][]): fc.Arbitrary<Step> =>
  fc.record({ what: fc.constantFrom(...steps), at: fc.nat(3), medium: fc.nat(2), share: fc.nat(20) });

/**
 * With the defaults a step acts on the first computer and on m1, so all edits in the fixed
 * histories below meet in one medium.
 */
const step = (what: Step["what"], at = 0): Step => ({ what, at, medium: 0, share: 0 });

/** The data go back, and the folder no longer holds what this computer published before. */
const FORGOTTEN = [
  step("lose the answer"),
  step("carry", 1),
  step("edit title"),
  step("edit title", 1),
  step("empty the folder"),
  step("sync"),
  step("sync", 1),
];

/**
 * Relies on the data that the phone test saves before the first step. After the third step the
 * phone knows an edit that the computer has forgotten, and the computer then edits the same title
 * again.
 */
const PUT_BACK = [
  step("edit title"),
  step("exchange"),
  step("bring the program's data back"),
  step("edit title"),
];

/** The desk counts the second edit with the phone under a lower number than the first one in the folder. */
const COUNTED_APART = [
  step("sync"),
  step("edit title"),
  step("sync"),
  step("edit title"),
  step("exchange"),
  step("carry", 1),
  step("update", 1),
  step("sync", 1),
  step("exchange", 1),
  step("exchange"),
];

/**
 * Depends only on the parity of key length and share: for "local|m1#title", 14 characters, share 0
 * answers local and share 1 remote. Computers that see a conflict under different keys may thus
 * answer it differently.
 */
const answerBy =
  (share: number): Answer =>
  ({ key }) =>
    (key.length + share) % 2 === 0 ? "local" : "remote";

/** People who always want the same. */
const agreed: Answer = ({ local, remote }) =>
  canonicalJson(local) > canonicalJson(remote) ? "local" : "remote";

/**
 * The last branch takes whatever no other names, which is "move the folder"; a new kind of step
 * needs its own branch before it.
 */
async function take(world: SyncWorld, { what, at, medium, share }: Step): Promise<void> {
  const { computers } = world;
  // The remainder keeps the index in range: with two computers, 3 means the second one.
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
    world.saveData(computer);
  } else if (what === "bring the program's data back") Object.assign(computer, computer.savedData);
  else if (what === "copy the program") {
    // The source may be the computer itself, which then only gets a new device ID. Otherwise both
    // refer to the same items, bases and deletions, but the new ID keeps their later changes
    // apart.
    const { items, bases, deletions } = computers[share % computers.length] as Computer;
    Object.assign(computer, { items, bases, deletions, deviceId: crypto.randomUUID() });
  } else if (what === "empty the folder") world.emptyFolder(computer);
  else if (what === "exchange") world.exchange(computer, answerBy(share), share);
  else if (what === "update") computer.isEarlier = false;
  else if (what === "edit on the phone") world.edit(world.phone, id, share % 2 === 0 ? "title" : "year");
  else if (what === "delete on the phone") world.remove(world.phone, id);
  else computer.folder = world.next("folder");
}

// Without `size: "max"` fast-check would mostly draw lists far shorter than the 30 steps allowed.
test("whatever computers change and however files travel, all agree at the end and no edit vanishes unasked", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.integer({ min: 2, max: 4 }),
      fc.array(stepOf(STEPS), { maxLength: 30, size: "max" }),
      fc.nat(1),
      async (count, steps, share) => {
        const world = createSyncWorld(count);
        for (const next of steps) await take(world, next);
        await world.settle(answerBy(share));
        await world.checkEnd();
      },
    ),
    { ...cases, examples: [[2, FORGOTTEN, 0]] },
  );
});

test("whatever a phone and computers change, also with older data put back, no edit vanishes unasked in their exchange", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.integer({ min: 1, max: 2 }),
      fc.array(stepOf(PHONE_STEPS), { maxLength: 30, size: "max" }),
      fc.nat(1),
      async (count, steps, share) => {
        const world = createSyncWorld(count);
        const exchangeAll = () => {
          for (const computer of world.computers) world.exchange(computer, answerBy(share), 1);
        };
        // All start from a shared state, and saving it before the steps gives "bring the program's
        // data back" something to return to even when no step has saved.
        exchangeAll();
        for (const computer of world.computers) world.saveData(computer);
        for (const next of steps) await take(world, next);
        // One round isn't enough: the computers take turns, so what the second one hands to the
        // phone can reach the first only in the next round.
        for (let round = 0; round < 3; round += 1) exchangeAll();
        world.checkAgreement([...world.computers, world.phone]);
      },
    ),
    { ...cases, examples: [[1, PUT_BACK, 0]] },
  );
});

test("while computers still have an earlier version, no edit vanishes unasked, and a phone brings none back", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.integer({ min: 2, max: 3 }),
      fc.array(stepOf(MIXED_STEPS), { maxLength: 30, size: "max" }),
      fc.nat(7),
      async (count, steps, share) => {
        const world = createSyncWorld(count);
        for (const computer of world.computers) computer.isEarlier = true;
        for (const next of steps) await take(world, next);
        // Every computer is updated before the final rounds, whether or not an "update" step came
        // up, since agreement is expected only among current versions.
        for (const computer of world.computers) computer.isEarlier = false;
        for (let round = 0; round < 4; round += 1) await world.goRound(agreed, share);
        world.checkAgreement([...world.computers, world.phone]);
      },
    ),
    { ...cases, examples: [[2, COUNTED_APART, 0]] },
  );
});

test("computers that share a folder and a phone fall silent once nobody changes anything", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.integer({ min: 2, max: 3 }),
      fc.array(stepOf(ALL_STEPS), { maxLength: 30, size: "max" }),
      fc.nat(7),
      async (count, steps, share) => {
        const world = createSyncWorld(count);
        for (const next of steps) await take(world, next);
        for (let round = 0; round < 4; round += 1) await world.goRound(agreed, share);
        const before = world.knowledge();
        // As 7 is odd, `7 - share` always differs from `share`, so the quiet round doesn't just
        // repeat the earlier ones. `agreed` picks the same value whichever side it stands on;
        // answers that depended on the side could keep the computers changing each other's
        // decisions.
        await world.goRound(agreed, 7 - share);
        expect(world.knowledge()).toBe(before);
        world.checkAgreement([...world.computers, world.phone]);
      },
    ),
    cases,
  );
});
