import { join } from 'node:path';
import type { LocalServer } from '../../../local-server/server';
import type { World } from '../../account/record-sync/testing/world';
import { reloadBatchDisplayNumber } from '../../reloading/batch/create-batch';
import { createBookkeeping } from './bookkeeping';
import {
  AND_USE,
  AS_NEW,
  AS_ONE,
  BY_HAND,
  DOUBT,
  FOR_THIS_BARREL,
  fieldOf,
  OVERTAKEN,
  PUBLISHED,
  SAME,
  typedKeys,
  WORDS,
} from './form-words';
import { createLedger, type Entry, type FormKind, inRounds, nameOf, type Texts } from './ledger';
import { phoneInHand } from './phone-in-hand';
import { beginAnswer, giveUp, type Work } from './work';

const OWNER = { 'Email address': 'owner@example.com', Password: 'a long enough phrase' };

const LONGEST_WAIT_MS = 60_000;

/** What holds only for the cartridge that it was found out with. */
const OF_CARTRIDGE = ['charge', 'velocity', 'brass'];

/** What is measured of single rounds. */
const OF_ROUND = ['coal', 'caseLength'];

/** What may only have been true of the stored record, and how the question about it calls that. */
const TOLD_OF_FORMER: readonly (readonly [key: string, told: string])[] = [
  ['velocity', 'a muzzle velocity of'],
  ['zero', 'a zero of'],
  ['partNumber', 'the part number'],
  ['makeModel', 'the make and model'],
  ['notes', 'the notes “'],
  ['notes', 'what the app has noted there'],
  ['notes', 'Batch notes: '],
  ['category', 'the type “'],
  ['make', 'the make “'],
  ['model', 'the model “'],
  ['scope', 'the scope “'],
  ['powder', 'the powder “'],
  ['primer', 'the primer “'],
  ['brass', 'the brass “'],
  ['barrel', 'a barrel of '],
  ['twist', 'a twist of '],
  ['coal', 'COAL (mm): '],
  ['caseLength', 'Case length (mm): '],
];
const askedOfNew = (message = ''): string[] =>
  TOLD_OF_FORMER.flatMap(([key, told]) => (message.includes(told) ? key : []));

/** Text with a name in it, whose points are no more than that: "rifle 1." isn't "rifle 12.". */
export const saying = (before: string, name: string, after = ''): RegExp =>
  new RegExp(`^${before}${name.replaceAll('.', '\\.')}${after}`);

/** The end of a batch's number, by which its form is known again. */
export const sheetOf = (id: string) => reloadBatchDisplayNumber('', id).replace('UNDATED-', '');

const DELETED_MEANWHILE = / was deleted for good while /;
const ASKS_OF_CHARGE = /^[\d.]+\sgr (was|is) /;
const ASKS_WHETHER_IT_HOLDS = /^(Measured with|Worked up for) /;

