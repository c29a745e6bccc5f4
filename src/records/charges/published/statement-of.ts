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

/** Its line of the book: what was looked up there stays true once the number is corrected, on whichever phone. */
export const lineOf = (said: Parameters<typeof statementOf>[0]): string =>
  said.isOfBook && said.planId ? said.planId : statementOf(said);
