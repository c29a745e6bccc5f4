import { listPart } from '../../../document/items/item-part';
import { joinRecordCopies } from '../../../document/join/record-copies';
import { canonicalTime } from '../../../document/repair/values';
import { preferStored, soundEntries } from '../../../shared/prefer-stored';
import { remembered, rememberedText } from '../../../shared/remembered';
import { membersOf, textOf } from '../../../shared/stored-values';
import { nowAfter, nowIso } from '../../../shared/times';
import type { RifleProfile } from '../../record-types';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// Manuals print two tables for some cartridges, with less for old actions. The line of a book holds for every rifle; one that may have more has a
// number of its own beside it.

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
}

type Rifle = Pick<RifleProfile, 'id' | 'name'>;

const TEXTS = ['id', 'maximumId', 'rifleId'] as const;

function isRifleMaximum(stored: unknown): stored is RifleMaximum {
  const members = membersOf(stored);
  return (
    TEXTS.every((member) => textOf(members[member]) !== '') &&
    Number.isFinite(members.mostGrains) &&
    canonicalTime(members.updatedAt) !== null
  );
}

/** Of two that were entered on two phones, the lower one holds, and none at all before any. */
export const rifleMaxima = listPart<RifleMaximum>(
  (stored) => soundEntries(stored, isRifleMaximum),
  (...copies) =>
    joinRecordCopies(...copies, (local, remote) => (remote.mostGrains < local.mostGrains ? remote : local)),
);

/** What a line of the book gives for one rifle from now on. */
export function withRifleMaximum(
  all: readonly RifleMaximum[],
  maximumId: string,
  rifleId: string,
  said: Pick<RifleMaximum, 'mostGrains' | 'overrules'>,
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
        ? { ...each, mostGrains: 0, overrules: undefined, updatedAt: nowAfter(each.updatedAt) }
        : each,
    ),
  );

/** As a line of the book tells it. */
export interface ToldOfRifle extends Pick<RifleMaximum, 'id' | 'rifleId' | 'mostGrains' | 'overrules'> {
  /** As it is called. */
  rifle: string;
}

/** A line of the book with what it gives for single rifles. */
export function withOwnOfRifles(
  line: PublishedCharge,
  all: readonly RifleMaximum[],
  rifles: readonly Rifle[],
): PublishedCharge {
  const forRifles = all
    .filter(({ maximumId, mostGrains }) => maximumId === line.planId && mostGrains > 0)
    .flatMap(({ id, updatedAt, rifleId, mostGrains, overrules }): ToldOfRifle[] =>
      rifles
        .filter((rifle) => rifle.id === rifleId)
        .map(({ name }) => ({ id: `${id} ${updatedAt}`, rifleId, rifle: name, mostGrains, overrules })),
    );
  return forRifles.length > 0 ? { ...line, forRifles } : line;
}

type Published = readonly PublishedCharge[];

/** Hardly anybody has such a rifle: all others keep the very list. */
function byRifle(tell: (said: PublishedCharge, rifleId: string, all: Published) => PublishedCharge) {
  const told = remembered((all: Published) =>
    all.some(({ forRifles, overrules }) => forRifles || overrules)
      ? rememberedText(
          (rifleId): Published =>
            preferStored(
              all,
              all.map((said) => tell(said, rifleId, all)),
            ),
        )
      : () => all,
  );
  return <List extends Published>(all: List, rifleId: string) => told(all)(rifleId) as List;
}

/** One of which nothing was said, such as a friend's. */
export const ANY_OTHER_RIFLE = '';

/** What a line of the book gives for all rifles that have no number of their own there. */
function forOthers({ forRifles = [], ...line }: PublishedCharge): PublishedCharge {
  const more = forRifles.filter(({ mostGrains }) => mostGrains > line.mostGrains);
  return more.length > 0 ? { ...line, moreFor: more.map(({ rifle }) => rifle) } : line;
}

/** What is published, as one rifle is held to it. */
export const publishedInRifle = byRifle((said, rifleId, all) => {
  if (!said.forRifles) return said;
  const { forRifles, ...line } = said;
  const own = forRifles.find((each) => each.rifleId === rifleId);
  if (!own) return forOthers(said);
  // A plan for another rifle has copied what holds there. Another number comes from elsewhere, and is compared.
  const ofOthers = all.filter(
    (other) =>
      !other.isOfBook && !other.loadId && other.rifleId !== rifleId && other.mostGrains === line.mostGrains,
  );
  return {
    ...line,
    id: own.id,
    rifleId,
    mostGrains: own.mostGrains,
    onlyFor: own.rifle,
    overrules: [...(own.overrules ?? []), ...ofOthers.map(statementOf)],
  };
});

/** What was said of a rifle itself, or of all but others, and holds there by now. */
export function statementsOfRifle(all: Published, rifleId: string): string[] {
  const ofRifle = publishedInRifle(all, rifleId).filter((said) => said.rifleId === rifleId || said.moreFor);
  const ended = ofRifle.flatMap(({ overrules = [] }) => overrules);
  return ofRifle.map(statementOf).filter((id) => !ended.includes(id));
}

/**
 * The same for rounds that were loaded for another rifle, and may be fired in this one: of the two numbers, the lower one holds, whatever was
 * confirmed for the other rifle.
 */
export const publishedWhereFired = byRifle((said, rifleId, all) => {
  const { forRifles, overrules } = said;
  if (forRifles) {
    const own = forRifles.find((each) => each.rifleId === rifleId);
    if (!own) return forOthers(said);
    const lower = forRifles.map((each) =>
      each.mostGrains > own.mostGrains ? { ...own, rifleId: each.rifleId } : each,
    );
    return { ...said, mostGrains: Math.min(said.mostGrains, own.mostGrains), forRifles: lower };
  }
  const held = overrules && said.rifleId !== rifleId ? statementsOfRifle(all, rifleId) : [];
  return overrules?.some((id) => held.includes(id))
    ? { ...said, overrules: overrules.filter((id) => !held.includes(id)) }
    : said;
});
