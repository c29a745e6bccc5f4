import { fieldTimeOf, withFieldsOf } from '../../document/items/fields';
import { itemsById } from '../../document/items/items';
import { metIn, type SettleChoices } from '../../document/join/join-fields';
import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { ownNote } from '../app-notes';
import { writtenOf } from '../charges/noted-rounds';
import { RECORD_FIELDS } from '../join/record-fields';
import type { LoadProfile } from '../record-types';
import { type Driven, formerRoundText, type Remade, recipeAt, roundThen } from './former-recipes';

// What somebody notes at a load, they have seen of its rounds. That may get another charge, and a pressure sign goes on to speak of the one at
// which it came.

type NotedRounds = Pick<Driven, 'bullet' | 'bulletWeightGrains' | 'powder' | 'powderChargeGrains'>;

/** A line of a load's notes that was written of other rounds than it has now. */
export interface NotedLine extends NotedRounds {
  line: string;
  /** One phone has written it, and another one has changed the load: neither knew of the other. */
  isMet?: true;
}

/** A load, stored or as it is typed. */
type Noted = Remade & Partial<Pick<LoadProfile, 'notes' | 'notedLines' | 'cameFrom' | 'fieldTimes'>>;

const linesIn = ({ notes }: Noted): string[] =>
  textOf(notes)
    .split('\n')
    .filter((line) => line.trim() !== '');

const roundsIn = ({ bullet, bulletWeightGrains, powder, powderChargeGrains }: NotedRounds): NotedRounds => ({
  ...{ bullet, bulletWeightGrains, powder, powderChargeGrains },
});

/** What a line was written of. Of notes from before that was kept, only their last edit tells. */
function noted(load: Noted, line: string): NotedLine {
  const known = load.notedLines?.find((each) => each.line === line);
  return known ?? { ...roundsIn(recipeAt(load, fieldTimeOf(load as LoadProfile, 'notes'))), line };
}

/** Those that are of other rounds than the load has now, as these are known by now. */
const ofOtherRounds = (load: Noted, lines: readonly NotedLine[]): NotedLine[] =>
  lines.flatMap((each) => {
    const then = roundsIn(roundThen(each, load));
    return isSameContent(then, roundsIn(load)) ? [] : { ...each, ...then };
  });

/** What a load's notes say of other rounds than it has now. */
export const notedOfOthers = (load: Noted): NotedLine[] =>
  ofOtherRounds(
    load,
    linesIn(load).map((line) => noted(load, line)),
  );

/** A load's notes as its owner reads them again, with the rounds of which it has said something else since. */
export function toldNotes(load: Noted): string {
  const others = new Map(notedOfOthers(load).map((each) => [each.line, each]));
  return textOf(load.notes)
    .split('\n')
    .flatMap((line) => {
      const own = ownNote(line);
      if (!own && line.trim()) return [];
      const then = others.get(line);
      return then ? writtenOf(formerRoundText(then, load), [own], !!load.cameFrom) : own;
    })
    .join('\n')
    .trim();
}

/** What a line was before this edit: somebody may only have added to it, or shortened it. */
function formerOf(line: string, before: readonly string[], now: readonly string[]): string | undefined {
  const isOnlyEdited = (former: string) =>
    !now.includes(former) && (line.includes(former) || former.includes(line));
  return before.includes(line) ? line : before.find(isOnlyEdited);
}

const WORD = /[\p{L}\p{N}]/u;

/** Whether an edit says more than a line did: the same once more, or another word in it. */
const saysMore = (
  line: string,
  former: string,
  before: readonly string[],
  now: readonly string[],
): boolean =>
  line === former
    ? now.filter((each) => each === line).length > before.filter((each) => each === line).length
    : line.includes(former) && WORD.test(line.replace(former, ''));

/** An edited load, whose notes stay with the rounds that they were written of. What is added to a line may speak of fewer grains. */
export function withLinesNoted<Edited extends Noted>(old: Noted, load: Edited): Edited {
  const [before, now] = [linesIn(old), linesIn(load)];
  const lines = now.map((line): NotedLine => {
    const ofNow = roundsIn(load);
    const former = formerOf(line, before, now);
    if (former === undefined) return { ...ofNow, line };
    const then = roundsIn(noted(old, former));
    const { powderChargeGrains } = ofNow;
    const isLess = powderChargeGrains > 0 && powderChargeGrains < then.powderChargeGrains;
    const isOfLess =
      isLess && isSameContent({ ...then, powderChargeGrains }, ofNow) && saysMore(line, former, before, now);
    return { ...(isOfLess ? ofNow : then), line };
  });
  const notedLines = ofOtherRounds(load, lines);
  return preferStored(load, { ...load, notedLines: notedLines.length > 0 ? notedLines : undefined });
}

/** All edited loads. Whoever changes one needn't think of it. */
export const withNotesKept = (before: readonly LoadProfile[], after: LoadProfile[]): LoadProfile[] =>
  preferStored(
    after,
    after.map((load, i) => {
      const old = load === before[i] ? load : itemsById(before).get(load.id);
      return old && old !== load ? withLinesNoted(old as LoadProfile, load) : load;
    }),
  );

/** Where one phone has written a note and another one has changed the load, the note is of the rounds that its own phone knew. */
export const withNotesOfRounds: SettleChoices<LoadProfile> = (choices, local, remote) => {
  const taken = [...choices].filter(([, { side }]) => side === 'remote').map(([field]) => field);
  const standing = { ...withFieldsOf(RECORD_FIELDS.load, local, remote, new Set(taken)), ...metIn(choices) };
  const lines = linesIn(standing).map((line): NotedLine => {
    const writers = [local, remote].filter((load) => linesIn(load).includes(line));
    const [least = { ...roundsIn(standing), line }] = writers
      .map((load) => noted(load, line))
      .sort((one, other) => one.powderChargeGrains - other.powderChargeGrains);
    return writers.length === 1 ? { ...least, isMet: true } : least;
  });
  const notedLines = ofOtherRounds(standing, lines);
  if (notedLines.length === 0 && !local.notedLines && !remote.notedLines) return choices;
  const met = { notedLines: notedLines.length > 0 ? notedLines : undefined };
  return new Map([...choices, ['notedLines', { side: 'local', isContested: false, met }]]);
};
