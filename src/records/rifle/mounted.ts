import type { InHistory } from '../../document/document-part';
import { itemsById } from '../../document/items/items';
import { editedAtOf, lifecycleOf } from '../../document/items/lifecycle';
import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { hasWords, searchable, searchedWords } from '../../shared/search';
import { isAmong } from '../parts/part-names';
import type { ComponentAttachment, FormerMounted, FormerScope, RifleProfile } from '../record-types';
import {
  barrelOf,
  enteredTime,
  type FormerBarrel,
  formerBarrelsOf,
  hasLengthOf,
  type OnUntil,
  wasNeverOff,
  withUnnamedBarrel,
} from './barrel';
import { clickScopeOf } from './former-scope';
import { isSameClick, isSameHeight, type Sight, sightOf, wrongSightsOf } from './sight';

/** What a rifle's zero rests on, besides its turret: with another scope, barrel or mount comes another zero. */
export interface Mounted {
  scope: string;
  /** What else the scope was called, if it was renamed. */
  scopeNames?: readonly string[];
  /** Its saved part: other rifles may have that very scope. */
  scopePart?: string;
  barrelLengthMm: number;
  wrongLengthsMm?: readonly number[];
  /** The saved parts that hold the scope to the barrel. */
  parts: string;
  /** What its record once said by mistake of a sight that is still on. */
  wrongSights?: readonly Sight[];
  /** When any of these was last taken off. Put back, it sits a little elsewhere. */
  remountedAt?: string;
}

const HOLDING = ['mount', 'ring', 'base'];

/** Whether a part is the scope, or holds it. */
export const holdsScope = ({ role }: Pick<ComponentAttachment, 'role'>): boolean =>
  role === 'scope' || HOLDING.includes(role);

type MountedRifle = Pick<
  RifleProfile,
  | 'scope'
  | 'barrelLengthMm'
  | 'componentAttachments'
  | 'partNames'
  | 'remountedAt'
  | 'unnamedBarrel'
  | 'correctedLength'
  | 'correctedSight'
  | 'ownScope'
> &
  Partial<Sight>;

type WithScope = Partial<Pick<RifleProfile, 'componentAttachments' | 'ownScope'>>;

const scopeOn = ({ componentAttachments = [], ownScope }: WithScope) =>
  componentAttachments.find(({ role, componentId }) => role === 'scope' && componentId !== ownScope);

/** The saved part that is a rifle's scope; undefined where only its name is known, which several may have. */
export const scopePartOf = (rifle: WithScope): string | undefined => scopeOn(rifle)?.componentId;

/** Since when its record has that scope. */
export const scopeSince = (rifle: WithScope): string => scopeOn(rifle)?.attachedAt ?? '';

/** A saved scope that was put on a rifle after another one had it. */
export interface ScopePutOn {
  rifle: RifleProfile;
  scopePart: string;
  at: string;
}

/** Also those that are off again. */
const scopesOn = (rifle: RifleProfile) => [...(rifle.formerScopes ?? []), scopeOn(rifle) ?? []].flat();

const isKept = (rifle: RifleProfile): boolean => lifecycleOf(rifle).state !== 'trashed';

/**
 * The saved scope that is no other rifle's, as its owner may have said since its shots. What was done with a rifle in Trash says nothing of any
 * other, either.
 */
export const ownScopeOf = (rifle: RifleProfile): string | undefined =>
  isKept(rifle) ? rifle.ownScope : scopePartOf({ ...rifle, ownScope: undefined });

/** The other rifles that have that very scope, or had it. */
export function riflesWithScopeOf(
  rifles: readonly RifleProfile[],
  rifle: WithScope & Pick<RifleProfile, 'id'>,
): readonly RifleProfile[] {
  const scope = scopePartOf(rifle);
  return rifles.filter(
    (other) =>
      other.id !== rifle.id &&
      isKept(other) &&
      scopesOn(other).some(({ componentId }) => componentId === scope),
  );
}

