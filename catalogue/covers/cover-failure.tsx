import { CircleAlert } from "lucide-react";
import { useEffect, useRef } from "react";
import type { CoverTasks } from "./use-cover-tasks";

/** Why the last task brought nothing. */
export function CoverFailure({ tasks: { error } }: { tasks: CoverTasks }) {
  const notice = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    // In a long form it comes below all that is in view.
    if (error) notice.current?.scrollIntoView({ block: "nearest" });
  }, [error]);
  if (!error) return null;
  return (
    <p ref={notice} className="notice danger" role="status" data-field-id1988="3277">
      <CircleAlert aria-hidden />
      <span>{error}</span>
    </p>
  );
}
