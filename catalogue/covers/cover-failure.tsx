import { CircleAlert } from "lucide-react";
import type { CoverTasks } from "./use-cover-tasks";

/** Why the last task brought nothing. */
export function CoverFailure({ tasks: { error } }: { tasks: CoverTasks }) {
  if (!error) return null;
  return (
    <p className="notice danger" role="status" data-field-id1988="3277">
      <CircleAlert aria-hidden />
      <span>{error}</span>
    </p>
  );
}
