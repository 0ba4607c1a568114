import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { oldTag, tag, text } from "./testing/mp3-bytes";
import { makeSound, readSound, runFfmpeg } from "./testing/sounds";

/** The same sound with other tags, as programs write them that put the file together anew. */
function retag(name: string, sound: Buffer, ...options: string[]): Buffer {
  const folder = testFolder({ [name]: sound });
  const cover = ["-metadata", `title=${"Neuer Titel ".repeat(900)}`, "-metadata", "artist=Neu"];
  runFfmpeg("-i", join(folder, name), "-c", "copy", ...cover, ...options, join(folder, `new-${name}`));
  return readFileSync(join(folder, `new-${name}`));
}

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

test.each(sounds)(
  "new tags don't hide the sound of %s, whatever program wrote them",
  async (name, ...options) => {
    const sound = makeSound(name, 4, ...options);
    const { soundHash } = await readSound(name, sound, { lenient: true });
    expect(soundHash).toMatch(/^[0-9a-f]{64}$/);
    const behind = name.startsWith("a.a") || name.endsWith(".mp3") || name.endsWith(".flac");
    const copies = [
      retag(name, sound),
      ...(behind ? [Buffer.concat([sound, oldTag({ title: "Neu" })])] : []),
    ];
    if (/\.(mp3|flac|aac)$/.test(name)) copies.push(Buffer.concat([tag(text("TIT2", "Neu")), sound]));
    for (const copy of copies)
      expect(await readSound(name, copy, { lenient: true })).toMatchObject({ soundHash });
    const other = await readSound(name, makeSound(name, 5, ...options), { lenient: true });
    expect(other.soundHash).not.toBe(soundHash);
  },
);