export const isScopeShared = (rifles: readonly RifleProfile[], rifle: RifleProfile): boolean =>
  riflesWithScopeOf(rifles, rifle).length > 0;

/** A scope sits on one rifle, whatever their records say: also one that is off again took the zero of the other along. */
export function scopesPutOn(rifles: readonly RifleProfile[]): ScopePutOn[] {
  const known = rifles.filter(isKept);
  return known.flatMap((rifle) =>
    scopesOn(rifle)
      .filter(({ componentId, attachedAt }) =>
        known.some(
          (other) =>
            other !== rifle &&
            scopesOn(other).some((had) => had.componentId === componentId && had.attachedAt < attachedAt),
        ),
      )
      .map(({ componentId, attachedAt }) => ({ rifle, scopePart: componentId, at: attachedAt })),
  );
}

const MOST_FORMER = 10;

/** The saved scopes that were on an edited rifle, the latest last: one that goes to and fro stands there for each time. */
function formerScopesOf(before: RifleProfile, now: RifleProfile): FormerScope[] | undefined {
  const scope = scopeOn(before);
  const isStillOn = ({ componentId, attachedAt }: ComponentAttachment) =>
    componentId === scope?.componentId && attachedAt === scope.attachedAt;
  if (!scope || now.componentAttachments.some(isStillOn)) return now.formerScopes;
  const { clickUnit, clickValue, formerScopes = [] } = before;
  return [...formerScopes, { ...scope, click: { clickUnit, clickValue } }].slice(-MOST_FORMER);
}

/** Shots of older releases don't say. */
function partsOf(rifle: MountedRifle): string[] {
  const { part } = barrelOf(rifle);
  return [...(part ? [`barrel ${part}`] : []), ...holdingOf(rifle)];
}

const holdingOf = ({ componentAttachments = [] }: Pick<MountedRifle, 'componentAttachments'>): string[] =>
  componentAttachments
    .filter(({ role }) => HOLDING.includes(role))
    .map(({ role, componentId }) => `${role} ${componentId}`)
    .sort();

/** The rifle says what it consists of by now: a name alone outdates no clicks. */
export const mountedOn = (rifle: MountedRifle | undefined): Mounted => ({
  scope: rifle?.scope ?? '',
  ...(rifle?.partNames && { scopeNames: rifle.partNames.find((names) => isAmong(names, rifle.scope)) }),
  ...(rifle && scopePartOf(rifle) && { scopePart: scopePartOf(rifle) }),
  barrelLengthMm: rifle?.barrelLengthMm ?? 0,
  ...(rifle?.correctedLength && { wrongLengthsMm: barrelOf(rifle).wrongLengthsMm }),
  ...(rifle?.correctedSight && { wrongSights: wrongSightsOf(rifle) }),
  parts: rifle ? partsOf(rifle).sort().join() : '',
  ...(rifle?.remountedAt && { remountedAt: rifle.remountedAt }),
});

/** A rifle as far as it is known for an earlier time: nobody fired with what was only mounted since. */
export function mountedAt(rifle: RifleProfile, at: string): RifleProfile {
  const { remountedAt = '', ...before } = rifle;
  return remountedAt > at ? before : rifle;
}

/** What one of them doesn't say is no difference. */
export const isSameMounted = (then: Partial<Mounted>, now: Partial<Mounted>): boolean =>
  then.remountedAt === now.remountedAt &&
  hasSameScope(then, now) &&
  hasLengthOf(then, now) &&
  haveSameParts(then.parts, now.parts);

const OF_BARREL = /^barrel /;

/** A barrel that only one of them names was there before: its owner was asked (`settleBarrel`), and a new one has set `remountedAt`. */
function haveSameParts(...both: (string | undefined)[]): boolean {
  const [one, other] = both.map((parts) => parts?.split(',').filter(Boolean));
  if (!one || !other) return true;
  const areNamed = [one, other].every((parts) => parts.some((part) => OF_BARREL.test(part)));
  const [a, b] = [one, other].map((parts) =>
    parts.filter((part) => areNamed || !OF_BARREL.test(part)).join(),
  );
  return a === b;
}

