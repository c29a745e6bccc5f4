import { withFirstSessionFollowed } from '../../calibration/shots/scope/scope-question';
import { figuresOf } from '../../chronograph/left-out';
import { changedFields } from '../../document/items/fields';
import { findItem, itemsOf, type PersonalItems, withItems } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { asCompared } from '../../records/charges/load-notices';
import { equippedLoad, withPartsLeft } from '../../records/forms/load-parts';
import { asPublished } from '../../records/forms/load-saving';
import { equippedRifle } from '../../records/forms/rifle-saving';
import { asEnteredElsewhere } from '../../records/forms/rifle-scope';
import { RECORD_FIELDS } from '../../records/join/record-fields';
import { withReplaced } from '../../records/join/replaced-values';
import type { Equipped } from '../../records/parts/components';
import { withPartFollowed } from '../../records/parts/renamed-part';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../../records/record-types';
import { calledAsSaid } from '../../records/rounds/called-as-said';
import { withRoundsAsLoaded } from '../../records/rounds/rounds-as-loaded';
import { verifiedAnew } from '../../records/rounds/verified';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { measuredAtC, withWarmthAtShots } from '../../records/velocity/measured-warmth';
import { temperatureOfVelocity } from '../../records/velocity/velocity-time';
import { editReloadBatchRow } from '../../reloading/batch/edit-flat-values';
import { listOf, numberOrNull, type Stored } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import {
  type Entries,
  editFor,
  fieldsInOrder,
  fieldsReplacedBy,
  followItem,
  type PersonalItemEdit,
} from './edit-form';
import { EDIT_KINDS, PHOTO_REVIEW_REFUSAL } from './form-table';
import { stampSpecifications } from './specifications';

export class PersonalItemEditError extends Error {
  override readonly name = 'PersonalItemEditError';
}

const ITEM_GONE = 'This item no longer exists.';

/** The document with the item's new values; fails with a sentence when they can't stand. */
export function updatePersonalItem(
  document: LocalData,
  target: PersonalItemRef,
  edit: PersonalItemEdit,
  at = nowIso(),
): LocalData {
  const { kind, id } = target;
  const stored = findItem(document, target) as Stored | undefined;
  const problem = firstProblem(document, target, stored, edit);
  if (problem || !stored) throw new PersonalItemEditError(problem);

  const values = DERIVED[kind]?.(edit.values, stored, document, at) ?? edit.values;
  const kept = ['id', 'createdAt', ...(EDIT_KINDS[kind].links ?? [])].map((member) => [
    member,
    stored[member],
  ]);
  const edited = { ...stored, ...values, ...Object.fromEntries(kept), updatedAt: at };
  const { components = document.components, record } = equipped(kind, document, edited, stored);
  const items = itemsOf(document, kind).map((item) => (item.id === id ? record : item)) as PersonalItems;
  const changed = withItems({ ...document, components }, kind, items);
  return { ...(FOLLOWED[kind]?.(changed, stored) ?? changed), updatedAt: at, pendingSync: true };
}

/** What other records say once the item says something else. */
const FOLLOWED: Partial<Record<PersonalItemKind, (changed: LocalData, before: Stored) => LocalData>> = {
  component: (changed, before) => withPartFollowed(changed, before as unknown as ComponentRecord),
  chronographSession: (changed, before) =>
    withFirstSessionFollowed(changed, before as unknown as ChronographSession),
  load: (changed, stored) => {
    const before = asLoad(stored);
    return withWarmthAtShots(withPartsLeft(withRoundsAsLoaded(changed, before), before), before);
  },
};

/** The record with the parts that it newly names: load development, for one, begins from them. */
function equipped(
  kind: PersonalItemKind,
  document: LocalData,
  edited: Stored,
  stored: Stored,
): Partial<Equipped<unknown>> {
  if (kind === 'load') return equippedLoad(document, asLoad(edited), asLoad(stored));
  if (kind !== 'rifle') return { record: edited };
  const changed = changedFields(RECORD_FIELDS.rifle, stored, edited);
  return equippedRifle(document, asRifle(edited), (field) => changed.has(field));
}

