/*
 * Draws the section in which a shot that was fired earlier gets its result, with an empty state, a
 * chooser for shots of earlier days and a warning about an unsaved correction. ResultEntry reads
 * the document, turns the entries of its ResultForm into blocks of fields, and hands the same
 * entries to the form as its texts. Each typed text goes back through result.enter, so the entries
 * live in that ResultForm and not here. Saving runs from the form's check through at most two
 * questions to savePendingObservation, which is given goOn to move on to the next shot or finish.
 */
import { type ReactNode, type Ref, useEffect, useMemo, useState } from 'react';
import { Text, type View } from 'react-native';
import { useStore } from 'zustand';
import { ask } from '../../core/asking';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { maximaIn } from '../../records/charges/known-charge';
import { markedClickMil } from '../../records/rifle/scope-click';
import { OtherPair } from '../../records/screens/OtherPair';
import { recordStyles } from '../../records/screens/styles';
import { counted } from '../../shared/words';
import { getTargetPageSpec } from '../../targets/page-specs';
import { isOnPaper } from '../../targets/photos/target-link';
import { Button } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { Empty } from '../../ui/Empty';
import { FORM_TOP, Form, useForm, useFormState } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { type FormLine, fieldsIn } from '../../ui/form/fields';
import { QuietLine } from '../../ui/QuietLine';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import { createCalibration } from '../calibration';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, isSettled, otherResultOf } from '../ledger/shot-results';
import { withSight } from '../ledger/sight-then';
import { isMistake } from '../ledger/standing-shots';
import { onFiredSides } from '../shots/entry/dialled-entries';
import { forgottenDials } from '../shots/entry/forgotten-dials';
import { canBeMistake, canLeavePlan } from '../shots/entry/mistake';
import { otherLoads } from '../shots/entry/named-load';
import { areOthers } from '../shots/entry/other-rounds';
import {
  deadCentreQuestion,
  type EntryBlock,
  entryBlocks,
  isBegun,
  type ResultEntries,
  type SeenResult,
} from '../shots/entry/result-entries';
import { byOthers } from '../shots/learned/by-others';
import { toldLedger } from '../shots/put-away';
import { isPutAwayIn, newerResultQuestion, whichIsTrueText } from '../shots/result-cards';
import { formerClick } from '../shots/scope/former-setup';
import { orphanText, shotCard, shotLabels, waitingText } from '../shots/shot-texts';
import { hasResultsSinceZeroed } from '../shots/zero/last-zeroed';
import { missedAround } from '../shots/zero/missed-around';
import { toldZero } from '../shots/zero/told-zero';
import { TextCard } from './CardList';
import type { ResultForm } from './use-result-form';

/**
 * Only ResultEntry passes a place; for the other two the anchor stays unset.
 */
const ResultSection = ({ place, children }: { place?: Ref<View>; children: ReactNode }) => (
  <Section
    accent="blue"
    anchorRef={place}
    eyebrow="PENDING RESULTS"
    title="Link later DOPE to the historical solution"
  >
    <Text style={textStyles.smallMuted}>
      Enter here where a shot hit. Its result stays with the clicks that you fired it with.
    </Text>
    {children}
  </Section>
);

export function NoPendingResults() {
  const { navigation } = useCore();
  return (
    <ResultSection>
      <Empty text="No used solutions are waiting. On the Solution tab, calculate and press I USED / SHOT THIS SOLUTION before changing distance. For a hit out of an old notebook, press SHOT ON AN EARLIER DAY there first." />
      <Button
        label="OPEN SOLUTION"
        onPress={() => navigation.goTo({ tab: 'solution' })}
        variant="secondary"
      />
    </ResultSection>
  );
}

/** Stands beside a saved result while another one is typed for it. */
export const BegunCorrection = () => (
  <Text style={recordStyles.warning}>UNSAVED CORRECTION · Press CORRECT RESULT to go on with it.</Text>
);

interface EarlierShotsProps {
  result: ResultForm;
  onChoose: (shotEventId: string) => void;
}

