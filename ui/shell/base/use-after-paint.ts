import { startTransition, useEffect, useState } from "react";

/**
 * Follows a value once the page was painted with it, so that long work never holds up the letter that was typed. Values
 * that came and went in the meantime are left out. The first value counts at once, unless another is given for the time
 * before.
 */
export function useAfterPaint<Value extends object | boolean>(value: Value, before = value): Value {
  const [painted, setPainted] = useState(before);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => startTransition(() => setPainted(value)));
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [value]);
  return painted;
}
