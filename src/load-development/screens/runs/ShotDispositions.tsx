/*
 * Lists the shots of a run test point by test point and lets their owner exclude, reinstate, move
 * or take back each of them. ShotDispositions works out from the snapshot which dispositions are
 * in effect and which shots were taken back, then hands both down through PointShots to ShotLine.
 * Presses travel the other way: `decide` records a disposition and `move` relocates shots, and
 * both take along the one reason and note typed at the top. Nothing is changed locally after a
 * press; the rows follow from the `place` that is passed in.
 */
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { withChosenUnits } from '../../../shared/units-in-text';
import { counted, spaced } from '../../../shared/words';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { outdoorColors as colors } from '../../../ui/theme';
import { roundDevelopmentMetric } from '../../model/analysis/numeric-summary';
import { holdsResult } from '../../model/analysis/run-evidence';
import {
  type EffectiveDispositions,
  effectiveDevelopmentDispositions,
  exclusionOfObservation,
} from '../../model/evidence/dispositions';
import { runWithout, TAKEN_BACK, takenBackShots } from '../../model/evidence/taken-back';
import type {
  DevelopmentDisposition,
  DispositionReason,
  DispositionTarget,
} from '../../model/records/evidence-types';
import type { DevelopmentPointResult, DevelopmentRun, DevelopmentShot } from '../../model/records/run-types';
import { returnableShots } from '../../run-editor/said-of-shots';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { useWrittenWords } from '../written-words';
import { type Move, useMoveShots } from './use-move-shots';

/**
 * The choices appear in this order. 'other' is also the starting value, and `saidWhy` leaves it
 * out of its words, so an untouched choice adds nothing to what is shown as the reason.
 */
const REASONS: readonly DispositionReason[] = [
  'called_shooter_error',
  'wrong_batch',
  'chronograph_error',
  'target_read_error',
  'equipment_interruption',
  'data_entry_error',
  'other',
];
const REVERSIBLE = [
  'RAW EVIDENCE NEVER DELETED',
  'An unusual shot stays included by default. Exclusion is a reversible assessment, not deletion. Impact and velocity validity are separate.',
];
const NO_SHOTS = 'Save individual velocities or import shot evidence to review shot-level dispositions.';

/** Why somebody has said something of a shot: "wrong batch: “boxes mixed up”"; empty where they gave no reason. */
const saidWhy = ({ reason, note }: Pick<DevelopmentDisposition, 'reason' | 'note'>): string =>
  [reason !== 'other' && spaced(reason), note.trim() && `“${note.trim()}”`].filter(Boolean).join(': ');