/** Shots of other days: none of them may pass for the one that was measured just now. */
export function EarlierShots({ result: { shots }, onChoose }: EarlierShotsProps) {
  // No shot is passed as chosen, so nothing is picked on the user's behalf.
  return (
    <ResultSection>
      <Text style={textStyles.cardBody}>
        No shot of today waits for its result. To enter that of an earlier one, choose it here.
      </Text>
      <UsedSolutionChoice chosen={undefined} onChoose={onChoose} shots={shots} />
    </ResultSection>
  );
}

interface UsedSolutionChoiceProps {
  shots: readonly UsedSolutionShotEvent[];
  chosen: UsedSolutionShotEvent | undefined;
  onChoose: (shotEventId: string) => void;
}

function UsedSolutionChoice({ shots, chosen, onChoose }: UsedSolutionChoiceProps) {
  const settings = useDocument((document) => document.settings);
  // The labels are made for the whole list at once and matched to the shots by index, so
  // shotLabels has to keep their order and give one label for each.
  const choices = useMemo(
    () => shotLabels(shots, settings).map((label, index) => ({ value: shots[index]!.id, label })),
    [shots, settings],
  );
  return (
    <DropdownField choices={choices} label="Used solution" onChange={onChoose} value={chosen?.id ?? ''} />
  );
}

const ON_STEEL =
  'On steel: if you saw where it hit or missed, estimate that, with LOW confidence. If you only heard the hit, or nobody saw the miss, choose NOT INSPECTED and write that in the notes.';

interface ResultEntryProps {
  /** Where the section begins, for whoever leads there. */
  place: Ref<View>;
  result: ResultForm;
  /** The last result that today's shots were waiting for is stored. */
  onDone: () => void;
}

