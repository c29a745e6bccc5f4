import type { LocalData } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { zeroByNow } from '../../../records/rifle/corrected-zero';
import {
  isSameMounted,
  mountedOn,
  ownScopeOf,
  scopePartOf,
  scopeSince,
  scopesPutOn,
} from '../../../records/rifle/mounted';
import { asSaid } from '../../../records/rifle/mounted-then';
import { isOnlyDayKnown } from '../../../records/shot-time';
import { isNearlyAt } from '../../../shared/near';
import { preferStored } from '../../../shared/prefer-stored';
import { rememberedFor } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { isRecord } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { isSameRound, type Round } from '../learned/same-round';
import type { Sighting } from '../scope/sighting';
import { unwrittenMoves } from '../scope/unwritten-moves';
import { asNamedNow } from './named-shots';
import type { ZeroResult } from './zero-results';

/** The owner's word that a load hits where its rifle is zeroed. Older ones say only for which distance. */
export interface Zeroing extends Partial<Sighting> {
  rifleId: string;
  loadId: string;
  zeroDistanceM: number;
  /** Since when it is true. Behind shots of a clock that was ahead, it only tells the order. */
  at: string;
  /** When that was said, by a right clock. Older ones don't say. */
  saidAt?: string;
  /** What the load was then: another powder or charge may hit elsewhere. Older ones don't say. */
  round?: Round;
  /** The scope was zeroed anew with it: what any load hit before says nothing of now. */
  isNew: boolean;
  /** The result that it was said by, as it stood then: once that is corrected, the word says nothing any more. */
  saidBy?: string;
  /** The shots at the zero that its phone knew of by then. Older ones don't say. */
  knownShots?: readonly string[];
  /** The words that it took the place of: it may have been said by mistake, and shots of their time still tell of a load’s flight. */
  replaced?: readonly Zeroing[];
  /** The result at the zero since which the scope wasn’t zeroed, or the load that came with a miss there. Such a word names no load: for older releases, it says nothing. */
  stillMisses?: string;
  /** When the word was said that this one takes back. It names no load: for older releases, it says nothing. */
  takesBack?: string;
  /** The rifle came in a file, with what its sender knew. */
  sent?: SentZero;
}

/** What the sender of a rifle knew of its zero. Whether the scope was turned since, nobody here has said. */
export interface SentZero {
  /** The load that came along. */
  loadId: string;
  /** "On 1 May, 0 clicks hit 4 cm low at 100 m."; empty where they only took it for a hit. */
  text: string;
  /** What a miss asks for at every distance, up and right being positive. */
  missingRad?: Readonly<Record<'elevation' | 'wind', number>>;
}

/** What speaks for a scope that was turned, though nobody says so. */
export interface SeenTurn {
  /** Where that load went before. Without it, the scope was only shot on another rifle. */
  missed?: ZeroResult;
  /** Where a load of this rifle went otherwise than before, or what was shot on the other one. */
  result: ShotResult;
  /** It misses, and had hit: the scope may have been knocked, and nobody has zeroed it since. */
  isKnocked?: boolean;
  /** That was away from the zero: by how much the scope is off, only a shot there tells. */
  isFarther?: boolean;
}

/** A zeroing that its owner tells of, or that shots speak for. */
export interface KnownZeroing extends Zeroing {
  shownBy?: SeenTurn;
  /** The scope was only put on that rifle, by their records: with it went the zero of the one that had it before. */
  isPutOn?: boolean;
  /** Only a shot or word there tells that it was. */
  isSeen?: boolean;
}

/** Since when a word is true, beside times that tell no order, such as those of a record's edits. */
export const trueSince = ({ at, saidAt = at }: Pick<Zeroing, 'at' | 'saidAt'>): string =>
  saidAt < at ? saidAt : at;

/** The word with its distance as the owner of the rifle knows it by now: it was said for that of the record. */
export function asZeroedByNow(said: Zeroing, rifle: RifleProfile): Zeroing {
  const { at, saidAt = at } = said;
  const zeroDistanceM = zeroByNow(rifle, { at: saidAt, zeroDistanceM: said.zeroDistanceM });
  // Its phone took other shots for those at the zero.
  return zeroDistanceM === said.zeroDistanceM ? said : { ...said, zeroDistanceM, knownShots: undefined };
}

