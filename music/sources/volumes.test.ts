import { expect, test } from "vitest";
import { identifyRoot, relocateRoot, validateVolumes } from "./volumes";

const idOf = (number: number) =>
  `\\\\?\\Volume{12345678-90ab-cdef-1234-${number.toString(16).padStart(12, "0")}}\\`;

test("a folder is found again under the letter that its volume has now", () => {
  const before = validateVolumes([
    { drive: "c:", id: idOf(1) },
    { drive: "e:", id: idOf(10).toUpperCase().replace("VOLUME", "Volume") },
  ]);
  const now = validateVolumes([{ drive: "F:", id: idOf(10) }]);
  const move = (folder: string) => relocateRoot(identifyRoot(folder, before), now);
  expect([move("e:/Musik//Pop"), move("E:\\"), move("C:\\Musik"), move("D:\\Musik")]).toEqual([
    "F:\\Musik\\Pop",
    "F:\\",
    null,
    null,
  ]);
  expect(identifyRoot("/music", before)).toBeNull();
});

test.each([
  ["Invalid volume inventory", { drive: "C:", id: idOf(1) }],
  ["Invalid volume inventory", Array.from({ length: 65 }, (_, n) => ({ drive: "C:", id: idOf(n) }))],
  ["Invalid volume identity", [{ drive: "C:\\", id: idOf(1) }]],
  ["Invalid volume identity", [{ drive: "C:", id: "C:\\" }]],
  ["Invalid volume identity", [null]],
  ["Ambiguous volume inventory", [idOf(1), idOf(1)].map((id, n) => ({ drive: ["C:", "D:"][n], id }))],
  ["Ambiguous volume inventory", [idOf(1), idOf(2)].map((id) => ({ drive: "C:", id }))],
])("an inventory may be refused: %s", (message, inventory) => {
  expect(() => validateVolumes(inventory)).toThrow(message);
});

test.each([null, "\\Musik", "C:\\Musik", "a\\..\\b", "a/./b", "a:b", "a\nb", "a".repeat(32761), 5])(
  "a stored identity with the path %j leads nowhere",
  (relative) => {
    expect(relocateRoot({ volumeId: idOf(1), relative }, [{ drive: "C:", id: idOf(1) }])).toBeNull();
  },
);
