import { useCallback } from 'react';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units-in-text';
import { createFormRequests } from '../form-requests';
import type { LoadProfile } from '../record-types';
import { openVelocity } from '../velocity/open-velocity';
import {
  createDevelopedVelocities,
  createRetoldVelocities,
  type Developed,
  type DevelopedVelocity,
  entriesOfMeasured,
} from '../velocity/retold-velocities';

/** What load development has measured of a load with its recipe of now. */
export const useDevelopedVelocity = (loadId: string): DevelopedVelocity | undefined =>
  useStore(useSubject(createDevelopedVelocities), ({ byLoad }) => byLoad.get(loadId));

export const useDeveloped = (loadId: string): Developed => ({
  measured: useDevelopedVelocity(loadId),
  retold: useStore(useSubject(createRetoldVelocities), ({ byLoad }) => byLoad.get(loadId)),
});

/** The same for a page of many loads. */
export function useDevelopedOf(): (loadId: string) => Developed {
  const measured = useStore(useSubject(createDevelopedVelocities), ({ byLoad }) => byLoad);
  const retold = useStore(useSubject(createRetoldVelocities), ({ byLoad }) => byLoad);
  return useCallback(
    (loadId) => ({ measured: measured.get(loadId), retold: retold.get(loadId) }),
    [measured, retold],
  );
}

/** What to say at the shots of a load whose velocity isn't theirs any more, and the way to its form with the new one; else null. */
export function useRetoldVelocity(load: LoadProfile) {
  const developed = useDeveloped(load.id);
  const { retold } = developed;
  const { open: openForm } = useSubject(createFormRequests);
  const settings = useDocument((document) => document.settings);
  const open = useDocument((document) =>
    retold === undefined ? undefined : openVelocity(load, document, developed)?.text,
  );
  if (retold === undefined || !open) return null;
  return {
    text: withChosenUnits(open, settings),
    label: retold ? 'TAKE THE NEW VELOCITY' : 'CORRECT ITS VELOCITY',
    onPress: () =>
      openForm({ kind: 'load', id: load.id, ...(retold && { entries: entriesOfMeasured(retold) }) }),
  };
}
