import { AS_IT_IS_NOW } from '../../../reloading/batch/recipe-then';
import type { Answer } from './answers';
import type { Desk } from './desk';
import { AND_USE, AS_NEW, AS_ONE, DELETED_MEANWHILE, DOUBT, OVERTAKEN, WORDS } from './form-words';
import { inRounds, nameOf } from './ledger';
import type { Typing } from './typing';
import { giveUp, type Work } from './work';

/** What is measured of single rounds. */
const OF_ROUND = ['coal', 'caseLength'];

const ASKS_OF_CHARGE = /^[\d.]+\sgr (was|is) /;

/** How the person saves a form, with all that the app asks in it until then. */
export function createSaving(
  { chance, ledger, phone, tell, savedAs, drop, book }: Desk,
  { type }: Typing,
  answer: Answer,
) {
  /** The form of a load waits until its rifle is back. */
  async function restoreRifleOf({ kind, owner }: Pick<Work, 'kind' | 'owner'>): Promise<void> {
    const rifle = ledger.get(owner);
    if (kind !== 'load' || !rifle || rifle.state === 'active') return;
    await phone().press(`RESTORE ${nameOf(rifle).toUpperCase()}`);
    ledger.write({ ...rifle, state: 'active' });
    ledger.bringBack(owner);
  }

  /** The load has another recipe than when they began to write down its rounds. */
  async function settleRecipe(work: Work): Promise<void> {
    // Rounds of an earlier day may have what their load had then.
    if (phone().sees(AS_IT_IS_NOW)) await phone().press(AS_IT_IS_NOW);
    if (!phone().sees('KEEP MINE')) return;
    const takesNew = phone().sees('TAKE THE NEW') && chance(0.5);
    tell(takesNew ? 'takes the new recipe' : 'keeps the recipe');
    await phone().press(takesNew ? 'TAKE THE NEW' : 'KEEP MINE');
    if (!takesNew) return;
    giveUp(work, ['charge']);
    work.emptied = undefined;
    work.found = { ...work.found, ...inRounds(ledger.get(work.owner)!) };
  }

  /** Says which values are right where the other phone has changed what the form still has otherwise. False: nothing is asked. */
  async function compare(work: Work): Promise<boolean> {
    const [, now, here] = OVERTAKEN.exec(phone().textLike(OVERTAKEN) ?? '') ?? [];
    if (now === undefined || here === undefined) return false;
    const seen = Object.entries({ ...work.found, ...work.typed });
    // "Make 10016." tells of no 100 m.
    const isIn = (text: string) => new RegExp(`(?<!\\w)${text.replace(/\W/g, '\\$&')}(?!\\w)`).test(here);
    const told = seen.filter(([, text]) => text && isIn(text));
    const asOne = AS_ONE[work.kind] ?? [];
    const isOne = told.some(([key]) => asOne.includes(key));
    const asked = isOne ? seen.filter(([key]) => asOne.includes(key)) : told;
    const isKept = asked.some(([key]) => key in work.typed) && chance(0.7);
    const label = isKept ? `KEEP ${here}` : now === 'nothing' ? 'LEAVE IT EMPTY' : `CHANGE TO ${now}`;
    tell(label);
    const others = Object.entries(work.typed).filter(([key]) => !asked.some((each) => each[0] === key));
    work.typed = Object.fromEntries([...others, ...(isKept ? asked : [])]);
    await phone().press(label);
    return true;
  }

  /** Whether something else is in use than the stored record: that, or what is made out of it, takes its place only where that was pressed. */
  function isOtherUsed({ kind, owner, madeOf, ...work }: Work): boolean {
    const { rifle, load } = ledger.pair();
    const id = work.id ?? madeOf;
    if (kind === 'rifle' || !rifle) return rifle !== '' && rifle !== id;
    return load ? load !== id : rifle !== owner;
  }

  const isAsked = () => phone().sees(DOUBT) || phone().reads(OVERTAKEN);

  /** Answers one thing that the form asks beneath a field. With the last answer, the save goes on by itself. */
  async function answerField(work: Work): Promise<void> {
    work.isChargeAsked ||= phone().reads(ASKS_OF_CHARGE);
    if (!(await compare(work))) await phone().press(DOUBT);
    await answer(work);
  }

  /** Thinks better of it: nothing of the form is kept, whatever they have answered there. False: they go on after all. */
  async function cancel(work: Work): Promise<boolean> {
    tell('presses CANCEL');
    await phone().press('CANCEL');
    const isGivenUp = await answer(work);
    if (isGivenUp) drop(work);
    // By CANCEL, the save that asked is over.
    else work.isToSave = true;
    return isGivenUp;
  }

  /** `meanwhile` happens while the first question stands open. */
  async function save(
    work: Work,
    button: string | RegExp = WORDS[work.kind].save,
    meanwhile?: () => Promise<void>,
  ): Promise<void> {
    await restoreRifleOf(work);
    tell(`saves the ${work.kind}`);
    // What is said of the saved rounds may have been put right since they began.
    const saved = savedAs(work.sheet);
    if (saved) work.found = { ...work.found, ...inRounds(saved) };
    // A round of which they typed nothing is one of the batch that was there before.
    const isRoundTyped = OF_ROUND.some((key) => key in work.typed);
    if (work.id === null && phone().reads('PER-ROUND VALUES') && !isRoundTyped) giveUp(work, OF_ROUND);
    const wantsUse = chance(0.5);
    let takesUse = false;
    async function pressSave(): Promise<void> {
      work.isToSave = false;
      await settleRecipe(work);
      // What was begun over a stored record may be a new one by now.
      const plain = phone().sees(button) ? button : WORDS[work.kind].save;
      const mayKeepUse = phone().sees(AND_USE);
      const isChoice = mayKeepUse && plain === WORDS[work.kind].save;
      // What is made of a former barrel's load offers no use until they have said that it is for the present one: by then it is saved.
      const made = ledger.get(work.madeOf ?? '');
      const isOfFormer = work.kind === 'load' && made !== undefined && !ledger.fits(made);
      if (isChoice || !isOfFormer) takesUse = isChoice ? wantsUse : !mayKeepUse;
      if (isChoice) tell(wantsUse ? 'to use it' : 'only');
      await phone().press(isChoice && wantsUse ? AND_USE : plain);
      if (phone().question()) await meanwhile?.();
      meanwhile = undefined;
      await answer(work);
    }
    /** False: they have given it up. */
    async function press(): Promise<boolean> {
      await pressSave();
      while (isAsked() || work.toEnter || work.isToSave) {
        const mayCancel = work.id && work.isGuarded && isAsked() && phone().sees('CANCEL');
        if (mayCancel && chance(0.2) && (await cancel(work))) return false;
        const { toEnter, isToSave } = work;
        work.toEnter = undefined;
        if (toEnter || isToSave) {
          if (toEnter && chance(0.5)) await type(work, toEnter);
          await pressSave();
        } else await answerField(work);
      }
      return true;
    }
    if (!meanwhile && chance(0.1)) {
      tell('while the storage is full');
      phone().fillStorage(true);
      const isKept = await press();
      phone().fillStorage(false);
      if (!isKept) return;
    }
    if (!(await press())) return;
    if (chance(0.2) && phone().sees(WORDS[work.kind].save)) await pressSave();
    if (phone().reads(DELETED_MEANWHILE)) {
      tell('of what was deleted meanwhile');
      await phone().press(AS_NEW);
      await answer(work);
      work.id = null;
      takesUse = false;
    }
    await book(work, takesUse || !isOtherUsed(work));
  }

  return { restoreRifleOf, compare, answerField, save, isOtherUsed };
}