export const hasSameScope = (one: Partial<Mounted>, other: Partial<Mounted>): boolean =>
  scopesOf(one).some((scope) => scopesOf(other).some((others) => isSameScope(scope, others)));

/** Whether the scope of then is surely on, perhaps on other rings. */
export function hasStillScope(then: RifleProfile, now: RifleProfile): boolean {
  const [before, mounted] = [mountedOn(then), mountedOn(now)];
  const isNamed = before.scope.trim() !== '' && mounted.scope.trim() !== '';
  return isSameMounted(before, mounted) || (isNamed && hasSameScope(before, mounted));
}

const scopesOf = ({ scope = '', scopeNames = [] }: Partial<Mounted>): string[] => [scope, ...scopeNames];

/** Somebody may have named it more fully since. */
function isSameScope(one: string, other: string): boolean {
  const hasAll = (name: string, words: string) => hasWords(searchable([name]), searchedWords(words));
  return one === other || hasAll(one, other) || hasAll(other, one);
}

/** Whether something was taken off. What is only named for the first time was there before. */
export function isTakenOff(before: RifleProfile, now: RifleProfile): boolean {
  const { parts: _, ...was } = mountedOn(before);
  const is = mountedOn(now);
  const left = partsOf(now);
  return (
    (was.scope.trim() !== '' && is.scope.trim() === '') ||
    partsOf(before).some((part) => !left.includes(part)) ||
    !isSameMounted(was, is)
  );
}

type Sighted = Omit<FormerMounted, 'until'>;

/** Whether another scope came on: by name, by its saved part, or by its clicks. */
export const isOtherScope = (before: Sighted, now: Sighted): boolean =>
  !isSameClick(before, now) ||
  !hasSameScope(before, now) ||
  (scopePartOf(before) !== scopePartOf(now) && !!scopePartOf(before) && !!scopePartOf(now));

/** Whether the scope sits otherwise by now. */
export const isOtherMount = (before: Sighted, now: Sighted): boolean =>
  !isSameHeight(before, now) || holdingOf(before).join() !== holdingOf(now).join();

/** The scope and what holds it, without the barrel beneath, and what was said of them. */
export const sightingOf = (rifle: Sighted): Omit<Sighted, 'remountedAt'> => ({
  ...sightOf(rifle),
  scope: rifle.scope,
  ...(rifle.correctedSight && { correctedSight: rifle.correctedSight }),
  componentAttachments: rifle.componentAttachments.filter(holdsScope),
});

type OffSince = Pick<OnUntil, 'until' | 'enteredAt'>;

/** What its zero rested on, once that was changed. */
function formerMountedOf(before: RifleProfile, then: OffSince): FormerMounted[] {
  const { formerMounted = [], remountedAt } = before;
  return [...formerMounted, { ...sightingOf(before), remountedAt, ...then }].slice(-MOST_FORMER);
}

/** A rifle as it was before its zero last rested on something else: its owner says that this was never changed. */
export const neverChanged = ({
  formerMounted = [],
}: Pick<RifleProfile, 'formerMounted'>): Pick<RifleProfile, 'formerMounted' | 'remountedAt'> => ({
  formerMounted: formerMounted.slice(0, -1),
  remountedAt: formerMounted.at(-1)?.remountedAt,
});

/** What an edited rifle is held against: where its owner has just said so, that change is none any more. */
function beforeEdit(before: RifleProfile, now: RifleProfile): RifleProfile {
  const own = wasNeverOff(before, now) ? withBarrelOf(before, now) : before;
  return (now.formerMounted?.length ?? 0) < (before.formerMounted?.length ?? 0)
    ? { ...own, ...neverChanged(before) }
    : own;
}

const isBarrel = ({ role }: ComponentAttachment): boolean => role === 'barrel';

