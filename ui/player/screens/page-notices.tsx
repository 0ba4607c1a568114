/** What the page has to say: its last failure, and its last success. */
import { CircleAlert, CircleCheck, X } from "lucide-react";
import { useEffect } from "react";
import { NOTICE_TIME } from "../../shell/root/messages";
import { useLabels, useMusicPage, usePageState } from "./context";

export function PageNotices() {
  const page = useMusicPage();
  const success = usePageState((state) => state.successNotice);
  // It lies over what plays.
  useEffect(() => {
    if (!success) return;
    const timer = setTimeout(() => page.state.set({ successNotice: "" }), NOTICE_TIME);
    return () => clearTimeout(timer);
  }, [page, success]);
  return (
    <div className="page-notices">
      <PageError />
      <PageNotice name="successNotice" />
    </div>
  );
}

/** The last failure until it is closed. Dialogs cover the page's own notice, so those that save show one themselves. */
export function PageError() {
  return <PageNotice name="errorNotice" />;
}

const notices = {
  errorNotice: { Icon: CircleAlert, tone: "danger", role: "alert", fields: [3522, 3523] },
  successNotice: { Icon: CircleCheck, tone: "good", role: "status", fields: [3524, 3525] },
} as const;

function PageNotice({ name }: { name: keyof typeof notices }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const told = usePageState((state) => state[name]);
  const { fields, Icon, role, tone } = notices[name];
  if (!told) return null;
  return (
    <div className={`notice ${tone}`} role={role} data-field-id1988={fields[0]}>
      <Icon aria-hidden size={18} />
      <span>{told}</span>
      <button
        type="button"
        className="icon"
        data-field-id1988={fields[1]}
        aria-label={text("close")}
        onClick={() => page.state.set({ [name]: "" })}
      >
        <X aria-hidden size={16} />
      </button>
    </div>
  );
}
