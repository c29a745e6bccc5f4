import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { isReadLater } from '../shared/read-later';
import { remembered, rememberedFor } from '../shared/remembered';
import { membersOf, textOf } from '../shared/stored-values';
import { LETTER, word } from '../shared/words';
import { ownNote } from './app-notes';
import { answerTo } from './called-right';
import { shortened } from './charges/noted-rounds';
import type { WordsNotice } from './charges/words';
import type { KnownParts } from './parts/components';
import { isMadeWith } from './parts/made-with';
import type { LoadProfile } from './record-types';

// Makers call ammunition, powder and parts back, and whoever hears of that notes it where it comes to mind: at the load, or at one of its parts.

const RECALLED = new RegExp(
  word(
    'recall(?:s|ed|ing)?',
    `rückruf${LETTER}*|zurückgerufen${LETTER}*`,
    `terug(?:ge)?roep${LETTER}*|herroep${LETTER}*`,
    `återkall${LETTER}*|til(?:l)?bakekal${LETTER}*|tilbagekald${LETTER}*`,
    `rappelée?s?|retirad[oa]s? del mercado|richiamat[oaie]`,
  ),
  'iu',
);

/** "As I recall" tells of a memory. */
const REMEMBERED = new RegExp(
  `${word('I', 'we', 'you', 'to', "don[’']?t", "can[’']?t", 'cannot', 'if memory')}\\s+recall`,
  'giu',
);

const tellsOfRecall = (words: string): boolean => RECALLED.test(words.replace(REMEMBERED, ' '));

const notedAtLoad = remembered(
  ({ name, notes, bullet, powder, primer, brass }: Partial<LoadProfile>): string[] =>
    [name, ownNote(textOf(notes)), bullet, powder, primer, brass].map(textOf).filter(tellsOfRecall),
);

/** Of years of parts, hardly any. */
const recalledParts = rememberedFor(['components', 'formerRecords'], (known: KnownParts) =>
  known.components.flatMap((part) => {
    const note = [part.name, ownNote(textOf(part.notes))].find(tellsOfRecall);
    return note ? [{ name: part.name, note, isIn: isMadeWith(part, known) }] : [];
  }),
);

const recallOfBatch = remembered((batch: object): { loadId: string; name: string; note: string } | null => {
  const { loadId, lot, notes } = membersOf(batch);
  const [name, own] = [textOf(lot), ownNote(textOf(notes))];
  const note = [name, own].find(tellsOfRecall);
  return note && isPersonalItemVisible(batch) ? { loadId: textOf(loadId), name, note } : null;
});
const recalledBatches = remembered((batches: readonly object[]) =>
  batches.map(recallOfBatch).filter((recall) => recall !== null),
);

type Known = Partial<Pick<LocalData, 'components' | 'formerRecords' | 'reloadBatches' | 'confirmedChanges'>>;

/** What was noted of a recall that may concern a load's rounds, until its owner has said that they aren't meant. */
export function recallsOf(
  load: Partial<LoadProfile>,
  { components = [], formerRecords = [], reloadBatches = [], confirmedChanges = [] }: Known,
): WordsNotice[] {
  const made = { componentAttachments: [], ...load } as unknown as LoadProfile;
  const noted = [
    ...notedAtLoad(load).map((note) => ({ note, where: 'of this load' })),
    ...recalledParts({ components, formerRecords })
      .filter(({ isIn }) => isIn(made))
      .map(({ name, note }) => ({ note, where: `at ${name}` })),
    // The first screen doesn't wait for years of batches, and is drawn again once they are read.
    ...(isReadLater(reloadBatches) ? [] : recalledBatches(reloadBatches))
      .filter(({ loadId }) => loadId === load.id)
      .map(({ name, note }) => ({ note, where: name ? `at its batch “${name}”` : 'at a batch of it' })),
  ];
  return noted
    .map(({ note, where }) => {
      const message = `“${shortened(note)}” is noted ${where}. Do not load or fire these rounds before you know whether they are meant.`;
      return {
        // Other loads with the same part may have the lot that is meant.
        words: `${textOf(load.id)} ${note}`,
        message,
        answers: [{ label: 'THESE ARE NOT MEANT', keeps: [message] }],
      };
    })
    .filter(({ words, message }) => !confirmedChanges.includes(answerTo(message, words)));
}
