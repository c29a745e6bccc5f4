import { type Bullet, isOneBullet } from '../../parts/bullet-names';
import { saidOfBullets } from './bullet-question';
import { isOneName } from './powder-names';
import { saidOfNames } from './powder-question';

/** What a round is made of, as far as its owner may be asked whether two names mean one. */
export type NamedParts = Bullet & { powder: string };

/** Whether the owner has said, wherever they were asked, that both call their powder or bullet by two names. */
export const isOneByAnswer = (
  part: 'powder' | 'bullet',
  one: NamedParts,
  other: NamedParts,
  answers: readonly string[],
): boolean =>
  part === 'powder'
    ? saidOfNames({ powder: one.powder }, answers).some(
        ({ name, isSame }) => isSame && isOneName(name, other.powder),
      )
    : !isOneBullet(one, other) && saidOfBullets(one, other, answers) === 'same';
