import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { ask, isConfirmed } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { withLot } from '../../../records/charges/names/words-of-name';
import type { OpenNote } from '../../../records/charges/open-notes';
import { localTimeText } from '../../../shared/times';
import { counted, inWords } from '../../../shared/words';
import { FormInput } from '../../../ui/form/FormInput';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { chargeLine, type RoundCharge, unloadedText } from '../../model/plans/round-charge';
import type {
  DevelopmentBatch,
  DevelopmentBatchAllocation,
  DevelopmentPointResult,
} from '../../model/records/run-types';
import { otherConfirmations } from '../../model/runs/batch-versions';
import { heldInstead, roundsAsHeld } from '../../model/runs/held-charge';
import { roundsLeft, type SaidOfBox, staysEmpty } from '../../model/runs/reload-batches';
import { batchText, readRounds } from '../../run-editor/batch-draft';
import { isBoxUnconfirmed } from '../../run-editor/draft';
import { batchField } from '../../run-editor/fields';
import { withCharges } from '../../workflow/box-questions';
import { useIsLocked } from '../bench-context';
import { usePointName } from '../point-name';
import { AskedOfTyped } from './AskedOfTyped';
import { ListedPart } from './ListedPart';
import { useRunContent, useRunEditor } from './run-context';

const RESET = {
  title: 'Reset these inputs?',
  message:
    'Only unconfirmed text on this screen will be reset to the saved batch. No saved record will change.',
  confirm: 'RESET INPUTS',
  cancel: 'KEEP EDITING',
  isDestructive: true,
};

/** Whoever finds the very box that a later run counts would count its rounds twice. */
const loadedAnew = (fired: number) => ({
  title: 'Loaded anew?',
  message: `The rounds that were in this box count for a later run by now. Confirm here only what you have loaded since${fired > 0 ? `, and add the ${fired} that this run has shot` : ''}.`,
  confirm: 'YES, LOADED ANEW',
  cancel: 'DON’T CONFIRM',
});

/** The record says what was loaded, also when nothing of it is there any more. */
const NONE_LEFT = {
  title: 'Are all of these rounds fired or taken apart?',
  message: 'The record goes on to say what was loaded.',
  confirm: 'NONE ARE LEFT',
  cancel: 'SOME ARE LEFT',
  isCancelFirst: true,
};

/** Whoever notes something at an empty box has filled it again, or hasn't. */
const FILLED_ANEW = {
  title: 'Is this box full again?',
  message: 'By its record, nothing is left of what was in there.',
  confirm: 'NO, STILL EMPTY',
  cancel: 'DON’T CONFIRM',
};

const neverLoaded = (rounds: number) => ({
  title: 'Was this box never loaded?',
  message: `The record says that it was loaded with ${counted(rounds, 'round')}. If these are fired or taken apart by now, press NO ROUNDS LEFT.`,
  confirm: 'IT NEVER WAS',
  cancel: 'DON’T CONFIRM',
});

const twinNote = (code: string, twins: readonly string[]) =>
  `Write on this box what it holds: another one with the code ${code} holds ${twins.join(', or ')}.`;

/** The bench says that a box was loaded, and the range what became of it. */
function stateOfBox(
  batch: DevelopmentBatch,
  result: DevelopmentPointResult | undefined,
  isTaken: boolean,
): string {
  const left = roundsLeft(batch, result);
  if (isTaken && left === 0) return 'TAKEN OVER BY A LATER RUN';
  if (batch.takenApart) return 'NO ROUNDS LEFT';
  if (batch.status !== 'loaded' || left === batch.actualRoundsLoaded) return inWords(batch.status);
  return left === 0 ? 'ALL SHOT' : `${left} LEFT`;
}

/** What is typed at a box. */
export interface LoadedRounds {
  rounds: number | null;
  notes: string;
  /** Of their powder, where it is another one than planned. */
  lot?: string;
}

interface BatchPartProps {
  batch: DevelopmentBatch;
  /** What stands on the box. */
  code: string;
  /** Its rounds count for another run by now. */
  isTaken: boolean;
  /** Its rounds may lie in a former box: that is asked, and false where nothing was confirmed. */
  confirmFormer: ((loaded: LoadedRounds) => Promise<boolean>) | undefined;
  /** Asks whether its rounds hold what a new note says of their charge; false where the note is to be changed. */
  isNoteSettled: (note: string) => Promise<boolean>;
  /** Asks what its rounds hold beyond those that were recorded; false where that stays open. */
  isAddedSettled: (round: RoundCharge, recorded: number) => Promise<boolean>;
  /** What other boxes hold that bear its code. */
  twins: readonly string[];
  allocation: DevelopmentBatchAllocation | undefined;
  /** Of the test point that the rounds are for. */
  result: DevelopmentPointResult | undefined;
  /** From 1. */
  place: number;
  /** What its rounds get. */
  round: RoundCharge | undefined;
  /** What they are, as it is written on their box. */
  onBox: string;
  /** Of its powder, as the plan names it. */
  plannedLot: string;
  /** Which bullet that is; empty where the test may have another one. */
  bullet: string;
  /** The lengths that follow from what the step varies; empty where nothing does. */
  seated: string;
  /** What the limits that hold by now have against that. */
  overruled: string;
  /** What was noted of its rounds, and may mean too much by now. */
  openNote: OpenNote | undefined;
  onSettleNote: (note: OpenNote) => void;
  isOpen: boolean;
  onToggle: () => void;
  onConfirmed: () => void;
  onLoadedAnew: (round: RoundCharge) => void;
}

