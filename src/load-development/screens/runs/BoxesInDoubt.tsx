import { useMemo } from 'react';
import { View } from 'react-native';
import { grouped } from '../../../shared/grouped';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentBatch } from '../../model/records/run-types';
import { accountOf, type BoxInDoubt, boxesInDoubt, codeOnBox } from '../../model/runs/taken-over';
import type { Places } from '../../workbench/place';
import { runNameAmong } from '../../workflow/run-names';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { usePointName } from '../point-name';
import { useTelling } from '../use-telling';

interface InRun {
  place: Places['run'];
  doubts: readonly BoxInDoubt[];
}

/** Where more is told of a box than it ever held, its owner is asked how many rounds are left, in the run that has them by now. */
export function BoxesInDoubt({ place }: Pick<InRun, 'place'>) {
  const { run, snapshot } = place;
  const doubts = useMemo(() => boxesInDoubt(snapshot), [snapshot]);
  const isHere = ({ box }: BoxInDoubt) => box.runId === run.id;
  return (
    <>
      <AskedHere doubts={doubts.filter(isHere)} place={place} />
      <AskedElsewhere
        doubts={doubts.filter((doubt) => doubt.origin.runId === run.id && !isHere(doubt))}
        place={place}
      />
    </>
  );
}

function AskedHere({ place: { run, snapshot }, doubts }: InRun) {
  const { do: bench } = useWorkbench();
  const isLocked = useIsLocked();
  const telling = useTelling();
  const nameOf = usePointName();

  function question({ box, origin }: BoxInDoubt): string {
    const { held, fired, taken } = accountOf(origin, snapshot);
    const runOf = ({ runId }: DevelopmentBatch) => {
      const other = snapshot.runs.find(({ id }) => id === runId);
      return runId === run.id || !other ? 'this run' : `“${runNameAmong(other, snapshot)}”`;
    };
    const result = run.results.find(({ testPointId }) => testPointId === box.testPointId);
    const code = codeOnBox(origin, snapshot.developmentBatches);
    return [
      `Box “${code}”${result ? ` (${nameOf(result)})` : ''} held ${counted(held, 'round')}, but more are noted:`,
      ...(fired > 0 ? [`• ${fired} shot in ${runOf(origin)}`] : []),
      ...taken.map((each) => `• ${each.rounds} taken over for ${runOf(each.box)}`),
      'How many are left for this run?',
    ].join('\n');
  }

  return doubts.map((doubt) => {
    const { box, fired, left, perhaps } = doubt;
    return (
      <View key={box.id} style={{ gap: 8 }}>
        <LdNotice warning>{question(doubt)}</LdNotice>
        <View style={common.row}>
          {[perhaps, left].map((rounds) => (
            <LdButton
              disabled={isLocked}
              key={rounds}
              label={rounds === 0 ? 'NONE LEFT' : `${rounds} LEFT`}
              onPress={() => void telling(bench.confirmBatch(box.id, fired + rounds, box.notes))}
            />
          ))}
        </View>
      </View>
    );
  });
}

const askedElsewhere = (later: string) =>
  `“${later}” has taken over rounds of this run, but more are noted than there were. Say there how many are left.`;

function AskedElsewhere({ place: { snapshot }, doubts }: InRun) {
  const { stages } = useBench();
  return [...grouped(doubts, ({ box }) => box.runId)].map(([runId]) => {
    const later = snapshot.runs.find(({ id }) => id === runId);
    if (!later) return null;
    return (
      <View key={runId} style={{ gap: 8 }}>
        <LdNotice warning>{askedElsewhere(runNameAmong(later, snapshot))}</LdNotice>
        <View style={common.row}>
          <LdButton compact label="OPEN THAT RUN" onPress={() => stages.openRun(later, 'ammunition')} />
        </View>
      </View>
    );
  });
}
