import type { KeptAnswer } from '../../ui/form/fields';
import type { KnownCharge } from './known-charge';
import { saidToBeBullet } from './names/bullet-question';
import { saidToBePowder } from './names/powder-question';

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
  return [
    { part: 'POWDERS', said: saidToBePowder(of.recipe.powder, { powder, names }, answers) },
    { part: 'BULLETS', said: saidToBeBullet(of.recipe, bullets, answers) },
  ].flatMap(({ part, said }) =>
    said.map(({ names: [name, other], keeps }) => ({
      message: `You said that ${name} is ${other}.`,
      answer: { label: `THEY ARE TWO ${part}`, keeps },
    })),
  );
}
