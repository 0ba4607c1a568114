import { Volume2 } from "lucide-react";
import type { MediaRecord } from "../../records/record";
import { useRoot, useRootState } from "../shell/root/context";

/** Says aloud where a medium stands, as long as the program may speak. */
export function SayPlaceButton({ record }: { record: MediaRecord }) {
  const { announcements, translateText } = useRoot();
  const mute = useRootState(({ voiceEnabled, busy }) => !voiceEnabled || busy);
  return (
    <button
      type="button"
      className="icon"
      aria-label={translateText("Stellplatz ansagen")}
      data-field-id1988="3778"
      disabled={mute}
      onClick={() => announcements.announceLocation(record)}
    >
      {!mute && <Volume2 aria-hidden />}
    </button>
  );
}
