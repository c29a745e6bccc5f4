// What was stored as JSON goes out as it is: it isn't parsed only to be written again.

/** A JSON object up to the value of its last member. */
export const jsonUpTo = (members: object, name: string): string =>
  `${JSON.stringify(members).slice(0, -1)},"${name}":`;

/** A JSON object whose last member is JSON already. */
export const jsonWith = (members: object, name: string, json: string): string =>
  `${jsonUpTo(members, name)}${json}}`;
