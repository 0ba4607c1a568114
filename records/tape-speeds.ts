/** The usual tape speeds in cm/s, and each in inches per second as the decks name it. */
export const tapeSpeeds: readonly number[] = [4.75, 9.5, 19.05, 38.1];
export const tapeSpeedInches: readonly string[] = ["1 7/8", "3 3/4", "7 1/2", "15"];
