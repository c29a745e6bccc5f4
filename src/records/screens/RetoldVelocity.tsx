import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units';
import { Button } from '../../ui/Button';
import { createFormRequests } from '../form-requests';
import type { LoadProfile } from '../record-types';
import { createRetoldVelocities, retoldText } from '../retold-velocities';
import { recordStyles } from './styles';

interface RetoldVelocityProps {
  load: LoadProfile;
  /** It stands on a dark page. */
  onStrong?: boolean;
}

/** Stands at a load for as long as its velocity isn't that of its shots any more. */
export function RetoldVelocity({ load, onStrong }: RetoldVelocityProps) {
  const retold = useStore(useSubject(createRetoldVelocities), ({ byLoad }) => byLoad.get(load.id));
  const settings = useDocument((document) => document.settings);
  const { open } = useSubject(createFormRequests);
  if (retold === undefined) return null;
  return (
    <>
      <Text style={recordStyles.warning}>{withChosenUnits(retoldText(load, retold), settings)}</Text>
      <Button
        label={retold === null ? 'CORRECT ITS VELOCITY' : 'TAKE THE NEW VELOCITY'}
        onPress={() =>
          open({
            kind: 'load',
            id: load.id,
            entries: retold === null ? undefined : { velocity: String(retold) },
          })
        }
        onStrong={onStrong}
        variant="ghost"
      />
    </>
  );
}