/** Adds what the target showed to the solution that was fired. */
export function ResultEntry({ place, result, onDone }: ResultEntryProps) {
  const { dialogs } = useCore().platform;
  const settings = useDocument((document) => document.settings);
  const ledger = useDocument((document) => document.calibration);
  const told = useDocument(toldLedger);
  const { savePendingObservation, recordMistake, noteBesidePlan } = useSubject(createCalibration);
  const { shots, shot, orphan, waiting, correctedId } = result;
  // Two versions are in use from here on: `entries`, with the fired sides filled in, is what gets
  // shown and saved, while `result.entries` holds what was really entered and decides whether
  // there is anything to keep.
  const entries = shot ? onFiredSides(result.entries, shot.actualInitialDial) : result.entries;
  // The rifle as it stands in the document now, found by the id in the shot's snapshot. It is
  // undefined if the rifle is gone, and then no former click is worked out below.
  const rifle = useDocument(({ rifles }) => rifles.find(({ id }) => id === shot?.snapshot.rifle.id));
  const otherLoadsOfRifle = useDocument((document) => (shot ? otherLoads(document, shot) : undefined));
  const blocks = entryBlocks(
    entries,
    shot && rifle && formerClick(withSight(shot, rifle), rifle),
    otherLoadsOfRifle,
  );
  const maxima = useDocument(maximaIn);
  const sheet = useDocument(({ targetPhotoWorkspace }) =>
    targetPhotoWorkspace.printedTargets.find(({ targetId }) => targetId === shot?.targetId),
  );
  // True only for a zero that is told and whose state isn't 'hits'. Without a shot or a told zero
  // it is false, and the other two reasons in `seen` can still make it true.
  const mayMissZero = useDocument((document) => {
    const zero = shot && toldZero(document, shot.snapshot.calculation);
    return !!zero && zero.state !== 'hits';
  });
  // Without a shot this is false as well, so an empty form isn't taken for a first group.
  const isFirstGroup = useDocument(
    (document) => !!shot && !hasResultsSinceZeroed(document, shot.snapshot.calculation),
  );
  const around = useDocument((document) => (shot ? missedAround(document, shot) : undefined));
  const others = useDocument((document) => (shot ? byOthers(document, shot) : null));
  // Years of shots aren't looked through for each key.
  const forgotten = useMemo(() => shot && forgottenDials(ledger, shot), [ledger, shot]);
  // Other rounds than the load's may hit anywhere near.
  const areOthersShot = areOthers(entries);
  // What the fields and the questions are judged against: the entries together with the facts of
  // the shot. A first group counts as one that may miss the zero even where the told zero 'hits'.
  // With other rounds than the load's, nothing is expected from earlier results. The paper size is
  // used for a shot outside a range day as soon as its sheet is found, but for a planned shot only
  // if that sheet is also on paper.
  const seen: SeenResult = {
    ...entries,
    distanceM: shot?.target.distanceM,
    fired: shot?.actualInitialDial,
    solved: shot?.snapshot.calculation,
    mayMissZero: mayMissZero || areOthersShot || isFirstGroup,
    isFirstGroup,
    missedAround: around,
    forgotten,
    units: settings,
    isPlanned: !!shot?.rangeDayRowId,
    expected: areOthersShot ? undefined : others?.centred,
    paper:
      sheet && (!shot?.rangeDayRowId || isOnPaper(sheet)) ? getTargetPageSpec(sheet.paperSize) : undefined,
    about: shot && { load: shot.snapshot.load, title: '' },
    maxima,
  };
  // The result that counts for the shot now, which need not be the one whose correction was begun.
  const corrected = shot && correctedId ? effectiveObservationForShot(ledger, shot.id) : null;
  const other = corrected && otherResultOf(ledger, corrected);
  // The result whose correction was begun. If result A was opened and B has come to count since,
  // `corrected` is B and `opened` is A, and the question about the newer result is raised. The two
  // are compared by identity, so both have to be the very objects of the ledger.
  const opened = ledger.dopeObservations.find(({ id }) => id === correctedId);
  const overtaken =
    corrected && corrected !== opened ? newerResultQuestion(corrected, opened ?? corrected, settings) : null;
  // `known` and `knownSubject` describe the saved result, `texts` and `subject` the one being
  // typed. The saved values are spread over `seen` last, so that they win over the entries while
  // the facts of the shot stay the same.
  const form = useForm({
    name: 'shot-result',
    units: settings,
    targetDistanceM: seen.distanceM,
    clickMil: shot && markedClickMil(shot.snapshot.rifle),
    lines: blocks.flatMap(({ lines }) => lines).map(offeringCounts(ledger)),
    texts: entries,
    known: result.saved,
    subject: seen,
    knownSubject: result.saved && { ...seen, ...result.saved },
    onEnter: (key, text) => result.enter({ [key]: text }),
  });

  // What next() returns tells whether another shot follows: if so, the form goes back to its top
  // for it, otherwise the owner of the section hears that all is done.
  function goOn() {
    if (result.next()) form.guide.goTo(FORM_TOP);
    else onDone();
  }

  // Passes on the entries as they were made, without the filled-in sides, since those belong to
  // the dial of this shot and not of the next.
  function keepFor(shotId: string) {
    result.keepForNext(shotId, result.entries);
    form.guide.goTo(FORM_TOP);
  }

  // Nothing moves unless noteBesidePlan returns something. After that, follow gets an old id and a
  // new one: the result's id while one is corrected and otherwise the shot's, then the id of the
  // newly saved result or, if there is none, of the new shot. It stands before next and open,
  // which change what the form shows.
  function leavePlan(shotId: string) {
    const noted = noteBesidePlan(shotId);
    if (!noted) return;
    const { shotEventId, result: saved } = noted;
    result.follow(correctedId ?? shotId, saved?.saved.observation.id ?? shotEventId);
    if (correctedId) result.next();
    else result.open(shotEventId);
  }

  // The check comes first, so no question is asked about entries that the form refuses.
  function save() {
    if (!shot || !form.check()) return;
    // The newer result's id is handed over here, not correctedId: what is typed then takes the
    // place of the result that counts now. `corrected` can't be null at this point, because
    // `overtaken` is only set where it exists.
    if (overtaken) ask(dialogs, overtaken, () => saveOver(shot.id, corrected!.id));
    else saveOver(shot.id, correctedId);
  }

  // Both ways of saving share one shot, one former id and goOn; only the entries differ. A
  // formerId of null means that no result is being replaced.
  function saveOver(shotId: string, formerId: string | null) {
    const saveAs = (answered: ResultEntries) => savePendingObservation(shotId, answered, formerId, goOn);
    const question = deadCentreQuestion(entries);
    if (!question) saveAs(entries);
    else {
      // A yes saves the entries with the inspection state 'dead_centre'. A no saves nothing and
      // leads to the vertical impact field, so that the hit can be entered there.
      ask(
        dialogs,
        question,
        () => saveAs({ ...entries, inspectionState: 'dead_centre' }),
        () => form.guide.goTo('impactVertical'),
      );
    }
  }

  // A shot that simply waits has no cancel button: only an orphan or a correction can be left.
  // Leaving ignores what next() returns, so onDone isn't called as it may be after a save.
  const bar = {
    save: { label: 'SAVE AGAINST THIS HISTORICAL SOLUTION', disabled: !shot, onPress: save },
    cancel:
      orphan || correctedId
        ? { label: correctedId ? 'CANCEL' : 'DISCARD', onPress: () => void result.next() }
        : undefined,
  };
  return (
    <Form bar={bar} form={form}>
      <ResultSection place={place}>
        {shot && (
          <OtherPair loadId={shot.snapshot.load.id} rifleId={shot.snapshot.rifle.id} what="This shot" />
        )}
        {orphan && (
          <Text accessibilityRole="alert" style={recordStyles.warning}>
            {orphanText(orphan.shot, shots, settings, !!orphan.shot && isMistake(ledger, orphan.shot.id))}
          </Text>
        )}
        {correctedId && (
          <Text style={recordStyles.warning}>
            This takes the place of the result that was saved for this shot. Both stay in the history.
            {isSettled(ledger, correctedId) &&
              ' A calibration was fitted or judged with the old one, and doesn’t change: reject or revert it, and calibrate again.'}
          </Text>
        )}
        {overtaken && (
          <Text accessibilityRole="alert" style={recordStyles.warning}>
            {`${overtaken.title}. ${overtaken.message}`}
          </Text>
        )}
        {shot && corrected && other && (
          <Text style={recordStyles.warning}>
            {whichIsTrueText(
              { observation: corrected, other, isPutAway: isPutAwayIn(told, ledger, shot.id) },
              settings,
            )}
          </Text>
        )}
        {!orphan && !correctedId && <Text style={textStyles.cardBody}>Enter where these shots hit.</Text>}
        <QuietLine texts={[ON_STEEL]} />
        {(shots.length > 1 || !shot) && (
          <UsedSolutionChoice chosen={shot} onChoose={result.choose} shots={shots} />
        )}
        {shot && <FiredShot shot={shot} />}
        {waiting && (
          <>
            <Text style={textStyles.cardBody}>{waitingText(waiting.shot, settings)}</Text>
            <Button label="YES, ENTER IT HERE" onPress={waiting.take} variant="secondary" />
          </>
        )}
        {blocks.map((block) => (
          <Block key={fieldsIn(block.lines)[0]?.key} {...block} enter={result.enter} />
        ))}
        {shot && canLeavePlan(ledger, shot) && (
          <Button label="NOT OF THE RANGE DAY" onPress={() => leavePlan(shot.id)} variant="ghost" />
        )}
        {shot && canBeMistake(ledger, shot) && (
          <Button
            label="RECORDED BY MISTAKE"
            onPress={() =>
              // The sides that its dial was fired on are filled in: nobody has entered those.
              recordMistake(shot, goOn, isBegun(result.entries) ? () => keepFor(shot.id) : undefined)
            }
            variant="ghost"
          />
        )}
      </ResultSection>
    </Form>
  );
}

