import { inUseAgain } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { isSameContent } from '../../shared/same-content';
import { sha256Text } from '../../shared/sha256';
import { numberOrNull } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { losesThousands, readTypedNumber } from '../../ui/form/typed-number';
import { partKind } from '../catalog/categories';
import { factNumber, formatCatalogValue, SCOPE_CLICK, specificationName } from '../catalog/facts';
import { inchesOf } from '../catalog/g7-options';
import { isMisspelt } from '../charges/names/powder-names';
import { formerRecord } from '../names/former-records';
import { isOnePartTwice } from '../names/namesakes';
import { clickWithUnit } from '../plausible/plausible-click';
import type {
  CatalogReference,
  ComponentAttachment,
  ComponentRecord,
  ComponentValue,
  LoadProfile,
} from '../record-types';
import { loadHasSourceBoundPublishedG7 } from '../velocity/provenance';
import type { Bullet } from './bullet-names';
import { haveSameNumbers, isAmong, namesOf } from './part-names';
import { bulletWeight, withLacking, withPublishedAnew } from './part-values';
import { isSurelyCalled } from './surely-called';
import { partCalled } from './tins';

/** A part as a rifle, a load or the catalogue describes it. */
export interface ComponentSpec {
  categoryCode: string;
  name: string;
  manufacturer?: string;
  model?: string;
  partNumber?: string;
  notes?: string;
  /** What the notes say as long as nobody has written any. */
  remark?: string;
  catalogReference?: CatalogReference;
  values?: ComponentValue[];
  /**
   * What only the load that tells of it has said of its part until now. A load fills in what the part lacks, and corrects that: all else
   * there is the part's own, or other loads rely on it.
   */
  valuesBefore?: ComponentValue[];
  /**
   * The part that only this record names: another weight corrects it, where it would else be another bullet’s, and so does its name
   * without a slip.
   */
  correctedId?: string;
  /** The part that the record has in this role already: of namesakes, that one is meant, and it stays where its owner has put it. */
  attachedId?: string;
  /** It only has the former name of one that is called otherwise by now. */
  isAnother?: boolean;
}

/** The user's parts, and which of them there were. */
export type KnownParts = Pick<LocalData, 'components' | 'formerRecords'>;

interface EnsuredComponent {
  /** None for a part without a name. */
  component?: ComponentRecord;
  components: ComponentRecord[];
}

/** What the owner's own record of a bullet says under this key; undefined where there is none. */
export function knownOfPart(
  components: readonly ComponentRecord[],
  { bullet, bulletWeightGrains }: Bullet,
  key: 'bc_g7' | 'projectile_length_in',
): number | undefined {
  const part = components.find(
    ({ archivedAt, categoryCode, name, values }) =>
      !archivedAt &&
      partKind(categoryCode) === 'projectile' &&
      isAmong([name], bullet) &&
      bulletWeight(values) === bulletWeightGrains,
  );
  return factNumber(part?.values.find(({ fieldKey }) => fieldKey === key)?.value) || undefined;
}

/** One that another phone had changed lives on. */
export const isDeletedPart = ({ components, formerRecords }: KnownParts, id: string): boolean =>
  formerRecord({ formerRecords }, { kind: 'component', id }) !== undefined &&
  components.every((component) => component.id !== id);

/** Two phones on which the same part is first named make one part of it. One that was renamed or deleted stays what it was. */
function idOfNew(
  { components, formerRecords }: KnownParts,
  { categoryCode, name, values }: ComponentSpec,
): string {
  const said = [partKind(categoryCode), name.trim().toLowerCase(), bulletWeight(values)];
  const id = idOutOf(said.filter(Boolean).join(' '));
  const isTaken =
    components.some((component) => component.id === id) || isDeletedPart({ components, formerRecords }, id);
  return isTaken ? idOutOf(makeId()) : id;
}

const idOutOf = (text: string): string => `component-${sha256Text(text).slice(0, 16)}`;

/** Whether a part was made because something named it. The id of one that its owner has entered in Parts tells the time. */
export const isNotedByItself = ({ id }: ComponentRecord): boolean => /^component-[\da-f]{16}$/.test(id);

const isNamed = (part: ComponentRecord, name: string): boolean =>
  part.name.trim().toLowerCase() === name.toLowerCase();

