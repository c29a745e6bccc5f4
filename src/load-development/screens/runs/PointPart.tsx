/*
 * Draws one test point of a run, closed as a summary line or open as a form. PointPart joins the
 * saved result with slices of the run editor's draft into that line, and mounts PointFields only
 * while the point is open. PointFields sorts the fields made by pointFields: what the plan's rule
 * needs stands in sight, the rest goes into folds. Neither component keeps typed values itself;
 * both read them from the editor's content.
 */
import { memo, useMemo } from 'react';
import { Text } from 'react-native';
import { chosenUnit } from '../../../shared/units';
import { sizesInChosenUnits } from '../../../shared/units-in-text';
import { spaced } from '../../../shared/words';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import type { FormField } from '../../../ui/form/fields';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { roundDevelopmentMetric } from '../../model/analysis/numeric-summary';
import { shotsLostFromGroup } from '../../model/analysis/outlived-group';
import { type RoundCharge, unloadedText } from '../../model/plans/round-charge';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { chargeText } from '../../model/values/quantity';
import { ofRun, shotsField, velocitiesField } from '../../run-editor/fields';
import {
  askedOfGroups,
  chronographSummary,
  firedAt,
  haveRounds,
  isHeldTyped,
  moreThanLoaded,
  otherThanLoaded,
  pointSummary,
} from '../../run-editor/points';
import { pointFields, pointKey, velocitiesKey } from '../../run-editor/run-fields';
import { isOpen as isPlaceOpen } from '../../workbench/place';
import { usePlace } from '../bench-context';
import { LinkedTargetPhoto } from '../capture/LinkedTargetPhoto';
import { useChosenUnits } from '../chosen-units';
import { FieldPairs } from '../FieldPairs';
import { FormFold, useOpenFor } from '../FormFold';
import { usePointName } from '../point-name';
import { usePlannedPowder } from '../written-words';
import { AskedOfTyped } from './AskedOfTyped';
import { FunctionCycles } from './FunctionCycles';
import { ListedPart } from './ListedPart';
import { MistypedVelocity } from './MistypedVelocity';
import { useRunContent, useRunEditor, useSaveButton } from './run-context';
import { VelocityInput } from './VelocityInput';

/**
 * One lost shot gives “A shot was”, three give “3 shots were”. It is called only with a number
 * above 0.
 */
const withoutShots = (lost: number): string =>
  `${lost === 1 ? 'A shot was' : `${lost} shots were`} taken back since this group size was entered. Look whether it is still right, or empty it.`;

/**
 * PointPart is memoized with a shallow comparison, so the set, the list and the callback among
 * these props must keep their identity between renders for a closed point to be skipped.
 */
interface PointPartProps {
  result: DevelopmentPointResult;
  runName: string;
  /** From 1. */
  place: number;
  /** Of the whole run, by their velocity. */
  excludedShots: ReadonlySet<string>;
  hasCycles: boolean;
  /** What the plan's rule goes by. */
  needed: readonly (keyof DevelopmentPointResult)[];
  isOpen: boolean;
  /**
   * Undefined at the last point, where the save button takes the place of NEXT POINT.
   */
  nextId: string | undefined;
  onOpen: (id: string) => void;
}

