import type { World } from '../../../account/record-sync/testing/world';
import { grouped } from '../../../shared/grouped';
import { FOR_THIS_BARREL, NAME, NEEDED, WORDS } from './form-words';
import type { Invention } from './invention';
import { type Entry, type FormKind, nameOf, type Texts } from './ledger';
import type { Person } from './person';
import type { Photographer } from './photographed-sheets';
import type { Work } from './work';

/** Opens records that are there, and changes them, or makes others out of them. */
export function createStoredRecords(
  person: Person,
  { pick, chance }: World,
  { invent, inventRecipe, isNextRecipe, someFields }: Invention,
  { isPhotographed }: Photographer,
) {
  const { ledger, phone, tell, inUse, isAsked, follow, toPage, type, save } = person;

  /**
   * The records whose cards are on the screen: not all of many, and the loads of the rifle that the page is about. Developed loads
   * of two rifles may share a name, by which nobody here can tell whose card it is.
   */
  const cards = (kind: FormKind) =>
    [...grouped(inUse(kind), nameOf)].flatMap(([name, [entry, ...namesakes]]) =>
      namesakes.length === 0 && phone().reads(name) && !isPhotographed(entry!.id) ? entry! : [],
    );

  /** Goes from the cabinet to a batch's own form. */
  async function openSheet(): Promise<Entry | undefined> {
    if (!(await toPage('cabinet'))) return undefined;
    await follow('cabinet-kind-reloadBatch', 'cabinet-state-active');
    const detailsOf = (entry: Entry) => `Show details for ${nameOf(entry)}`;
    const chosen = pick(
      inUse('reloadBatch').filter((entry) => phone().sees(detailsOf(entry)) && !isPhotographed(entry.id)),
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

  return { cards, openCard, change, typeOver, correct, renameCartridge, complete };
}

export type StoredRecords = ReturnType<typeof createStoredRecords>;