const withBarrelOf = (
  rifle: RifleProfile,
  { barrelLengthMm, correctedLength, unnamedBarrel, componentAttachments }: RifleProfile,
): RifleProfile => ({
  ...{ ...rifle, barrelLengthMm, correctedLength, unnamedBarrel },
  componentAttachments: [
    ...rifle.componentAttachments.filter((part) => !isBarrel(part)),
    ...componentAttachments.filter(isBarrel),
  ],
});

/** The day of the last change that its owner remembers: `remountedAt` only comes after all shots, and one may have a wrong clock's time. */
export function remountedOn({
  remountedAt = '',
  formerMounted = [],
}: Partial<Pick<RifleProfile, 'remountedAt' | 'formerMounted'>>): string {
  const former = formerMounted.findLast(({ until }) => until === remountedAt);
  return former ? enteredTime(former) : remountedAt;
}

/** What the record of a rifle tells of what it had, and since when. */
const formersOf = ({ formerBarrels = [], formerMounted = [] }: RifleProfile) => [
  formerBarrels,
  formerMounted,
];

/** A barrel that came on before a scope, and not after it, was on beneath another one. */
const undated = ({ formerBarrels = [], formerMounted = [] }: RifleProfile) => [
  formerBarrels.map(({ until: _, enteredAt: __, isSaid: ___, saidAt: ____, ...barrel }) => barrel),
  formerMounted.length,
];

/**
 * Whether its owner has only said since when its scope or barrel is on: that is no other one. Where an older release had kept no former
 * scope, the answer brings it along.
 */
const isOnlyDated = (before: RifleProfile, now: RifleProfile): boolean =>
  !isSameContent(formersOf(before), formersOf(now)) &&
  ((!before.formerMounted && !!now.formerMounted) || isSameContent(undated(before), undated(now)));

/** Whether another barrel came on: its owner may as well have said that a former one was never off. */
function hasNextBarrel(
  { formerBarrels: before = [] }: RifleProfile,
  now: readonly FormerBarrel[] = [],
): boolean {
  const last = now.at(-1);
  return last !== undefined && !before.some(({ until }) => until === last.until);
}

/** Whoever was asked about the barrel has changed it with all else that this edit changes. */
function sinceThen(before: RifleProfile, now: FormerBarrel[] | undefined, then: OffSince) {
  if (!hasNextBarrel(before, now)) return now;
  return now?.map((barrel, i) => (i === now.length - 1 ? { ...barrel, ...then } : barrel));
}

/** The edited rifles, which know since when they are mounted as they are. Whoever changes one needn't think of it. */
export const withRemounted = (
  before: readonly RifleProfile[],
  after: RifleProfile[],
  inHistory: InHistory = (editedAt) => editedAt,
): RifleProfile[] =>
  preferStored(
    after,
    after.map((edited, i) => {
      const old =
        edited === before[i] ? edited : (itemsById(before).get(edited.id) as RifleProfile | undefined);
      const editedAt = editedAtOf(edited);
      if (!old || old === edited || editedAt === editedAtOf(old)) return edited;
      if (isOnlyDated(old, edited)) return edited;
      const at = inHistory(editedAt);
      const rifle = withUnnamedBarrel(old, edited);
      const then = { until: at, ...(editedAt !== at && { enteredAt: editedAt }) };
      const formerBarrels = sinceThen(old, formerBarrelsOf(old, rifle, at), then);
      const isOff = isTakenOff(beforeEdit(old, rifle), rifle) || hasNextBarrel(old, formerBarrels);
      const clickScope = clickScopeOf(old, rifle);
      const formerScopes = formerScopesOf(old, rifle);
      return preferStored(edited, {
        ...rifle,
        ...(formerBarrels && { formerBarrels }),
        ...(isOff && { remountedAt: at, formerMounted: formerMountedOf(old, then) }),
        ...(clickScope !== rifle.clickScope && { clickScope }),
        ...(formerScopes !== rifle.formerScopes && { formerScopes }),
      });
    }),
  );
