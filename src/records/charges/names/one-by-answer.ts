import type { LocalData } from '../../../document/local-data';
import { type Bullet, isOneBullet } from '../../parts/bullet-names';
import { isSurelyCalled } from '../../parts/surely-called';
import { powderNames } from '../published/names-of-parts';
import { saidOfBullets } from './bullet-question';
import { isOneName, isSurelyOne } from './powder-names';
import { saidOfNames } from './powder-question';
import { lotIn } from './words-of-name';

/** What a round is made of, as far as its owner may be asked whether two names mean one. */
export type NamedParts = Bullet & { powder: string };

const isPowderByAnswer = (one: string, other: string, answers: readonly string[]): boolean =>
  saidOfNames({ powder: one }, answers).some(({ name, isSame }) => isSame && isOneName(name, other));

/** Whether the owner has said, wherever they were asked, that both call their powder or bullet by two names. */
export const isOneByAnswer = (
  part: 'powder' | 'bullet',
  one: NamedParts,
  other: NamedParts,
  answers: readonly string[],
): boolean =>
  part === 'powder'
    ? isPowderByAnswer(one.powder, other.powder, answers)
    : !isOneBullet(one, other) && saidOfBullets(one, other, answers) === 'same';

/** Whether two names surely mean one powder of one lot, also because its owner has renamed it or said so. */
export function isOnePowder(
  one: string,
  other: string,
  { components, confirmedChanges }: Pick<LocalData, 'components' | 'confirmedChanges'>,
): boolean {
  if (isSurelyCalled('powder', one, other)) return true;
  const isAmongThem = (names: readonly string[]) =>
    [one, other].every((name) => names.some((known) => isSurelyOne(known, name)));
  const isSaid = powderNames(components).some(isAmongThem) || isPowderByAnswer(one, other, confirmedChanges);
  return isSaid && lotIn(one) === lotIn(other);
}
