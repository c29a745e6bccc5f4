import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import type { CompleteLabradarImport } from '../../../chronograph/labradar/labradar-types';
import { isCompleteLabradarImport } from '../../../chronograph/labradar/parse-labradar';
import { useDocument, useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { DocumentSettings } from '../../../document/local-data';
import type { ChronographSession } from '../../../records/chronograph-session';
import { membersOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { measuredVelocityText } from '../../../shared/units';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  countedRounds,
  type RoundChoices,
  reviewedSession,
  sessionOfRun,
  shareOut,
} from '../../run-editor/chronograph-rounds';
import { pointLabel } from '../../run-editor/points';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import { useRunContent } from './run-context';

const ORDER =
  'Each test point gets the rounds that it still lacks, in the order they were fired. Press a round to move it or to leave it out: those after it follow.';
const NONE = 'NOT OF THIS RUN';

const velocityText = (fps: number | null, units: DocumentSettings): string =>
  fps === null ? 'no velocity' : measuredVelocityText(fps, units);

interface SavedSession {
  session: ChronographSession;
  importData: CompleteLabradarImport;
}

/** The sessions of which every round is known, the latest first. */
const withRounds = (sessions: readonly ChronographSession[]): SavedSession[] =>
  sessions
    .flatMap((session) => {
      const { labradarImport: importData } = session;
      const isUsable = isPersonalItemVisible(session) && isCompleteLabradarImport(importData);
      return isUsable ? { session, importData } : [];
    })
    .sort((a, b) => compareText(b.session.updatedAt, a.session.updatedAt));

/** What a chronograph measured needn't be typed: its rounds are shared out to the test points. */
export function ChronographSessions({ place }: { place: Places['run'] }) {
  const sessions = useDocument(({ chronographSessions }) => chronographSessions);
  const units = useChosenUnits();
  const saved = useMemo(() => withRounds(sessions), [sessions]);
  if (saved.length === 0) return null;
  return (
    <Fold summary={`${saved.length} imported · nothing to type`} title="ROUNDS FROM THE CHRONOGRAPH">
      <FewAtFirst few={4} items={saved}>
        {({ session, importData }) => (
          <Fold
            key={session.id}
            summary={`${importData.shots.length} rounds · mean ${velocityText(session.meanFps ?? null, units)}`}
            title={session.fileName || 'LabRadar session'}
          >
            <RoundSharing importData={importData} place={place} />
          </Fold>
        )}
      </FewAtFirst>
    </Fold>
  );
}

function RoundSharing({ importData, place }: Pick<SavedSession, 'importData'> & { place: Places['run'] }) {
  const { run, snapshot } = place;
  const { do: bench } = useWorkbench();
  const isLocked = useIsLocked();
  const units = useChosenUnits();
  const unsaved = useSubject(createUnsavedForms);
  const formName = `development-rounds.v1 ${run.id} ${importData.parserManifest.sourceSetSha256}`;
  const [choices, setChoices] = useState(() => membersOf(unsaved.read(formName)) as RoundChoices);
  const [chosenId, choose] = useState('');
  const session = useMemo(
    () => sessionOfRun(run, importData, snapshot.evidence),
    [run, importData, snapshot.evidence],
  );
  const counted = useMemo(() => countedRounds(run, session, snapshot), [run, session, snapshot]);
  const typed = useRunContent(({ draft }) => draft.velocities);
  const rounds = useMemo(
    () => shareOut(run, session, counted, choices, typed),
    [run, session, counted, choices, typed],
  );
  const waiting = rounds.filter(({ isCounted }) => !isCounted);
  const toAdd = waiting.filter(
    ({ testPointId, velocityFps }) => testPointId !== null && velocityFps !== null,
  );

  function move(id: string, to: string) {
    const next = { ...choices, [id]: to || null };
    setChoices(next);
    unsaved.keep(formName, next);
    choose('');
  }

  async function add() {
    if (await bench.addRounds(reviewedSession(run, session, rounds))) unsaved.keep(formName, null);
  }

  if (waiting.length === 0) return <Text style={common.text}>All of its rounds are in your runs.</Text>;
  const groups = [
    ...run.results.map((result, i) => ({
      id: result.testPointId as string | null,
      title: `POINT ${i + 1} · ${pointLabel(result)}`,
    })),
    { id: null, title: NONE },
  ].flatMap((group) => {
    const own = waiting.filter(({ testPointId }) => testPointId === group.id);
    return own.length > 0 ? { ...group, own } : [];
  });
  return (
    <>
      <Text style={common.muted}>{ORDER}</Text>
      <FewAtFirst items={groups}>
        {({ id: groupId, title, own }) => {
          const chosen = own.find(({ id }) => id === chosenId);
          return (
            <View key={title} style={{ gap: 8 }}>
              <Text style={common.subheading}>{title}</Text>
              <View style={common.row}>
                {own.map((round) => (
                  <LdChip
                    disabled={isLocked}
                    key={round.id}
                    label={velocityText(round.velocityFps, units)}
                    onPress={() => choose(round === chosen ? '' : round.id)}
                    selected={round === chosen}
                  />
                ))}
              </View>
              {chosen && (
                <LdChoices
                  caption={`${velocityText(chosen.velocityFps, units).toUpperCase()} BELONGS TO`}
                  disabled={isLocked}
                  labelOf={(pointId) => labelOf(place, pointId)}
                  onChoose={(pointId) => move(chosen.id, pointId)}
                  options={[...run.results.map(({ testPointId }) => testPointId), '']}
                  value={groupId ?? ''}
                />
              )}
            </View>
          );
        }}
      </FewAtFirst>
      {toAdd.length > 0 && (
        <LdButton
          disabled={isLocked}
          label={`ADD ${toAdd.length} ROUND${toAdd.length === 1 ? '' : 'S'} TO THIS RUN`}
          onPress={() => void add()}
          primary
        />
      )}
    </>
  );
}

function labelOf({ run }: Places['run'], pointId: string): string {
  const result = run.results.find(({ testPointId }) => testPointId === pointId);
  return result ? pointLabel(result) : NONE;
}
