/*
 * Finds what gave way when two phones had changed the same record, and puts that into sentences
 * for people. During a join, withReplaced looks up the record as it now stands, has replacedValues
 * collect the contested values that differ, and stores them in the document as edits. Later
 * overruledText takes one edit, reads its record afresh and picks the wording by the property that
 * the edit carries. Old values are stored raw and get their units only when told, from the
 * settings of that moment. WORDS drives both halves: valuesBefore lists no member that is absent
 * from it.
 */
import { changedFields, isSaidAlike, withGivenUp } from '../../document/items/fields';
import { findItem, itemsOf, type PersonalItems, withItems } from '../../document/items/items';
import {
  besideName,
  type PersonalItemKind,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import {
  type Doubles,
  type OverruledEdit,
  type PutAwayPlace,
  type ReplacedValues,
  type UnsentEdit,
  type UnsentEdits,
  withOverruled,
} from '../../document/join/overruled-edits';
import type { DocumentParts, DocumentSettings, LocalData } from '../../document/local-data';
import { roundTo } from '../../shared/numbers';
import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import {
  angleText,
  distanceText,
  measuredVelocityText,
  pressureText,
  rifleLengthText,
  temperatureText,
  windText,
} from '../../shared/units';
import { inChosenUnits } from '../../shared/units-in-text';
import { listed } from '../../shared/words';
import { specificationName } from '../catalog/facts';
import { sessionFigures } from '../names/session-words';
import { asCalledNow } from '../parts/part-names';
import { nameOfBox } from '../rounds/boxes';
import type { ChronographSession } from '../velocity/chronograph-session';
import { fieldsOfKind } from './record-fields';

/**
 * The type says number so that the unit formatters fit as they are, but wordsOf casts whatever the
 * record holds. Text, lists and booleans arrive here too, and a phrasing for such a member has to
 * take them.
 */
type Say = (value: number, settings: DocumentSettings) => string;

/** Without the decimals that a calculation has left. */
const plain = (value: unknown): string => textOf(typeof value === 'number' ? roundTo(value, 4) : value);
/**
 * The no-break space keeps a number and its unit on one line: 8 with “in” reads “8 in”, and
 * 41.50000001 with “gr” reads “41.5 gr”.
 */
const unit =
  (name: string): Say =>
  (value) =>
    `${plain(value)}\u00a0${name}`;
/** Where a group was, as the record of it tells. */
const impact: Say = (cm, settings) => inChosenUnits(`${plain(cm)} cm`, settings);
const quoted: Say = (value) => `“${value}”`;
const readings: Say = (value, settings) =>
  listOf(value)
    .map((fps) => measuredVelocityText(fps as number, settings))
    .join(', ');
/**
 * Anything but “mil” is told as MOA, an unknown word included. A blank one doesn’t get this far,
 * because wordsOf answers “nothing” first.
 */
const clickUnit: Say = (value) => (textOf(value) === 'mil' ? 'MRAD' : 'MOA');

/** What people call the values of a record, and how they say them. The others follow from these. */
const WORDS: Readonly<Record<string, readonly [name: string, say?: Say]>> = {
  name: ['Name', quoted],
  make: ['Make'],
  model: ['Model'],
  caliber: ['Caliber'],
  barrelLengthMm: ['Barrel length', rifleLengthText],
  twistInches: ['Twist', unit('in')],
  twistDirection: ['Twist direction'],
  sightHeightMm: ['Sight height', rifleLengthText],
  zeroDistanceM: ['Zero', distanceText],
  scope: ['Scope'],
  clickUnit: ['Click unit', clickUnit],
  clickValue: ['Click value'],
  cartridge: ['Cartridge'],
  bullet: ['Bullet'],
  bulletWeightGrains: ['Bullet weight', unit('gr')],
  bulletLengthInches: ['Bullet length', unit('in')],
  bulletDiameterInches: ['Bullet diameter', unit('in')],
  bcG7: ['Working G7 BC'],
  publishedBcG7: ['Published G7 BC'],
  muzzleVelocityFps: ['Muzzle velocity', measuredVelocityText],
  muzzleVelocityTemperatureC: ['Velocity temperature', temperatureText],
  powder: ['Powder'],
  powderChargeGrains: ['Charge', unit('gr')],
  primer: ['Primer'],
  brass: ['Brass'],
  manufacturer: ['Manufacturer'],
  partNumber: ['Part number'],
  values: ['Specifications', (values) => listOf(values).map(specification).join(', ')],
  category: ['Type'],
  makeModel: ['Make / model'],
  serialNumber: ['Serial number'],
  title: ['Setting'],
  value: ['Value'],
  unit: ['Unit'],
  recordedAt: ['Recorded'],
  notes: ['Notes', quoted],
  fileName: ['Name', quoted],
  source: ['Source'],
  capturedAt: ['Captured'],
  fromBox: ['Box', (fromBox) => nameOfBox({ fromBox }) || 'none'],
  acceptedVelocitiesFps: ['Accepted velocities', readings],
  rejectedVelocitiesFps: ['Rejected velocities', readings],
  rawVelocitiesFps: ['Raw velocities', readings],
  estimatedBcG7: ['Estimated G7 BC'],
  observedAt: ['Observed'],
  distanceM: ['Distance', distanceText],
  elevationMoa: ['Elevation', angleText],
  windMoa: ['Wind correction', angleText],
  temperatureC: ['Temperature', temperatureText],
  pressureHpa: ['Pressure', pressureText],
  humidityPct: ['Humidity', unit('%')],
  windSpeedKmh: ['Wind speed', windText],
  windFromClock: ['Wind from clock'],
  impactVerticalCm: ['Vertical impact', impact],
  impactHorizontalCm: ['Horizontal impact', impact],
  confirmed: ['Confirmed', (isConfirmed) => (isConfirmed ? 'yes' : 'no')],
};

/**
 * Blank pieces drop out before the joining, so a row without a unit ends with its value and leaves
 * no stray space.
 */
function specification(stored: unknown): string {
  const { label, fieldKey, value, unit } = membersOf(stored);
  return [specificationName({ label, fieldKey, unit }), value, unit].map(textOf).filter(Boolean).join(' ');
}

/** What a record said of all that has a name for people, where it says something else now. */
export const valuesBefore = (
  before: Stored,
  now: Stored,
  isMeant = (_member: string) => true,
): ReplacedValues['values'] =>
  Object.fromEntries(
    Object.keys(WORDS)
      .filter((member) => isMeant(member) && !isSaidAlike(before[member], now[member]))
      .map((member) => [member, before[member] ?? null]),
  );

/** Each phone keeps these by itself, as soon as it hears of the rounds. */
const WORKED_OUT: ReadonlySet<string> = new Set(['firedGrains' satisfies keyof ChronographSession]);

/** What two phones changed in the same fields, and so gave way in one of them. */
export function replacedValues(
  kind: PersonalItemKind,
  given: PersonalRecord,
  kept: PersonalRecord,
  contested: ReadonlySet<string>,
): OverruledEdit[] {
  // For a kind without a field table, each member counts as a field of its own, through the
  // fallback to `member` below.
  const fields = fieldsOfKind(kind) ?? {};
  // The parts are first called as the kept record calls them. Without this, a bullet that was only
  // renamed would be told as a replaced one.
  const replaced = asCalledNow(given, kept);
  // A difference counts only if its field is contested and isn’t one that each phone works out by
  // itself. One such field is enough to go on.
  const isSame = [...changedFields(fields, replaced, kept)].every(
    (field) => !contested.has(field) || WORKED_OUT.has(field),
  );
  if (isSame) return [];
  const [before, now] = [membersOf(replaced), membersOf(kept)];
  // `contested` holds names of fields, while WORDS goes by member, so each member is translated
  // first. Where several members share one field, a contest over it tells of each of them that
  // differs.
  const values = valuesBefore(before, now, (member) => contested.has(textOf(fields[member] ?? member)));
  // No values are left when the difference lies in a member that WORDS doesn’t name. Then a
  // finished sentence is stored in place of an edit, and overruledText later returns it unchanged,
  // with the name the record has today.
  return Object.keys(values).length > 0
    ? [{ kind, id: kept.id, values }]
    : [`${changedOnTwo(kind, now)} The later change counts. Look through it in MY WORKSPACE.`];
}

/** Tells both this phone and the one that made them of the edits that were written over where both had changed a field. */
export function withReplaced(
  saved: LocalData,
  target: PersonalItemRef,
  before: PersonalRecord,
  contested: ReadonlySet<string>,
): LocalData {
  const now = findItem(saved, target);
  const edits = now ? replacedValues(target.kind, before, now, contested) : [];
  // With no record left or nothing replaced, the very same document goes back, so a caller gets no
  // new object for nothing.
  if (!now || edits.length === 0) return saved;
  const told = withGivenUp(fieldsOfKind(target.kind) ?? {}, now, before, [...contested]);
  // The record is found by identity, so `now` has to be the very object in this list. The one
  // comparison also keeps the others as they are, in their order.
  const items = itemsOf(saved, target.kind).map((item) => (item === now ? told : item));
  return withOverruled(withItems(saved, target.kind, items as PersonalItems), edits);
}

/**
 * Each text continues “another one …” and is followed by “, with that change.”, so it has to end
 * without a full stop.
 */
const PUT_AWAY: Readonly<Record<PutAwayPlace, string>> = {
  archived: 'archived it. It is in the archive now',
  trashed: 'moved it to Trash. It is in Trash now',
};

const changedOnTwo = (kind: PersonalItemKind, record: object, document?: LocalData) =>
  `“${personalItemLabel(kind, { ...record }, document)}” was changed twice.`;

/** No rifle or load has 0 of anything, nor have rounds: nobody has entered that. */
const isMade = (kind: PersonalItemKind) => ['rifle', 'load', 'reloadBatch'].includes(kind);

/** The same in a sentence, with the values that count by now. */
export function overruledText(document: LocalData, edit: OverruledEdit): string {
  // Plain sentences have to be handled first, since `in` throws on a string. After that, each
  // check looks for a property that marks one shape of edit, and what is left at the end holds
  // replaced values.
  if (typeof edit === 'string') return edit;
  if ('unsent' in edit) return unsentText(document, edit);
  if ('doubles' in edit) return doublesText(document, edit);
  const item = findItem(document, edit);
  const now = membersOf(item);
  if ('place' in edit) {
    // Nobody has archived a part that the last load was made without.
    const how =
      item && lifecycleOf(item).byItself
        ? 'the last load with it got another one. It is in the archive now'
        : `another one ${PUT_AWAY[edit.place]}`;
    return `“${personalItemLabel(edit.kind, now, document)}” was changed on one phone while ${how}, with that change. If you still want it, restore it in MY WORKSPACE.`;
  }
  if ('paired' in edit) {
    // Both are read from the record as it stands, so the question follows a later correction. A
    // load’s charge of 0 is put as “nothing”, not as “0 gr”.
    const [velocity, charge] = ['muzzleVelocityFps', 'powderChargeGrains'].map((member) =>
      wordsOf(member, edit.kind, document).said(now[member]),
    );
    return `${changedOnTwo(edit.kind, now, document)} Is ${velocity} right for ${charge}? If not, correct it in the load.`;
  }
  if ('isCopy' in edit) {
    // The edit points at the copy, and the copy’s `copyOf` leads to the original. The sentence
    // needs both names, to tell which was changed and what to compare it with.
    const original = membersOf(findItem(document, { kind: edit.kind, id: textOf(now.copyOf) }));
    const [name, copyName] = [original, now].map((item) => personalItemLabel(edit.kind, item, document));
    const why = lifecycleOf(now).staysFor
      ? 'Of its two versions, two phones had each put away the one that the other kept. So both are back.'
      : 'Both versions are kept.';
    return `“${name}” was changed on two phones. ${why} Compare it with “${copyName}” in MY WORKSPACE, then move the one that is wrong to Trash.`;
  }
  const why = reason(edit.values, now);
  return [changedOnTwo(edit.kind, now, document), ...toldValues(document, edit), ...why].join(' ');
}

function roundsTwiceText(document: LocalData, doubles: Doubles['doubles']): string {
  const pairs = doubles.map(({ kind, id, other }) => {
    const [one, two] = [id, other].map((each) => {
      const session = membersOf(findItem(document, { kind, id: each }));
      return besideName(personalItemLabel(kind, session), sessionFigures(session, document.settings));
    });
    // When name and figures of both sessions read alike, telling them apart by these is
    // impossible, so the text is given once.
    return one === two ? `“${one}” is there twice.` : `“${one}” and “${two}” hold the same rounds.`;
  });
  return `${pairs.join(' ')} Two phones have saved them. Keep the session that is right, and move the other to Trash in MY WORKSPACE.`;
}

/** Whoever loads or fires by the record of the other one has a wrong charge. */
function namesakesText(document: LocalData, doubles: Doubles['doubles']): string {
  // A pair without `differIn` still gets its sentence about the two boxes, just with no values
  // after it.
  const told = doubles.map(({ kind, id, other, differIn = [] }) => {
    const [one, two] = [id, other].map((each) => membersOf(findItem(document, { kind, id: each })));
    const values = differIn.map((member) => {
      const { name, said } = wordsOf(member, kind, document);
      return `${name}: ${said(one![member])} in one, ${said(two![member])} in the other.`;
    });
    return [`There are two boxes “${personalItemLabel(kind, one!)}”.`, ...values].join(' ');
  });
  return `${told.join(' ')} Find out which is which before you fire any of them, and give each a name of its own in MY WORKSPACE.`;
}

function doublesText(document: LocalData, { doubles, isSettled }: Doubles): string {
  // One pair with `differIn` is enough to turn the whole notice into the warning about boxes, even
  // if the doubles are settled. It has to come before the other wordings, which speak of equal
  // values.
  if (doubles.some(({ differIn }) => differIn)) return namesakesText(document, doubles);
  // This wording fits only sessions, so a list that mixes them with other kinds falls through to
  // the general one below.
  if (!isSettled && doubles.every(({ kind }) => kind === 'chronographSession'))
    return roundsTwiceText(document, doubles);
  const names = doubles.map((ref) => `“${personalItemLabel(ref.kind, membersOf(findItem(document, ref)))}”`);
  // Keeps the grammar right for both forms below: one name gives “was entered twice … Keep one”,
  // two names give “were each entered twice … Keep one of each”.
  const [was, one] = names.length > 1 ? ['were each', 'one of each'] : ['was', 'one'];
  return isSettled
    ? `${listed(names)} ${was} there twice, and two phones had each put away what the other one kept. So ${one} stays in use. If you don’t need it, move it to Trash in MY WORKSPACE.`
    : `${listed(names)} ${was} entered twice with the same values. Keep ${one}, and move the other to Trash in MY WORKSPACE.`;
}

function toldValues(document: LocalData, { kind, id, values }: ReplacedValues): string[] {
  const now = membersOf(findItem(document, { kind, id }));
  // A rifle that has a twist of 8 now, with 10 stored as the replaced value, gives “Twist: 8 in
  // stands now, not 10 in.”
  return Object.entries(values).map(([member, before]) => {
    const { name, said } = wordsOf(member, kind, document);
    return `${name}: ${said(now[member])} stands now, not ${said(before)}.`;
  });
}

function wordsOf(member: string, kind: PersonalItemKind, { settings }: LocalData) {
  // A member that WORDS doesn’t know is called by its own key and said plainly, so an edit that
  // holds one can still be told.
  const [name, say = plain] = WORDS[member] ?? [member];
  // Zero is blank only for the kinds in isMade. A rifle’s twist of 0 reads “nothing”, while an
  // impact of 0 cm in a dopeRecord is a measurement and is said as such.
  const isBlank = (value: unknown) => textOf(value) === '' || (value === 0 && isMade(kind));
  const said = (value: unknown) => (isBlank(value) ? 'nothing' : say(value as number, settings));
  return { name, said };
}

/** All that a record says beside its name and notes, as people call it: “Twist: 8 in”. What its members in `told` say isn't told again. */
export function toldOfRecord(
  document: LocalData,
  kind: PersonalItemKind,
  record: Stored,
  told: readonly string[],
): string[] {
  return Object.keys(WORDS).flatMap((member) => {
    const { name, said } = wordsOf(member, kind, document);
    const text = said(record[member]);
    // A blank member is recognised by its wording: it says the same as an empty value would, and
    // is left out. This way the rule about zeros in wordsOf holds here as well.
    const isTold = ['name', 'notes', ...told].includes(member) || text === said('');
    return isTold ? [] : `${name}: ${text}`;
  });
}

/** What somebody’s copy of a record says otherwise than the owner’s own. */
export function differencesOfCopy(
  document: LocalData,
  kind: PersonalItemKind,
  own: PersonalRecord,
  copy: PersonalRecord,
): string[] {
  const [yours, theirs] = [own, copy].map(membersOf) as [Stored, Stored];
  // Only the keys of valuesBefore are used, to learn which members differ. The sentence then puts
  // the copy’s value first and the owner’s second.
  return Object.keys(valuesBefore(yours, theirs, (member) => member !== 'name')).map((member) => {
    const { name, said } = wordsOf(member, kind, document);
    return `${name}: ${said(theirs[member])}, yours says ${said(yours[member])}.`;
  });
}

const DONE: Readonly<Record<UnsentEdit['did'], string>> = {
  added: 'was added.',
  changed: 'was changed.',
  restored: 'was restored.',
  archived: 'was archived.',
  trashed: 'was moved to Trash.',
  deleted: 'was deleted for good.',
};

/** What people call the parts of the document that aren't told record by record. The empty ones follow from others. */
const PARTS: Partial<Record<keyof DocumentParts, string>> = {
  settings: 'settings',
  reloadPhotoDrafts: 'worksheet photos',
  proposals: 'entries to review',
  deviceCaptures: 'device readings',
  calibration: 'range days and shots',
  zeroings: 'zeros',
  confirmedChanges: 'answers about rifles and loads',
  statedMaxima: 'published maxima',
  rifleMaxima: 'published maxima',
  targetPhotoWorkspace: 'target photos',
  formerRecords: '',
  toldMaxima: '',
  chatMessages: '',
  unreadable: '',
};
/**
 * Only a part that PARTS leaves out becomes “other entries”. Because of `??`, an entry that is
 * there keeps its own text, even a blank one.
 */
export const wordsOfPart = (name: keyof DocumentParts): string => PARTS[name] ?? 'other entries';

/** Somebody else may have had the phone meanwhile. */
function unsentText(document: LocalData, { unsent, parts = [], development = [] }: UnsentEdits): string {
  // The name comes from the edit, not from the document, so a record that was deleted for good can
  // still be named.
  const told = unsent.map((edit) =>
    [`“${edit.name}” ${DONE[edit.did]}`, ...toldValues(document, edit)].join(' '),
  );
  if (parts.length > 0) {
    const also = unsent.length > 0 ? 'Also changed' : 'Changed';
    // Several parts can share one wording, as statedMaxima and rifleMaxima do. The Set tells it
    // once.
    told.push(`${also}: ${listed([...new Set(parts.map(wordsOfPart))])}.`);
  }
  if (development.length > 0) told.push(`Changed in LOAD DEVELOPMENT: ${listed(development)}.`);
  return [
    'This was changed on this phone before you signed in. If it wasn’t you, put it right. Until you have read this, nothing that is changed on this phone goes to your other ones.',
    ...told,
  ].join('\n');
}

/** Whoever changed something else, or changed it later, wonders why a charge gave way. */
function reason(before: Readonly<Record<string, unknown>>, now: Readonly<Record<string, unknown>>): string[] {
  if (!('powderChargeGrains' in before)) return [];
  const charge = Number(before.powderChargeGrains);
  // One that the load had earlier was entered on neither phone.
  const isFormer = listOf(now.formerRecipes).some((each) => membersOf(each).powderChargeGrains === charge);
  // If cartridge, bullet or powder gave way too, the two charges belong to different rounds, and
  // calling one of them the lower would mislead.
  const isOfSameRound = ['cartridge', 'bullet', 'powder'].every((member) => !(member in before));
  // With 42 replaced by 41.5 in the same round, the first sentence is told; with 41 replaced by
  // 41.5 it isn’t. The one about velocity depends only on whether the velocity gave way as well.
  return [
    isOfSameRound && !isFormer && Number(now.powderChargeGrains) < charge ? ['The lower charge stands.'] : [],
    'muzzleVelocityFps' in before ? ['Its own velocity goes with it.'] : [],
  ].flat();
}
