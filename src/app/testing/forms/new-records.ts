import type { World } from '../../../account/record-sync/testing/world';
import { type OpenedForm, openNew } from './doors';
import { fieldOf, NAME, NEEDED, TYPE } from './form-words';
import type { Invention } from './invention';
import { FORM_KINDS, type FormKind, nameOf, type Texts } from './ledger';
import type { Person } from './person';
import type { Work } from './work';

const MEASURED: Readonly<Partial<Record<FormKind, Texts>>> = {
  rifle: { twist: '8', sight: '45' },
  load: { bc: '0.3', length: '1.35' },
  component: { specification: 'Bag', value: 'L5' },
};

/** Enters new records by every door, saves them, gives them up, or leaves them half typed. */
export function createNewRecords(
  person: Person,
  world: World,
  { invent, inventRecipe, isNextRecipe, someFields }: Invention,
) {
  const { ledger, phone, tell, inUse, isAsked, type, save } = person;
  const { pick, chance } = world;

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

  return { add, addSeveral };
}
