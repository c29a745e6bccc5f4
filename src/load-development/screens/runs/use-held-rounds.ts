import { ask, isConfirmed } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { answerTo, withConfirmed } from '../../../records/called-right';
import { SOMETHING_ELSE } from '../../../records/charges/counted-as';
import type { Held, PerhapsHeld } from '../../../records/charges/held-rounds';
import type { OpenNote } from '../../../records/charges/open-notes';
import { counted } from '../../../shared/words';
import { loadedWith, type RoundCharge } from '../../model/plans/round-charge';
import type { DevelopmentBatch, DevelopmentRun } from '../../model/records/run-types';
import { withHeld } from '../../model/runs/held-charge';
import type { Places } from '../../workbench/place';
import { roundsByNow } from '../../workflow/loaded-boxes';
import { askedOfNote } from '../../workflow/run-words';
import { useWorkbench } from '../bench-context';
import { useTelling } from '../use-telling';

/** They hold what was planned. */
export const NONE_OTHERWISE: Held = { heldGrains: null, grainsOfSome: null, heldPowder: '' };

/** What the rounds of a run really hold, where that isn't what was planned. */
export function useHeldRounds(place: Places['run']) {
  const { documents, platform } = useCore();
  const { do: bench, isStoodBy, standBy, askWhatTheyHold } = useWorkbench();
  const telling = useTelling();
  const { step, run } = place;

  /** Whoever has refilled a bottle with another powder has loaded more than one box from it. */
  async function pointsHolding(held: Held, testPointId: string): Promise<string[]> {
    const rounds = step && held.heldPowder ? roundsByNow(place, step, run.results) : [];
    const own = rounds.find(({ point }) => point.id === testPointId)?.powder;
    const others = rounds.filter(({ point, powder }) => point.id !== testPointId && powder === own);
    const question = {
      title: `Do the other boxes hold ${held.heldPowder}, too?`,
      message: `The plan gives all of them ${own}.`,
      confirm: 'ALL OF THEM DO',
      cancel: 'ONLY THIS BOX',
    };
    const areAll = others.length > 0 && (await isConfirmed(platform.dialogs, question));
    return [testPointId, ...(areAll ? others.map(({ point }) => point.id) : [])];
  }

  /** False where its owner says nothing else of these rounds, or wants to type it. */
  async function sayOf(among: readonly string[], perhaps: PerhapsHeld = {}): Promise<boolean> {
    const said = await askWhatTheyHold(perhaps, among);
    if (!said) return false;
    const { held } = said;
    const [testPointId, ...others] = said.pointIds;
    const pointIds = others.length > 0 ? said.pointIds : await pointsHolding(held, testPointId!);
    return telling(bench.saveRun((stored) => withHeld(stored, pointIds, held)));
  }

  /**
   * Before a box counts as loaded: another charge or powder in its note may be what its rounds really hold, and the run keeps that then. False
   * where the owner wants to change the note. What was `typed` of the run by then answers it, too.
   */
  async function isNoteSettled(
    testPointId: string,
    note: string,
    typed: DevelopmentRun = run,
  ): Promise<boolean> {
    const isOpen = step !== null && !isStoodBy(note);
    const { doubt, held } = (isOpen && askedOfNote({ ...place, step, run: typed }, note, testPointId)) || {};
    if (!doubt || !held) return true;
    const isAnswered = documents.latest().confirmedChanges.includes(answerTo(doubt.message, note.trim()));
    return (
      isAnswered || settleNote(testPointId, { words: note, message: doubt.message, kept: doubt.kept, held })
    );
  }

  /** False where its owner wants to change the note. */
  function settleNote(
    testPointId: string,
    { words: note, message, kept, held, isLot }: OpenNote,
  ): Promise<boolean> {
    return new Promise((settle) => {
      const another = {
        label: SOMETHING_ELSE,
        async onPress() {
          const isSaid = await sayOf([testPointId], held);
          if (isSaid) standBy(note);
          settle(isSaid);
        },
      };
      const question = {
        title: 'What do these rounds hold?',
        message,
        confirm: kept ?? 'KEEP THE NOTE',
        cancel: `CHANGE THE ${isLot ? 'LOT' : 'NOTE'}`,
        another,
      };
      const stand = () => {
        standBy(note);
        documents.update(withConfirmed([answerTo(message, note.trim())]));
        settle(true);
      };
      ask(platform.dialogs, question, stand, () => settle(false));
    });
  }

  /**
   * No box has more rounds than were loaded into it: whether their owner has said what the others hold. False where nothing is to be confirmed.
   */
  function isAddedSettled(round: RoundCharge, recorded: number): Promise<boolean> {
    const held = loadedWith(round);
    return new Promise((settle) => {
      const question = {
        title: 'What do the added rounds hold?',
        message: `This box had ${counted(recorded, 'round')} with ${held}.`,
        confirm: `ALL HOLD ${held.toUpperCase()}`,
        cancel: 'DON’T CONFIRM',
        another: {
          label: SOMETHING_ELSE,
          onPress: async () => settle(await sayOf([round.point.id])),
        },
      };
      const stand = () => settle(true);
      const stop = () => settle(false);
      ask(platform.dialogs, question, stand, stop);
    });
  }

  /** Who was told to take rounds apart loads them once more, as planned. What was noted of the former ones stays as an earlier word. */
  async function loadAnew(round: RoundCharge, { id, notes, actualRoundsLoaded: rounds }: DevelopmentBatch) {
    const planned = loadedWith(round);
    const question = {
      title: `Do these rounds hold ${planned} now?`,
      message:
        'Say so once you have taken them apart and loaded them anew. Until then, they hold what you found.',
      confirm: `YES, ${planned.toUpperCase()}`,
      cancel: 'NOT YET',
      isCancelFirst: true,
    };
    if (!(await isConfirmed(platform.dialogs, question))) return;
    const isSaid = await telling(
      bench.saveRun((stored) => withHeld(stored, [round.point.id], NONE_OTHERWISE)),
    );
    if (isSaid && rounds !== null && notes !== '') await telling(bench.confirmBatch(id, rounds, ''));
  }

  return { isNoteSettled, isAddedSettled, settleNote, loadAnew, sayOf };
}
