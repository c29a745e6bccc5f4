import type { World } from '../../../account/record-sync/testing/world';
import { fieldOf, WORDS } from './form-words';
import type { CabinetVisits } from './in-cabinet';
import type { Invention } from './invention';
import type { Entry } from './ledger';
import type { Person } from './person';
import type { StoredRecords } from './stored-records';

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

/** Changes a record with the other phone while this one has the same in an open form, editor or question. */
export function createOtherPhone(
  { phone, inUse, toPage, save, answer, takeOtherPhone }: Person,
  { pick, chance }: World,
  { someFields }: Invention,
  { openCard, change }: StoredRecords,
  {
    hasNamesake,
    editorField,
    findInCabinet,
    leaveCabinet,
    typeInEditor,
    saveEditor,
    changeInCabinet,
  }: CabinetVisits,
) {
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
    await takeOtherPhone();
    if (await openCard(kind, id)) await save(await change(id, keys));
    else await changeInCabinet(id, keys);
    await takeOtherPhone();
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
    await answer();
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
    await takeOtherPhone();
    await changeInCabinet(id, keys());
    await takeOtherPhone();
    if (phone().textIn(editorField(kind, 'notes')) !== undefined) await saveEditor(here);
    await leaveCabinet();
  }

  return { changeBehindForm, changeBehindQuestion, changeBehindEditor };
}
