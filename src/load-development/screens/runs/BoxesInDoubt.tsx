import { useMemo } from 'react';
import { View } from 'react-native';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentBatch } from '../../model/records/run-types';
import { accountOf, type BoxInDoubt, boxesInDoubt, codeOnBox } from '../../model/runs/taken-over';
import type { Places } from '../../workbench/place';
import { runRoute } from '../../workbench/route/route';
import { runNameAmong } from '../../workflow/run-names';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { useTelling } from '../use-telling';

/** Why nobody knows how many rounds are left: what all runs tell of the box that they lay in. */
function accountText({ box, origin }: BoxInDoubt, { run, snapshot }: Places['run']): string {
  const { held, fired, taken } = accountOf(origin, snapshot);
  const nameOf = ({ runId }: DevelopmentBatch) => {
    const other = snapshot.runs.find(({ id }) => id === runId);
    return runId === run.id || !other ? 'this run' : `“${runNameAmong(other, snapshot)}”`;
  };
  const told = [
    ...(fired > 0 ? [`${fired} shot in ${nameOf(origin)}`] : []),
    ...taken.map((each) => `${each.rounds} taken over for ${nameOf(each.box)}`),
  ];
  return [
    `Box “${codeOnBox(origin, snapshot.developmentBatches)}” held ${counted(held, 'round')}, but more are noted:`,
    ...told.map((line) => `• ${line}`),
    `How many are left for ${nameOf(box)}?`,
  ].join('\n');
}

/** Asks how many rounds are left where more is told of a box than it ever held. */
export function BoxesInDoubt({ place }: { place: Places['run'] }) {
  const { run, snapshot } = place;
  const { do: bench } = useWorkbench();
  const { planEditors, stages } = useBench();
  const isLocked = useIsLocked();
  const telling = useTelling();
  const doubts = useMemo(() => {
    const isHere = ({ box, origin }: BoxInDoubt) => [box.runId, origin.runId].includes(run.id);
    return boxesInDoubt(snapshot).filter(isHere);
  }, [run.id, snapshot]);
  return doubts.map((doubt) => {
    const { box, fired, left, perhaps } = doubt;
    const other = snapshot.runs.find(({ id }) => id === box.runId && id !== run.id);
    return (
      <View key={box.id} style={{ gap: 8 }}>
        <LdNotice warning>{accountText(doubt, place)}</LdNotice>
        <View style={common.row}>
          {other ? (
            <LdButton
              compact
              label="OPEN THAT RUN"
              onPress={async () => {
                await planEditors.leaveFor(runRoute(other));
                stages.showSection('ammunition');
              }}
            />
          ) : (
            [perhaps, left].map((rounds) => (
              <LdButton
                disabled={isLocked}
                key={rounds}
                label={rounds === 0 ? 'NONE LEFT' : `${rounds} LEFT`}
                onPress={() => void telling(bench.confirmBatch(box.id, fired + rounds, box.notes))}
              />
            ))
          )}
        </View>
      </View>
    );
  });
}
