/*
 * Puts all shots that placedApart finds at two test points into one question with one line for
 * each finding. AS NOW keeps them in a single call for all ids; AS EARLIER moves each group back
 * to its own earlier point. The findings follow from the run and the snapshot, so there is no
 * answer to remember here.
 */
import { useMemo } from 'react';
import { View } from 'react-native';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { placedApart } from '../../run-editor/placed-apart';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { usePlaceLabel } from './SharedRounds';

/** Asks about shots that two phones have put at different test points. */
export function PlacedApartNotice({ place: { run, snapshot } }: { place: Places['run'] }) {
  const { do: bench } = useWorkbench();
  const isLocked = useIsLocked();
  const labelOf = usePlaceLabel(run);
  const apart = useMemo(() => placedApart(run, snapshot), [run, snapshot]);
  if (apart.length === 0) return null;

  /** What a failure leaves where it stands is asked about again. */
  async function putBack() {
    // One move is awaited before the next, and the first that fails ends the loop. With three
    // groups and a failure at the second, the first is back at its earlier point while the second
    // and third stay where they are.
    for (const { shotIds, there } of apart) if (!(await bench.moveShots(shotIds, there))) return;
  }

  const told = apart.map(
    ({ shotIds, here, there }) =>
      `${counted(shotIds.length, 'shot')}: now at ${labelOf(here)}, earlier at ${labelOf(there)}.`,
  );
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>
        {['Two phones have put the same shots at different test points. Which is right?', ...told].join('\n')}
      </LdNotice>
      <View style={common.row}>
        <LdButton
          disabled={isLocked}
          label="AS NOW"
          onPress={() => void bench.keepShots(apart.flatMap(({ shotIds }) => shotIds))}
          primary
        />
        <LdButton disabled={isLocked} label="AS EARLIER" onPress={() => void putBack()} />
      </View>
    </View>
  );
}
