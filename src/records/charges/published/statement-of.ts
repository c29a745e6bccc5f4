import type { PublishedCharge } from './published-charges';

/**
 * By which an answer knows the maximum that it was given for: somebody who enters it anew says something new, be it the same number.
 * Loads of earlier releases don't tell when that was.
 */
export const statementOf = ({
  id,
  planId = '',
  powder = '',
  mostGrains,
}: Pick<PublishedCharge, 'mostGrains'> & Partial<PublishedCharge>): string =>
  id ?? `${planId} ${powder} ${mostGrains}`;
