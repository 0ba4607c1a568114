import { expect, test } from "vitest";
import { oldTag, tag, text } from "./testing/mp3-bytes";
import { makeSounds, readSound, retagSounds } from "./testing/sounds";

const sounds: readonly [name: string, ...options: string[]][] = [
  ["a.mp3", "-b:a", "128k"],
  ["b.mp3", "-q:a", "4", "-write_xing", "0"],
  ["a.wav"],
  ["b.wav", "-c:a", "pcm_s24le"],
  ["a.flac"],
  ["a.m4a"],
  ["b.m4a", "-c:a", "alac"],
  ["c.m4a", "-movflags", "frag_keyframe+empty_moov+default_base_moof", "-frag_duration", "500000"],
  ["a.ogg", "-c:a", "libvorbis"],
  ["a.opus"],
  ["a.aac"],
  ["a.aiff"],
];

test("new tags don't hide the sound of a file, whatever program wrote them", async () => {
  const make = (seconds: number) =>
    makeSounds(...sounds.map(([name, ...options]) => [name, seconds, ...options] as const));
  const digest = async (name: string, sound: Uint8Array = Buffer.alloc(0)) =>
    (await readSound(name, sound, { lenient: true })).soundHash;
  const originals = make(4);
  const others = make(5);
  const retagged = retagSounds(originals, "Neuer Titel ".repeat(900));
  for (const [name, sound] of Object.entries(originals)) {
    const soundHash = await digest(name, sound);
    expect(soundHash, name).toMatch(/^[0-9a-f]{64}$/);
    const copies = [retagged[name]];
    if (/^a\.a|\.(mp3|flac)$/.test(name)) copies.push(Buffer.concat([sound, oldTag({ title: "Neu" })]));
    if (/\.(mp3|flac|aac)$/.test(name)) copies.push(Buffer.concat([tag(text("TIT2", "Neu")), sound]));
    for (const copy of copies) expect(await digest(name, copy), name).toBe(soundHash);
    expect(await digest(name, others[name]), name).not.toBe(soundHash);
  }
});
