/*
 * Shows chronograph rounds as chips, grouped by the test point they are to be added to, and lets
 * the user move one or leave its velocity out. The rounds belong to the caller: a move or an
 * omission is reported through a callback, and the new grouping comes back in the props. Kept here
 * are just the id of the chosen round and how far a move reaches, and both are reset after each
 * answer. One id serves all groups, so choosing a round in one group closes the panel in another.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { DocumentSettings } from '../../../document/local-data';
import { shortened } from '../../../records/charges/noted-rounds';
import { measuredVelocityText } from '../../../shared/units';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { SharedRound } from '../../run-editor/chronograph-rounds';
import { velocityStatistics } from '../../run-editor/velocities';
import type { Places } from '../../workbench/place';
import { useIsLocked } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { usePointName } from '../point-name';

/**
 * Both the title of the group of rejected rounds and the label of the answer that rejects one, so
 * the two read alike.
 */
const NONE = 'NOT OF THIS RUN';

/** "2701.2 fps “double feed” · MISREAD?" */
function chipText(round: SharedRound, units: DocumentSettings): string {
  // Another charge is shown before a remark where a round has both. Being left out hides the doubt
  // about a misreading, and the question mark is dropped where no velocity was read: a misread
  // round without one gives "no velocity · MISREAD".
  const { velocityFps, otherCharge, remark, leftOut, isMisread } = round;
  const written = otherCharge || shortened(remark);
  return [
    roundText(velocityFps, units),
    written && `“${written}”`,
    leftOut ? '· LEFT OUT' : isMisread && (velocityFps === null ? '· MISREAD' : '· MISREAD?'),
  ]
    .filter(Boolean)
    .join(' ');
}

export const roundText = (fps: number | null, units: DocumentSettings): string =>
  fps === null ? 'no velocity' : measuredVelocityText(fps, units);

/** What a test point is called; without one, that a round is of none. */
export function usePlaceLabel({ results }: DevelopmentRun): (pointId: string) => string {
  // The hook runs once here, and the function returned is a plain one, so it can be called in
  // loops and handlers. An id that no result has, the empty one for instance, gets the words for
  // none.
  const nameOf = usePointName();
  return (pointId) => {
    const result = results.find(({ testPointId }) => testPointId === pointId);
    return result ? nameOf(result) : NONE;
  };
}

interface SharedRoundsProps {
  rounds: readonly SharedRound[];
  place: Places['run'];
  /** As many rounds as were loaded: then one that stands at the wrong test point does so alone. */
  isRowRight: boolean;
  /** Null: it is not of this run. */
  onMove: (id: string, testPointId: string | null, isAlone: boolean) => void;
  /** It was fired, and its velocity doesn't count, or does. */
  onLeaveOut: (id: string, isLeftOut: boolean) => void;
}

const MOVED = { alone: 'THIS ROUND ALONE', row: 'WITH THOSE AFTER IT' } as const;

/** The rounds at the test points that they will be added to. */
export function SharedRounds({ rounds, place: { run }, isRowRight, onMove, onLeaveOut }: SharedRoundsProps) {
  const isLocked = useIsLocked();
  const units = useChosenUnits();
  const labelOf = usePlaceLabel(run);
  // Empty stands for no round chosen.
  const [chosenId, setChosenId] = useState('');
  // What a move starts from: the round alone where the number of rounds fits, otherwise it and
  // those after it, since one round too many or too few shifts the rest of the row.
  const usual = isRowRight ? 'alone' : 'row';
  const [moved, setMoved] = useState<keyof typeof MOVED>(usual);
  // Setting the reach back with every choice keeps a wider move that was picked for one round from
  // being applied to the next.
  function choose(id: string) {
    setChosenId(id);
    setMoved(usual);
  }
  // Undecided rounds come first, then the test points in the run's order, then the rejected ones.
  // The number in a title is the point's place in the run, so it doesn't shift when an empty group
  // before it is dropped.
  const groups = [
    { title: 'WHERE DO THEY BELONG?', isIn: ({ review }: SharedRound) => review === 'unreviewed' },
    ...run.results.map(({ testPointId: pointId }, i) => ({
      title: `POINT ${i + 1} · ${labelOf(pointId)}`,
      isIn: ({ testPointId }: SharedRound) => testPointId === pointId,
    })),
    { title: NONE, isIn: ({ review }: SharedRound) => review === 'rejected' },
  ].flatMap(({ title, isIn }) => {
    // A group without rounds turns into an empty list, which flatMap removes.
    const own = rounds.filter(isIn);
    return own.length > 0 ? { title, own } : [];
  });
  // Velocity statistics stand over groups whose rounds have a test point. A round that was left
  // out is passed on as null in its place, so its velocity doesn't enter the figures.
  return (
    <FewAtFirst items={groups}>
      {({ title, own }) => {
        // Looked up within the group, so the panel opens under the chips that hold the chosen
        // round. For an undecided round the value is 'open', which is neither the empty answer nor
        // meant as a test point, so no place looks picked yet.
        const chosen = own.find(({ id }) => id === chosenId);
        return (
          <View key={title} style={{ gap: 8 }}>
            <Text style={common.subheading}>{title}</Text>
            {own.some(({ testPointId }) => testPointId !== null) && (
              <Text style={common.muted}>
                {velocityStatistics(
                  own.map(({ velocityFps, leftOut }) => (leftOut ? null : velocityFps)),
                  units,
                )}
              </Text>
            )}
            <View style={common.row}>
              {own.map((round) => (
                <LdChip
                  disabled={isLocked}
                  key={round.id}
                  label={chipText(round, units)}
                  onPress={() => choose(round === chosen ? '' : round.id)}
                  selected={round === chosen}
                />
              ))}
            </View>
            {chosen && (
              <>
                {chosen.velocityFps !== null && chosen.review !== 'rejected' && (
                  <LdButton
                    disabled={isLocked}
                    label={chosen.leftOut ? 'COUNT ITS VELOCITY' : 'FIRED, BUT LEAVE ITS VELOCITY OUT'}
                    onPress={() => {
                      // Sends the opposite of the present state, so the same button leaves a
                      // velocity out and counts it again.
                      onLeaveOut(chosen.id, !chosen.leftOut);
                      choose('');
                    }}
                  />
                )}
                <LdChoices
                  caption="MOVE"
                  disabled={isLocked}
                  labelOf={(each) => MOVED[each]}
                  onChoose={setMoved}
                  options={['alone', 'row']}
                  value={moved}
                />
                <LdChoices
                  caption={`${roundText(chosen.velocityFps, units).toUpperCase()} BELONGS TO`}
                  disabled={isLocked}
                  labelOf={labelOf}
                  onChoose={(pointId) => {
                    // The choices work with strings, so the empty one stands for no test point and
                    // is turned into null for the caller.
                    onMove(chosen.id, pointId || null, moved === 'alone');
                    choose('');
                  }}
                  options={[...run.results.map(({ testPointId }) => testPointId), '']}
                  value={chosen.testPointId ?? (chosen.review === 'rejected' ? '' : 'open')}
                />
              </>
            )}
          </View>
        );
      }}
    </FewAtFirst>
  );
}