/** Nobody else knows how many were fired, but it is mostly one press: as many as last time, or a single one. */
const offeringCounts =
  ({ dopeObservations }: CalibrationLedger) =>
  (line: FormLine): FormLine => {
    // Headings and other fields pass through untouched; only the field for the number of shots
    // gets readings.
    if (typeof line === 'string' || !('key' in line) || line.key !== 'shotCount') return line;
    // The latest observation with a count decides, and one without a count is passed over. After a
    // group of 5 the buttons offer 5 and 1; after a single shot, or with no count at all, the set
    // leaves just the 1.
    const last = dopeObservations.findLast(({ group }) => group.shotCount)?.group.shotCount ?? 1;
    const readings = [...new Set([last, 1])].map((count) => ({
      label: counted(count, 'shot').toUpperCase(),
      enters: String(count),
    }));
    return { ...line, readings: () => readings };
  };

function FiredShot({ shot }: { shot: UsedSolutionShotEvent }) {
  const { rifles, loads, components, settings } = useDocument((document) => document);
  const { rifle, load } = shot.snapshot;
  // The records of today beside those in the snapshot. Either is undefined if it has been deleted
  // since.
  const now = {
    rifle: rifles.find(({ id }) => id === rifle.id),
    load: loads.find(({ id }) => id === load.id),
    components,
  };
  return <TextCard {...shotCard(shot, settings, now)} style={recordStyles.partSummary} />;
}

