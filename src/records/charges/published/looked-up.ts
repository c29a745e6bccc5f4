import { remembered } from '../../../shared/remembered';
import type { KeptAnswer } from '../../../ui/form/fields';
import { isSameCartridge } from '../../cartridges/same-cartridge';

// A rifle may turn out to fire another cartridge than its record said. What was entered for it until then may stand in the book's line for
// either, and only its owner knows in which they had looked.

const KEPT = /The maximum “(.+?)” was looked up for “([^”]*)”\./u;

/** The answer that these maxima, each by its `statementOf`, are in the book's line for a cartridge. */
export const answerLookedUp = (statements: readonly string[], cartridge: string): KeptAnswer => ({
  label: `LOOKED UP FOR ${cartridge.toUpperCase()}`,
  keeps: [...new Set(statements)].map((said) => `The maximum “${said}” was looked up for “${cartridge}”.`),
});

/**
 * For which cartridge each maximum was looked up, by its owner's answers. Where two phones were told otherwise, it is the one that was entered:
 * nobody relies on it for another.
 */
export const lookedUpIn = remembered((answers: readonly string[]) => {
  const told = new Map<string, string[]>();
  for (const answer of answers) {
    const [, said, cartridge] = KEPT.exec(answer) ?? [];
    if (said && cartridge) told.set(said, [...(told.get(said) ?? []), cartridge]);
  }
  return (statement: string, entered: string): string | undefined => {
    const [first, ...others] = told.get(statement) ?? [];
    return others.every((other) => isSameCartridge(other, first)) ? first : entered;
  };
});
