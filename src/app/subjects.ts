import { createAccount } from '../account/account';
import type { Core } from '../core/core';

/** The subjects that follow something for as long as the app runs. */
const WATCHING = [createAccount];

/** Starts what runs by itself; gives the function that stops it. */
export function watchSubjects(core: Core): () => void {
  const stops = [
    core.platform.appState.add((state) => {
      if (state !== 'active') core.documents.saveNow();
    }),
    ...WATCHING.map((create) => core.subject(create).watch()),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