/** Whether a word is on this ammunition: a load may have had other in between. */
export const isSaidOf = ({ loadId, round }: Zeroing, load: LoadProfile): boolean =>
  loadId === load.id && isSameRound(round ?? {}, load);

export const isZeroing = (stored: unknown): stored is Zeroing =>
  isRecord(stored) &&
  ['rifleId', 'loadId', 'at'].every((name) => typeof stored[name] === 'string') &&
  Number.isFinite(stored.zeroDistanceM) &&
  typeof stored.isNew === 'boolean' &&
  (stored.knownShots === undefined || Array.isArray(stored.knownShots));

type FiredShot = Pick<UsedSolutionShotEvent, 'id' | 'usedAt' | 'snapshot'>;

const isAtZero = ({ snapshot: { calculation } }: FiredShot): boolean =>
  isNearlyAt(calculation.distanceM, calculation.inputs.zeroDistanceM);

/** What a word on the zero of this rifle, or of its scope on another one, is said in knowledge of. */
export const knownShotsOf = (
  { shotEvents }: CalibrationLedger,
  { rifleId, scopePart }: Pick<Zeroing, 'rifleId' | 'scopePart'>,
): string[] =>
  shotEvents.flatMap((shot) => {
    const { rifle } = shot.snapshot;
    const isOfScope = rifle.id === rifleId || (!!scopePart && scopePartOf(rifle) === scopePart);
    return isOfScope && isAtZero(shot) ? shot.id : [];
  });

/**
 * Whether a word on the zero was said after this shot. One phone's clock may be hours ahead: what that phone hadn't heard of was
 * no reason for the word, unless its shooter has named the day.
 */
export const isSaidSince = ({ at, knownShots }: Zeroing, shot: FiredShot): boolean =>
  at > shot.usedAt &&
  (!knownShots || !isAtZero(shot) || knownShots.includes(shot.id) || isOnlyDayKnown(shot));

/**
 * All words on zeros, and what records and shots say of scopes that went to another rifle. Older words don't say which saved scope was
 * zeroed: the one that their rifle still has.
 */
export const toldZeroings = rememberedFor(
  ['zeroings', 'rifles', 'calibration'],
  (document: Pick<LocalData, 'zeroings' | 'rifles' | 'calibration'>): readonly KnownZeroing[] => {
    const { zeroings, rifles, calibration } = document;
    const told = zeroings.map((stored) => {
      const kept = asNamedNow(calibration, stored);
      const rifle = rifles.find(({ id }) => id === kept.rifleId);
      const said = rifle ? asZeroedByNow(asSaid(kept, rifle), rifle) : kept;
      if (said.scopePart && rifle && said.scopePart === ownScopeOf(rifle)) {
        return { ...said, scopePart: undefined };
      }
      // With a rifle out of a file comes a word without a load: nobody here has turned its scope.
      const isOlder = !said.scopePart && said.loadId !== '';
      return isOlder && rifle && isSameMounted(said, mountedOn(rifle))
        ? { ...said, scopePart: scopePartOf({ ...rifle, ownScope: ownScopeOf(rifle) }) }
        : said;
    });
    const putOn = scopesPutOn(rifles).map(({ rifle, scopePart, at }) => ({
      rifleId: rifle.id,
      loadId: '',
      scopePart,
      zeroDistanceM: rifle.zeroDistanceM,
      at,
      isNew: true,
      isPutOn: true,
    }));
    const written = [...told, ...putOn];
    const all = [...written, ...unwrittenMoves(document, written)];
    return all.length > told.length ? all.sort(byTime) : told;
  },
);

export const byTime = (one: Zeroing, other: Zeroing): number => compareText(one.at, other.at);

type OfScope = Partial<Pick<RifleProfile, 'id' | 'componentAttachments' | 'ownScope'>>;

/** Who last set the scales of a rifle's scope to 0. They are the scope's, on whichever rifle that was done. */
export const scalesSet = <Known extends Zeroing>(
  zeroings: readonly Known[],
  rifle: OfScope,
): Known | undefined => timesSet(zeroings, rifle).at(-1);

