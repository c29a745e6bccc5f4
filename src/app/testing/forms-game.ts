import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createLocalServer } from '../../../local-server/server';
import { createWorld } from '../../account/record-sync/testing/world';
import { grouped } from '../../shared/grouped';
import { membersOf } from '../../shared/stored-values';
import { localDateOnly, nowMs } from '../../shared/times';
import { COMPLETE, developLoad } from './develop-load';
import { type OpenedForm, openNew } from './doors';
import {
  DOUBT,
  FOR_THIS_BARREL,
  fieldOf,
  NAME,
  NEEDED,
  OVERTAKEN,
  TYPE,
  typedKeys,
  WORDS,
} from './form-words';
import { type Entry, FORM_KINDS, type FormKind, MEMBERS, recordsIn, type Texts } from './ledger';
import { createPerson } from './person';
import { createPhotographer } from './photographed-sheets';
import type { Work } from './work';

const STEPS = 40;
const DAY_MS = 24 * 60 * 60 * 1000;

/** The next line of a notebook, where the loads of one bullet have one name. */
const RECIPE = ['powder', 'charge', 'velocity'];

const MEASURED: Readonly<Partial<Record<FormKind, Texts>>> = {
  rifle: { twist: '8', sight: '45' },
  load: { bc: '0.3', length: '1.35' },
  component: { specification: 'Bag', value: 'L5' },
};

/** With another one of these, it may be another record. */
const IDENTITY = ['name', 'caliber', 'bullet', 'weight', 'powder'];

/** What is entered beside another value, which the other phone may change. */
const SEEN_TOGETHER: Record<'load' | 'rifle', readonly (readonly [here: string, there: string])[]> = {
  load: [
    ['charge', 'powder'],
    ['charge', 'notes'],
    ['powder', 'charge'],
    ['velocity', 'charge'],
  ],
  rifle: [
    ['caliber', 'barrel'],
    ['barrel', 'scope'],
    ['scope', 'zero'],
  ],
};

/** What a person does with a record in the cabinet. */
const ACTIONS = {
  active: ['archive', 'trash', 'edit'],
  archived: ['restore'],
  trashed: ['restore', 'restore', 'permanent-delete'],
} as const;

/**
 * An evening with the records, as one seed decides it: a person with two phones opens forms by every door, types, is
 * interrupted, saves, puts away and brings back. Fails as soon as a record says anything but what they typed for it.
 */
