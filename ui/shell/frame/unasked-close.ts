import { useEffect } from "react";

/**
 * Lets the window close while a view shows on which nothing can get lost: once the host knows the language, it leaves
 * every close to the page.
 */
export function useUnaskedClose(active = true): void {
  useEffect(() => {
    if (!active) return;
    const close = () => window.KFNative?.closeApp?.();
    window.addEventListener("kf-window-close", close);
    return () => window.removeEventListener("kf-window-close", close);
  }, [active]);
}
