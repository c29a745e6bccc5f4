import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units';
import { Button } from '../../ui/Button';
import { createFormRequests } from '../form-requests';
import type { LoadProfile } from '../record-types';
import {
  createDevelopedVelocities,
  createRetoldVelocities,
  type DevelopedVelocity,
  retoldText,
} from '../retold-velocities';
import { recordStyles } from './styles';

/** What load development has measured of a load with its recipe of now. */
export const useDevelopedVelocity = (loadId: string): DevelopedVelocity | undefined =>
  useStore(useSubject(createDevelopedVelocities), ({ byLoad }) => byLoad.get(loadId));

/** What to say at a load while its velocity isn't that of its shots any more, and the way to its form with the new one; else null. */
export function useRetoldVelocity(load: LoadProfile) {
  const retold = useStore(useSubject(createRetoldVelocities), ({ byLoad }) => byLoad.get(load.id));
  const settings = useDocument((document) => document.settings);
  const { open } = useSubject(createFormRequests);
  if (retold === undefined) return null;
  const entries = retold === null ? undefined : { velocity: String(retold) };
  return {
    text: withChosenUnits(retoldText(load, retold), settings),
    label: retold === null ? 'CORRECT ITS VELOCITY' : 'TAKE THE NEW VELOCITY',
    onPress: () => open({ kind: 'load', id: load.id, entries }),
  };
}

/** The same on the load's card. */
export function RetoldVelocity({ load }: { load: LoadProfile }) {
  const retold = useRetoldVelocity(load);
  if (!retold) return null;
  const { text, ...button } = retold;
  return (
    <>
      <Text style={recordStyles.warning}>{text}</Text>
      <Button {...button} variant="ghost" />
    </>
  );
}
