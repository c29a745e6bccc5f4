import { weighed } from '../../shared/units';
import type { Counted } from '../../ui/form/fields';
import { bulletWithWeight } from '../parts/bullet-names';
import { answersInto, type HeldFields } from './held-instead';
import { greaterOf, type HeldGrains, NOT_KNOWN } from './held-rounds';
import { type KnownBesideWords, mostFor } from './words';

// No rule understands all that is written of rounds. So beneath it stands what they count as, and the most that is published for that: whoever
// writes that they hold more has then been told, in whatever language.

export const SOMETHING_ELSE = 'THEY HOLD SOMETHING ELSE';

/** What people write of as “a bit more” is too much within this share of the maximum; the second one is some tenths of a grain. */
const NEAR = 0.97;
const CLOSE = 0.99;

interface CountedRounds {
  /** "These rounds count" */
  who?: string;
  /** "41.4 gr", "up to 42 gr" */
  charge: string;
  powder?: string;
  bullet?: string;
  grains: number;
  /** The most that is published for these, as far as anything says so. */
  most?: number;
  /** For which powder, where they have several. */
  mostOf?: string;
  /** It is published for what may be the same. */
  isPerhaps?: boolean;
}

function publishedText({ most, mostOf, isPerhaps }: CountedRounds): string {
  if (most === undefined) return 'No published maximum is known for that.';
  return isPerhaps
    ? `Perhaps no more than ${weighed(most)} is published.`
    : `${weighed(most)} is the most that is published${mostOf ? ` for ${mostOf}` : ''}.`;
}

/** What is told beneath the words, and how much it stands out: the more, the less may be added to such a charge. */
export function countedText(rounds: CountedRounds): Pick<Counted, 'message' | 'stress'> {
  const { who = 'These rounds count', charge, powder, bullet, grains, most } = rounds;
  const held = [charge, powder, bullet && `behind ${bullet}`].filter(Boolean).join(' ');
  const share = most ? grains / most : 0;
  return {
    message: `${who} as ${held}, whatever is written here. ${publishedText(rounds)}`,
    ...(share >= NEAR && { stress: share >= CLOSE ? 'strong' : 'clear' }),
  };
}

/** The same by what is known of them. */
export const countedBeside = (
  { of, powder, ...known }: Partial<KnownBesideWords>,
  rounds: Omit<CountedRounds, 'most' | 'isPerhaps'>,
): ReturnType<typeof countedText> =>
  countedText({
    powder: of?.recipe.powder || powder,
    bullet: of && bulletWithWeight(of.recipe),
    most: mostFor(known)?.mostGrains,
    isPerhaps: !known.published,
    ...rounds,
  });

/**
 * What rounds count as, with the same answers as where the words themselves are asked about. Undefined where nobody has said it, or nobody
 * knows.
 */
export function countedAs(
  fields: HeldFields,
  known: Partial<KnownBesideWords>,
  ofAll: number | null,
  ...ofSome: readonly (HeldGrains | null | undefined)[]
): Counted | undefined {
  const most = greaterOf(ofAll, ...ofSome);
  if (most === 0 || ofSome.includes(NOT_KNOWN)) return undefined;
  const upTo = ofSome.some((held) => held && held !== ofAll) ? 'up to ' : '';
  return {
    ...countedBeside(known, { charge: `${upTo}${weighed(most)}`, grains: most }),
    unlike: SOMETHING_ELSE,
    answers: answersInto(fields),
  };
}
