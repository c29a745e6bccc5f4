import { LETTER } from '../../../shared/words';
import { type Bullet, mayBothWeigh, weightsInName } from '../../parts/bullet-names';
import type { Recipe } from '../known-charge';
import { partsOf } from '../numbers/bare-numbers';
import { isNumberOfOther } from '../numbers/number-neighbours';
import { FOR_WHICH, MAXIMUM } from './bench-words';

// "190 max 41.5", "max 43.5 gr p. 190": the bullet that a maximum is for may stand beside it, and so may any other number.

/** "Behind the 190", "(190", "/ 190": behind any other word, a number may be a page's or a lot's. */
const BEFORE_WEIGHT = new RegExp(`(?:^|${/[^\p{L}\p{Co}\d.#°\s]/u.source}|${FOR_WHICH})\\s*$`, 'iu');
/** "190: 40.1", "190 max 40.1", "190 gr", "the 190s", "190er" and "190 TMK". */
const BEHIND_WEIGHT = new RegExp(
  `^(?:\\s*[:=]|\\s*${MAXIMUM}|[\\s-]*gr(?:ains?|ns?|s)?(?!${LETTER})|['’]?s(?!${LETTER})|-?ers?(?!${LETTER})|${/[\s-]*\p{Lu}/u.source})`,
  'u',
);

export interface LabelledBullet extends Pick<Bullet, 'bulletWeightGrains'> {
  /** Nothing else is written so. */
  isSure: boolean;
}

/** "130 TMK": the bullet that may be named beside a maximum. The powder has numbers, too. */
export function bulletIn(words: string, own: Recipe): LabelledBullet | undefined {
  const ofPowder = partsOf(own.powder);
  const weights = weightsInName(words).filter(
    (weight) => !ofPowder.includes(String(weight)) && mayBothWeigh(weight, own.bulletWeightGrains),
  );
  const bulletWeightGrains = weights.find((weight) => weight === own.bulletWeightGrains) ?? weights[0];
  if (!bulletWeightGrains) return undefined;
  const weight = String(bulletWeightGrains);
  const [before, behind] = [
    words.slice(0, words.indexOf(weight)),
    words.slice(words.indexOf(weight) + weight.length),
  ];
  return {
    bulletWeightGrains,
    isSure:
      BEFORE_WEIGHT.test(before) && BEHIND_WEIGHT.test(behind) && !isNumberOfOther(weight, before, behind),
  };
}
