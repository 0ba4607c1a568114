import type { MusicProgress } from "../../../shared/music";

interface FileProgressProps {
  progress: MusicProgress;
  /** What is being done. */
  label: string;
  id?: number;
  text(key: string, parameters: Readonly<Record<string, unknown>>): string;
}

/** How many files a long task has gone through, and of how many where that is known. */
export function FileProgress({ id, label, progress: { done, phase, total }, text }: FileProgressProps) {
  // A scan goes on looking for files while it reads them: what it has found is no end to come near to.
  const isCounting = phase === "scan" || phase === "deep-scan";
  return (
    <>
      <progress
        data-field-id1988={id}
        aria-label={label}
        {...(!isCounting && { value: done, max: Math.max(1, total) })}
      />
      <span className="number">
        {isCounting ? text("filesChecked", { count: done }) : text("scanProgress", { done, total })}
      </span>
    </>
  );
}
