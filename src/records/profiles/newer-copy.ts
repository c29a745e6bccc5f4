import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { answerTo, isCalledRight } from '../called-right';
import { nameAmong } from '../names/name-among';
import type { LoadProfile } from '../record-types';
import { originOf } from './profile-copy';

// A copy knows what its sender knew when it was sent: of a scope that was turned since, only the next one does.

type Copies = Pick<LocalData, 'rifles' | 'loads' | 'confirmedChanges' | 'settings'>;

export interface NewerCopy {
  load: LoadProfile;
  text: string;
  /** What is kept once somebody goes on with the older one. */
  answer: string;
}

/** The last copy of a load and its rifle that came after this one out of somebody’s file; undefined once its owner has kept this one. */
export function newerCopyOf(load: LoadProfile, document: Copies): NewerCopy | undefined {
  const { rifles, loads, confirmedChanges: answers } = document;
  const rifleOf = ({ rifleId }: LoadProfile) => rifles.find(({ id }) => id === rifleId);
  const rifle = rifleOf(load);
  if (!load.cameFrom || !rifle?.cameFrom) return undefined;
  const isCopyOfBoth = (other: LoadProfile) => {
    const otherRifle = rifleOf(other);
    return (
      [other, otherRifle].every((each) => each?.cameFrom && isPersonalItemVisible(each)) &&
      originOf(other) === originOf(load) &&
      originOf(otherRifle!) === originOf(rifle)
    );
  };
  const [last] = loads
    .filter((other) => textOf(other.createdAt) > textOf(load.createdAt) && isCopyOfBoth(other))
    .sort((one, other) => compareText(textOf(other.createdAt), textOf(one.createdAt)));
  if (!last || isCalledRight(last.id, load.id, answers)) return undefined;
  const name = nameAmong('rifle', rifleOf(last)!, document);
  return {
    load: last,
    text: `A newer copy of this rifle and load has come: “${name}”.`,
    answer: answerTo(`newer copy ${last.id}`, load.id),
  };
}
