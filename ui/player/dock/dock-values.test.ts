import { expect, test } from "vitest";
import type { PlayerSource } from "../engine/player";
import { playerErrorKey } from "./dock";
import { playerSourceLabel } from "./source-display";
import { levelMeterReading } from "./volume-control";

test("the source is named by its kind and its drive", () => {
  const named = (fields?: Partial<PlayerSource>) =>
    playerSourceLabel(fields && { url: "", locationId: "", ...fields }, "de");
  expect(named()).toBe("Keine Wiedergabe");
  expect(named({ sourcePath: "d:\\Musik\\a.mp3" })).toBe("Lokal (D:)");
  expect(named({ sourcePath: "/music/a.mp3" })).toBe("Lokal");
  expect(named({ sourcePath: "D:\\OneDrive - Firma\\a.mp3" })).toBe("OneDrive (D:)");
  expect(named({ sourcePath: "D:\\OneDriveAlt\\a.mp3" })).toBe("Lokal (D:)");
  expect(named({ sourcePath: "Musik/a.mp3", sourceKind: "onedrive" })).toBe("OneDrive");
  expect(named({ sourcePath: "\\\\nas\\Musik\\a.mp3" })).toBe("Netzwerk");
  expect(named({ sourcePath: "N:\\a.mp3", sourceKind: "smb" })).toBe("N:");
});

test("the volume shows in half percents, coloured where it gets loud", () => {
  const readings = [0.75, 0.7525, 0.9, 0.905, 1.4].map(levelMeterReading);
  expect(readings.map(({ percent, tone }) => `${percent} ${tone}`)).toEqual([
    "75 green",
    "75.5 orange",
    "90 orange",
    "90.5 red",
    "100 red",
  ]);
});

test("a failure of the player is told by its cause", () => {
  const codes = ["source_missing", "device_lock_required", "timeout", "unavailable", undefined];
  expect(codes.map(playerErrorKey)).toEqual([
    "musicSourceMissing",
    "musicDeviceLockRequired",
    "timeout",
    "playbackError",
    "playbackError",
  ]);
});