/** Which shots count. Those that don't stay in sight, and come back with a press. */
export function ShotDispositions({ place }: { place: Places['run'] }) {
  const { run, snapshot } = place;
  const { do: bench } = useWorkbench();
  const isOff = useIsLocked();
  // Reason and note are shared by all rows below and are read at the moment of a press. `decide`
  // doesn't clear them, so they also go with the next decision unless they are changed first.
  const [reason, setReason] = useState<DispositionReason>('other');
  const [note, setNote] = useState('');
  // Narrowed to this run before it is reduced, so lookups further down work on this run's
  // dispositions alone. It is worked out again only when the dispositions or the run change, not
  // with each key typed into the note.
  const effective = useMemo(
    () => effectiveDevelopmentDispositions(snapshot.dispositions.filter(({ runId }) => runId === run.id)),
    [snapshot.dispositions, run.id],
  );
  const takenBack = takenBackShots(snapshot.dispositions);
  // The rows get this run without the shots that were taken back, while `returnable` is made from
  // the full `run`, since it has to name the very shots that are missing here.
  const fired = runWithout(run, takenBack);
  const returnable = returnableShots(run, takenBack);
  // `returnable` is read by the index of the result, so both lists must keep the same order and
  // length. A point stays listed if it holds a result or has a shot to bring back. `at` is set
  // before empty points drop out: if the second of three points is empty, the others are still
  // called POINT 1 and POINT 3.
  const shot = fired.results.flatMap((result, i) => {
    const gone = returnable[i]!;
    return holdsResult(result) || gone.length > 0 ? { result, gone, at: i + 1 } : [];
  });
  const { toldBeside } = useWrittenWords();
  // Fixes the current reason and note into the decision, so a row has to say only what is decided
  // and of which target. An inclusion carries them just as an exclusion does.
  const decide: Decide = (decision, targetType, targetId) =>
    bench.recordDisposition({ decision, targetType, targetId, reason, note });
  const moveShots = useMoveShots(place);
  // The log knows a moved shot by a reason of its own: another one stands in the note.
  const whyMoved = reason === 'data_entry_error' ? note : saidWhy({ reason, note });
  // With 'data_entry_error' the note goes along as typed. With 'wrong_batch' and the note "boxes
  // mixed up" it becomes "wrong batch: “boxes mixed up”", so the chosen reason isn't lost.
  const move: Move = (shots, testPointId) => moveShots(shots, testPointId, whyMoved);
  return (
    <Fold summary="Leave a shot out, or bring it back" title="SHOT DISPOSITIONS">
      <QuietLine onStrong texts={REVERSIBLE} />
      {shot.length === 0 && <Text style={common.text}>{NO_SHOTS}</Text>}
      {shot.length > 0 && (
        <>
          <LdChoices
            caption="REASON FOR NEXT EXCLUSION / REINSTATEMENT"
            disabled={isOff}
            onChoose={setReason}
            options={REASONS}
            value={reason}
          />
          <LdInput
            disabled={isOff}
            {...toldBeside(note)}
            label="Disposition note"
            onChangeText={setNote}
            value={note}
          />
        </>
      )}
      {shot.map(({ result, gone, at }) => (
        <PointShots
          decide={decide}
          effective={effective}
          gone={gone}
          isOff={isOff}
          key={result.id}
          move={move}
          place={at}
          result={result}
          run={fired}
        />
      ))}
    </Fold>
  );
}

/**
 * Target type and id belong together. To reinstate something, a row passes the target of the
 * exclusion that is in effect, which may be wider than the row itself: a whole point or run, for
 * example.
 */
type Decide = (
  decision: 'exclude' | 'include',
  targetType: DispositionTarget,
  targetId: string,
) => Promise<boolean>;

interface PointShotsProps {
  result: DevelopmentPointResult;
  /** What was taken back there. */
  gone: readonly DevelopmentShot[];
  /** From 1. */
  place: number;
  /**
   * The run without its taken back shots; OtherPlaces searches it for the point that holds a shot.
   */
  run: DevelopmentRun;
  effective: EffectiveDispositions;
  decide: Decide;
  move: Move;
  isOff: boolean;
}

/**
 * Each pair holds the metric to look up and the target type under which its exclusion is recorded.
 * The order matters: `exclusionsOf` returns its answers in it, and ShotLine reads index 0 as
 * velocity and index 1 as impact.
 */
const METRICS = [
  ['velocity', 'shot_velocity'],
  ['impact', 'shot_impact'],
] as const;

