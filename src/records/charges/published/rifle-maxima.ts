import { listPart } from '../../../document/items/item-part';
import type { JoinCopies } from '../../../document/join/join-lists';
import { joinRecordCopies } from '../../../document/join/record-copies';
import { canonicalTime } from '../../../document/repair/values';
import { preferStored, soundEntries } from '../../../shared/prefer-stored';
import { remembered, rememberedText } from '../../../shared/remembered';
import { membersOf, textOf } from '../../../shared/stored-values';
import { nowAfter, nowIso } from '../../../shared/times';
import type { RifleProfile } from '../../record-types';
import { isOfOtherRiflesPlan, isPublishedFor } from './counting-maxima';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// A line of the book holds for every rifle. What is said at one rifle is that rifle's own, beside the line: that it may have more, as in manuals
// that give old actions less, or that the line counts there, whatever somebody else gives.

export interface RifleMaximum {
  id: string;
  updatedAt: string;
  /** The line of the book, which gives less for all others. */
  maximumId: string;
  rifleId: string;
  /** 0 once it was taken back. */
  mostGrains: number;
  /** See `PublishedCharge`. */
  overrules?: readonly string[];
  /** It is what the line gives for all, as that was entered then: once that is another number, nothing was said of it here. */
  confirms?: string;
}

type Said = Pick<RifleMaximum, 'mostGrains' | 'overrules' | 'confirms'>;

type Rifle = Pick<RifleProfile, 'id' | 'name' | 'caliber'>;

const TEXTS = ['id', 'maximumId', 'rifleId'] as const;

function isRifleMaximum(stored: unknown): stored is RifleMaximum {
  const members = membersOf(stored);
  return (
    TEXTS.every((member) => textOf(members[member]) !== '') &&
    Number.isFinite(members.mostGrains) &&
    canonicalTime(members.updatedAt) !== null
  );
}

/** Of two that were entered on two phones, the lower one holds, and none at all before any. What it overrules, both must have said. */
const joinCopies: JoinCopies<RifleMaximum> = (local, remote, changedBy) =>
  joinRecordCopies(local, remote, changedBy, () => {
    const [lower, other] = remote.mostGrains < local.mostGrains ? [remote, local] : [local, remote];
    const overrules = lower.overrules?.filter((said) => other.overrules?.includes(said));
    if (overrules?.length === lower.overrules?.length) return lower;
    const [, later = ''] = [lower.updatedAt, other.updatedAt].sort();
    // What neither has said as it stands now: both phones give it the same time of its own.
    return { ...lower, overrules, updatedAt: nowAfter(later, later) };
  });

export const rifleMaxima = listPart<RifleMaximum>(
  (stored) => soundEntries(stored, isRifleMaximum),
  joinCopies,
);

/** What a line of the book gives for one rifle from now on. */
export function withRifleMaximum(
  all: readonly RifleMaximum[],
  maximumId: string,
  rifleId: string,
  said: Said,
): RifleMaximum[] {
  // Two phones that enter it for one rifle mean the same.
  const id = `${maximumId} ${rifleId}`;
  const before = all.find((each) => each.id === id);
  const updatedAt = before ? nowAfter(before.updatedAt) : nowIso();
  return [...all.filter((each) => each !== before), { ...said, id, maximumId, rifleId, updatedAt }];
}

/** Without such numbers of single rifles beside these lines: they are held to the line, like all others. */
export const withoutRifleMaxima = (
  all: RifleMaximum[],
  maximumIds: readonly string[],
  isMeant: (own: RifleMaximum) => boolean = () => true,
): RifleMaximum[] =>
  preferStored(
    all,
    all.map((each) =>
      each.mostGrains > 0 && maximumIds.includes(each.maximumId) && isMeant(each)
        ? {
            ...each,
            mostGrains: 0,
            overrules: undefined,
            confirms: undefined,
            updatedAt: nowAfter(each.updatedAt),
          }
        : each,
    ),
  );

/** As a line of the book tells it. */
export interface ToldOfRifle extends Pick<RifleMaximum, 'id' | 'rifleId' | 'mostGrains' | 'overrules'> {
  /** As it is called. */
  rifle: string;
}

/** Earlier releases kept with the line what was answered at some rifle: where there are several, nobody knows at which. */
function answeredBefore(line: PublishedCharge, rifles: readonly Rifle[]): ToldOfRifle[] {
  const { rifleId, mostGrains, overrules } = line;
  const [rifle, ...others] = overrules
    ? rifles.filter(({ id, caliber }) => isPublishedFor(id, caliber)(line))
    : [];
  return rifle?.id === rifleId && others.length === 0
    ? [{ id: statementOf(line), rifleId, rifle: rifle.name, mostGrains, overrules }]
    : [];
}

