/*
 * Draws one line for each run that already has the rounds wanted here, with a button that opens
 * that run at its results. It changes no record itself: the user has to take the rounds back over
 * there. An empty list draws nothing.
 */
import { Text, View } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { BenchSnapshot } from '../../workbench/place';
import { runNameAmong } from '../../workflow/run-names';
import { useBench } from '../bench-context';

/** A round counts once: whoever needs it here takes it back out of the run that has it. */
export function RunsWithRounds({
  runs,
  snapshot,
}: {
  runs: readonly DevelopmentRun[];
  snapshot: BenchSnapshot;
}) {
  const { stages } = useBench();
  return runs.map((run) => {
    // The profile may not be among those in the snapshot. Its rifle's name is then dropped from
    // the sentence, and the run's name stands without a separator.
    const profile = snapshot.profiles.find(({ id }) => id === run.rifleProjectileProfileId);
    return (
      <View key={run.id} style={[common.row, { alignItems: 'center' }]}>
        <View style={{ flexBasis: 200, flexGrow: 1, flexShrink: 1 }}>
          <Text style={common.text}>
            {`Its rounds are in another run: ${[profile?.rifle.name, runNameAmong(run, snapshot)].filter(Boolean).join(' · ')}. Take them back there to use them here.`}
          </Text>
        </View>
        <LdButton compact label="OPEN THAT RUN" onPress={() => stages.openRun(run, 'results')} />
      </View>
    );
  });
}
