import type { World } from '../../../account/record-sync/testing/world';
import { membersOf } from '../../../shared/stored-values';
import { DOUBT, NEEDED, OVERTAKEN, WORDS } from './form-words';
import type { Invention } from './invention';
import { type Entry, type FormKind, MEMBERS, nameOf } from './ledger';
import type { Person } from './person';
import type { Work } from './work';

/** What a person does with a record in the cabinet. */
const ACTIONS = {
  active: ['archive', 'trash', 'edit'],
  archived: ['restore'],
  trashed: ['restore', 'restore', 'permanent-delete'],
} as const;

/** Puts records away in the cabinet, brings them back, and changes them in its own editor. */
export function createCabinetVisits(person: Person, { pick, chance }: World, { invent }: Invention) {
  const { ledger, phone, tell, follow, toPage } = person;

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

  async function pressSave(work: Work): Promise<void> {
    await phone().press('Save item changes');
    await person.answer(work);
    while (phone().sees('Save item changes') && (phone().sees(DOUBT) || phone().reads(OVERTAKEN))) {
      await person.answerField(work);
    }
  }

  async function saveEditor(work: Work): Promise<void> {
    await pressSave(work);
    await person.book(work, false);
  }

  /** Types the next record over one in the editor, which hands it to its own form. */
  async function typeNextOver(): Promise<void> {
    const kind = pick(['load', 'equipment'] as const)!;
    if (!(await toPage('cabinet'))) return;
    const chosen = pick(person.inUse(kind).filter((entry) => !hasNamesake(entry)));
    // What its form still holds would have to be settled first.
    if (!chosen || phone().works.some((work) => work.isGuarded)) return;
    await findInCabinet(chosen, 'edit');
    const typed = await typeInEditor(chosen, kind === 'load' ? NEEDED.load : ['name', 'makeModel']);
    const work: Work = { ...typed, id: null, madeOf: chosen.id, isGuarded: false };
    await pressSave(work);
    // All that stands there is the new load's by now: so much is asked about where that is for another barrel.
    const isThere = ([key, text]: [string, string]) => text !== '' && !work.emptied?.includes(key);
    if (kind === 'load') {
      work.typed = Object.fromEntries(Object.entries({ ...work.found, ...work.typed }).filter(isThere));
    }
    person.takeUp(work);
    // A load whose rifle was put away can't be saved before that is back.
    const isOpen = () =>
      phone().sees(WORDS[kind].save) || phone().reads(/^First choose above for which rifle/);
    await person.until('Its own form', isOpen);
    await person.save(work);
  }

  async function changeInCabinet(id: string, keys: readonly string[]): Promise<void> {
    const entry = ledger.get(id)!;
    if (hasNamesake(entry) || !(await toPage('cabinet'))) return;
    await findInCabinet(entry, 'edit');
    await saveEditor(await typeInEditor(entry, keys));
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

  return {
    hasNamesake,
    editorField,
    findInCabinet,
    leaveCabinet,
    typeInEditor,
    saveEditor,
    changeInCabinet,
    typeNextOver,
    tidyUp,
  };
}

export type CabinetVisits = ReturnType<typeof createCabinetVisits>;
