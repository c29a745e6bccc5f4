/*
 * Shows one warning for each finding of countedTwice, with two ways to answer it. Both buttons
 * work on the same ids, those of the repeated shots: FIRED ONCE gives them to moveShots with null
 * as the target, ALL WERE FIRED gives them to keepShots. No answer is held here, as the findings
 * are worked out from the run and snapshot at each render.
 */
import { View } from 'react-native';
import { measuredVelocityText } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { countedTwice } from '../../run-editor/counted-twice';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';

/** Asks about shots that stand in the run twice, because two phones were told of them. */
export function CountedTwiceNotice({ place: { run, snapshot } }: { place: Places['run'] }) {
  const { do: bench } = useWorkbench();
  const isLocked = useIsLocked();
  const units = useChosenUnits();
  return countedTwice(run, snapshot).map(({ place, again, how }) => {
    const ids = again.map(({ id }) => id);
    // The velocity is asserted to be there, so this relies on countedTwice listing measured shots
    // in again.
    const velocities = listed(again.map(({ velocityFps }) => measuredVelocityText(velocityFps!, units)));
    const isOne = again.length === 1;
    const told = `Point ${place}: ${velocities} ${isOne ? 'was' : 'were'} ${how}. ${isOne ? 'It counts' : 'They count'} twice. Fired once?`;
    return (
      <View key={`${place} ${how}`} style={{ gap: 8 }}>
        <LdNotice warning>{told}</LdNotice>
        <View style={common.row}>
          <LdButton
            disabled={isLocked}
            label="FIRED ONCE"
            onPress={() => void bench.moveShots(ids, null)}
            primary
          />
          <LdButton disabled={isLocked} label="ALL WERE FIRED" onPress={() => void bench.keepShots(ids)} />
        </View>
      </View>
    );
  });
}