function PointShots({ result, gone, place, run, effective, decide, move, isOff }: PointShotsProps) {
  const { shots, id: pointResultId } = result;
  const nameOf = usePointName();
  const { id: runId } = run;
  // Asks about the group of the point, without a shot. What is found may have been recorded for
  // the point or for the whole run, so the text and the button below go by its `targetType`, and a
  // reinstatement is sent to that same target.
  const group = exclusionOfObservation({ effective, runId, pointResultId, metric: 'group' });
  const exclusionsOf = (shot: DevelopmentShot) =>
    METRICS.map(([metric]) =>
      exclusionOfObservation({ effective, runId, pointResultId, shotId: shot.id, metric }),
    );
  // Counts shots, not exclusions: where one of five shots has lost both velocity and impact and
  // another its velocity alone, this is 2.
  const excluded = shots.filter((shot) => exclusionsOf(shot).some(Boolean)).length;
  // An exclusion of the group takes precedence, and the number of single shots excluded isn't
  // shown beside it.
  const left = group ? ' · LEFT OUT' : excluded > 0 ? ` · ${excluded} excluded` : '';
  return (
    <Fold summary={`${counted(shots.length, 'shot')}${left}`} title={`POINT ${place} · ${nameOf(result)}`}>
      {(group || holdsResult(result)) && (
        <>
          <Text style={common.text}>
            {group
              ? `Nothing of this ${group.targetType === 'run' ? 'run' : 'test point'} counts in an analysis.`
              : 'With its group and all of its shots, the test point can be left out of every analysis.'}
          </Text>
          <LdButton
            danger={!group}
            disabled={isOff}
            label={group ? `REINSTATE ${WHOLE[group.targetType]}` : 'LEAVE THE WHOLE TEST POINT OUT'}
            onPress={() =>
              group
                ? decide('include', group.targetType, group.targetId)
                : decide('exclude', 'point_group', pointResultId)
            }
          />
        </>
      )}
      <FewAtFirst items={shots}>
        {(shot) => (
          <ShotLine
            decide={decide}
            exclusions={exclusionsOf(shot)}
            isOff={isOff}
            key={shot.id}
            move={move}
            run={run}
            shot={shot}
          />
        )}
      </FewAtFirst>
      <FewAtFirst items={gone}>
        {(shot) => (
          <View key={shot.id} style={styles.shot}>
            <View style={styles.copy}>
              <ShotName shot={shot} />
              <Text style={common.muted}>Taken back: it counts nowhere.</Text>
            </View>
            <LdButton
              disabled={isOff}
              label="IT WAS FIRED HERE"
              onPress={() => decide('include', TAKEN_BACK.targetType, shot.id)}
            />
          </View>
        )}
      </FewAtFirst>
    </Fold>
  );
}

/**
 * Used for counted and taken back shots alike. The line is first written in fps, and
 * `withChosenUnits` then works on the finished text. Only null means that there is no velocity.
 */
function ShotName({ shot: { shotNumber, velocityFps } }: { shot: DevelopmentShot }) {
  const units = useChosenUnits();
  const velocity = velocityFps === null ? 'no velocity' : `${roundDevelopmentMetric(velocityFps, 1)} fps`;
  return <Text style={common.text}>{withChosenUnits(`Shot ${shotNumber} · ${velocity}`, units)}</Text>;
}

/** What brings a shot back that was left out with others. */
const WHOLE: Partial<Record<DispositionTarget, string>> = {
  run: 'THE WHOLE RUN',
  point_group: 'THE WHOLE TEST POINT',
  shot_all: 'THE WHOLE SHOT',
};

interface ShotLineProps {
  run: DevelopmentRun;
  /**
   * Has to be a shot of `run`, since OtherPlaces looks there for the point it stands at.
   */
  shot: DevelopmentShot;
  /** What leaves its velocity and its impact out. */
  exclusions: readonly (DevelopmentDisposition | null)[];
  decide: Decide;
  move: Move;
  isOff: boolean;
}

/**
 * Shows what counts of one shot and offers what can be done about it. A wide exclusion replaces
 * the two buttons for the single metrics, because those address the velocity or impact of this
 * shot alone and not the target that was left out.
 */
