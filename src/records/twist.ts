import { parseEditorNumber } from '../ui/form/typed-number';

/** A twist as it is typed: "1:8", one turn in 8 inches, is a twist of 8. */
export const parseTwist = (typed: string, name: string): number =>
  parseEditorNumber(typed.replace(/^\s*1\s*:/, ''), name);