/** Puts the user's own entries over what the item holds by now: what came from elsewhere meanwhile stays. */
export function withEntries(document: LocalData, target: PersonalItemRef, entries: Entries): LocalData {
  const item = findItem(document, target);
  if (!item) throw new PersonalItemEditError(ITEM_GONE);
  const followed = followItem(document, target, entries);
  const edited = updatePersonalItem(document, target, editFor(target, { ...item }, followed.draft));
  return withReplaced(edited, target, item, fieldsReplacedBy(target, followed));
}

function firstProblem(
  document: LocalData,
  { kind }: PersonalItemRef,
  stored: Stored | undefined,
  edit: PersonalItemEdit,
): string | undefined {
  if (kind === 'reloadPhotoDraft') return PHOTO_REVIEW_REFUSAL;
  if (!stored) return ITEM_GONE;
  if (edit.kind !== kind) return 'The editor type does not match this item.';
  const rules = EDIT_KINDS[kind];
  return (
    rules.readOnlyReason?.(stored, document) ??
    fieldsInOrder(kind, stored, rules.checkFirst)
      .map(({ key, problem }) => problem?.(edit.values[key], stored))
      .find(Boolean) ??
    rules.problem?.(edit.values, document)
  );
}

const asRifle = (stored: Stored) => stored as unknown as RifleProfile;
const asLoad = (stored: Stored) => stored as unknown as LoadProfile;

type Derive = (values: Stored, stored: Stored, document: LocalData, at: string) => object;

/** What is still to be measured counts as 0 in a rifle or load. */
const measured = (values: Stored): Stored =>
  Object.fromEntries(Object.entries(values).map(([member, value]) => [member, value === null ? 0 : value]));

/** What follows from an edit without being typed. */
const DERIVED: Readonly<Partial<Record<PersonalItemKind, Derive>>> = {
  rifle(values, stored) {
    const rifle = asRifle({ ...stored, ...measured(values) });
    const { scopeNominalClickUnit, scopeNominalClickValue } = rifle;
    // What was published of a former scope has left the form with its name: what stands there was entered for this one.
    return { ...asEnteredElsewhere(rifle, asRifle(stored)), scopeNominalClickUnit, scopeNominalClickValue };
  },
  load: (values, stored, document, at) => {
    const named = asLoad({ ...stored, ...measured(values) });
    const before = calledAsSaid(asLoad(stored), named, document.confirmedChanges);
    const typed = asPublished({ ...named, partNames: before.partNames }, asLoad(stored));
    const load = verifiedAnew(typed, asLoad(stored), at);
    const { muzzleVelocityFps, temperatureOfFps = muzzleVelocityFps } = load;
    const isOfOther = [temperatureOfFps, stored.muzzleVelocityFps].some((fps) => fps !== muzzleVelocityFps);
    const entered = asCompared(load, asLoad(stored), document.publishedCharges);
    // What was shown is that of the shots, if any: left as it stood, nobody has entered it, or taken out that of another velocity.
    const isUnseen = temperatureOfVelocity(asLoad(stored)) === null;
    const shown = measuredAtC(asLoad(stored), document);
    if (isUnseen && [undefined, shown].includes(load.muzzleVelocityTemperatureC)) {
      const { muzzleVelocityTemperatureC } = asLoad(stored);
      return { ...entered, muzzleVelocityTemperatureC };
    }
    // Here the temperature stands beside the velocity, and whoever saves them means both.
    return { ...entered, ...(isOfOther && { temperatureOfFps: muzzleVelocityFps }) };
  },
  component: (values, stored, _document, at) => stampSpecifications(values, stored, at),
  reloadBatch: (values, stored, _document, at) => editReloadBatchRow(stored, values, at),
  chronographSession: withStatistics,
};

function withStatistics(values: Stored, { loadId }: Stored, { loads }: LocalData): Stored {
  const estimatedBcG7 = numberOrNull(values.estimatedBcG7);
  const bcG7 = loads.find(({ id }) => id === loadId)?.bcG7 ?? 0;
  return {
    ...values,
    ...figuresOf(listOf(values.acceptedVelocitiesFps) as number[]),
    bcDifferencePct: estimatedBcG7 !== null && bcG7 > 0 ? ((estimatedBcG7 - bcG7) / bcG7) * 100 : null,
  };
}
