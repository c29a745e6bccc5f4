import { remembered } from '../../../shared/remembered';
import type { KeptAnswer } from '../../../ui/form/fields';
import { type Bullet, isOneBullet, isOtherWeight } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import { contradictedBy, type SaidOfTwo } from './said-of-two';
import { withoutQuotes } from './words-of-name';

// Whoever writes another name for a load's bullet may have the same box before them: what is published for it goes on to hold then. The account
// keeps the answer for good, on all phones.

const SAME = ' No, the same.';
const QUESTION = /Is “([^”]*)” another bullet of ([\d.]+) gr than “([^”]*)”\?( No, the same\.)?/u;

/** By which the account knows the answer. */
const another = (own: Bullet, said: Bullet): string =>
  `Is “${withoutQuotes(own.bullet)}” another bullet of ${said.bulletWeightGrains} gr than “${withoutQuotes(said.bullet)}”?`;

/** The answer that a load's bullet is the one of a maximum; undefined where they differ in weight, or nobody doubts that they are one. */
export const asSameBullet = (own: Bullet, said: Bullet): KeptAnswer | undefined =>
  !own.bullet.trim() ||
  !said.bullet.trim() ||
  !own.bulletWeightGrains ||
  !said.bulletWeightGrains ||
  isOtherWeight(own, said) ||
  isOneBullet(own, said)
    ? undefined
    : { label: 'IT IS THE SAME BULLET', keeps: [another(own, said) + SAME] };

export const asOtherBullet = (own: Bullet, said: Bullet): KeptAnswer => ({
  label: 'IT IS ANOTHER BULLET',
  keeps: [another(own, said)],
});

interface SaidOfBullets extends SaidOfTwo {
  bulletWeightGrains: number;
}

const answersIn = remembered((answers: readonly string[]) =>
  answers.flatMap((answer): SaidOfBullets[] => {
    const [, name = '', weight, other = '', same] = QUESTION.exec(answer) ?? [];
    return weight
      ? [{ names: [name, other], bulletWeightGrains: Number(weight), isSame: same !== undefined }]
      : [];
  }),
);

/** What was answered of two bullets until somebody says the opposite. */
export const bulletsContradictedBy = (said: readonly string[], kept: readonly string[]): string[] =>
  contradictedBy(said, kept, {
    saidIn: (answer) =>
      answersIn([answer]).map(({ names: [name, other], bulletWeightGrains, isSame }) => ({
        // Makers give one name to bullets of several weights.
        names: [`${name} ${bulletWeightGrains}`, `${other} ${bulletWeightGrains}`],
        isSame,
      })),
    isOne: (name, other) => isAmong([name], other),
  });

/** By which answers a load's bullet is one that is called otherwise, each with the one that takes it back. */
export const saidToBeBullet = (
  own: Bullet,
  names: readonly string[],
  answers: readonly string[],
): (Pick<SaidOfTwo, 'names'> & { keeps: string[] })[] =>
  answersIn(answers)
    .filter(
      ({ names: [one, other], bulletWeightGrains, isSame }) =>
        isSame &&
        !isOtherWeight(own, { bullet: '', bulletWeightGrains }) &&
        ((isAmong([one], withoutQuotes(own.bullet)) && isAmong(names.map(withoutQuotes), other)) ||
          (isAmong([other], withoutQuotes(own.bullet)) && isAmong(names.map(withoutQuotes), one))),
    )
    .map(({ names: [bullet, other], bulletWeightGrains }) => ({
      names: [bullet, other],
      keeps: [another({ bullet, bulletWeightGrains }, { bullet: other, bulletWeightGrains })],
    }));

/** Names that mean one bullet by what the owner has answered. */
export const bulletsSaidToBeOne = remembered((answers: readonly string[]): readonly SaidOfBullets[] =>
  answersIn(answers).filter(({ isSame }) => isSame),
);

/** Whether the owner has said that two names mean one bullet, or two; undefined where they said neither. The same holds where they said both. */
export function saidOfBullets(
  one: Bullet,
  other: Bullet,
  answers: readonly string[] = [],
): 'same' | 'other' | undefined {
  const said = answersIn(answers).filter(
    ({ names, bulletWeightGrains }) =>
      [one, other].every(({ bullet }) => isAmong(names, withoutQuotes(bullet))) &&
      !isOtherWeight(one, { bullet: '', bulletWeightGrains }),
  );
  if (said.some(({ isSame }) => isSame)) return 'same';
  return said.length > 0 ? 'other' : undefined;
}