/** One test point: a line with what is known of it, until somebody writes there. */
export const PointPart = memo(function PointPart(props: PointPartProps) {
  const { result, runName, place: at, excludedShots, isOpen, onOpen } = props;
  const { id } = result;
  const units = useChosenUnits();
  const nameOf = usePointName();
  const size = useMemo(() => ofRun(pointFields(id, at).groupSize), [id, at]);
  const typed = useRunContent(({ draft }) => draft.velocities[id] ?? '');
  // A size that has a problem counts as empty here, so a faulty entry doesn't get into the summary
  // line.
  const groupSize = useRunContent((content) => (size.problemIn(content) ? '' : size.load(content)));
  const chronograph = useRunContent((content) => chronographSummary(content, id, at, units));
  const cycles = useRunContent(({ draft }) => draft.cycles[id]);
  // Cycles that wait in the draft are summed up with the saved ones. They are added to a copy, so
  // the result itself stays as it was saved.
  const summary = useMemo(() => {
    const functionObservations = [...result.functionObservations, ...(cycles ?? [])];
    const shot = { ...result, functionObservations };
    return pointSummary(shot, typed, groupSize, excludedShots, units, chronograph);
  }, [result, cycles, typed, groupSize, excludedShots, units, chronograph]);
  const place = usePlace();
  const fired = useRunContent((content) => firedAt(content, id));
  // While the point is open and this holds, PointFields shows AskedOfTyped next to its own fields.
  // The notice of the part is then left out, or the same question would stand there twice.
  const isToldBesideIt = useRunContent((content) => isHeldTyped(content, id));
  // On the closed line this comes before the summary. If both are empty, the line says that there
  // are no results yet.
  const more = moreThanLoaded(fired, result, place.run?.id ?? '', place.snapshot.developmentBatches);
  const closed = [more, summary].filter(Boolean).join(' · ') || 'No results yet';
  // The points of every run look alike: the open one says whose it is, where its fields tell the rest.
  const heading = result.shots.length > 0 ? `${runName} · ${summary}` : runName;
  return (
    <ListedPart
      isOpen={isOpen}
      notice={!(isOpen && isToldBesideIt) && <AskedOfTyped result={result} />}
      onToggle={() => onOpen(id)}
      summary={isOpen ? heading : closed}
      title={`POINT ${at} · ${nameOf(result)}`}
    >
      {isOpen && <PointFields {...props} />}
    </ListedPart>
  );
});

/** What is planned to be in them; none where nobody puts powder into them. */
function usePlannedRound({ testPointId }: DevelopmentPointResult): RoundCharge | undefined {
  // A round for which unloadedText has something to say is passed over. With undefined,
  // PointFields offers neither the charge nor the powder field.
  const { rounds } = usePlannedPowder();
  return rounds.find((round) => round.point.id === testPointId && unloadedText(round) === '');
}

/**
 * Takes the fields first and a key second, which is the shape that FormFold and useOpenFor ask for
 * to learn whether a wanted field is among theirs.
 */
const isIn =
  (fields: readonly FormField[]) =>
  (wanted: string): boolean =>
    fields.some(({ key }) => key === wanted);

