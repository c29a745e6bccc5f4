import { BUILT_IN_DEVELOPMENT_TEMPLATES } from './built-in';
import { GENERIC } from './personal';

/** What a new step says of itself until somebody does. */
export const UNDEFINED = 'Define what changes, what remains fixed, and how this step will be evaluated.';

const PROPOSED = new Set([
  UNDEFINED,
  ...Object.values(GENERIC).map(({ instructions }) => instructions),
  ...BUILT_IN_DEVELOPMENT_TEMPLATES.flatMap(({ steps }) => steps.map(({ instructions }) => instructions)),
]);

/** Whether the app itself has written these instructions: nobody answers for them, nor reads them as their own words. */
export const isProposed = (instructions: string): boolean => PROPOSED.has(instructions.trim());
