/**
 * Runs beside the player's sound and tells how long each silence was that lay between two sounds, and 0 at the first.
 * Each second it also tells how long it has been silent by now, and how far the sound has fallen behind the clock,
 * which is what the speakers had to do without.
 */
const SECOND = 1000;

registerProcessor(
  "silences",
  class extends AudioWorkletProcessor {
    silentFrames = Number.NaN;
    firstLag = Number.NaN;
    leastLag = Number.POSITIVE_INFINITY;
    nextReport = Date.now() + SECOND;

    process([[samples = []]]) {
      for (const sample of samples) {
        if (Math.abs(sample) > 0.02) {
          const milliseconds = (this.silentFrames / sampleRate) * 1000;
          if (Number.isNaN(milliseconds)) this.port.postMessage({ silence: 0 });
          if (milliseconds > 1) this.port.postMessage({ silence: milliseconds });
          this.silentFrames = 0;
        } else this.silentFrames++;
      }
      this.followClock();
      return true;
    }

    /** A block may come late and the next ones sooner; only what is never made up for counts. */
    followClock() {
      const now = Date.now();
      this.leastLag = Math.min(this.leastLag, now - currentTime * 1000);
      if (now < this.nextReport) return;
      if (Number.isNaN(this.firstLag)) this.firstLag = this.leastLag;
      const silentFor = (this.silentFrames / sampleRate) * 1000;
      this.port.postMessage({ now: { behind: this.leastLag - this.firstLag, silentFor } });
      this.leastLag = Number.POSITIVE_INFINITY;
      this.nextReport = now + SECOND;
    }
  },
);
