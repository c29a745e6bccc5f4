import { bareName } from '../shared/words';

interface Bullet {
  bullet: string;
  /** 0 where nobody has told it. */
  bulletWeightGrains: number;
}

const WEIGHT = /(?<![\p{L}\d.,])(\d+(?:[.,]\d+)?)\s*(?:gr(?:ains?|ns?|s)?)?(?![\p{L}\d])/giu;

/** A name often has its bullet's weight in it, with or without a unit. */
const withoutWeight = ({ bullet, bulletWeightGrains }: Bullet): string =>
  bullet.replace(WEIGHT, (written, number: string) =>
    Number(number.replace(',', '.')) === bulletWeightGrains ? ' ' : written,
  );

const isWithin = (one: string, other: string): boolean =>
  one !== '' && other !== '' && (one.includes(other) || other.includes(one));

/** "Fielding Match 140" and "Match 140gr" of one weight. */
export function isOneBullet(one: Bullet, other: Bullet): boolean {
  const isSameWeight =
    !one.bulletWeightGrains ||
    !other.bulletWeightGrains ||
    one.bulletWeightGrains === other.bulletWeightGrains;
  return (
    bareName(one.bullet) === bareName(other.bullet) ||
    (isSameWeight &&
      (isWithin(bareName(one.bullet), bareName(other.bullet)) ||
        isWithin(bareName(withoutWeight(one)), bareName(withoutWeight(other)))))
  );
}
