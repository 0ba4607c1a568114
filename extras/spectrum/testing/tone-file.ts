/** A WAV file that holds one tone at half of full level. */
export function toneFile(hertz: number, seconds: number): Blob {
  const rate = 48_000;
  const samples = Int16Array.from(
    { length: rate * seconds },
    (_, index) => 16_384 * Math.sin((2 * Math.PI * hertz * index) / rate),
  );
  const head = new DataView(new ArrayBuffer(44));
  const words = [
    "RIFF",
    36 + samples.byteLength,
    "WAVE",
    "fmt ",
    16,
    0x10001,
    rate,
    rate * 2,
    0x100002,
    "data",
  ];
  for (const [index, word] of [...words, samples.byteLength].entries()) {
    if (typeof word === "number") head.setUint32(index * 4, word, true);
    else for (const [at, letter] of [...word].entries()) head.setUint8(index * 4 + at, letter.charCodeAt(0));
  }
  return new Blob([head, samples], { type: "audio/wav" });
}
