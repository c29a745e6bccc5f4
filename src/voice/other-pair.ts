import type { LocalData } from '../document/local-data';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { firingContext } from '../solution/firing-context';
import { readMentions } from './intent/mentions';
import { readTranscript, type Token, type Transcript } from './intent/transcript';
import { JOINING, LINKS, MARKS } from './intent/vocabulary';

/** A rifle or load that a command names though another pair is in use: "600 metres with the Creedmoor". */
export interface OtherPair {
  name: string;
  rifle: RifleProfile;
  /** Undefined where the rifle has several and none was named, or has none. */
  load?: LoadProfile;
}

const WITH = new Set(['with', 'using', 'met']);

const wordsOf = (name: string): string[] =>
  readTranscript(name).tokens.flatMap(({ text }) => (MARKS.has(text) ? [] : text));

/** A word that says something by itself: "range" and "600" may be parts of a name, and are said of the target, too. */
const isTelling = ({ text, number, subject }: Token) =>
  number === undefined && !subject && !MARKS.has(text) && !JOINING.has(text) && !LINKS.has(text);

/** What somebody says that he shoots with; "with 10 km/h from 3" is the wind. */
function shotWith(said: Transcript): string[] {
  const measures = readMentions(said).filter(({ quantity }) => quantity);
  let isAfterWith = false;
  return said.tokens.flatMap(({ text, subject }, at) => {
    if (WITH.has(text)) isAfterWith = true;
    else if (MARKS.has(text) || subject) isAfterWith = false;
    const isMeasure = measures.some(({ from, to }) => from <= at && at < to);
    return isAfterWith && !isMeasure && !LINKS.has(text) ? text : [];
  });
}

/**
 * Clicks for the pair in use would pass for those of the one that was named. A whole name counts anywhere; after "with",
 * any word or number that only this name or caliber has.
 */
export function otherPairNamed(transcript: string, document: LocalData): OtherPair | undefined {
  const { visibleRifles, visibleLoads, activeRifle, activeLoad } = firingContext(document);
  if (!activeRifle || !activeLoad) return undefined;
  const own = wordsOf(`${activeRifle.name} ${activeRifle.caliber} ${activeLoad.name}`);
  const said = ` ${wordsOf(transcript).join(' ')} `;
  const chosen = shotWith(readTranscript(transcript)).filter((word) => !own.includes(word));
  const isNamed = ({ name, caliber = '' }: { name: string; caliber?: string }): boolean => {
    const words = wordsOf(name);
    if ([...words, ...wordsOf(caliber)].some((word) => chosen.includes(word))) return true;
    const isItsOwn = words.some((word) => !own.includes(word)) && readTranscript(name).tokens.some(isTelling);
    return isItsOwn && said.includes(` ${words.join(' ')} `);
  };

  const loadsOf = (rifle: RifleProfile) => visibleLoads.filter(({ rifleId }) => rifleId === rifle.id);
  const others = visibleRifles.filter((rifle) => rifle !== activeRifle);
  for (const rifle of [activeRifle, ...others]) {
    const load = loadsOf(rifle).find((each) => each !== activeLoad && isNamed(each));
    if (load) return { name: load.name, rifle, load };
  }
  const rifle = others.find(isNamed);
  if (!rifle) return undefined;
  const [only, ...more] = loadsOf(rifle);
  return { name: rifle.name, rifle, load: more.length > 0 ? undefined : only };
}