/** What somebody with two phones can do at their screens, and how they answer what they are asked. */
export function createPerson({ pick, chance }: World, server: LocalServer, folder: string) {
  const ledger = createLedger();
  const story: string[] = [];
  const buyPhone = (name: string) => ({
    ...phoneInHand(server, join(folder, name)),
    name,
    /** What was begun in its forms and not saved. */
    works: [] as Work[],
  });
  const phones = [buyPhone('A')];
  let phone = phones[0]!;
  const tell = (what: string) => void story.push(`${phone.name}: ${what}`);

  const isOn = (kind: FormKind) => phone.isOn(WORDS[kind].page);
  const inUse = (kind: FormKind) =>
    ledger.entries().filter((entry) => entry.kind === kind && entry.state === 'active');
  const barrelOf = ({ owner }: Work) => ledger.get(owner)?.texts.caliber;
  const drop = (...works: Work[]) => {
    phone.works = phone.works.filter((other) => !works.includes(other));
  };
  const books = createBookkeeping(
    ledger,
    () => phone,
    () => phones.flatMap(({ works }) => works),
  );
  const { check } = books;
  /** What was saved is no longer begun. */
  function book(work: Work, isUsed: boolean): Promise<void> {
    drop(work);
    return books.write(work, isUsed);
  }
  /** The form shows something else by now. The next one that is typed there has nothing of these. */
  function layAside(kind: FormKind): void {
    for (const work of phone.works) if (work.kind === kind && !work.isGuarded) work.isAside = true;
  }
  /** This is what the form shows from now on. */
  function takeUp(work: Work): void {
    drop(work);
    layAside(work.kind);
    work.isAside = false;
    phone.works = [...phone.works, work];
  }
  const textsIn = (kind: FormKind): Texts =>
    Object.fromEntries(typedKeys(kind).map((key) => [key, phone.textIn(fieldOf(kind, key)) ?? '']));
  /** The number of the batch whose form is open. */
  const sheetInHand = () => phone.textLike(/(?<=^[A-Z ]+ · (\d{8}|UNDATED)-)\w+$/);

  /** The load of which the batch on the screen is. Its charge tells it from a namesake. */
  function loadOnForm(): string {
    const isRead = (entry: Entry, after?: string) => phone.reads(saying('Load: ', nameOf(entry), after));
    const loads = ledger.entries().filter((entry) => entry.kind === 'load' && isRead(entry));
    const told = loads.find((entry) => isRead(entry, `.*\\b${entry.texts.charge}\\sgr`));
    const { load } = ledger.pair();
    return (told ?? loads.find(({ id }) => id === load) ?? loads[0])?.id ?? load;
  }
  const savedAs = (sheet?: string) =>
    ledger.entries().find(({ kind, id }) => kind === 'reloadBatch' && sheet === sheetOf(id));
  /** What they see in a form, and know of a batch's rounds beside it. */
  function seenIn(kind: FormKind, owner: string): Texts {
    const stored = savedAs(sheetInHand());
    const load = kind === 'reloadBatch' && ledger.get(owner);
    return { ...(stored ? stored.texts : load && inRounds(load)), ...textsIn(kind) };
  }

  /** Answers what is asked. False: the person stays with what they were at. */
  async function answer(work?: Work): Promise<boolean> {
    let isForNow = false;
    for (let asked = phone.question(); asked; asked = phone.question()) {
      // A tool and its settings share a page: who gives one up says which.
      const guarded = work ?? phone.works.find(({ kind, isGuarded }) => isGuarded && isOn(kind));
      if (asked.title === 'Change it, or add a new one?') {
        await phone.answer(work?.id === null ? 'ADD A NEW ONE' : 'CHANGE IT');
      } else if (asked.title === 'What is in the new rounds?') {
        const { label } = pick(asked.buttons!)!;
        tell(label);
        if (work) work.ofLoad = label === 'WHAT THE LOAD SAYS' ? inRounds(ledger.get(work.owner)!) : {};
        await phone.answer(label);
      } else if (asked.title === 'The same bullet?') {
        await phone.answer(work?.id === null ? 'ANOTHER BULLET' : 'SAME BULLET');
        // In a load's form, the part has its new name from then on, whatever becomes of the rest.
        const [, former, bullet] = /with “(.+?)”\. If “(.+?)” is/.exec(asked.message ?? '') ?? [];
        if (work?.kind === 'load' && work.id && former && bullet) books.renamePart(former, bullet);
      } else if (
        asked.title === 'The same for the new one?' ||
        (work && ASKS_WHETHER_IT_HOLDS.test(asked.title))
      ) {
        // Without its type, no tool can be saved.
        const isKept = chance(0.5) || asked.message?.includes('the type “') === true;
        const label = asked.buttons!.at(isKept ? 1 : 0)!.label;
        tell(label);
        await phone.answer(label);
        // What else is asked of a new record has nothing to do with the barrel that it was said to be for.
        const isOfBarrel = isForNow && asked.title !== 'The same for the new one?';
        const isOfCartridge = isOfBarrel || asked.title.startsWith('Worked up for');
        if (work) beginAnswer(work, asked.title);
        if (work) work.isOfToday = !isKept && asked.message?.includes('Date loaded: ');
        if (work && !isKept) {
          const givenUp = giveUp(work, isOfCartridge ? OF_CARTRIDGE : askedOfNew(asked.message));
          if (isOfBarrel) work.toEnter = givenUp;
        } else if (work && isOfBarrel) {
          // What stood there before they typed was never in question.
          giveUp(
            work,
            OF_CARTRIDGE.filter((key) => !(key in work.typed)),
          );
        }
      } else if (asked.title === 'For which cartridge?') {
        isForNow = chance(0.5);
        const label = asked.buttons!.at(isForNow ? -2 : -1)!.label;
        tell(label);
        await phone.answer(label);
        if (work) {
          work.isBarrelSaid = true;
          if (isForNow) {
            work.barrel = barrelOf(work);
            const areTheyAsked = ASKS_WHETHER_IT_HOLDS.test(phone.question()?.title ?? '');
            if (!areTheyAsked) work.toEnter = giveUp(work, OF_CARTRIDGE);
          }
        }
      } else if (asked.title === 'Was this rifle changed?') {
        const { label } = pick(asked.buttons!.filter(({ look }) => look !== 'cancel'))!;
        tell(label);
        if (work) work.isRenamed = label !== 'IT WAS CHANGED';
        await phone.answer(label);
      } else if (['Was this load changed?', 'What is in these rounds?'].includes(asked.title)) {
        const [wasChanged, ...others] = asked.buttons!.filter(({ look }) => look !== 'cancel');
        const { label } = pick([wasChanged!, ...others])!;
        tell(label);
        if (guarded) guarded.wasWrong = label !== wasChanged?.label;
        await phone.answer(label);
      } else if (asked.title === 'For which barrel?') {
        const areLoadsBack = chance(0.5);
        const { label } = asked.buttons!.at(areLoadsBack ? -1 : -2)!;
        tell(`${asked.title} ${label}`);
        if (work) work.areLoadsBack = areLoadsBack;
        await phone.answer(label);
      } else if (asked.title === 'Save your changes?' || asked.title === 'Discard unsaved changes?') {
        const label = pick(asked.buttons!)!.label;
        tell(`${asked.title} ${label}`);
        await phone.answer(label);
        if (label === 'KEEP EDITING') return false;
        if (!guarded) continue;
        if (label === 'DISCARD CHANGES') drop(guarded);
        else {
          await answer(guarded);
          const isAsked = phone.sees(DOUBT) && isOn(guarded.kind);
          if (isAsked || guarded.toEnter || phone.reads(DELETED_MEANWHILE)) {
            // The form is still there, and asks beneath a field, or tells what has become of its record.
            await save(guarded);
            return false;
          }
          await book(guarded, false);
        }
      } else {
        const label = asked.buttons?.at(-1)?.label ?? '';
        tell(`${asked.title} ${label}`);
        await phone.answer(label);
      }
    }
    return true;
  }

  /** Goes on only where the app lets the person go. */
  async function follow(...names: (string | RegExp)[]): Promise<boolean> {
    for (const name of names) {
      await phone.press(name);
      if (!(await answer())) return false;
    }
    return true;
  }

  const toWorkspace = async () =>
    phone.sees('record-type-cabinet') || (await follow('Open app menu', 'MY WORKSPACE'));
  const toPage = async (page: string) => (await toWorkspace()) && (await follow(`record-type-${page}`));

  /** Fills in the fields, as far as they have no text of the person's own yet or they think of another one. */
  async function type(work: Work, texts: Texts): Promise<void> {
    const { kind, isGuarded } = work;
    if (kind === 'rifle' && !phone.sees('rifle-name')) await phone.press(BY_HAND);
    for (const [key, text] of Object.entries(texts)) await phone.type(fieldOf(kind, key), text);
    work.typed = { ...work.typed, ...texts };
    if (!isGuarded) work.barrel ??= barrelOf(work);
    // One form holds one stored record: what was begun there before is part of this now, or gone.
    const before = phone.works.filter(
      (other) => isGuarded && other.isGuarded && other.kind === kind && other.sheet === work.sheet,
    );
    work.barrel ??= before.find(({ barrel }) => barrel)?.barrel;
    work.madeOf ??= before.find(({ madeOf }) => madeOf)?.madeOf ?? work.id ?? undefined;
    // What stood there tells it of a form that was still open.
    if (isGuarded)
      work.madeOf ??= ledger
        .entries()
        .find((stored) => stored.kind === kind && nameOf(stored) === nameOf({ texts: work.found }))?.id;
    drop(...before);
    takeUp(work);
    tell(`types ${Object.values(texts).join(', ')}`);
  }

  /** The form of a load waits until its rifle is back. */
  async function restoreRifleOf({ kind, owner }: Pick<Work, 'kind' | 'owner'>): Promise<void> {
    const rifle = ledger.get(owner);
    if (kind !== 'load' || !rifle || rifle.state === 'active') return;
    await phone.press(`RESTORE ${nameOf(rifle).toUpperCase()}`);
    ledger.write({ ...rifle, state: 'active' });
    ledger.bringBack(owner);
  }

  /** The load has another recipe than when they began to write down its rounds. */
  async function settleRecipe(work: Work): Promise<void> {
    if (!phone.sees('KEEP MINE')) return;
    const takesNew = phone.sees('TAKE THE NEW') && chance(0.5);
    tell(takesNew ? 'takes the new recipe' : 'keeps the recipe');
    await phone.press(takesNew ? 'TAKE THE NEW' : 'KEEP MINE');
    if (!takesNew) return;
    giveUp(work, ['charge']);
    work.emptied = undefined;
    work.found = { ...work.found, ...inRounds(ledger.get(work.owner)!) };
  }

  /** Says which values are right where the other phone has changed what the form still has otherwise. False: nothing is asked. */
  async function compare(work: Work): Promise<boolean> {
    const [, now, here] = OVERTAKEN.exec(phone.textLike(OVERTAKEN) ?? '') ?? [];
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
    await phone.press(label);
    return true;
  }

  /** Whether something else is in use than the stored record: that, or what is made out of it, takes its place only where that was pressed. */
  function isOtherUsed({ kind, owner, madeOf, ...work }: Work): boolean {
    const { rifle, load } = ledger.pair();
    const id = work.id ?? madeOf;
    if (kind === 'rifle' || !rifle) return rifle !== '' && rifle !== id;
    return load ? load !== id : rifle !== owner;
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
    if (work.id === null && phone.reads('PER-ROUND VALUES') && !isRoundTyped) giveUp(work, OF_ROUND);
    const wantsUse = chance(0.5);
    let takesUse = false;
    async function pressSave(): Promise<void> {
      await settleRecipe(work);
      // What was begun over a stored record may be a new one by now.
      const plain = phone.sees(button) ? button : WORDS[work.kind].save;
      const mayKeepUse = phone.sees(AND_USE);
      const isChoice = mayKeepUse && plain === WORDS[work.kind].save;
      takesUse = isChoice ? wantsUse : !mayKeepUse;
      if (isChoice) tell(wantsUse ? 'to use it' : 'only');
      await phone.press(isChoice && wantsUse ? AND_USE : plain);
      if (phone.question()) await meanwhile?.();
      meanwhile = undefined;
      await answer(work);
    }
    async function press(): Promise<void> {
      await pressSave();
      while (phone.sees(DOUBT) || phone.reads(OVERTAKEN) || work.toEnter) {
        const { toEnter } = work;
        work.toEnter = undefined;
        if (toEnter) {
          if (chance(0.5)) await type(work, toEnter);
          await pressSave();
        } else {
          // With the last answer, the save goes on by itself.
          work.isChargeAsked ||= phone.reads(ASKS_OF_CHARGE);
          if (!(await compare(work))) await phone.press(DOUBT);
          await answer(work);
        }
      }
    }
    if (!meanwhile && chance(0.1)) {
      tell('while the storage is full');
      phone.fillStorage(true);
      await press();
      phone.fillStorage(false);
    }
    await press();
    if (chance(0.2) && phone.sees(WORDS[work.kind].save)) await pressSave();
    if (phone.reads(DELETED_MEANWHILE)) {
      tell('of what was deleted meanwhile');
      await phone.press(AS_NEW);
      await answer(work);
      work.id = null;
      takesUse = false;
    }
    await book(work, takesUse || !isOtherUsed(work));
  }

  /** Says of the load in the form that it fits its rifle after all. */
  async function claim(work: Work): Promise<void> {
    tell('says that it is for this barrel');
    await phone.press(FOR_THIS_BARREL);
    work.barrel = barrelOf(work);
  }

  /** Waits for what takes the app time, and then for what takes a busy machine long. */
  async function until(what: string, isSo: () => boolean | Promise<boolean>): Promise<void> {
    const began = performance.now();
    for (let tries = 0; tries < 100 || performance.now() - began < LONGEST_WAIT_MS; tries += 1) {
      if (await isSo()) return;
      await phone.pass(tries < 50 || tries >= 100 ? 10 : 1000, 10);
    }
    throw new Error(`${what} never comes. On the screen: ${phone.screenText()}`);
  }

  /** Lets the app fill in a form, and tells which fields it did. */
  async function fillIn(kind: FormKind, choose: () => Promise<void>): Promise<Texts> {
    const before = textsIn(kind);
    await choose();
    const filled = Object.entries(textsIn(kind)).filter(([key, text]) => text !== before[key]);
    tell(`chooses ${filled.map(([, text]) => text).join(', ')}`);
    return Object.fromEntries(filled);
  }

  /** Takes what the catalogue has. */
  async function choosePublished(kind: FormKind): Promise<Texts> {
    const published = PUBLISHED[kind];
    if (!published) return {};
    const { choose, words, item } = published;
    return fillIn(kind, async () => {
      await phone.press(choose);
      await phone.type('Search catalog', words);
      await until('The catalogue', () => phone.sees(item));
      await phone.press(item);
      await until('The published item', () => phone.sees('SAVE FOR OFFLINE USE'));
      await phone.press('SAVE FOR OFFLINE USE');
      await answer();
    });
  }

  /** Takes what the rifle's other load is made of, where that is offered. */
  const chooseSame = async (kind: FormKind): Promise<Texts> =>
    kind === 'load' && phone.sees(SAME) ? fillIn(kind, () => phone.press(SAME)) : {};

  async function signIn(submit: string): Promise<void> {
    await until(submit, () => phone.sees(submit));
    for (const [field, text] of Object.entries(OWNER)) await phone.type(field, text);
    await phone.press(submit);
    await until('The record', () => phone.sees('Open app menu'));
  }

  return {
    ledger,
    story,
    tell,
    phone: () => phone,
    isOn,
    inUse,
    nameOf,
    textsIn,
    sheetInHand,
    loadOnForm,
    seenIn,
    check,
    answer,
    follow,
    toWorkspace,
    toPage,
    type,
    restoreRifleOf,
    until,
    choosePublished,
    chooseSame,
    save,
    compare,
    book,
    claim,
    drop,
    takeUp,
    layAside,
    begin: () => signIn('CREATE ACCOUNT'),

    async restart(): Promise<void> {
      tell('starts the app anew');
      for (const { kind } of phone.works) layAside(kind);
      await phone.restart();
      await until('The app', () => phone.sees('Open app menu'));
    },

    /** Both phones are in step before the person goes on with the other one. */
    async takeOtherPhone(): Promise<void> {
      await until('The upload', phone.isInStep);
      await phone.putAway();
      const other = phones.find((each) => each !== phone);
      phone = other ?? buyPhone('B');
      tell('is taken');
      if (other) await phone.take();
      else {
        phones.push(phone);
        await signIn('SIGN IN');
      }
      await until('The other phone’s record', async () => {
        const document = await phone.stored();
        ledger.takeUp(document);
        return ledger.faults(document).length === 0;
      }).catch(async (error) => {
        await check();
        throw error;
      });
    },

    close(): void {
      for (const each of phones) each.close();
    },
  };
}

export type Person = ReturnType<typeof createPerson>;
