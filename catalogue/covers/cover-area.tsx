import { type ReactNode, useEffect, useRef } from "react";

interface CoverAreaProps {
  id: string;
  hidden?: boolean;
  children: ReactNode;
}

/** What one of the ways to a cover opens. It then takes the room that there is. */
export function CoverArea({ id, hidden = false, children }: CoverAreaProps) {
  const area = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!hidden) area.current?.scrollIntoView();
  }, [hidden]);
  return (
    <div ref={area} id={id} className="cover-area" hidden={hidden}>
      {children}
    </div>
  );
}
