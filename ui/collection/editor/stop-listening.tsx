import { Square } from "lucide-react";
import { useRoot, useRootState } from "../../shell/root/context";

/** The one control that can be used while something is dictated. */
export function StopListening() {
  const { translateText, stopVoiceActivity } = useRoot();
  const listening = useRootState((state) => state.listening);
  if (!listening) return null;
  return (
    <button
      type="button"
      className="danger stop-listening"
      data-field-id1988="3127"
      onClick={stopVoiceActivity}
    >
      <Square aria-hidden />
      {translateText("Stoppen")}
    </button>
  );
}
