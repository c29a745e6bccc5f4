/*
 * Runs takeStep once for each of its outcomes: stored, refused by the step itself, and refused by
 * the storage. It compares the dialogs shown and whether the step is given back.
 */
import { expect, test } from 'vitest';
import type { DialogRequest } from '../platform/dialogs';
import { memoryDocuments } from '../records/testing/memory-documents';
import { type Attempt, type Step, takeStep } from './steps';

const SAVED = { title: 'Rifle saved', message: 'It is ready.' };
const REFUSED = { title: 'Rifle not saved', message: 'Enter its name.' };

test.each<[string, boolean, Attempt<object>, DialogRequest[]]>([
  ['a step that is stored is told', false, {}, [SAVED]],
  ['one that can’t be taken says why', false, { refusal: REFUSED }, [REFUSED]],
  ['one that the storage refuses is no success', true, {}, []],
])('%s', (_name, refuses, attempt, told) => {
  const documents = memoryDocuments();
  documents.refuseSaves(refuses);
  const shown: DialogRequest[] = [];
  const dialogs = { show: (request: DialogRequest) => shown.push(request) };
  // A refusal returns before anything is committed. Otherwise the notice waits for the commit, so
  // a refused save shows no dialog here.
  const taken = takeStep(
    { documents, dialogs },
    (document): Attempt<Step> =>
      attempt.refusal ? attempt : { document: { ...document, activeRifleId: 'rifle-1' }, notice: SAVED },
  );
  expect(shown).toEqual(told);
  // Compared by identity: only the first row expects SAVED, so the other two must give null.
  expect(taken !== null).toBe(told[0] === SAVED);
});
