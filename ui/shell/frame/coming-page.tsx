import { Sprout } from "lucide-react";
import { useRoot } from "../root/context";

/** Stands where the content of a page comes with a later version. */
export function ComingPage() {
  const { translateText } = useRoot();
  return (
    <div className="empty">
      <Sprout aria-hidden />
      <p>{translateText("Diese Seite ist noch in Arbeit und kommt mit einem der nächsten Updates.")}</p>
    </div>
  );
}
