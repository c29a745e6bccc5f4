import { View } from 'react-native';
import { listed } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { contradictingCounts } from '../../model/runs/batch-versions';
import { batchesOfRun } from '../../model/runs/reload-batches';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useTelling } from '../use-telling';
import { usePlaceLabel } from './SharedRounds';

/** Asks how many rounds a box got where two phones have counted it, neither knowing of the other. */
export function BoxesCountedApart({ place: { run, snapshot } }: { place: Places['run'] }) {
  const { do: bench } = useWorkbench();
  const isLocked = useIsLocked();
  const telling = useTelling();
  const labelOf = usePlaceLabel(run);
  return batchesOfRun(snapshot.developmentBatches, run).map((box) => {
    const counts = contradictingCounts(box);
    if (counts.length === 0) return null;
    const told = `Two phones have counted ${listed(counts.map(String))} rounds of ${labelOf(box.testPointId)}. How many were loaded? Until you say so, the app goes by ${box.actualRoundsLoaded}.`;
    return (
      <View key={box.id} style={{ gap: 8 }}>
        <LdNotice warning>{told}</LdNotice>
        <View style={common.row}>
          {counts.map((rounds) => (
            <LdButton
              disabled={isLocked}
              key={rounds}
              label={`${rounds} LOADED`}
              onPress={() => void telling(bench.confirmBatch(box.id, rounds, box.notes))}
            />
          ))}
        </View>
      </View>
    );
  });
}
