/** The audio elements that the spectrum display analyses. */

export interface SpectrumSource1605 {
  readonly audio: HTMLMediaElement;
  /** How much the element counts in the analysis, from 0 to 1. */
  readonly analysisGain: () => number;
  /** How loud the element is heard. */
  readonly outputGain: () => number;
}

const sources = new Set<SpectrumSource1605>();

/** Makes an element known to the display until the returned function is called. */
export function registerSpectrumSource1605(
  audio: HTMLMediaElement,
  analysisGain: () => number = () => 1,
  outputGain: () => number = () => audio.volume,
): () => void {
  const source = { audio, analysisGain, outputGain };
  sources.add(source);
  return () => {
    sources.delete(source);
  };
}
