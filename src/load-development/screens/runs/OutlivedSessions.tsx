/*
 * Names each import in the run whose session outlivedSessions finds put away, and offers to take
 * its rounds back out. The findings are recomputed only when the run, the snapshot or the session
 * records change. TakeBackRounds is also exported by itself and accepts several imports at once.
 */
import { useMemo } from 'react';
import { View } from 'react-native';
import { useDocument } from '../../../core/core-context';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { outlivedSessions } from '../../run-editor/outlived-sessions';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';

/** Tells of velocities whose session was put away: there, nobody can take them back. */
export function OutlivedSessions({ place: { run, snapshot } }: { place: Places['run'] }) {
  const records = useDocument(({ chronographSessions }) => chronographSessions);
  const outlived = useMemo(() => outlivedSessions(run, snapshot, records), [run, snapshot, records]);
  return outlived.map(({ importId, rounds, told }) => (
    <View key={importId} style={{ gap: 8 }}>
      <LdNotice>{told}</LdNotice>
      <TakeBackRounds importIds={[importId]} rounds={rounds} />
    </View>
  ));
}

/**
 * importIds must hold at least one id. The first goes to takeBackImport by itself and the rest as
 * a list: three ids become one and a list of two, a single id leaves the list empty.
 */
export function TakeBackRounds({ importIds, rounds }: { importIds: readonly string[]; rounds: number }) {
  const { do: bench } = useWorkbench();
  return (
    <LdButton
      disabled={useIsLocked()}
      label={`TAKE ${counted(rounds, 'round').toUpperCase()} BACK OUT OF THIS RUN`}
      onPress={() => void bench.takeBackImport(importIds[0]!, importIds.slice(1))}
    />
  );
}
