import { weighed } from '../../../shared/units';
import type { KnownCharge } from '../known-charge';
import { isSameCharge } from '../numbers/charge-words';
import type { Below, NotedMaximum } from './left-by-notes';
import { openMaximaIn } from './open-maxima';

// "Start load 39.0, max load 41.5", "Moenie 41.5 gr oorskry nie": where words don't tell surely which number is the most, their owner says so once.

const FOR_ROUNDS = ' tells as the most for ';

/** As what the account keeps which of a note's numbers is the most, and for what. */
const mostKey = ({ words, ...told }: NotedMaximum, { recipe }: NonNullable<KnownCharge['of']>): string =>
  `“${words}”${FOR_ROUNDS}${told.bulletWeightGrains || recipe.bulletWeightGrains} gr in ${told.cartridge || recipe.cartridge}: `;
const noneKey = ({ words }: Pick<NotedMaximum, 'words'>): string => `“${words}” tells of no maximum.`;

/** Whether its owner has said which number of a note is the most, or that none is. */
export const isExplained = (note: string, answers: readonly string[] = []): boolean =>
  [note.trim(), openMaximaIn(note)?.words ?? ''].some(
    (words) =>
      words !== '' &&
      answers.some(
        (answer) => answer.includes(`“${words}”${FOR_ROUNDS}`) || answer.endsWith(noneKey({ words })),
      ),
  );

/**
 * What a note leaves by what its owner has said of its numbers. Until then, the lowest counts where words speak of a maximum; where none
 * does, only more than all of them is asked about.
 */
export function asSaid(
  all: readonly Below[],
  of: NonNullable<KnownCharge['of']>,
  answers: readonly string[],
): readonly Below[] {
  // What is told of another bullet is no answer for this one.
  const ofOwn = all.filter(({ because }) => !because);
  const left = ofOwn.length > 0 ? ofOwn : all;
  const [first] = left;
  if (!first || !(first.noted.amounts || (left.length > 1 && left.some(({ isPerhaps }) => isPerhaps))))
    return all;
  const isSaid = (key: string) => answers.some((answer) => answer.endsWith(key));
  const said = left.filter(({ grains }) => isSaid(mostKey(first.noted, of) + weighed(grains)));
  if (said.length > 0) return said;
  if (isSaid(noneKey(first.noted))) return [];
  const among = [...left]
    .sort((a, b) => a.grains - b.grains)
    // "2.66 g / 41 gr" is one charge.
    .filter(({ grains }, at, sorted) => at === 0 || !isSameCharge(grains, sorted[at - 1]!.grains));
  const open = among.map((each) => ({ ...each, among }));
  return first.noted.amounts ? open.slice(-1) : open;
}

/** Asks which number of a note is the most. */
export function whichIsMost(told: string, among: readonly Below[], of: NonNullable<KnownCharge['of']>) {
  const numbers = among.map(({ grains, noted }) => ({
    most: weighed(grains),
    keeps: [mostKey(noted, of) + weighed(grains)],
  }));
  const [only, ...others] = numbers;
  const isOne = only !== undefined && others.length === 0;
  return {
    isOpen: among.some(({ noted }) => noted.amounts),
    message: `${told} ${isOne ? `Is ${only.most}` : 'Which of its numbers is'} the most for these rounds?`,
    answers: [
      ...numbers.map(({ most, keeps }) => ({
        label: `${isOne ? 'YES, NO MORE THAN ' : ''}${most}`.toUpperCase(),
        keeps,
      })),
      {
        label: isOne ? 'NO, IT IS SOMETHING ELSE' : 'NONE OF THEM',
        keeps: among.slice(0, 1).map(({ noted }) => noneKey(noted)),
      },
    ],
  };
}
