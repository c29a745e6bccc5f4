/*
 * Queues dialogs in a store for the page to show: `show` adds at the end, `closeDialog` takes out.
 */
import { createStore } from 'zustand/vanilla';
import type { DialogRequest, Dialogs } from './dialogs';

/** The dialogs waiting for an answer, the oldest first. */
export const dialogStore = createStore<{ open: DialogRequest[] }>(() => ({ open: [] }));

/**
 * Compares by identity, so an equal request in another object stays open.
 */
export function closeDialog(request: DialogRequest) {
  dialogStore.setState(({ open }) => ({ open: open.filter((other) => other !== request) }));
}

export const dialogs: Dialogs = {
  show: (request) => dialogStore.setState(({ open }) => ({ open: [...open, request] })),
};
