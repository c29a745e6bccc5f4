/** What stands around a number. */
export interface Around {
  before: string;
  behind: string;
}

const CLAUSE_BEFORE = /[^,;.()\n]*$/;
const CLAUSE_BEHIND = /^[^,;.()\n]*/;

/** What is said of it on either side. */
export const clausesAround = ({ before, behind }: Around): [before: string, behind: string] => [
  CLAUSE_BEFORE.exec(before)![0],
  CLAUSE_BEHIND.exec(behind)![0],
];
