import { startTransition, useEffect, useState } from 'react';

/** Runs it when what was just asked for is on the screen and has its place: that takes two frames. */
export function onceDrawn(run: () => void): void {
  requestAnimationFrame(() => requestAnimationFrame(run));
}

/** Follows a value once that is on the screen, so that what takes long to follow never holds up the picture of a key. */
export function useOnceDrawn<Value>(value: Value): Value {
  const [followed, follow] = useState(value);
  useEffect(() => onceDrawn(() => startTransition(() => follow(() => value))), [value]);
  return followed;
}
