/** What stands around a number. */
export interface Around {
  before: string;
  behind: string;
}

/** The point of a number ends none. */
const CLAUSE_BEFORE = /(?:[^,;.()\n]|(?<=\d)[.,](?=\d))*$/;
const CLAUSE_BEHIND = /^(?:[^,;.()\n]|(?<=\d)[.,](?=\d))*/;

/** What is said of it on either side. */
export const clausesAround = ({ before, behind }: Around): [before: string, behind: string] => [
  CLAUSE_BEFORE.exec(before)![0],
  CLAUSE_BEHIND.exec(behind)![0],
];
