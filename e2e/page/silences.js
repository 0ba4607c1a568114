/** Runs beside the player's sound and tells how long each silence was that lay between two sounds, and 0 at the first. */
registerProcessor(
  "silences",
  class extends AudioWorkletProcessor {
    silentFrames = Number.NaN;

    process([[samples = []]]) {
      for (const sample of samples) {
        if (Math.abs(sample) > 0.02) {
          const milliseconds = (this.silentFrames / sampleRate) * 1000;
          if (Number.isNaN(milliseconds)) this.port.postMessage(0);
          if (milliseconds > 1) this.port.postMessage(milliseconds);
          this.silentFrames = 0;
        } else this.silentFrames++;
      }
      return true;
    }
  },
);
