/*
 * Takes one of the ways to the form of a new record, walks it on the person's phone and reports
 * which form it led to. The ledger and the works already begun give a first choice of ways; each
 * way then checks the screen itself, and gives null where its button or text is missing. Where a
 * way goes on with something begun, it also takes up that work, and moves it to another owner when
 * the app does, so that what the person remembers stays in step with the form.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { fieldOf, NAME, saying, WORDS } from './form-words';
import { type FormKind, nameOf } from './ledger';
import type { Person } from './person';
import type { Work } from './work';

/** Where a way to a new record led. */
export interface OpenedForm {
  /** The rifle that a load is for. */
  owner: string;
  /** The form is that of a new record, and not still of one that was saved. */
  isNew: boolean;
  /** Nothing that was begun before stands in it. */
  isEmpty?: boolean;
}

/**
 * `isThere` is settled when the list is built, before anything is pressed. By the time `go` runs,
 * a page may have changed, so `go` can't rely on it alone.
 */
interface Door {
  name: string;
  isThere: boolean;
  /** Null: the person stayed with what they were at. */
  go(): Promise<OpenedForm | null>;
}

/** Every way to the form of a new record, as far as it is open now. */
function doorsTo(kind: FormKind, person: Person, { pick, chance }: World): Door[] {
  const { ledger, inUse, follow, toPage, toWorkspace, tell } = person;
  const phone = person.phone();
  // These are ids from before the first press. Something saved on the way can change the pair, so
  // a way that needs the present one asks the ledger again.
  const { rifle, load } = ledger.pair();
  const { page, another: beginAnother, editing } = WORDS[kind];
  // Only a load has an owner here, the rifle in use; for other kinds it is ''. Without `isEmpty`,
  // nothing is promised about what still stands in the form.
  const own: OpenedForm = { owner: kind === 'load' ? rifle : '', isNew: true };
  /** What a button gives that promises a new record. */
  const another: OpenedForm = { ...own, isEmpty: true };

  /** The rifle for which the screen says that the load is. */
  const toldOwner = () =>
    inUse('rifle').find((each) => phone.reads(saying('This load is for ', nameOf(each))))?.id ?? own.owner;

  async function toChooser(): Promise<boolean> {
    // Where Solution shows no firing profile, this falls through to the workspace below instead of
    // giving up.
    if (load && chance(0.5)) {
      if (!(await follow('Go to Solution'))) return false;
      // What was saved on the way may have left the rifle without a load.
      const profile = /^Show active firing profile/;
      if (phone.sees(profile)) return follow(profile, 'CHANGE FIRING PROFILE');
    }
    if (!(await toWorkspace())) return false;
    // The button shows or hides, so it is pressed only while the chooser isn't seen; otherwise it
    // would fold away what is needed next.
    if (!phone.sees(/^Select active rifle and load/)) await phone.press('Show or hide active setup');
    return follow(/^Select active rifle and load/);
  }

  return [
    {
      name: 'the ribbon',
      isThere: true,
      async go() {
        if (!(await toPage(page))) return null;
        const waits = /^NEW LOAD FOR /;
        if (phone.sees(waits)) return (await follow(waits)) ? another : null;
        // The ribbon may lead back to a stored record: with 'EDIT RIFLE' on the screen, `isNew` is
        // false.
        return { ...own, isNew: !phone.reads(editing) };
      },
    },
    {
      name: 'the cabinet',
      isThere: true,
      async go() {
        const isOpen =
          (await toPage('cabinet')) && (await follow(`cabinet-kind-${kind}`, `cabinet-create-${kind}`));
        return isOpen ? another : null;
      },
    },
    {
      name: 'the chooser',
      isThere: (kind === 'rifle' || kind === 'load') && inUse('rifle').length > 0,
      async go() {
        if (!(await toChooser())) return null;
        if (kind === 'rifle') return (await follow('+ CREATE RIFLE')) ? another : null;
        // `isThere` asked for a rifle in use, so there is one to pick. It needn't be the active
        // one, which is why the owner given back is the chosen rifle and not that of `own`.
        const chosen = pick(inUse('rifle'))!;
        tell(`for ${nameOf(chosen)}`);
        const isOpen = await follow(saying('', nameOf(chosen)), '+ CREATE LOAD FOR THIS RIFLE');
        return isOpen ? { ...another, owner: chosen.id } : null;
      },
    },
    {
      name: 'SOLUTION',
      isThere: (kind === 'rifle' && !rifle) || (kind === 'load' && rifle !== '' && !load),
      async go() {
        const create = kind === 'rifle' ? 'CREATE RIFLE PROFILE' : /^CREATE (LOAD PROFILE|ANOTHER LOAD)$/;
        if (!(await follow('Go to Solution', create))) return null;
        // A rifle that was saved on the way is the one in use by now.
        return kind === 'load' ? { ...another, owner: ledger.pair().rifle } : another;
      },
    },
    {
      name: 'load development',
      isThere: kind === 'load' && inUse('rifle').length > 0,
      async go() {
        if (!(await follow('Open app menu', 'LOAD DEVELOPMENT'))) return null;
        await person.until('Load development', () => !phone.reads(/^Opening/));
        const chosen = pick(inUse('rifle'))!;
        // The ending keeps longer names out: for "rifle 1" the pattern is "^rifle 1( · |$)", which
        // finds "rifle 1 · 6.5" but not "rifle 12".
        const name = saying('', nameOf(chosen), '( · |$)');
        if (phone.sees(/^OTHERS/)) await phone.press(/^OTHERS/);
        if (!phone.sees(name)) return null;
        await phone.press(name);
        // Only a rifle without a projectile profile is sent on to its loads from here. With any
        // other the person has pressed its name, but no form opens.
        if (!phone.reads(/^No projectile profile is attached to this rifle/)) return null;
        tell(`for ${nameOf(chosen)}`);
        return (await follow('GO TO MY LOADS')) ? { ...another, owner: chosen.id } : null;
      },
    },
    {
      name: 'the form that is still open',
      isThere: person.isOn(kind) && phone.sees(beginAnother),
      // The owner is read after the press, from the form that is then open, and falls back to the
      // rifle in use if the screen names none.
      go: async () => ((await follow(beginAnother)) ? { ...another, owner: toldOwner() } : null),
    },
    {
      name: 'what was begun before another one',
      isThere: kind !== 'reloadBatch' && phone.works.some((work) => work.kind === kind && !work.isGuarded),
      async go() {
        if (!(await toPage(page))) return null;
        const goOn = ({ typed }: Work) => `GO ON WITH ${nameOf({ texts: typed }).toUpperCase()}`;
        // Several works may be open to go on with, or none whose button is seen; then `pick` has
        // nothing to give and the way ends.
        const work = pick(
          phone.works.filter((each) => each.kind === kind && !each.isGuarded && phone.sees(goOn(each))),
        );
        if (!work || !(await follow(goOn(work)))) return null;
        person.takeUp(work);
        // A load whose rifle was deleted waits until somebody chooses another one for it.
        return phone.reads(/^First choose above for which rifle/) ? null : { owner: work.owner, isNew: true };
      },
    },
    {
      name: 'what waits for another rifle',
      isThere: kind === 'load',
      async go() {
        const waits = /^GO ON FOR /;
        if (!(await toPage(page)) || !phone.sees(waits) || !(await follow(waits))) return null;
        return { owner: toldOwner(), isNew: !phone.reads(editing) };
      },
    },
    {
      name: 'what was typed for another rifle',
      isThere: kind === 'load' && rifle !== '',
      async go() {
        const takeAlong = /^USE THESE ENTRIES FOR /;
        if (!(await toPage(page)) || !phone.sees(takeAlong) || phone.reads(editing)) return null;
        // `nameOf` needs a record that exists, so the search below asks the ledger for the owner
        // before it calls this.
        const isTold = ({ owner }: Work) =>
          phone.reads(saying('(This load is for |Retained draft: )', nameOf(ledger.get(owner)!)));
        const begun = phone.works.filter((work) => work.kind === 'load' && !work.isGuarded);
        // Several may have been begun for that rifle.
        const name = phone.textIn('load-name');
        // The name on the form is the typed one, or else the one found there: with only a charge
        // typed over "load 3", "load 3" is compared.
        const isOpen = ({ typed, found }: Work) => (typed.name ?? found.name ?? '') === name;
        const work = begun.find((each) => ledger.get(each.owner) && isTold(each) && isOpen(each));
        // Without a matching work nothing is pressed, as the entries would move to another rifle
        // while no work followed them.
        if (!work) return null;
        await phone.press(takeAlong);
        // The owner changes only once the questions are answered; if the answer ends the move, the
        // work keeps its former rifle.
        if (!(await person.answer(work))) return null;
        person.takeUp(work);
        work.owner = rifle;
        work.barrel = undefined;
        return own;
      },
    },
    {
      name: 'what waits there and was typed for the wrong rifle',
      isThere: kind === 'load',
      async go() {
        // The lookahead leaves "USE THESE ENTRIES FOR" to the way before this one, and lets
        // through a button such as "USE LOAD 3 FOR RIFLE 2".
        const takeAlong = /^USE (?!THESE ENTRIES ).+ FOR /;
        if (!(await toPage(page)) || !phone.sees(takeAlong)) return null;
        const owner = toldOwner();
        // The order of the conditions matters: the ledger must know the owner before its name is
        // put into the pattern.
        const waiting = phone.works.filter(
          (each) =>
            each.kind === 'load' &&
            !each.isGuarded &&
            each.owner !== owner &&
            ledger.get(each.owner) &&
            phone.reads(saying('You began .+ for ', nameOf(ledger.get(each.owner)!), '\\. ')),
        );
        const [work, ...others] = waiting;
        // With two works begun for rifles that the screen names, nothing tells which is meant, so
        // the person leaves it.
        if (!work || others.length > 0) return null;
        await phone.press(takeAlong);
        if (!(await person.answer(work))) return null;
        person.takeUp(work);
        work.owner = owner;
        work.barrel = undefined;
        return { owner, isNew: true };
      },
    },
    ...['BASIC BATCH', 'INDIVIDUAL ROUNDS'].map((layout) => ({
      name: `a sheet for ${layout}`,
      isThere: kind === 'reloadBatch',
      async go() {
        const enter = /^ENTER IN APP — /;
        if (!(await toPage(page)) || !phone.sees(enter)) return null;
        return (await follow(layout, enter)) ? own : null;
      },
    })),
    {
      name: 'a sheet that was begun',
      isThere: kind === 'reloadBatch',
      async go() {
        if (!(await toPage(page)) || !phone.sees('GO ON')) return null;
        return (await follow('GO ON')) ? own : null;
      },
    },
    {
      name: 'what waits beside the quick form',
      isThere: kind === 'reloadBatch',
      async go() {
        const waits = /^(GO ON WITH|NEW BATCH OF) /;
        if (!(await toPage(page)) || !phone.sees(waits)) return null;
        if (!(await follow(waits))) return null;
        const lot = phone.textIn(fieldOf(kind, NAME[kind]));
        // Without the check of `lot`, a missing number would equal the missing name of a work in
        // which none was typed, and the wrong work would be taken up.
        const work = phone.works.find((each) => each.kind === kind && lot && each.typed.name === lot);
        if (work) person.takeUp(work);
        return own;
      },
    },
    {
      name: 'the quick form in which another one was begun',
      isThere: kind === 'reloadBatch',
      async go() {
        const begin = 'ANOTHER BATCH';
        if (!(await toPage(page)) || !phone.sees(begin)) return null;
        return (await follow(begin)) ? { ...own, isEmpty: true } : null;
      },
    },
    {
      name: 'what was typed for another load',
      isThere: kind === 'reloadBatch',
      async go() {
        const takeAlong = /^MOVE THE BATCH OF /;
        if (!(await toPage(page)) || !phone.sees(takeAlong)) return null;
        const isTold = ({ sheet, owner }: Work) => {
          // Sheets, and batches of the load that the form is for already, are set aside. A deleted
          // load gives undefined too, and so never matches.
          const former = sheet || owner === person.loadOnForm() ? undefined : ledger.get(owner);
          return former?.kind === 'load' && phone.reads(saying('You began a batch of ', nameOf(former)));
        };
        const [work, ...others] = phone.works.filter(isTold);
        if (!work || others.length > 0) return null;
        await phone.press(takeAlong);
        if (!(await person.answer(work))) return null;
        person.takeUp(work);
        work.owner = person.loadOnForm();
        // What is found in the form depends on the load, so this is read only after the owner has
        // been changed.
        work.found = person.seenIn(kind, work.owner);
        return own;
      },
    },
    {
      name: 'what was said of it',
      isThere: kind === 'reloadBatch',
      async go() {
        const enter = 'ENTER THE BATCH';
        if (!(await toPage(page))) return null;
        // This way takes two visits. While there is nothing to enter, the person speaks to the
        // phone, waits for the proposal and comes away with null; a form opens only on a visit
        // that finds the button.
        if (!phone.sees(enter)) {
          if (!(await follow('Go to Solution')) || !phone.sees(/^VOICE/)) return null;
          await phone.say('Log a reloading batch');
          await person.until('The proposal', () => phone.sees('REVIEW PROPOSAL'));
          return null;
        }
        return (await follow(enter)) ? { ...own, isNew: !phone.reads(editing) } : null;
      },
    },
  ];
}

export async function openNew(kind: FormKind, person: Person, world: World): Promise<OpenedForm | null> {
  // The ribbon is open for every kind, so the filtered list is never empty and `pick` has a door
  // to give.
  const door = world.pick(doorsTo(kind, person, world).filter(({ isThere }) => isThere))!;
  // Told before the door is tried, so the account names it even if it leads nowhere.
  person.tell(`a new ${kind} by ${door.name}`);
  return door.go();
}
