import type { PhonePart } from '../document/document-part';
import { listPart } from '../document/items/item-part';
import { preferStored } from '../shared/prefer-stored';
import { listOf, membersOf, textOf } from '../shared/stored-values';

/** The most of a powder that a development plan says is published for a bullet. */
export interface PublishedCharge {
  planId: string;
  plan: string;
  rifleId: string;
  cartridge: string;
  /** What the rifle's owner has called another barrel's. */
  otherCartridges?: string[];
  /** What the owner has called the same cartridge. */
  alsoCalled?: string[];
  bullet: string;
  bulletWeightGrains: number;
  /** Empty where the plan names none. */
  powder: string;
  mostGrains: number;
}

const TEXTS = ['planId', 'plan', 'rifleId', 'cartridge', 'bullet', 'powder'] as const;
const NUMBERS = ['bulletWeightGrains', 'mostGrains'] as const;

/** Also of what another account has sent. */
export function isPublishedCharge(stored: unknown): stored is PublishedCharge {
  const members = membersOf(stored);
  return (
    TEXTS.every((member) => typeof members[member] === 'string') &&
    NUMBERS.every((member) => Number.isFinite(members[member])) &&
    textOf(members.planId) !== ''
  );
}

/** What this phone's plans say by now, for whoever types a charge. Each phone has it from the plans themselves. */
export const publishedCharges: PhonePart<PublishedCharge[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair: (stored) => preferStored(stored, listOf(stored).filter(isPublishedCharge)),
};

/** A maximum with the revision of the plan that gave it. */
export interface ToldMaximum extends PublishedCharge {
  id: string;
  revisionId: string;
  updatedAt: string;
}

/**
 * The same for the other phones: load development tells them nothing more while its owner has to choose between two phones' versions,
 * and a maximum may have been lowered behind them.
 */
export const toldMaxima = listPart<ToldMaximum>((stored) =>
  preferStored(
    stored,
    listOf(stored).filter((each): each is ToldMaximum => {
      const { id, revisionId, updatedAt } = membersOf(each);
      return isPublishedCharge(each) && [id, revisionId, updatedAt].every((text) => textOf(text) !== '');
    }),
  ),
);