/** What the catalogue calls a part is no slip. Of a scope, its name in full is the same one, too: only one is on the rifle. */
function isMistyped(part: ComponentRecord, name: string): boolean {
  if (part.catalogReference) return false;
  if (partKind(part.categoryCode) === 'scope') return isSurelyCalled('scope', part.name, name);
  return !isAmong(namesOf(part), name) && haveSameNumbers(part.name, name) && isMisspelt(part.name, name);
}

/** One that was put away, and that nothing tells from what a rifle or load is made with now. */
const putAwayTwin = (
  components: readonly ComponentRecord[],
  { catalogReference, ...part }: ComponentRecord,
): ComponentRecord | undefined =>
  components.find(
    (other) =>
      other.archivedAt &&
      isOnePartTwice(other, { ...part, catalogReference: catalogReference ?? other.catalogReference }),
  );

/** Finds the user's part of this kind and name and brings it up to date, or makes it. One that was put away is back in use. */
export function ensureManualComponent(parts: KnownParts, spec: ComponentSpec): EnsuredComponent {
  const { components } = parts;
  const name = spec.name.trim();
  if (!name) return { components };
  const texts = {
    manufacturer: spec.manufacturer?.trim() ?? '',
    model: spec.model?.trim() ?? '',
    partNumber: spec.partNumber?.trim() ?? '',
    notes: spec.notes?.trim() ?? '',
  };
  const now = nowIso();
  const namesakes = components.filter((component) => {
    const { archivedAt, categoryCode, id } = component;
    if (archivedAt && id !== spec.attachedId) return false;
    // Nobody was asked whether the former name of one that was put away means that.
    const names = spec.isAnother || archivedAt ? [component.name] : namesOf(component);
    return (
      // The catalogue has codes of its own.
      partKind(categoryCode) === partKind(spec.categoryCode) &&
      (names.some((known) => known.trim().toLowerCase() === name.toLowerCase()) ||
        partCalled(component, names)(name)?.closeness === 'its lot')
    );
  });
  // A former name is that of another part, once one has it.
  const fitOf = (part: ComponentRecord) =>
    2 * Number(isNamed(part, name)) + Number(part.id === spec.attachedId);
  namesakes.sort((a, b) => fitOf(b) - fitOf(a));
  const weight = bulletWeight(spec.values);
  const mistyped = components.find((part) => part.id === spec.correctedId && isMistyped(part, name));
  const asNew: ComponentRecord = {
    id: '',
    categoryCode: spec.categoryCode,
    name,
    ...texts,
    notes: texts.notes || (spec.remark ?? ''),
    ...(spec.catalogReference && { catalogReference: spec.catalogReference }),
    values: spec.values ?? [],
    archivedAt: null,
    createdAt: now,
    updatedAt: now,
  };
  const known =
    namesakes.find((component) => bulletWeight(component.values) === weight) ??
    namesakes.find(({ id, values }) => !weight || !bulletWeight(values) || id === spec.correctedId) ??
    mistyped ??
    putAwayTwin(components, asNew);
  if (!known) {
    const component = { ...asNew, id: idOfNew(parts, spec) };
    return { component, components: [...components, component] };
  }
  const { values = [], valuesBefore, catalogReference } = spec;
  // What loads had said of one that was put away is older than what this says.
  const outdated =
    known.archivedAt && isNotedByItself(known)
      ? known.values.filter(({ fieldKey }) => values.some((value) => value.fieldKey === fieldKey))
      : [];
  const [first, second] = valuesBefore ? [known, texts] : [texts, known];
  const reference = first === known ? (known.catalogReference ?? catalogReference) : catalogReference;
  const told: ComponentRecord = {
    ...known,
    name: known === mistyped ? name : known.name,
    manufacturer: first.manufacturer || second.manufacturer,
    model: first.model || second.model,
    partNumber: first.partNumber || second.partNumber,
    notes: first.notes || second.notes,
    ...(reference && { catalogReference: reference }),
    values: valuesBefore
      ? withLacking(known.values, values, known.id === spec.attachedId ? valuesBefore : outdated)
      : withPublishedAnew(known.values, values),
  };
  // What says nothing new is no edit: another phone's would have to give way to it.
  const edited = isSameContent(told, known) ? known : { ...told, updatedAt: now };
  const component = known.id === spec.attachedId ? edited : inUseAgain(edited, now);
  if (component === known) return { component, components };
  return { component, components: components.map((other) => (other === known ? component : other)) };
}