export const timesSet = <Known extends Zeroing>(zeroings: readonly Known[], rifle: OfScope): Known[] => {
  const scope = scopePartOf(rifle);
  const since = scopeSince(rifle);
  return zeroings.filter(({ isNew, rifleId, scopePart, isPutOn, at }: KnownZeroing) => {
    const isOfScope = !!scope && scopePart === scope;
    return isNew && (isPutOn ? isOfScope && at >= since : isOfScope || rifleId === rifle.id);
  });
};

/**
 * The scope has one zero at a time, and each load hits or misses there. What was zeroed stays so, whatever is said of its load
 * later, and so does a former scope: another rifle may have it. A word that takes the place of another phone's answers what that
 * one did.
 */
export function withZeroing(zeroings: readonly Zeroing[], said: Zeroing): Zeroing[] {
  const stays = ({ rifleId, loadId, isNew, scopePart, takesBack, stillMisses }: Zeroing) =>
    rifleId !== said.rifleId ||
    !!takesBack ||
    !!stillMisses ||
    (isNew && !!scopePart && scopePart !== said.scopePart) ||
    (!said.isNew && (isNew || loadId !== said.loadId));
  const { knownShots: own } = said;
  const others = zeroings.flatMap((each) => (stays(each) ? [] : (each.knownShots ?? [])));
  const isMore = !!own && others.some((id) => !own.includes(id));
  return [
    ...zeroings.filter(stays),
    isMore ? { ...said, knownShots: [...new Set([...own, ...others])].sort(compareText) } : said,
  ];
}

/** The same, knowing what it took the place of. */
export function withNewWord(zeroings: readonly Zeroing[], said: Zeroing): Zeroing[] {
  const next = withZeroing(zeroings, said);
  const known = said.replaced ?? [];
  const ended = zeroings
    .filter((each) => !next.includes(each))
    .flatMap(({ replaced: earlier = [], ...word }) => [
      ...earlier.map(({ knownShots: _, ...old }) => old),
      word,
    ])
    .filter((word) => ![said, ...known].some((each) => isSameWord(each, word)));
  return ended.length > 0
    ? withZeroing(zeroings, { ...said, replaced: [...known, ...ended].sort(byTime) })
    : next;
}

const isSameWord = (one: Zeroing, other: Zeroing): boolean =>
  one.at === other.at && one.rifleId === other.rifleId && one.loadId === other.loadId;

const takingBack = ({ rifleId, zeroDistanceM, at: takesBack }: Zeroing, at: string): Zeroing => ({
  ...{ rifleId, loadId: '', zeroDistanceM, at },
  isNew: false,
  takesBack,
});

/** As if it had never been said: what it took the place of counts again. */
export const withoutWord = (zeroings: readonly Zeroing[], wrong: Zeroing, at: string): Zeroing[] =>
  joinZeroings(zeroings, [...(wrong.replaced ?? []), takingBack(wrong, at)]);

/** As if it had been said by then. What it took the place of since is none that came after it, on any phone. */
export function withWordSince(
  zeroings: readonly Zeroing[],
  word: Zeroing,
  since: string,
  at: string,
): Zeroing[] {
  const { replaced, ...said } = word;
  const before = replaced?.filter((each) => each.at < since);
  const after = replaced?.filter((each) => each.at >= since) ?? [];
  return joinZeroings(zeroings, [
    { ...said, at: since, ...(before && { replaced: before }) },
    ...[word, ...after].map((each) => takingBack(each, at)),
  ]);
}

const isTakenBack = (all: readonly Zeroing[], { rifleId, at }: Zeroing): boolean =>
  all.some(({ takesBack, rifleId: ofRifle }) => takesBack === at && ofRifle === rifleId);

/** What was said last counts, on whichever phone, and knows of what the others had said before. */
export function joinZeroings(local: readonly Zeroing[], remote: readonly Zeroing[]): Zeroing[] {
  const others = remote.filter((said) => !local.some((own) => isSameContent(own, said)));
  const order = ({ at, rifleId, loadId }: Zeroing) => `${at} ${rifleId} ${loadId}`;
  const all = [...local, ...others];
  const inTurn = all
    .filter((said) => !isTakenBack(all, said))
    .sort((a, b) => compareText(order(a), order(b)));
  return preferStored(local, inTurn.reduce<Zeroing[]>(withNewWord, []));
}
