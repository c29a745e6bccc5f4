import { remembered } from '../../shared/remembered';
import { type Bullet, isOneBullet, isOtherWeight } from '../bullet-names';
import { withoutQuotes } from './powder-names';

// Whoever writes another name for a load's bullet may have the same box before them: what is published for it goes on to hold then. The account
// keeps that for good, on all phones.

const SAME = /Is “([^”]*)” another bullet of ([\d.]+) gr than “([^”]*)”\? No, the same\./u;

/** As what the account keeps that two names mean one bullet. */
const sameBullet = (name: string, { bullet, bulletWeightGrains }: Bullet): string =>
  `Is “${withoutQuotes(name)}” another bullet of ${bulletWeightGrains} gr than “${withoutQuotes(bullet)}”? No, the same.`;

/** The answer that a load's bullet is the one of a maximum; undefined where they differ in weight, or nobody doubts that they are one. */
export const asSameBullet = (own: Bullet, said: Bullet) =>
  !own.bullet.trim() ||
  !said.bullet.trim() ||
  !own.bulletWeightGrains ||
  !said.bulletWeightGrains ||
  isOtherWeight(own, said) ||
  isOneBullet(own, said)
    ? undefined
    : { label: 'IT IS THE SAME BULLET', keeps: [sameBullet(own.bullet, said)] };

/** Names that mean one bullet by what the owner has answered. */
export const bulletsSaidToBeOne = remembered((answers: readonly string[]) =>
  answers.flatMap((answer) => {
    const [, name = '', weight, other = ''] = SAME.exec(answer) ?? [];
    return weight ? { names: [name, other], bulletWeightGrains: Number(weight) } : [];
  }),
);
