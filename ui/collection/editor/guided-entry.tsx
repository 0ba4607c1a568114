import { Mic } from "lucide-react";
import { useRoot, useRootState } from "../../shell/root/context";
import { useDictationOff } from "./fields";

/** Starts the entry by question and answer, and shows what is being asked. */
export function GuidedEntry() {
  const { translateText, runGuidedVoiceEntry } = useRoot();
  const voiceEnabled = useRootState((state) => state.voiceEnabled);
  const silent = useDictationOff();
  const question = useRootState((state) => state.spokenQuestion);
  if (question) return <SpokenQuestion />;
  return (
    <button
      type="button"
      className={voiceEnabled ? "flat guided-entry" : "visually-hidden"}
      data-field-id1988="3778"
      disabled={silent}
      onClick={runGuidedVoiceEntry}
    >
      <Mic aria-hidden />
      {translateText("Geführte Spracheingabe")}
    </button>
  );
}

export function SpokenQuestion() {
  const question = useRootState((state) => state.spokenQuestion);
  return (
    question !== "" && (
      <p className="notice good spoken-question" role="status">
        <Mic aria-hidden />
        {question}
      </p>
    )
  );
}
