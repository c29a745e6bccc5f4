/*
 * Takes the controller through saves, refusals, versions from elsewhere and closing, with a
 * persist operation that the test ends by hand. A save calls persist only after a first await, so
 * a test has to wait for begun() before it can end one. The snapshot then shows what is left of
 * edits, conflict and error.
 */
import { expect, test, vi } from 'vitest';
import { newBatch } from '../testing/batches';
import type { ReloadRecordBatch } from './batch-types';
import { ReloadBatchSaveController } from './save-controller';

/**
 * The versions of a batch are told apart by updatedAt, which is what the controller compares;
 * minute 5 gives 07:05.
 */
const version = (minute: number, id = 'reload-1') =>
  newBatch({ id, updatedAt: `2026-05-01T07:${String(minute).padStart(2, '0')}:00.000Z` });

const CLEAN = { dirty: false, saving: false, conflict: false, error: null };

/** A controller, and a persist operation that ends when the test says so. */
function editing() {
  const controller = new ReloadBatchSaveController(version(0));
  const ends: { store(): void; refuse(reason: unknown): void }[] = [];
  const persist = vi.fn(
    (_: ReloadRecordBatch) =>
      new Promise<void>((store, refuse) => {
        // Filled when persist is called, so ends[0] doesn't exist before the first save has begun.
        ends.push({ store, refuse });
      }),
  );
  return { controller, persist, ends };
}

/**
 * A timer fires after the promise callbacks that are waiting, so by then the save has got past its
 * first await.
 */
const begun = () => new Promise((resolve) => setTimeout(resolve));

test('nothing is saved without an edit, and only once at a time', async () => {
  const { controller, persist, ends } = editing();
  expect(await controller.save(version(1), persist)).toBe(false);
  controller.markDirty();
  // The second call gets the promise of the first, so both give true though version 2 is never
  // persisted.
  const saves = [controller.save(version(1), persist), controller.save(version(2), persist)];
  expect(persist).not.toHaveBeenCalled();
  expect(controller.snapshot).toEqual({ ...CLEAN, dirty: true, saving: true });
  await begun();
  ends[0]!.store();
  expect(await Promise.all(saves)).toEqual([true, true]);
  expect(persist.mock.calls).toEqual([[version(1)]]);
  expect(controller.snapshot).toEqual(CLEAN);
});

test('what is typed during a save is not saved by it', async () => {
  const { controller, persist, ends } = editing();
  controller.markDirty();
  const save = controller.save(version(1), persist);
  await begun();
  // This edit raises the count that the save noted at its start, so its end leaves the editor
  // dirty.
  controller.markDirty();
  // The stored echo of the own save comes before its end.
  expect(controller.receiveExternal(version(1))).toBeNull();
  ends[0]!.store();
  await save;
  expect(controller.snapshot).toEqual({ ...CLEAN, dirty: true });
});

// What is thrown need not be an Error; its text is then replaced by a general one.
test.each([
  [new Error('Disk full'), 'Disk full'],
  ['no error', 'Batch save failed.'],
])('a save refused with %s leaves the edits', async (reason, error) => {
  const { controller, persist, ends } = editing();
  controller.markDirty();
  const save = controller.save(version(1), persist);
  await begun();
  ends[0]!.refuse(reason);
  expect(await save).toBe(false);
  expect(controller.snapshot).toEqual({ ...CLEAN, dirty: true, error });
});

test('a version from elsewhere is shown at once, or stops the saving of edits', async () => {
  const { controller, persist } = editing();
  // Version 0 is what the editor is based on already, so there is nothing to show.
  expect(controller.receiveExternal(version(0))).toBeNull();
  expect(controller.receiveExternal(version(1))).toEqual(version(1));
  controller.markDirty();
  // With unsaved edits the version isn't handed back but makes a conflict, and save refuses until
  // reloadExternal has dropped the edits.
  expect(controller.receiveExternal(version(2))).toBeNull();
  expect(await controller.save(version(3), persist)).toBe(false);
  expect(controller.snapshot).toEqual({ ...CLEAN, dirty: true, conflict: true });
  controller.reloadExternal(version(2));
  expect(controller.snapshot).toEqual(CLEAN);
});

test.each([
  ['arrives', (controller: ReloadBatchSaveController) => controller.receiveExternal(version(5)), true],
  ['is loaded', (controller: ReloadBatchSaveController) => controller.reloadExternal(version(5)), false],
])('a version that %s before the save has begun is not written over', async (_, meanwhile, conflict) => {
  const { controller, persist } = editing();
  controller.markDirty();
  const save = controller.save(version(1), persist);
  // Runs before the save gets past its first await. An arriving version finds edits and makes a
  // conflict; a loaded one drops them, so `conflict` is what is expected of `dirty`, too.
  meanwhile(controller);
  expect(await save).toBe(false);
  expect(persist).not.toHaveBeenCalled();
  expect(controller.snapshot).toEqual({ ...CLEAN, dirty: conflict, conflict });
});

test('closing waits for the save, and closes nothing that has gone or was not saved', async () => {
  const { controller, persist, ends } = editing();
  const close = vi.fn();
  // Without edits there is nothing to save, so it closes at once and counts as stored.
  expect(await controller.saveAndClose(version(0), persist, close)).toBe(true);
  expect(close).toHaveBeenCalledTimes(1);

  controller.markDirty();
  const save = controller.saveAndClose(version(1), persist, close);
  await begun();
  // The batch is still stored, hence true, but an editor off the screen is not closed again.
  controller.unmount();
  ends[0]!.store();
  expect(await save).toBe(true);
  expect(close).toHaveBeenCalledTimes(1);
  // The end of the save is kept back while unmounted; mount() applies it, and only then does the
  // snapshot stop saying that it is saving.
  expect(controller.snapshot.saving).toBe(true);
  controller.mount();
  expect(controller.snapshot).toEqual(CLEAN);
});