/** The record of a rifle or load with these parts attached, each under its role, and all parts of the user with them. */
export interface Equipped<Item> {
  record: Item;
  components: ComponentRecord[];
}

/** Records the parts of a rifle or load as the user's own and attaches them. */
export function attachComponents<Item extends { componentAttachments: ComponentAttachment[] }>(
  { components, formerRecords }: KnownParts,
  record: Item,
  parts: readonly (ComponentSpec & { role: string })[],
): Equipped<Item> {
  let ensured: EnsuredComponent = { components };
  let componentAttachments = [...record.componentAttachments];
  for (const { role, ...spec } of parts) {
    const attachedId = componentAttachments.find((attachment) => attachment.role === role)?.componentId;
    ensured = ensureManualComponent({ ...ensured, formerRecords }, { ...spec, attachedId });
    componentAttachments = replaceAttachment(componentAttachments, role, ensured.component?.id);
  }
  return { components: ensured.components, record: { ...record, componentAttachments } };
}

/** Attaches a component in place of the role's earlier one; without a component the role stays empty. */
export function replaceAttachment(
  attachments: readonly ComponentAttachment[],
  role: string,
  componentId: string | undefined,
): ComponentAttachment[] {
  const others = attachments.filter((attachment) => attachment.role !== role);
  const isAttached = attachments.some((known) => known.role === role && known.componentId === componentId);
  if (isAttached && others.length === attachments.length - 1) return [...attachments];
  return componentId ? [...others, { componentId, role, attachedAt: nowIso() }] : others;
}

/** The identity of a catalogue item in the words of a part. */
export function catalogComponentTexts(
  reference: CatalogReference,
): Pick<ComponentSpec, 'manufacturer' | 'model' | 'partNumber' | 'catalogReference'> {
  return {
    manufacturer: reference.manufacturer,
    model: [reference.model, reference.variant].filter(Boolean).join(' '),
    partNumber: reference.partNumber || reference.sku,
    catalogReference: reference,
  };
}

/** One value for each published fact. A fact without a source may be dated otherwise than by its selection. */
export function publishedComponentValues(
  { publishedFacts, selectedAt }: CatalogReference,
  unsourcedAt = selectedAt,
): ComponentValue[] {
  return publishedFacts.map(({ fieldKey, value, unit, source }) => ({
    fieldKey,
    label: fieldKey,
    value,
    unit: typeof unit === 'string' ? unit : null,
    origin: 'published_snapshot',
    updatedAt: source ? selectedAt : unsourcedAt,
  }));
}

type LoadValueRow = [
  fieldKey: string,
  label: string,
  value: number | undefined,
  unit: string | null,
  isPublished?: boolean,
];

/** What a load says of its part; a measure of 0 is one that nobody has entered yet. Its charge is the load's own: several loads share a powder. */
export function componentValuesForLoad(role: 'projectile' | 'powder', load: LoadProfile): ComponentValue[] {
  if (role === 'powder') return [];
  const { bulletWeightGrains: weight, bulletLengthInches: length, bulletDiameterInches: diameter } = load;
  const facts = load.catalogReferences?.projectile?.publishedFacts ?? [];
  const isPublished = (
    key: string,
    value: number | undefined,
    convert = (published: number | null) => published,
  ) => facts.some((fact) => fact.fieldKey === key && convert(factNumber(fact.value)) === value);
  const rows: LoadValueRow[] = [
    ['projectile_weight_gr', 'Projectile weight', weight, 'gr', isPublished('projectile.weight_gr', weight)],
    ['bc_g7', 'Working G7 BC', load.bcG7, null],
    ['published_bc_g7', 'Published G7 BC', load.publishedBcG7, null, loadHasSourceBoundPublishedG7(load)],
    [
      'projectile_length_in',
      'Projectile length',
      length,
      'in',
      isPublished('projectile.length_mm', length, inchesOf),
    ],
    [
      'projectile_diameter_in',
      'Projectile diameter',
      diameter,
      'in',
      isPublished('projectile.diameter_mm', diameter, inchesOf),
    ],
  ];
  const updatedAt = nowIso();
  return rows
    .filter(([, , value]) => value)
    .map(([fieldKey, label, value, unit, published = false]) => ({
      fieldKey,
      label,
      value,
      unit,
      origin: published ? 'published_snapshot' : 'user_entered',
      updatedAt,
    }));
}

