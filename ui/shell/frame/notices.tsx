import { CircleCheck, Power, X } from "lucide-react";
import { CloudNotice } from "../../../exchange/sync/cloud-notice";
import { Toast } from "../base/toast";
import { useRoot, useRootState } from "../root/context";
import { ErrorNotice } from "../root/error-notice";
import type { AppPageId } from "../root/navigation";
import { UpdateNotice } from "../updates/update-page";
import { StartFailure } from "./start-failure";

/** What the program has to say above the page. What came of an action waits while the start page shows. */
export function Notices({ page }: { page: AppPageId }) {
  const { translateText, state } = useRoot();
  const closing = useRootState((root) => root.closing);
  const noticeText = useRootState((root) => root.noticeText);
  const startFailure = useRootState((root) => root.startFailure);
  const speaking = page !== "home";

  return (
    <>
      {closing && (
        <p className="notice" role="status">
          <Power aria-hidden />
          <span>{translateText("Programm wird beendet …")}</span>
        </p>
      )}
      {speaking && startFailure && <StartFailure reason={startFailure} />}
      <CloudNotice page={page} />
      {speaking && <ErrorNotice id="3040" closeId="3041" />}
      <UpdateNotice page={page} />
      {speaking && noticeText && (
        <Toast className="notice good" id="3044">
          <CircleCheck aria-hidden />
          <span>{noticeText}</span>
          <button
            type="button"
            className="icon"
            aria-label={translateText("Schließen")}
            data-field-id1988="3045"
            onClick={() => state.set({ noticeText: "" })}
          >
            <X aria-hidden />
          </button>
        </Toast>
      )}
    </>
  );
}
