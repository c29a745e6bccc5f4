import { textOf } from '../../shared/stored-values';
import type { KeptAnswer } from '../../ui/form/fields';
import { isAmong } from '../parts/part-names';
import type { KnownCharge, Recipe } from './known-charge';
import { saidToBeBullet } from './names/bullet-question';
import { saidToBePowder } from './names/powder-question';
import { answersLookedUp } from './published/looked-up';
import type { PublishedCharge } from './published/published-charges';
import { lineOf } from './published/statement-of';

interface SaidToBeOne {
  message: string;
  /** Takes it back. */
  answer: KeptAnswer;
}

/**
 * Why a charge is held to the maximum of another name, where that is its owner's own answer: a thumb may have slipped, and nothing else would
 * show it.
 */
export function saidToBeOne({ published, of, answers = [] }: KnownCharge): SaidToBeOne[] {
  if (!published || !of) return [];
  const { powder, bullet, names = [], enteredFor } = published;
  const bullets = [bullet, ...names, ...(enteredFor?.part === 'bullet' ? [enteredFor.name] : [])];
  const ofBook = saidOfLines(published, of.recipe);
  return [
    ...ofBook,
    ...[
      { part: 'POWDERS', said: saidToBePowder(of.recipe.powder, { powder, names }, answers) },
      { part: 'BULLETS', said: saidToBeBullet(of.recipe, bullets, answers) },
    ].flatMap(({ part, said }) =>
      said.map(({ names: [name, other], keeps }) => ({
        message: `You said that ${name} is ${other}.`,
        answer: { label: `THEY ARE TWO ${part}`, keeps },
      })),
    ),
  ];
}

/** The same of a maximum that was entered under a name which its owner has said to mean one with what the rounds have. */
function saidOfLines(published: PublishedCharge, recipe: Recipe): SaidToBeOne[] {
  const { asEntered, alsoLookedUpFor = [] } = published;
  return (['cartridge', 'powder', 'bullet'] as const).flatMap((part) => {
    const [entered, now] = [textOf(asEntered?.[part]), textOf(recipe[part])];
    if (!isAmong(alsoLookedUpFor, now) || isAmong([entered], now)) return [];
    const [, areTwo] = answersLookedUp([lineOf(published)], [entered, now], part);
    return {
      message: `You said that ${now} is ${entered}.`,
      answer: { label: `THEY ARE TWO ${part.toUpperCase()}S`, keeps: areTwo!.keeps },
    };
  });
}