/** The one value that the component form edits. */
export interface ComponentValueTexts {
  /** The stored value that the form shows; none where a new one is entered. */
  shown?: Pick<ComponentValue, 'fieldKey' | 'label' | 'unit'>;
  specification: string;
  value: string;
  unit: string;
  /** The kind of part that it is of. */
  categoryCode?: string;
}

export const componentValueTexts = (value: ComponentValue | undefined): ComponentValueTexts => ({
  shown: value && { fieldKey: value.fieldKey, label: value.label, unit: value.unit },
  specification: value ? specificationName(value) : '',
  value: formatCatalogValue(value?.value ?? ''),
  unit: value?.unit ?? '',
});

/** The form shows a catalogue's key in words, which must not become its label. */
const isCalledSo = (value: Pick<ComponentValue, 'fieldKey' | 'label' | 'unit'>, name: string): boolean =>
  [specificationName(value), value.label || value.fieldKey].includes(name.trim());

/** The value that a form is about: the one that it names, else the one that it shows. */
export const valueInForm = (
  values: readonly ComponentValue[],
  {
    shown,
    specification,
    categoryCode,
  }: Pick<ComponentValueTexts, 'shown' | 'specification' | 'categoryCode'>,
): ComponentValue | undefined =>
  values.find((value) => isCalledSo(value, specification)) ??
  values.find(
    ({ fieldKey }) => specification.trim() && fieldKey === fieldKeyOf(specification, categoryCode),
  ) ??
  values.find(({ fieldKey }) => fieldKey === shown?.fieldKey);

/** Whether a number would lose what is written: "0412", "21E4", more than 15 digits, or "1.000" pieces. */
export const isCode = (typed: string): boolean =>
  /^\s*(?:0\d|\d+e\d+\s*$)/i.test(typed) || typed.replace(/\D/g, '').length > 15 || losesThousands(typed);

/**
 * The values of a component after its form was saved: one that was emptied is gone. An unchanged published value stays published.
 * Another name over another value is one more specification, and over the same value its better name.
 */
export function mergeComponentEditorValues(
  stored: ComponentValue[],
  form: ComponentValueTexts,
  updatedAt: string,
): ComponentValue[] {
  const known = valueInForm(stored, form);
  const before = componentValueTexts(known);
  const label = form.specification.trim();
  const text = form.value.trim();
  if (!label && !text) return stored.filter((value) => value !== known);
  if (!label || !text) return stored;
  // Another phone may have removed the one that is shown.
  const named = [known, form.shown].find((value) => value && isCalledSo(value, label));
  const fieldKey = named?.fieldKey ?? fieldKeyOf(label, form.categoryCode);
  if (known && named && form.value === before.value && form.unit === before.unit) return stored;
  const replaced = known?.fieldKey === fieldKey || form.value === before.value ? known : undefined;
  const click = CLICK.test(label) && clickWithUnit(`${text} ${form.unit}`);
  if (click) {
    const { unit, value } = click;
    // Whichever rifle it is put on counts with it.
    return [
      { ...SCOPE_CLICK, value: readTypedNumber(value) ?? value, unit, origin: 'user_entered', updatedAt },
      // The form of a rifle may have put one beside it.
      ...stored.filter((value) => value !== replaced && value.fieldKey !== SCOPE_CLICK.fieldKey),
    ];
  }
  const edited: ComponentValue = {
    fieldKey,
    label: named?.label || label,
    value: isCode(text) ? text : (numberOrNull(text) ?? text),
    unit: form.unit.trim() || null,
    origin: 'user_entered',
    updatedAt,
  };
  return replaced ? stored.map((value) => (value === replaced ? edited : value)) : [edited, ...stored];
}

/** "Click value", "Clicks", "One click" */
const CLICK = /^(?:one )?clicks?(?: (?:value|size|increment))?$/i;

/** What loads know of their bullet, by the words that its owner may have for it. */
const BULLET_WEIGHT = /^(?:(?:bullet|projectile) )?weight$/i;

/** In every alphabet: two names under one key would be one value, and the second would take the place of the first. */
function fieldKeyOf(label: string, categoryCode?: string): string {
  if (categoryCode === 'projectile' && BULLET_WEIGHT.test(label.trim())) return 'projectile_weight_gr';
  const key = label.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '_');
  return key.replace(/^_|_$/g, '') || 'custom_value';
}