interface BlockProps extends EntryBlock {
  enter: ResultForm['enter'];
}

function Block({ said, ...block }: BlockProps) {
  // Where the block has something to say, its being open is itself an entry; otherwise it is only
  // a state of the screen.
  return said ? <SaidBlock {...block} said={said} /> : <AddedBlock {...block} />;
}

/** Whether somebody goes there, or has entered something. */
function useIsMeant(lines: readonly FormLine[]): boolean {
  const { guide, textOf } = useFormState();
  const fields = fieldsIn(lines);
  // The selector gives a boolean, so the block is drawn again when that answer flips and not at
  // each move of the guide between other fields.
  const isWanted = useStore(guide, ({ wanted }) => fields.some(({ key }) => key === wanted));
  return isWanted || fields.some((field) => textOf(field) !== '');
}

/** Open for as long as that is said which its button says. */
function SaidBlock({
  said: { isSo, says, takeBack },
  enter,
  addLabel = '',
  ...shown
}: BlockProps & Required<Pick<EntryBlock, 'said'>>) {
  const { guide } = useFormState();
  const isMeant = useIsMeant(shown.lines);
  const say = useEvent(() => enter(says));
  // Leading somebody to a hidden field, or a text already in one, makes the block say its entry by
  // itself. Therefore takeBack.says has to empty the fields as well: a text left behind would keep
  // isMeant true and open the block again.
  useEffect(() => {
    if (isMeant && !isSo) say();
  }, [isMeant, isSo, say]);
  // That may settle what a save has asked, and there is more to say before the next one.
  const pressing = (said: typeof says) => () => {
    guide.enter();
    enter(said);
  };
  if (!isSo) return <Button label={addLabel} onPress={pressing(says)} variant="ghost" />;
  return (
    <>
      <ShownBlock {...shown} />
      <Button label={takeBack.label} onPress={pressing(takeBack.says)} variant="ghost" />
    </>
  );
}

function AddedBlock({ addLabel, ...shown }: EntryBlock) {
  const isMeant = useIsMeant(shown.lines);
  // A block without a label for its button has nothing to press, so it starts open.
  const [isAdded, setAdded] = useState(!addLabel);
  // Setting state while rendering makes React render again at once, and the check of isAdded ends
  // that after one round. Since nothing sets it back, the block stays open when its texts are
  // emptied later.
  if (!isAdded && isMeant) setAdded(true);
  if (!isAdded && addLabel) return <Button label={addLabel} onPress={() => setAdded(true)} variant="ghost" />;
  return <ShownBlock {...shown} />;
}

function ShownBlock({ note, quiet, lines }: EntryBlock) {
  return (
    <>
      {note && <Text style={textStyles.smallMuted}>{note}</Text>}
      <FormFields lines={lines} />
      {quiet && <QuietLine texts={[quiet]} />}
    </>
  );
}
