import { askWhich } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import { bareName, listed } from '../../shared/words';
import { withoutRifleMaxima } from '../charges/published/rifle-maxima';
import { bulletWithWeight } from '../parts/bullet-names';
import type { RifleProfile } from '../record-types';
import { barrelOf, type Chambered, isSameBarrel, withFormer, withUnnamedBarrel } from './barrel';
import { saidOfRifle } from './rifle-change';

// Somebody may write their next rifle into the record of the one that they sold. What was said of that one alone is true of no other.

type Held = Pick<LocalData, 'rifles' | 'rifleMaxima' | 'statedMaxima'>;

/** "45.6 gr of Kestrel 40 behind 168 gr Norrby HPBT", whatever holds for all others; empty where nothing was said of it alone. */
function saidOfItAlone(id: string, { rifleMaxima, statedMaxima }: Held): string {
  const own = rifleMaxima.filter(({ rifleId, mostGrains }) => rifleId === id && mostGrains > 0);
  const told = own.flatMap(({ maximumId, mostGrains }) => {
    const line = statedMaxima.find((stated) => stated.id === maximumId);
    return line ? `${weighed(mostGrains)} of ${line.powder} behind ${bulletWithWeight(line)}` : [];
  });
  return listed(told);
}

const withoutOwnMaxima =
  (id: string): DocumentChange =>
  (document) => {
    const { rifleMaxima } = document;
    const lines = rifleMaxima.map(({ maximumId }) => maximumId);
    return {
      ...document,
      rifleMaxima: withoutRifleMaxima(rifleMaxima, lines, ({ rifleId }) => rifleId === id),
    };
  };

/** Neither a zero nor a velocity of the former rifle says anything of it. */
const asOtherRifle =
  (stored: RifleProfile): DocumentChange =>
  (document) => {
    const at = nowIso();
    return saidOfRifle(stored.id, {
      ...{ formerBarrels: withFormer(stored, at, { isWorn: true }), correctedLength: undefined },
      ...{ remountedAt: at, correctedSight: undefined },
    })(withoutOwnMaxima(stored.id)(document));
  };

interface Answers {
  /** All that is known of the rifle goes on to count, as far as it isn't asked about by itself. */
  same: () => void;
  other: (settled: DocumentChange) => void;
}

/** Before a rifle is saved under another name, where something was said of it alone that is dangerous for others. */
export function settleOtherRifle(
  dialogs: Pick<Dialogs, 'show'>,
  document: Held,
  { id, name }: Pick<RifleProfile, 'id' | 'name'>,
  { same, other }: Answers,
): void {
  const stored = document.rifles.find((rifle) => rifle.id === id);
  const said = saidOfItAlone(id, document);
  if (!stored || !said || bareName(stored.name) === bareName(name)) {
    same();
    return;
  }
  const question = {
    title: 'Is this another rifle?',
    message: `You said that “${stored.name}” alone may have ${said}. If “${name.trim()}” is another rifle, it is held to what holds for all others, and has to be zeroed and measured anew.`,
  };
  askWhich(dialogs, question, {
    'ANOTHER RIFLE': () => other(asOtherRifle(stored)),
    'THE SAME RIFLE': same,
  });
}

const unchanged: DocumentChange = (document) => document;

/** The same of a rifle with a new barrel: it may be chambered and throated otherwise. */
export function askOfNewBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  document: Held,
  { id, name }: Pick<RifleProfile, 'id' | 'name'>,
  save: (settled: DocumentChange) => void,
): void {
  const said = saidOfItAlone(id, document);
  if (!said) {
    save(unchanged);
    return;
  }
  const question = {
    title: 'Does its own maximum still hold?',
    message: `You said that “${name.trim()}” alone may have ${said}. Is that true with the new barrel, too?`,
  };
  askWhich(dialogs, question, {
    'NO, AS FOR ALL OTHERS': () => save(withoutOwnMaxima(id)),
    'IT STILL HOLDS': () => save(unchanged),
  });
}

/** Before a rifle is saved whose barrel was settled: `before` is as it was stored, and `known` has what was said of that since. */
export function settleMaximaOfBarrel(
  dialogs: Pick<Dialogs, 'show'>,
  { before, known }: { before: RifleProfile | undefined; known: Held },
  typed: Chambered & Pick<RifleProfile, 'id' | 'name'>,
  save: (settled: DocumentChange) => void,
): void {
  const said = known.rifles.find(({ id }) => id === typed.id);
  const now =
    before && withUnnamedBarrel(before, { ...said, ...typed, correctedLength: said?.correctedLength });
  const isNew =
    !!now &&
    (!isSameBarrel(barrelOf(before), barrelOf(now)) ||
      (said?.formerBarrels?.length ?? 0) > (before.formerBarrels?.length ?? 0));
  if (isNew) askOfNewBarrel(dialogs, known, typed, save);
  else save(unchanged);
}
