import { CircleAlert, CircleCheck, Info } from "lucide-react";
import type { ReactNode } from "react";

export interface Message {
  readonly kind: "good" | "danger" | "plain";
  readonly text: string;
}

const icons: Readonly<Record<Message["kind"], ReactNode>> = {
  good: <CircleCheck aria-hidden />,
  danger: <CircleAlert aria-hidden />,
  plain: <Info aria-hidden />,
};

/** How an update or a change of the program's version stands. */
export function Status({ kind, text, fieldId }: Message & { fieldId?: string }) {
  return (
    <p className={`notice ${kind}`} role="status" data-field-id1988={fieldId}>
      {icons[kind]}
      <span>{text}</span>
    </p>
  );
}