/** A line of the book with what was said of it for single rifles. */
export function withOwnOfRifles(
  stated: PublishedCharge,
  all: readonly RifleMaximum[],
  rifles: readonly Rifle[],
): PublishedCharge {
  const { overrules: _, ...said } = stated;
  const enteredAt = rifles.find(({ id }) => id === said.rifleId)?.name;
  const line = enteredAt ? { ...said, enteredAt } : said;
  const ofRifles = all
    .filter(
      ({ maximumId, mostGrains, confirms = line.id }) =>
        maximumId === line.planId && mostGrains > 0 && confirms === line.id,
    )
    .flatMap(({ id, updatedAt, rifleId, mostGrains, overrules, confirms }): ToldOfRifle[] =>
      rifles
        .filter((rifle) => rifle.id === rifleId)
        .map(({ name }) => ({
          id: confirms ?? `${id} ${updatedAt}`,
          ...{ rifleId, rifle: name, mostGrains, overrules },
        })),
    );
  const forRifles = ofRifles.length > 0 ? ofRifles : answeredBefore(stated, rifles);
  return forRifles.length > 0 ? { ...line, forRifles } : line;
}

type Published = readonly PublishedCharge[];

type TellOne = (
  said: PublishedCharge,
  rifleId: string,
  all: Published,
) => PublishedCharge | PublishedCharge[];

/** Hardly anybody has such a rifle: all others keep the very list. */
function byRifle(tell: TellOne) {
  const told = remembered((all: Published) =>
    all.some(({ forRifles, overrules }) => forRifles || overrules)
      ? rememberedText(
          (rifleId): Published =>
            preferStored(
              all,
              all.flatMap((said) => tell(said, rifleId, all)),
            ),
        )
      : () => all,
  );
  return <List extends Published>(all: List, rifleId: string) => told(all)(rifleId) as List;
}

/** One of which nothing was said, such as a friend's. */
export const ANY_OTHER_RIFLE = '';

/** What a line of the book gives for all rifles that may not have more. */
function forOthers({ forRifles = [], ...line }: PublishedCharge): PublishedCharge {
  const more = forRifles.filter(({ mostGrains }) => mostGrains > line.mostGrains);
  return more.length > 0 ? { ...line, moreFor: more.map(({ rifle }) => rifle) } : line;
}

function inRifle(said: PublishedCharge, rifleId: string, all: Published): PublishedCharge {
  const { forRifles, ...line } = said;
  const own = forRifles?.find((each) => each.rifleId === rifleId);
  if (!own) return forRifles ? forOthers(said) : said;
  const { id, mostGrains, overrules = [], rifle: onlyFor } = own;
  if (mostGrains === line.mostGrains) return { ...forOthers(said), id, rifleId, overrules };
  // A plan for another rifle has copied what holds there. Another number comes from elsewhere, and is compared.
  const copied = all.filter(
    (other) => isOfOtherRiflesPlan(rifleId)(other) && other.mostGrains === line.mostGrains,
  );
  return { ...line, id, rifleId, mostGrains, onlyFor, overrules: [...overrules, ...copied.map(statementOf)] };
}

/** What is published, as one rifle is held to it. */
export const publishedInRifle = byRifle(inRifle);

/** All that holds in a rifle: what was set aside for another one does, too. */
export function statementsIn(all: Published, rifleId: string): string[] {
  const known = publishedInRifle(all, rifleId);
  const aside = known.flatMap((said) => (said.rifleId === rifleId ? (said.overrules ?? []) : []));
  return known.map(statementOf).filter((id) => !aside.includes(id));
}

/**
 * The same for rounds that were loaded for another rifle, and may be fired in this one: what a line gives here stands beside what it gives there,
 * and holds whatever was confirmed for the other rifle.
 */
export const publishedWhereFired = byRifle((said, rifleId, all) => {
  const asHere = <Word extends Pick<PublishedCharge, 'rifleId' | 'overrules'>>(word: Word): Word => {
    if (!word.overrules || word.rifleId === rifleId) return word;
    const holding = statementsIn(all, rifleId);
    return { ...word, overrules: word.overrules.filter((id) => !holding.includes(id)) };
  };
  return said.forRifles
    ? [{ ...said, forRifles: said.forRifles.map(asHere) }, inRifle(said, rifleId, all)]
    : asHere(said);
});
