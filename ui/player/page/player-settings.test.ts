import { expect, test } from "vitest";
import { writeStored } from "../../shell/base/storage";
import type { PlayerFacade1500 } from "../use-music-player";
import { applyPlayerSettings } from "./player-settings";

test.each([
  ['{"volume":0.5,"crossfade":10,"loudness1950":true}', { volume: 0.5, crossfade: 10, loudness: true }],
  ['{"volume":"1","crossfade":12,"loudness1950":1}', {}],
  ['{"crossfade":-1}', {}],
  ['{"crossfade":2.5}', {}],
  ['{"crossfade":0}', { crossfade: 0 }],
  ["{", {}],
])("of the stored settings %s only those count that the player can have", (stored, expected) => {
  writeStored("kf-music-player1500", stored);
  const applied: Record<string, unknown> = {};
  applyPlayerSettings({
    setVolume: (volume: number) => Object.assign(applied, { volume }),
    setCrossfade: (crossfade: number) => Object.assign(applied, { crossfade }),
    setLoudness1950: (loudness: boolean) => Object.assign(applied, { loudness }),
  } as unknown as PlayerFacade1500);
  expect(applied).toEqual(expected);
});
