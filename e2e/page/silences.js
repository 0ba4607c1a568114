/** Runs beside the player's sound and tells how long each silence was that lay between two sounds. */
registerProcessor(
  "silences",
  class extends AudioWorkletProcessor {
    silentFrames = Number.NEGATIVE_INFINITY;

    process([[samples = []]]) {
      for (const sample of samples) {
        if (Math.abs(sample) > 0.02) {
          const milliseconds = (this.silentFrames / sampleRate) * 1000;
          if (milliseconds > 1) this.port.postMessage(milliseconds);
          this.silentFrames = 0;
        } else this.silentFrames++;
      }
      return true;
    }
  },
);