/** The box of rounds for one test point. */
export function BatchPart(props: BatchPartProps) {
  const {
    batch,
    code,
    isTaken,
    confirmFormer,
    isNoteSettled,
    isAddedSettled,
    twins,
    allocation,
    result,
    place,
    round,
    onBox,
    plannedLot,
    bullet,
    seated,
    overruled,
    openNote,
    onSettleNote,
    isOpen,
    onToggle,
    onConfirmed,
    onLoadedAnew,
  } = props;
  const { id, batchCode, testPointLabel, intendedRounds, actualRoundsLoaded } = batch;
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  const nameOf = usePointName();
  const editor = useRunEditor();
  const isConfirming = useStore(editor, ({ confirming }) => confirming.includes(id));
  const problem = useStore(editor, ({ batchProblems }) => batchProblems[id]);
  const isTouched = useRunContent((content) => isBoxUnconfirmed(content, batch));
  const isCounted = useRunContent(
    ({ batchDraft }) => readRounds(batchDraft.controls.counts[id] ?? '') !== null,
  );
  const lot = useRunContent(({ batchDraft }) => batchText(batchDraft, id, 'powderLot'));
  const [countField, notesField] = useMemo(
    () =>
      [
        batchField(id, 'actualRoundsLoaded', {
          label: 'Actual rounds loaded',
          fullName: `Batch ${place}, actual rounds loaded`,
          keyboard: 'digits',
        }),
        batchField(id, 'notes', {
          label: 'Loading notes / actual variance',
          fullName: `Batch ${place}, loading notes`,
          // What two phones have written there stands in lines of its own.
          multiline: true,
        }),
      ] as const,
    [id, place],
  );
  // Once it is saved, it stands beside the charge.
  const isNewLot = lot.trim() !== (batch.powderLot ?? '');
  const otherLot = isNewLot && lot.trim() ? withLot('powder', lot.trim()) : '';
  const lotField = useMemo(
    () =>
      batchField(id, 'powderLot', {
        label: plannedLot ? `Powder lot, if not “${plannedLot}”` : 'Powder lot of this box',
        fullName: `Batch ${place}, other powder lot`,
      }),
    [id, place, plannedLot],
  );

  const isPowdered = lot !== '' || !round || unloadedText(round) === '';
  /** Boxes of two tins lie side by side. */
  const isOfPlannedLot = isPowdered && plannedLot !== '' && lot.trim() === '' && !result?.heldPowder;
  const lotOnBox = otherLot || (isOfPlannedLot && withLot('powder', plannedLot));
  const left = roundsLeft(batch, result);
  const toSettle = left > 0 ? openNote : undefined;
  const isOtherwise = !!round && !!result && !result.actualShotsFired && heldInstead(result, round) !== null;

  async function empty() {
    if (await isConfirmed(dialogs, NONE_LEFT)) await editor.confirmBatch(id, 'none left');
  }

  async function confirm() {
    const { counts, notes } = editor.getState().content.batchDraft.controls;
    const loaded = { rounds: readRounds(counts[id] ?? ''), notes: notes[id] ?? '', lot };
    if (!(await isNoteSettled(loaded.notes))) return;
    if (confirmFormer) {
      if (await confirmFormer(loaded)) onConfirmed();
      return;
    }
    const isMore = (loaded.rounds ?? 0) > (actualRoundsLoaded ?? 0);
    const fired = result?.actualShotsFired ?? 0;
    if (isTaken && isMore && !(await isConfirmed(dialogs, loadedAnew(fired)))) return;
    const isOpen = loaded.rounds !== null && staysEmpty(batch, result, loaded.rounds);
    const isAdded = isMore && !isTaken && !isOpen && left > 0 && !result?.grainsOfSome && isPowdered;
    if (isAdded && round && !(await isAddedSettled(round, actualRoundsLoaded!))) return;
    const said = isOpen ? await saidOfEmpty(loaded.rounds!) : undefined;
    if (said === null) return;
    await editor.confirmBatch(id, said);
    if (!editor.getState().batchProblems[id]) onConfirmed();
  }

  /** Null where its owner confirms nothing. */
  const saidOfEmpty = (rounds: number) =>
    new Promise<SaidOfBox | null>((answer) => {
      const label = `YES, WITH ${counted(rounds, 'round').toUpperCase()}`;
      const another = { label, onPress: () => answer('filled anew') };
      const stop = () => answer(null);
      ask(dialogs, { ...FILLED_ANEW, another }, () => answer('none left'), stop);
    });

  /** Whoever types 0 over what was loaded may mean that none are left. */
  function press() {
    const typed = readRounds(editor.getState().content.batchDraft.controls.counts[id] ?? '');
    if (typed !== 0 || !actualRoundsLoaded) {
      void confirm();
      return;
    }
    const another = { label: 'NO ROUNDS LEFT', onPress: () => void editor.confirmBatch(id, 'none left') };
    ask(dialogs, { ...neverLoaded(actualRoundsLoaded), another }, () => void confirm());
  }

  const label = isConfirming
    ? 'CONFIRMING BATCH…'
    : withCharges(
        actualRoundsLoaded === null ? 'CONFIRM ACTUAL BATCH' : 'APPEND LATEST BATCH CONFIRMATION',
        roundsAsHeld(round ? [round] : [], result ? [result] : []),
      );
  const askedOfTyped = result && <AskedOfTyped isBesideNotes={isOpen} result={result} />;
  return (
    <ListedPart
      isOpen={isOpen}
      notice={!isOpen && askedOfTyped}
      onToggle={onToggle}
      summary={`${overruled || toSettle ? 'CHECK ITS CHARGE · ' : ''}${isTouched ? 'TYPED, NOT CONFIRMED · ' : ''}Planned ${intendedRounds} · allocated ${allocation?.plannedRoundCount ?? 'missing'} · actual ${actualRoundsLoaded ?? 'not confirmed'} · ${otherLot && `${otherLot} · `}${stateOfBox(batch, result, isTaken)}`}
      title={`POINT ${place} · ${result ? nameOf(result) : testPointLabel}`}
    >
      {round && <Text style={common.subheading}>{`POWDER · ${chargeLine(round)}`}</Text>}
      {seated !== '' && <Text style={common.text}>{`Seated to: ${seated}`}</Text>}
      {overruled !== '' && <LdNotice warning>{overruled}</LdNotice>}
      {toSettle && (
        <>
          <LdNotice warning>{toSettle.message}</LdNotice>
          <LdButton
            compact
            disabled={isLocked || isConfirming}
            label="SAY WHAT THEY HOLD"
            onPress={() => onSettleNote(toSettle)}
          />
        </>
      )}
      <Text style={common.text}>
        {`On the box: ${[onBox, lotOnBox, bullet, code].filter(Boolean).join(' · ')}`}
      </Text>
      {twins.length > 0 && <LdNotice warning>{twinNote(batchCode, twins)}</LdNotice>}
      <FormInput field={countField} />
      {isPowdered && <FormInput field={lotField} />}
      <FormInput field={notesField} />
      {askedOfTyped}
      <LdButton disabled={isLocked || isConfirming || !isCounted} label={label} onPress={press} primary />
      {isOtherwise && (
        <LdButton
          compact
          disabled={isLocked || isConfirming}
          label="LOADED ANEW, AS PLANNED"
          onPress={() => onLoadedAnew(round)}
        />
      )}
      {left > 0 && (
        <LdButton
          compact
          disabled={isLocked || isConfirming}
          label="NO ROUNDS LEFT"
          onPress={() => void empty()}
        />
      )}
      {batch.takenApart && (
        <LdButton
          compact
          disabled={isLocked || isConfirming}
          label="SOME ARE LEFT"
          onPress={() => void editor.confirmBatch(id, 'some left')}
        />
      )}
      {problem && (
        <View aria-live="polite">
          <Text style={common.warning}>{problem}</Text>
        </View>
      )}
      {isTouched && (
        <LdButton
          compact
          disabled={isLocked}
          label="RESET UNSAVED BATCH INPUTS"
          onPress={() => ask(dialogs, RESET, () => editor.resetBatch(id))}
        />
      )}
      {otherConfirmations(batch).map(({ id, actualRoundsLoaded, notes, loadedAt }) => {
        const when = loadedAt < batch.loadedAt! ? 'Earlier' : 'Also confirmed';
        const texts = [`${when}: ${actualRoundsLoaded}`, notes, localTimeText(loadedAt)];
        return <QuietLine key={id} onStrong texts={texts.filter(Boolean)} />;
      })}
    </ListedPart>
  );
}
