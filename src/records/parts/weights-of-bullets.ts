import { LETTER, word } from '../../shared/words';

// Hardly anybody writes "gr" behind a bullet's weight. What says that a number is one stands beside it; others are distances, lots and rounds.

const NUMBER = `(\\d{2,3}(?:[.,]\\d)?)(?![.,]?\\d|\\s*(?:m|y(?:ar)?ds?|met(?:er|re|ro)s?|fps|°)(?!${LETTER}))`;
const BULLET = word(
  'bullets?|projectiles?|balas?|puntas?|proyectil(?:es)?|ojivas?|geschosse?|kogels?|koe[ëe]ls?|kul(?:a|or|er)?',
  'balles?|ogives?|palle',
);
const INSTEAD_OF = word(
  'instead of|in place of|rather than|not|(?:an)?statt|nicht|in plaats van|niet|i ?stället för|i ?stedet for|inte|ikke',
  'au lieu de|pas|en (?:vez|lugar) de|no|em vez de|não|invece di|non',
);
const CHANGED = word('switch(?:ed)?|change[ds]?|changé|cambi(?:o|é|ado|amos)|gewechselt');

const BESIDE_WEIGHT = [
  // "The 147s", "147 gr" and "147er"
  `(?<!${LETTER}|[\\d.,])(\\d{2,3}(?:[.,]\\d)?)[\\s-]*(?:gr(?:ains?|ns?|s)?|['’]?s|ers?)(?!${LETTER})`,
  // "Con bala de 180", "bullet: 180"
  `${BULLET}(?:\\s*[:=]\\s*|\\s+(?:(?:of|de|da|di|von|van|av|med|mit|met|a|à|to|zu)\\s+)?)${NUMBER}`,
  // Without "with", they may be so many.
  `${word('with|con|mit|met|med|avec|com')}\\s+${NUMBER}\\s+${BULLET}`,
  `${word('con|com|avec')}\\s+l[aeo]s\\s+(?:de\\s+)?${NUMBER}`,
  `${CHANGED}\\s+(?:to|a|auf|à)\\s+${NUMBER}(?=\\s*(?:[,;.)\\n]|$))`,
].map((written) => new RegExp(written, 'giu'));

/** "180, not 168" */
const IN_PLACE_OF = new RegExp(`(?<!${LETTER}|[\\d.,])${NUMBER}\\s*,?\\s*${INSTEAD_OF}\\s+${NUMBER}`, 'giu');

const weightOf = (written = ''): number => Number(written.replace(',', '.'));

/** All weights of bullets in these words, as they stand there. `own`: of which another one may be told in place. */
export const weightsOfBullets = (text: string, own: number): { shown: string; weight: number }[] =>
  [
    ...BESIDE_WEIGHT.flatMap((written) => [...text.matchAll(written)]),
    ...[...text.matchAll(IN_PLACE_OF)].filter(([, , former]) => weightOf(former) === own),
  ].map(([shown, number]) => ({ shown, weight: weightOf(number) }));