function ShotLine({ run, shot, exclusions, decide, move, isOff }: ShotLineProps) {
  // Opens the choice of other places. The button for it stands only at a shot that has a velocity
  // and no impact.
  const [isMoving, setIsMoving] = useState(false);
  const { id, velocityFps, impactXmm, source } = shot;
  // The keys are the metric names in METRICS, by which the buttons below look up whether there is
  // a value at all.
  const measured = { velocity: velocityFps, impact: impactXmm };
  const states = exclusions.map((exclusion) => (exclusion ? 'EXCLUDED' : 'INCLUDED'));
  // The first exclusion recorded for more than a single metric. For 'shot_all' the button to undo
  // it stands here; for a run or a test point this row has none, as PointShots offers that once
  // for the whole point.
  const wide = exclusions.find((exclusion) => exclusion && exclusion.targetType in WHOLE);
  // A set, so that a reason shared by velocity and impact is told once. Exclusions without any
  // words yield an empty list and vanish, and with them the "Why" line if nothing else remains.
  const reasons = new Set(exclusions.flatMap((exclusion) => (exclusion && saidWhy(exclusion)) || []));
  return (
    <View style={styles.shot}>
      <View style={styles.copy}>
        <ShotName shot={shot} />
        <Text
          style={common.muted}
        >{`Velocity ${states[0]} · Impact ${states[1]} · source ${spaced(source)}`}</Text>
        {reasons.size > 0 && <Text style={common.muted}>{`Why: ${[...reasons].join(' · ')}`}</Text>}
        {wide && (
          <Text style={common.warning}>{`Left out with ${WHOLE[wide.targetType]?.toLowerCase()}.`}</Text>
        )}
      </View>
      {wide
        ? wide.targetType === 'shot_all' && (
            <LdButton
              disabled={isOff}
              label="REINSTATE THE WHOLE SHOT"
              onPress={() => decide('include', wide.targetType, wide.targetId)}
            />
          )
        : METRICS.map(([metric, target], i) => {
            // Same index as in METRICS, from which `exclusions` was built.
            const isExcluded = exclusions[i] !== null;
            // What wasn't measured gets no button. The comparison is with null, so an impact at 0
            // still has one.
            if (measured[metric] === null) return null;
            return (
              <LdButton
                danger={!isExcluded}
                disabled={isOff}
                key={metric}
                label={`${isExcluded ? 'REINSTATE' : 'EXCLUDE'} ${metric.toUpperCase()}`}
                onPress={() => decide(isExcluded ? 'include' : 'exclude', target, id)}
              />
            );
          })}
      {velocityFps !== null && impactXmm === null && (
        <LdButton
          compact
          disabled={isOff}
          label={isMoving ? 'LEAVE IT HERE' : 'MOVE OR TAKE BACK'}
          onPress={() => setIsMoving(!isMoving)}
        />
      )}
      {isMoving && <OtherPlaces isOff={isOff} move={move} run={run} shot={shot} />}
    </View>
  );
}

const NOWHERE = 'WRITTEN DOWN BY MISTAKE';

/** Where a shot was really fired, and what came with it. */
function OtherPlaces({ run, shot, move, isOff }: Pick<ShotLineProps, 'run' | 'shot' | 'move' | 'isOff'>) {
  const nameOf = usePointName();
  const [isWhole, setIsWhole] = useState(false);
  // Found by the id of the shot. If no point holds it, `together` is undefined too, and the shot
  // can be moved only by itself.
  const own = run.results.find(({ shots }) => shots.some(({ id }) => id === shot.id));
  // Compared as objects, which works because `own` was taken out of this same list.
  const others = run.results.filter((result) => result !== own);
  // Those of the same file that were moved here earlier stay: two test points may have been exchanged.
  const source = shot.velocitySourceReference;
  // The shot itself is among them, so the chip appears from two on: with eight shots of one
  // reference it reads WITH ALL 8. The check of `source` keeps shots without a reference from
  // being taken for one file merely because all of them lack it.
  const together = own?.shots.filter((each) => source && each.velocitySourceReference === source);
  const moved = isWhole && together ? together : [shot];
  return (
    <View style={styles.places}>
      {together && together.length > 1 && (
        <LdChip
          disabled={isOff}
          label={`WITH ALL ${together.length} THAT CAME WITH IT`}
          onPress={() => setIsWhole(!isWhole)}
          selected={isWhole}
        />
      )}
      <LdChoices
        caption={isWhole ? 'THEY BELONG TO' : 'IT BELONGS TO'}
        disabled={isOff}
        labelOf={(pointId) => {
          // The last option is an empty string, which matches no point here and so gets the label
          // NOWHERE. When chosen it is turned into null, by which a `Move` understands that these
          // were no shots.
          const result = others.find(({ testPointId }) => testPointId === pointId);
          return result ? nameOf(result) : NOWHERE;
        }}
        onChoose={(pointId) => void move(moved, pointId || null)}
        options={[...others.map(({ testPointId }) => testPointId), '']}
        value="here"
      />
    </View>
  );
}

/**
 * Rows wrap, and `places` asks for the full width, so the choice of places opens on a line of its
 * own below the shot.
 */
const styles = StyleSheet.create({
  shot: {
    alignItems: 'center',
    borderTopColor: colors.borderOnStrong,
    borderTopWidth: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    paddingTop: 10,
  },
  copy: { flexBasis: 110, flexGrow: 1, flexShrink: 1 },
  places: { flexBasis: '100%', gap: 8 },
});
