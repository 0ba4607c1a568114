import { Info } from "lucide-react";
import { Modal } from "../base/dialog";
import { useRoot, useRootState } from "../root/context";
import { ErrorNotice } from "../root/error-notice";

/** Ends only with an answer, or when the collection has media. */
export function DemoOffer() {
  const { translateText, markDemoOfferAnswered, loadDemoData } = useRoot();
  const shown = useRootState((state) => state.demoOfferShown);
  const busy = useRootState((state) => state.busy);
  if (!shown) return null;
  return (
    <Modal title={translateText("Demodaten zum Ausprobieren?")}>
      <p>{translateText("Dein Bestand ist leer. Möchtest du 100 fiktive Testmedien laden?")}</p>
      <p className="notice good">
        <Info aria-hidden />
        <span>
          {translateText(
            "Die Demodaten können später vollständig aus dem Datenbestand entfernt werden. Deine selbst angelegten Daten bleiben dabei unverändert erhalten.",
          )}
        </span>
      </p>
      <ErrorNotice id="3111" />
      <div className="dialog-actions">
        <button type="button" data-field-id1988="3112" disabled={busy} onClick={markDemoOfferAnswered}>
          {translateText("Nein, leer starten")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988="3113"
          disabled={busy}
          onClick={loadDemoData}
        >
          {translateText("Ja, Demodaten laden")}
        </button>
      </div>
    </Modal>
  );
}