export async function simulate(seed: number, steps = STEPS) {
  const world = createWorld(seed);
  const { pick, chance, between } = world;
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-forms-'));
  const server = createLocalServer({ dataFolder: ':memory:', passwordCost: 1 });
  const person = createPerson(world, server, folder);
  const { ledger, story, tell, phone, inUse, nameOf, follow, toPage, type, save } = person;
  const photographer = createPhotographer(person, world);
  // No charge and no powder has so many digits: words are read for both.
  let count = 10_000;
  let developed = '';
  /** The load of which something was said that still has to be entered. */
  let spokenOf = '';

  /** The texts that a person thinks of for these fields. */
  function invent(kind: FormKind, keys: Iterable<string>): Texts {
    const measured: Texts = {
      barrel: `${between(500, 700)}`,
      caliber: pick(['6.5 Creedmoor', '6.5 CM', '6.5 Creedmore', '6.5x47 Lapua', '.308 Winchester'])!,
      charge: `4${between(0, 2)}.${between(1, 9)}`,
      velocity: `${between(2650, 2750)}`,
      weight: '140',
      zero: `${between(90, 110)}`,
      rounds: `${between(10, 60)}`,
      date: localDateOnly(new Date(nowMs() - between(1, 30) * DAY_MS)),
      coal: `71.${between(1, 9)}`,
      caseLength: `48.${between(1, 9)}`,
    };
    const part = kind === 'load' && chance(0.4) ? pick(inUse('component')) : undefined;
    if (part) measured.bullet = nameOf(part);
    const textOf = (key: string) => {
      count += 1;
      return measured[key] ?? `${kind} ${key} ${count}.`;
    };
    // Another bullet than the catalogue's has no weight until somebody says it.
    const said = [...keys].flatMap((key) => (key === 'bullet' ? [key, 'weight'] : key));
    return Object.fromEntries(said.map((key) => [key, textOf(key)]));
  }

  /** Whoever types the next load over one that has a recipe may leave all else as it is. */
  const isNextRecipe = (kind: FormKind, found: Texts) =>
    kind === 'load' && RECIPE.every((key) => found[key]) && chance(0.5);

  function inventRecipe(found: Texts): Texts {
    const recipe = invent('load', RECIPE);
    return recipe.charge === found.charge ? inventRecipe(found) : recipe;
  }

  const someFields = (kind: FormKind) => typedKeys(kind).filter(() => chance(0.4));

  /** A sheet has only the measurements that were chosen for it. */
  const isAsked = (kind: FormKind) => (key: string) =>
    kind !== 'reloadBatch' || phone().sees(fieldOf(kind, key));

  const canBeMade = (kind: FormKind) => {
    if (kind === 'load') return ledger.pair().rifle !== '';
    if (kind === 'reloadBatch') return ledger.pair().load !== '';
    return kind !== 'equipmentSetting' || inUse('equipment').length > 0;
  };

  function chooseKind(): FormKind {
    // Without a rifle and a load in use, most of the app has nothing to do.
    const { rifle, load } = ledger.pair();
    const missing = rifle ? 'load' : 'rifle';
    return !load && chance(0.5) ? missing : pick(FORM_KINDS.filter(canBeMade))!;
  }

  async function add(kind = chooseKind(), given?: OpenedForm, patience = 0.7): Promise<void> {
    if (!canBeMade(kind)) return;
    const opened = given ?? (await openNew(kind, person, world));
    // What was saved on the way there may have left the rifle without a load.
    if (!opened || (kind === 'reloadBatch' && !phone().sees(fieldOf(kind, NAME[kind])))) return;
    const { isNew } = opened;
    const owner = kind === 'reloadBatch' ? person.loadOnForm() : opened.owner;
    const sheet = person.sheetInHand();
    const isOneForm = !['load', 'reloadBatch'].includes(kind);
    const isBegun = (work: Work) =>
      work.id === null &&
      !work.isGuarded &&
      (isOneForm || work.owner === owner) &&
      (kind === 'reloadBatch' || !work.isAside);
    if (opened.isEmpty) person.layAside(kind);
    const begun = opened.isEmpty
      ? undefined
      : phone().works.findLast(
          (work) => work.kind === kind && work.sheet === sheet && (sheet || (isNew && isBegun(work))),
        );
    const work: Work = begun || {
      kind,
      id: null,
      owner,
      sheet,
      typed: {},
      found: isNew && kind !== 'reloadBatch' ? {} : person.seenIn(kind, owner),
      isGuarded: !isNew,
    };
    // One that was put away since it was chosen can't be chosen any more.
    const tools = inUse('equipment');
    if (kind === 'equipmentSetting' && !tools.some(({ id }) => id === work.owner)) {
      const tool = pick(tools)!;
      await phone().press(`Equipment: ${nameOf(tool)}`);
      work.owner = tool.id;
    }
    const isAsStored = !isNew && !phone().works.some((other) => other.kind === kind && other.isGuarded);
    if (isAsStored && isNextRecipe(kind, work.found)) {
      await type(work, inventRecipe(work.found));
      await save(work);
      return;
    }
    const chosen = chance(0.2) ? await person.choosePublished(kind) : await person.chooseSame(kind);
    work.typed = { ...work.typed, ...chosen };
    // Whoever opened a record and then says nothing but a name has renamed it.
    const keys = [...NEEDED[kind], ...someFields(kind), ...(isNew ? [] : ['notes'])];
    const unsaid = keys.filter((key) => key === NAME[kind] || !(key in chosen)).filter(isAsked(kind));
    await type(work, invent(kind, new Set(unsaid)));
    if (isNew) await measure(kind);
    if (chance(patience)) await save(work);
    else if (isNew && phone().sees('CANCEL') && chance(0.3)) await giveUp(work);
  }

  /** Fills in what nobody changes later: no other save may take it away. */
  async function measure(kind: FormKind): Promise<void> {
    if (TYPE[kind]) await phone().press(TYPE[kind]);
    for (const [key, text] of Object.entries(MEASURED[kind] ?? {})) {
      if (phone().textIn(fieldOf(kind, key)) === '') await phone().type(fieldOf(kind, key), text);
    }
  }

  /** What was interrupted waits while the next ones are typed. */
  async function addSeveral(): Promise<void> {
    const kind = pick(['rifle', 'load', 'component', 'equipment'] as const)!;
    for (let added = 0; added < 4; added += 1) await add(kind, undefined, 0.3);
  }

  /** Whoever gives up what they began types the next one into the form that is empty now. */
  async function giveUp(work: Work): Promise<void> {
    tell('gives it up');
    await phone().press('CANCEL');
    if (!(await person.answer(work))) return;
    person.drop(work);
    const { kind } = work;
    const owner = kind === 'load' ? ledger.pair().rifle : '';
    if (kind !== 'reloadBatch') await add(kind, { owner, isNew: true, isEmpty: true });
  }

  /**
   * The records whose cards are on the screen: not all of many, and the loads of the rifle that the page is about. Developed loads
   * of two rifles may share a name, by which nobody here can tell whose card it is.
   */
  const cards = (kind: FormKind) =>
    [...grouped(inUse(kind), nameOf)].flatMap(([name, [entry, ...namesakes]]) =>
      namesakes.length === 0 && phone().reads(name) && !photographer.isPhotographed(entry!.id) ? entry! : [],
    );

  /** Goes from the cabinet to a batch's own form. */
  async function openSheet(): Promise<Entry | undefined> {
    if (!(await toPage('cabinet'))) return undefined;
    await follow('cabinet-kind-reloadBatch', 'cabinet-state-active');
    const detailsOf = (entry: Entry) => `Show details for ${nameOf(entry)}`;
    const chosen = pick(
      inUse('reloadBatch').filter(
        (entry) => phone().sees(detailsOf(entry)) && !photographer.isPhotographed(entry.id),
      ),
    );
    if (!chosen) return undefined;
    tell(`opens ${nameOf(chosen)} from the cabinet`);
    await follow(detailsOf(chosen), `cabinet-action-reloadBatch-${chosen.id}-edit`);
    return (await follow('OPEN SHEET AND ROUNDS')) ? chosen : undefined;
  }

  /** Opens a record by the EDIT of its card. */
  async function openCard(kind: FormKind, wanted = ''): Promise<Entry | undefined> {
    if (kind === 'reloadBatch' && !wanted && chance(0.3)) return openSheet();
    const { page, another } = WORDS[kind];
    if (!(await toPage(page))) return undefined;
    // The batches lie beneath the form of the one that is open.
    if (kind === 'reloadBatch' && phone().sees(another) && !(await follow(another))) return undefined;
    const chosen = pick(cards(kind).filter(({ id }) => !wanted || id === wanted));
    if (!chosen) return undefined;
    tell(`corrects ${nameOf(chosen)}`);
    await phone().pressOnCard(nameOf(chosen), /^EDIT( IN APP)?$/);
    return (await person.answer()) ? chosen : undefined;
  }

  /** Types the next load or batch over one that is there. */
  async function typeOver(kind: 'load' | 'reloadBatch'): Promise<void> {
    const chosen = await openCard(kind);
    if (!chosen) return;
    if (isNextRecipe(kind, chosen.texts)) {
      const next = await change(chosen.id, [], inventRecipe(chosen.texts));
      next.id = null;
      await save(next);
      return;
    }
    const work = await change(chosen.id, NEEDED[kind]);
    if (chance(0.2)) return;
    const { save: saveIt } = WORDS[kind];
    const button = kind === 'load' ? pick(['SAVE AS A NEW RECORD', saveIt])! : saveIt;
    const isRenamed = NEEDED[kind].every((key) => key === NAME[kind] || work.typed[key] === work.found[key]);
    // The same recipe by another name is the same load, unless they say otherwise.
    if (!isRenamed || kind !== 'load' || button !== saveIt) work.id = null;
    await save(work, button);
  }

  /** Another barrel, or another name for the same cartridge; then they look at a load of it. */
  async function renameCartridge(): Promise<void> {
    const rifle = await openCard('rifle');
    if (!rifle) return;
    await save(await change(rifle.id, ['caliber']));
    await (chance(0.5) ? typeOver('load') : correct('load'));
  }

  /** Changes a little of a record, or makes another one out of it. */
  async function correct(
    kind = pick(['rifle', 'load', 'component', 'reloadBatch'] as const)!,
  ): Promise<void> {
    const chosen = await openCard(kind);
    if (!chosen) return;
    const keys = someFields(kind).slice(0, 2);
    if (keys.length === 0) return;
    const work = await change(chosen.id, keys);
    if (phone().sees(FOR_THIS_BARREL) && chance(0.3)) await person.claim(work);
    const canBeNew = keys.includes(NAME[kind]) && (kind !== 'reloadBatch' || keys.length > 1);
    if (canBeNew && chance(0.4)) {
      work.id = null;
      await save(work, 'SAVE AS A NEW RECORD');
    } else if (chance(0.6)) await save(work);
  }

  /** Leaves something in an open form, and changes the same record with the other phone: also other fields of it, or the same one. */
  async function changeBehindForm(): Promise<void> {
    const kind = pick(['rifle', 'load', 'component'] as const)!;
    const chosen = await openCard(kind);
    if (!chosen) return;
    const here = await change(chosen.id, someFields(kind).slice(0, 2).concat('notes'));
    const there = chance(0.5) ? someFields(kind).slice(0, 2) : Object.keys(here.typed).slice(0, 1);
    await changeWithOtherPhone(chosen, there.length > 0 ? there : ['notes']);
    const open = (await toPage(WORDS[kind].page)) && phone().works.find(({ id }) => id === chosen.id);
    if (open && phone().textIn(fieldOf(kind, 'notes')) === open.typed.notes) await save(open);
  }

  /** Where the other phone shows another rifle's loads, the cabinet has them all. */
  async function changeWithOtherPhone({ kind, id }: Entry, keys: readonly string[]): Promise<void> {
    await person.takeOtherPhone();
    if (await openCard(kind, id)) await save(await change(id, keys));
    else await changeInCabinet(id, keys);
    await person.takeOtherPhone();
  }

  /** Changes a record with the other phone while this one asks something about it, and answers then. */
  async function changeBehindQuestion(): Promise<void> {
    const kind = pick(['rifle', 'load', 'load'] as const)!;
    const chosen = await openCard(kind);
    if (!chosen) return;
    const [here, there] = pick(SEEN_TOGETHER[kind])!;
    const work = await change(chosen.id, [here]);
    const changeIt = () => changeWithOtherPhone(chosen, [there]);
    if (chance(0.3)) {
      await save(work, undefined, changeIt);
      return;
    }
    await phone().press('Go to Solution');
    if (phone().question()) await changeIt();
    await person.answer();
  }

  /** Types into the form that was opened of a record. */
  async function change(id: string, keys: Iterable<string>, texts: Texts = {}): Promise<Work> {
    const { kind, texts: found, owner } = ledger.get(id)!;
    await person.restoreRifleOf({ kind, owner });
    // What was typed into this very record before is still there.
    const sheet = person.sheetInHand();
    const begun = phone().works.find(
      (work) => work.isGuarded && work.kind === kind && (sheet ? work.sheet === sheet : work.id === id),
    );
    const work: Work = begun ?? { kind, id, owner, sheet, typed: {}, found, isGuarded: true };
    await type(work, { ...invent(kind, [...keys].filter(isAsked(kind))), ...texts });
    return work;
  }

  /** Goes from the solution to what it misses: of the rifle first, then of the load. */
  async function complete(): Promise<void> {
    const missing = /^COMPLETE PROFILE/;
    if (!(await follow('Go to Solution')) || !phone().sees(missing)) return;
    tell('completes the profile');
    if (!(await follow(missing))) return;
    const kind = person.isOn('rifle') ? 'rifle' : 'load';
    const work = await change(ledger.pair()[kind], [kind === 'rifle' ? 'zero' : 'velocity', 'notes']);
    if (chance(0.6)) await save(work);
  }

  /** Tells the phone that the load in use has changed, and enters later what. */
  async function speak(): Promise<void> {
    if (!(await follow('Go to Solution')) || !phone().sees(/^VOICE/)) return;
    spokenOf = ledger.pair().load;
    tell(`speaks of ${nameOf(ledger.get(spokenOf)!)}`);
    await phone().say('Save the new velocity of this load');
    await person.until('The proposal', () => phone().sees('REVIEW PROPOSAL'));
  }

  /** Without one, nobody can save the load. */
  const hasRifle = (loadId: string) => ledger.get(ledger.get(loadId)?.owner ?? '') !== undefined;

  /** Develops a load, or goes back there for what the cabinet still lacks of it. */
  async function develop(): Promise<void> {
    if (!(await follow('Open app menu', 'LOAD DEVELOPMENT'))) return;
    await person.until('Load development', () => !phone().reads(/^Opening/));
    if (await developLoad(person)) {
      const made = recordsIn(await phone().stored()).find(
        ({ kind, id }) => kind === 'load' && !ledger.get(id),
      )!;
      tell(`develops ${nameOf(made)}`);
      ledger.write(made);
      ledger.choose({ rifle: made.owner, load: made.id });
      developed = made.id;
    }
    if (!phone().sees(COMPLETE) || !hasRifle(developed)) return;
    tell('completes the load that was developed');
    if (!(await follow(COMPLETE))) return;
    const work = await change(developed, ['primer', 'notes']);
    // What was measured stands there already.
    work.typed.velocity = phone().textIn('load-velocity')!;
    if (chance(0.6)) await save(work);
  }

  async function enterSpoken(): Promise<void> {
    if (!(await toPage('loads'))) return;
    const load = ledger.get(spokenOf);
    tell(`enters what was said of ${load ? nameOf(load) : 'a load that is gone'}`);
    if (!(await follow('ENTER IT IN THE LOAD'))) return;
    if (load && hasRifle(load.id)) {
      const work = await change(load.id, ['velocity', 'notes']);
      if (chance(0.7)) await save(work);
    }
    if (await follow('DONE')) spokenOf = '';
  }

  /** Chooses what solutions are calculated for. */
  async function choose(): Promise<void> {
    const rifle = pick(inUse('rifle'));
    if (rifle && chance(0.3)) {
      const choice = `Rifle: ${nameOf(rifle)}`;
      if (!(await follow('Go to Solution')) || !phone().sees(choice)) return;
      tell(`uses ${nameOf(rifle)} for the solution`);
      await phone().press(choice);
      ledger.takeRifle(rifle.id);
      return;
    }
    const kind = pick(['rifle', 'load'] as const)!;
    if (!(await toPage(WORDS[kind].page))) return;
    const chosen = pick(cards(kind));
    if (!chosen) return;
    tell(`uses ${nameOf(chosen)}`);
    await phone().pressOnCard(nameOf(chosen), /^(USE RIFLE|USE LOAD|ACTIVE)$/);
    await person.answer();
    if (chosen.id === ledger.pair().rifle && ledger.pair().load) return;
    if (kind === 'rifle') ledger.takeRifle(chosen.id);
    else if (ledger.fits(chosen)) ledger.choose({ rifle: chosen.owner, load: chosen.id });
  }

  /** Finds a record in the cabinet, and presses this on its card. */
  async function findInCabinet({ kind, id, state, ...chosen }: Entry, action: string): Promise<void> {
    const name = nameOf(chosen);
    tell(`${action} ${name}`);
    // Among all kinds, what is found may lie farther down than the list draws at first.
    await follow(`cabinet-kind-${kind}`, `cabinet-state-${state}`);
    await phone().search('cabinet-search', name);
    const details = `Show details for ${name}`;
    if (phone().sees(details)) await phone().press(details);
    await follow(`cabinet-action-${kind}-${id}-${action}`);
  }

  async function leaveCabinet(): Promise<void> {
    await phone().search('cabinet-search', '');
    await follow('cabinet-kind-all', 'cabinet-state-active');
  }

  /** The app tells namesakes apart by what a person may not know of them. */
  const hasNamesake = (entry: Entry) =>
    ledger
      .entries()
      .some((other) => other.kind === entry.kind && other.id !== entry.id && nameOf(other) === nameOf(entry));

  const editorField = (kind: FormKind, key: string) => `personal-editor-${membersOf(MEMBERS[kind])[key]}`;

  async function typeInEditor({ kind, id, owner, texts }: Entry, keys: readonly string[]): Promise<Work> {
    const typed = invent(kind, keys);
    for (const [key, text] of Object.entries(typed)) await phone().type(editorField(kind, key), text);
    tell(`types ${Object.values(typed).join(', ')} in the cabinet`);
    return { kind, id, owner, typed, found: texts, isGuarded: true };
  }

  async function saveEditor(work: Work): Promise<void> {
    await phone().press('Save item changes');
    await person.answer(work);
    while (phone().sees(DOUBT) || phone().reads(OVERTAKEN)) {
      if (!(await person.compare(work))) await phone().press(DOUBT);
      await person.answer(work);
    }
    await person.book(work, false);
  }

  async function changeInCabinet(id: string, keys: readonly string[]): Promise<void> {
    const entry = ledger.get(id)!;
    if (hasNamesake(entry) || !(await toPage('cabinet'))) return;
    await findInCabinet(entry, 'edit');
    await saveEditor(await typeInEditor(entry, keys));
    await leaveCabinet();
  }

  /** Types into the cabinet's editor, and saves other things of the same record with the other phone before they save that. */
  async function changeBehindEditor(): Promise<void> {
    const chosen = pick(inUse(pick(['rifle', 'load', 'component', 'equipment'] as const)!));
    if (!chosen || hasNamesake(chosen) || !(await toPage('cabinet'))) return;
    const { kind, id } = chosen;
    const keys = () => [
      'notes',
      ...someFields(kind)
        .filter((key) => !IDENTITY.includes(key))
        .slice(0, 2),
    ];
    await findInCabinet(chosen, 'edit');
    const here = await typeInEditor(chosen, keys());
    await person.takeOtherPhone();
    await changeInCabinet(id, keys());
    await person.takeOtherPhone();
    if (phone().textIn(editorField(kind, 'notes')) !== undefined) await saveEditor(here);
    await leaveCabinet();
  }

  /** Puts a record away, brings it back, or writes a note into it, all of it in the cabinet. */
  async function tidyUp(): Promise<void> {
    if (!(await toPage('cabinet'))) return;
    const chosen = pick(ledger.entries());
    if (!chosen || hasNamesake(chosen)) return;
    const { kind, id } = chosen;
    const action = pick(ACTIONS[chosen.state])!;
    await findInCabinet(chosen, action);
    if (action === 'edit') {
      await saveEditor(
        await typeInEditor(chosen, kind === 'load' && chance(0.5) ? ['notes', 'charge'] : ['notes']),
      );
    } else if (action === 'permanent-delete') ledger.strike(id);
    else {
      const state = ({ archive: 'archived', trash: 'trashed', restore: 'active' } as const)[action];
      ledger.write({ ...chosen, state });
      const { rifle, load } = ledger.pair();
      if (state !== 'active') ledger.putAway(id);
      else if (kind === 'load' && chosen.owner === rifle && !load) ledger.takeRifle(rifle);
    }
    await leaveCabinet();
  }

  async function lookElsewhere(): Promise<void> {
    const way = pick(['Go to Solution', 'back', 'SETTINGS'] as const)!;
    tell(`looks elsewhere: ${way}`);
    if (way === 'SETTINGS') await phone().press('Open app menu');
    if (way === 'back') await phone().pressBack();
    else await phone().press(way);
    await person.answer();
  }

  const moves: [weight: number, move: () => Promise<void>][] = [
    [10, () => add()],
    [3, addSeveral],
    [6, correct],
    [2, renameCartridge],
    [3, changeBehindForm],
    [3, changeBehindQuestion],
    [3, changeBehindEditor],
    [6, () => add('reloadBatch')],
    [2, () => typeOver('reloadBatch')],
    [3, () => typeOver('load')],
    [2, complete],
    [2, choose],
    [3, () => (spokenOf ? enterSpoken() : speak())],
    [4, tidyUp],
    [3, lookElsewhere],
    [2, develop],
    [5, photographer.photograph],
    [1, photographer.reviewAgain],
    [1, person.restart],
    [1, person.takeOtherPhone],
  ];
  const bag = moves.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));

  try {
    await person.begin();
    for (let step = 0; step < steps; step += 1) {
      await pick(bag)!();
      await person.check();
    }
    return { story };
  } catch (error) {
    const { message } = error as Error;
    const lines = [`Seed ${seed}: ${message}`, ...story, ...phone().news()];
    throw new Error(lines.join('\n'), { cause: error });
  } finally {
    person.close();
    await server.close();
    rmSync(folder, { recursive: true });
  }
}
