import { itemsById } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  COLLECTION_OF_KIND,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { goesOnFrom, hasServerRecord, hasUnsentSettings } from '../../document/join/lineage';
import { type UnsentEdit, withOverruled } from '../../document/join/overruled-edits';
import { saysTheSame } from '../../document/join/record-copies';
import type { LocalData } from '../../document/local-data';
import { PART_NAMES, type PartName, partOf } from '../../document/parts';
import { valuesBefore, wordsOfPart } from '../../records/join/replaced-values';
import { isSameContent } from '../../shared/same-content';
import { membersOf, type Stored } from '../../shared/stored-values';

/** To a new phone or server everything is new, and nobody has changed it. */
export const goesOnHere = (server: LocalData, local: LocalData): boolean =>
  hasServerRecord(local) && goesOnFrom(server, local);

function whatWasDone(item: PersonalRecord, known: PersonalRecord | undefined): UnsentEdit['did'] | null {
  if (!known) return 'added';
  const [now, before] = [item, known].map((each) => lifecycleOf(each).state);
  if (now && now !== before) return now === 'active' ? 'restored' : now;
  return saysTheSame(item, known) ? null : 'changed';
}

const TOLD_ONE_BY_ONE: readonly PartName[] = CABINET_PERSONAL_ITEM_KINDS.map(
  (kind) => COLLECTION_OF_KIND[kind],
);

const isToldAsWhole = (name: PartName): boolean =>
  partOf(name).belongsTo === 'account' && !TOLD_ONE_BY_ONE.includes(name) && wordsOfPart(name) !== '';

/** What somebody has done there. Calculating keeps a profile version, and each session and record an entry of evidence. */
const doneIn = ({ calibration, ...document }: LocalData, name: PartName): unknown => {
  const { rangeDays, shotEvents, dopeObservations, calibrationWorkflowEvents } = calibration;
  return name === 'calibration'
    ? [rangeDays, shotEvents, dopeObservations, calibrationWorkflowEvents]
    : document[name];
};

/** Of the settings, each phone keeps some as they are, whatever the others choose. */
const isUnsent = (name: PartName, document: LocalData, server: LocalData): boolean =>
  name === 'settings'
    ? hasUnsentSettings(document)
    : !isSameContent(doneIn(document, name), doneIn(server, name));

/** The document that tells its owner what the server's record, which it has taken in already, doesn't say yet. */
export function withUnsentTold(document: LocalData, server: LocalData): LocalData {
  const unsent = CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) => {
    const items: readonly PersonalRecord[] = document[COLLECTION_OF_KIND[kind]];
    const others: readonly PersonalRecord[] = server[COLLECTION_OF_KIND[kind]];
    const told = (item: PersonalRecord, did: UnsentEdit['did'], values = {}): UnsentEdit => ({
      kind,
      id: item.id,
      did,
      name: personalItemLabel(kind, { ...item }, document),
      values,
    });
    const left = itemsById(items);
    const known = itemsById(others);
    return [
      ...items.flatMap((item) => {
        const before = known.get(item.id);
        const did = whatWasDone(item, before);
        if (!did || !before) return did ? told(item, did) : [];
        const [was, is] = [before, item].map(membersOf) as [Stored, Stored];
        return { ...told(item, did, valuesBefore(was, is)), entered: valuesBefore(is, was) };
      }),
      ...others.filter(({ id }) => !left.has(id)).map((item) => told(item, 'deleted')),
    ];
  });
  const parts = PART_NAMES.filter((name) => isToldAsWhole(name) && isUnsent(name, document, server));
  // Some settings the app chooses by itself: alone, they keep nothing waiting.
  if (unsent.length === 0 && parts.every((name) => name === 'settings')) return document;
  return withOverruled(document, [{ unsent, ...(parts.length > 0 && { parts }) }]);
}
