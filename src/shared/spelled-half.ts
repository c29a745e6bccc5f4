import { LETTER } from './words';

/** "And a half" behind a number, "en ’n half", "y medio". */
export const HALF = `[\\s-]*(?:(?:and|en|und|och|og|et|y)[\\s-]+)?(?:(?:an?|een|ein|en|['’]n)[\\s-]*)?(?:half|halb|halve?|demie?|medi[oa])(?!${LETTER})`;
