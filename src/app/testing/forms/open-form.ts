import { reloadBatchDisplayNumber } from '../../../reloading/batch/create-batch';
import { fieldOf, saying, typedKeys, WORDS } from './form-words';
import { type Entry, type FormKind, inRounds, type Ledger, nameOf, type Texts } from './ledger';
import type { Phones } from './phones';

/** The end of a batch's number, by which its form is known again. */
export const sheetOf = (id: string) => reloadBatchDisplayNumber('', id).replace('UNDATED-', '');

/** What the person reads in the form that is open. */
export function createReader(ledger: Ledger, { phone }: Phones) {
  const textsIn = (kind: FormKind): Texts =>
    Object.fromEntries(typedKeys(kind).map((key) => [key, phone().textIn(fieldOf(kind, key)) ?? '']));
  /** The number of the batch whose form is open. */
  const sheetInHand = () => phone().textLike(/(?<=^[A-Z ]+ · (\d{8}|UNDATED)-)\w+$/);
  const savedAs = (sheet?: string) =>
    ledger.entries().find(({ kind, id }) => kind === 'reloadBatch' && sheet === sheetOf(id));

  return {
    isOn: (kind: FormKind) => phone().isOn(WORDS[kind].page),
    /** A sheet has only the measurements that were chosen for it. */
    isAsked: (kind: FormKind) => (key: string) => kind !== 'reloadBatch' || phone().sees(fieldOf(kind, key)),
    textsIn,
    sheetInHand,
    savedAs,

    /** The load of which the batch on the screen is. Its charge tells it from a namesake. */
    loadOnForm(): string {
      const isRead = (entry: Entry, after?: string) => phone().reads(saying('Load: ', nameOf(entry), after));
      const loads = ledger.entries().filter((entry) => entry.kind === 'load' && isRead(entry));
      const told = loads.find((entry) => isRead(entry, `.*\\b${entry.texts.charge}\\sgr`));
      const { load } = ledger.pair();
      return (told ?? loads.find(({ id }) => id === load) ?? loads[0])?.id ?? load;
    },

    /** What they see in a form, and know of a batch's rounds beside it. */
    seenIn(kind: FormKind, owner: string): Texts {
      const stored = savedAs(sheetInHand());
      const load = kind === 'reloadBatch' && ledger.get(owner);
      return { ...(stored ? stored.texts : load && inRounds(load)), ...textsIn(kind) };
    },
  };
}

export type Reader = ReturnType<typeof createReader>;
