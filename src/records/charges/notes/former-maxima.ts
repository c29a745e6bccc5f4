import { listPart } from '../../../document/items/item-part';
import { canonicalTime } from '../../../document/repair/values';
import { preferStored } from '../../../shared/prefer-stored';
import { isReadLater } from '../../../shared/read-later';
import { rememberedFor } from '../../../shared/remembered';
import { listOf, membersOf, overDefaults, type Stored, textOf } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import { partNamesOf } from '../../parts/part-names';
import { powderNames } from '../published/published-names';
import type { NotedMaximum } from './left-by-notes';
import { COLLECTIONS, type Collection, type Held, isWrittenAt, NO_ROUNDS, roundsOf } from './noted-maxima';
import { isInDoubt, otherPartsOf } from './still-holding';
import { isExplained } from './which-maximum';

// What words told as the most, until they were written over, or their record got another powder or bullet. It goes on to hold for what it was
// written for, until its owner says otherwise.

export interface FormerMaximum extends NotedMaximum {
  id: string;
  /** When it was written over, or left with another powder or bullet. */
  updatedAt: string;
}

/** Another phone may have stored less of it than is read here. */
function formerMaximum(stored: unknown): FormerMaximum | [] {
  const { id, updatedAt, words, recordId, list, place } = membersOf(stored);
  const isSound =
    [id, words, recordId, place].every((text) => typeof text === 'string' && text !== '') &&
    canonicalTime(updatedAt) !== null &&
    COLLECTIONS.includes(list as Collection);
  return isSound
    ? preferStored(stored, overDefaults(stored as FormerMaximum, NO_ROUNDS) as FormerMaximum)
    : [];
}

/** Two phones that see one change keep the same. */
const idOf = ({ recordId, words, amount, powder, cartridge, bullet, bulletWeightGrains }: NotedMaximum) =>
  [recordId, words, amount, powder, cartridge, bullet, bulletWeightGrains].join(' | ');

/** Which maxima their record tells no more, or of other rounds. What is deleted for good takes its own along, and says so. */
function lostIn<Noted extends NotedMaximum>(document: Held, known: readonly Noted[]): Noted[] {
  const records = new Map<string, Stored>(
    COLLECTIONS.flatMap((list) =>
      isReadLater(document[list]) ? [] : listOf(document[list]).map(membersOf),
    ).map((record) => [textOf(record.id), record]),
  );
  return known.filter((noted) => {
    const record = records.get(noted.recordId);
    if (!record) return isReadLater(document[noted.list as Collection]);
    const renamed = [
      ...partNamesOf(record),
      listOf(record.names) as string[],
      ...powderNames(document.components),
    ];
    // Of another powder that the load had only for a while, nobody has written it.
    return (
      !isWrittenAt(record, noted) ||
      (!isInDoubt(noted) &&
        otherPartsOf(noted, roundsOf(noted.list as Collection, record, document), renamed).length > 0)
    );
  });
}

interface Known extends Held {
  former: unknown;
  answers: readonly string[];
  /** What was noted before the document was changed into this one. */
  noted: unknown;
}

const formerIn = rememberedFor<Known, FormerMaximum[]>([...COLLECTIONS, 'former', 'noted'], (document) => {
  const former = lostIn(document, listOf(document.former).flatMap(formerMaximum));
  const written = (listOf(document.noted) as NotedMaximum[]).filter(
    ({ list, formerly, words, amounts }) =>
      !formerly &&
      (!amounts || isExplained(words, document.answers)) &&
      COLLECTIONS.includes(list as Collection) &&
      !isReadLater(document[list as Collection]),
  );
  const updatedAt = nowIso();
  const lost = lostIn(document, written).map((noted) => ({ ...noted, id: idOf(noted), updatedAt }));
  return [...former, ...lost.filter(({ id }) => !former.some((each) => each.id === id))];
});

export const formerMaxima = listPart<FormerMaximum>((former, document, { stored }) =>
  preferStored(
    former,
    formerIn({ ...document, former, answers: document.confirmedChanges, noted: stored.notedMaxima }),
  ),
);