function PointFields({ result, place: at, excludedShots, hasCycles, needed, nextId }: PointPartProps) {
  const { id, shots } = result;
  const form = useFormState();
  const save = useSaveButton(useRunEditor(), form);
  const units = useChosenUnits();
  const planned = usePlannedRound(result);
  const isHeld = useRunContent((content) => isHeldTyped(content, id));
  const areMade = useRunContent((content) => haveRounds(content, result));
  const place = usePlace();
  const { snapshot, run } = place;
  const fired = useRunContent((content) => firedAt(content, id));
  // Asks whether there is an entry at all, not what it holds: a size that was typed and emptied
  // again still counts as typed if its key remains.
  const isSizeTyped = useRunContent(({ draft }) => pointFields(id, at).groupSize.key in draft.entries);
  // Where the run has no count for this test point, the number fired stands in for it. An intended
  // 0 is kept.
  const intended = run?.intendedSampleCountsByTestPoint[result.testPointId] ?? fired;
  const severalGroups = sizesInChosenUnits(askedOfGroups(result, fired, intended, isSizeTyped), units);
  const isSized = useRunContent((content) => ofRun(pointFields(id, at).groupSize).load(content) !== '');
  const isGrouped = useRunContent((content) => ofRun(pointFields(id, at).groups).load(content) !== '');
  // Decides where the groups field goes: beside the size when there is a size and something to ask
  // about several groups, otherwise into the fold. The two places below exclude each other, so the
  // field is there exactly once.
  const areGroupsInSight = isSized && severalGroups !== '';
  const fields = useMemo(() => {
    const { groupSize, groups, group, device, charge, ofSome, powder, notes } = pointFields(id, at);
    // The plan names members of a result, while fields carry keys made for one result. pointKey
    // turns the first into the second so that they can be compared.
    const neededKeys = needed.map((member) => pointKey(id, member));
    // Splits the group fields in two and keeps their order: if two of five are needed, inSight
    // gets those two and others the remaining three.
    const [inSight, others] = [true, false].map((isNeeded) =>
      group.filter(({ key }) => neededKeys.includes(key) === isNeeded),
    );
    // The group size stands in sight even when no rule needs it, but only needed fields get the
    // placeholder. It is put on a copy, and the field from pointFields is left alone.
    const ofRule = [groupSize, ...inSight!].map((field) =>
      ofRun(neededKeys.includes(field.key) ? { ...field, placeholder: 'needed' } : field),
    );
    return {
      counts: [shotsField(id, at), ...ofRule, ...(areGroupsInSight ? [ofRun(groups)] : [])],
      velocities: velocitiesField(id, at, units),
      group: [...others!, ...(areGroupsInSight ? [] : [groups])].map(ofRun),
      device: device.map(ofRun),
      held: [
        ...(planned?.mayHold
          ? [{ ...charge, label: `Not ${chargeText(planned.mayHold)}? Charge in these rounds (gr)` }]
          : []),
        ...(planned?.powder ? [{ ...powder, label: `Not ${planned.powder}? Powder in these rounds` }] : []),
      ].map(ofRun),
      ofSome: ofRun(ofSome),
      notes: ofRun(notes),
    };
  }, [id, at, needed, units, planned, areGroupsInSight]);
  // Whoever notes something at a box that they are filling is led here, too.
  const [isHeldWanted] = useOpenFor(isIn(fields.held));
  const chosen = chosenUnit('fps', units);
  // With a chosen unit, the no-break space keeps number and unit on one line. Without one, the
  // rounded number stands alone.
  const told = (fps: number) =>
    chosen ? `${chosen.show(fps)}\u00a0${chosen.name}` : roundDevelopmentMetric(fps, 1);
  // Shots without a velocity drop out, so five shots with one unmeasured give four entries.
  // Excluded ones stay in the list and are marked, since it shows what was recorded and not what
  // is counted.
  const recorded = shots.flatMap(({ id: shotId, velocityFps, velocitySource, source }) =>
    velocityFps === null
      ? []
      : `${told(velocityFps)} (${spaced(velocitySource || source)}${excludedShots.has(shotId) ? ', excluded' : ''})`,
  );

  const miscounted = otherThanLoaded(fired, result, run?.id ?? '', snapshot.developmentBatches);
  // What was taken back stands in the saved result only.
  const saved = run?.results.find((each) => each.id === id);
  // With no saved result of this id there is nothing to compare, so the count is 0 and no warning
  // appears.
  const lost = saved ? shotsLostFromGroup(saved, snapshot.dispositions) : 0;

  // MistypedVelocity takes the place of a run, so it is drawn only once isPlaceOpen has confirmed
  // that this is one. The held fields show when rounds exist or when the form was led to one of
  // them.
  return (
    <>
      {miscounted !== '' && <LdNotice warning>{miscounted}</LdNotice>}
      {lost > 0 && <LdNotice warning>{withoutShots(lost)}</LdNotice>}
      {recorded.length > 0 && (
        <Text style={common.muted}>{`RECORDED RAW VELOCITIES: ${recorded.join(', ')}`}</Text>
      )}
      {isPlaceOpen('run', place) && <MistypedVelocity place={place} result={result} />}
      <VelocityInput field={fields.velocities} resultId={id} />
      <FieldPairs fields={fields.counts} />
      {areGroupsInSight && !isGrouped && <LdNotice warning>{severalGroups}</LdNotice>}
      {hasCycles && <FunctionCycles result={result} />}
      {nextId ? (
        // With the keyboard up: the next shot may be on the display already.
        <LdButton label="NEXT POINT" onPress={() => form.guide.goTo(velocitiesKey(nextId))} />
      ) : (
        <LdButton {...save} />
      )}
      <FormFold
        holds={isIn(fields.group)}
        summary={
          fields.group.some(({ key }) => key === pointKey(id, 'centroidXmm'))
            ? 'MOA, mean radius and centre'
            : 'MOA and mean radius'
        }
        title="MORE OF THE GROUP"
      >
        <FieldPairs fields={fields.group} />
      </FormFold>
      <FormFold
        holds={isIn(fields.device)}
        summary="Where single velocities are not available"
        title="CHRONOGRAPH SUMMARY"
      >
        <Text style={common.muted}>
          If individual values are unavailable, enter the device summary below. Summary-derived evidence
          remains visibly distinct.
        </Text>
        <FieldPairs fields={fields.device} />
      </FormFold>
      {(areMade || isHeldWanted) && <FieldPairs fields={fields.held} />}
      <FormInput field={fields.ofSome} />
      {isHeld && <AskedOfTyped result={result} />}
      <FormInput field={fields.notes} />
      <LinkedTargetPhoto result={result} />
    </>
  );
}
