import { weighed } from '../../shared/units';
import type { Counted } from '../../ui/form/fields';
import { bulletWithWeight } from '../parts/bullet-names';
import { mayTellOfPowder } from './about-powder';
import { answersInto, type HeldFields } from './held-instead';
import { greaterOf, type HeldGrains, NOT_KNOWN } from './held-rounds';
import { type KnownBesideWords, mostFor, NEAR_MOST } from './words';

// No rule understands all that is written of rounds, or of a load. So beneath it stands what they count as, and the most that is published for
// that: whoever writes that they hold more has then been told, in whatever language.

export const SOMETHING_ELSE = 'THEY HOLD SOMETHING ELSE';

/** Some tenths of a grain more are too much then. */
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

/** Beneath words on shots, sessions or tools it only stands where these may be about powder. */
export const toldAside = (counted: Counted | undefined): Counted | undefined =>
  counted && { ...counted, isAside: true };

/** What is told beneath the words, and how much it stands out: the more, the less may be added to such a charge. */
export function countedText(rounds: CountedRounds): Counted {
  const { who = 'These rounds count', charge, powder, bullet, grains, most } = rounds;
  if (grains === 0) {
    return {
      isAbout: mayTellOfPowder,
      message: `What is written here counts as no charge. ${publishedText({ mostOf: powder, ...rounds })}`,
    };
  }
  const held = [charge, powder, bullet && `behind ${bullet}`].filter(Boolean).join(' ');
  const share = most ? grains / most : 0;
  return {
    isAbout: mayTellOfPowder,
    message: `${who} as ${held}, whatever is written here. ${publishedText(rounds)}`,
    ...(share >= NEAR_MOST && { stress: share >= CLOSE ? 'strong' : 'clear' }),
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

/** What a load counts as. Its charge has a field of its own beside these words. Undefined where there is nothing to tell yet. */
export const loadCountedAs = (known: KnownBesideWords, who = 'This load counts'): Counted | undefined =>
  known.ofLoad > 0 || mostFor(known)
    ? countedBeside(known, { who, charge: weighed(known.ofLoad), grains: known.ofLoad })
    : undefined;

/** Beneath words on a rifle or a powder, for which there are rounds of several kinds: what the least and the most of `these` may have. */
export const mostOfAny = (these: string, published: readonly number[]): Counted | undefined => {
  const [least, most] = [Math.min(...published), Math.max(...published)].map(weighed);
  const told =
    least === most
      ? `${most} is the most that is published for ${these}.`
      : `the most that is published for ${these} is ${least} to ${most}, depending on what else is in them.`;
  return published.length > 0
    ? { isAside: true, isAbout: mayTellOfPowder, message: `Whatever is written here, ${told}` }
    : undefined;
};

/**
 * What rounds count as, with the same answers as where the words themselves are asked about. Undefined where nobody knows it, or there is nothing
 * to tell.
 */
export function countedAs(
  fields: HeldFields,
  known: Partial<KnownBesideWords>,
  ofAll: number | null,
  ...ofSome: readonly (HeldGrains | null | undefined)[]
): Counted | undefined {
  const most = greaterOf(ofAll, ...ofSome);
  if (ofSome.includes(NOT_KNOWN) || (most === 0 && !mostFor(known))) return undefined;
  const upTo = ofSome.some((held) => held && held !== ofAll) ? 'up to ' : '';
  const who = fields.whoHold && 'This round counts';
  const counted = countedBeside(known, { who, charge: `${upTo}${weighed(most)}`, grains: most });
  if (most === 0) return counted;
  return {
    ...counted,
    otherwise: {
      label: fields.whoHold ? `${fields.whoHold} SOMETHING ELSE` : SOMETHING_ELSE,
      answers: answersInto(fields),
    },
  };
}
