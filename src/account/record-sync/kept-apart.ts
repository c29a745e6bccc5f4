import { isContradicted } from '../../calibration/legacy-evidence';
import {
  COLLECTION_OF_KIND,
  getPersonalItem,
  type PersonalRecord,
  personalItemKinds,
  personalItemLabel,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { listOf } from '../../shared/stored-values';

const copiesIn = remembered((items: readonly PersonalRecord[]) => items.filter(({ copyOf }) => copyOf));
const contradictedIn = remembered(
  (evidence: LocalData['calibration']['legacyEvidence']) => evidence.filter(isContradicted).length,
);
const contradictedEventsIn = remembered((sessions: LocalData['chronographSessions']) =>
  sessions.reduce((count, { contradictedEvents }) => count + listOf(contradictedEvents).length, 0),
);

/** What two phones entered so that it can't stand as one, each in a sentence that says what to do. */
export function keptApart(document: LocalData): string[] {
  const sentences: string[] = [];
  for (const kind of personalItemKinds()) {
    for (const copy of copiesIn(document[COLLECTION_OF_KIND[kind]])) {
      const original = getPersonalItem(document, { kind, id: copy.copyOf! });
      const isOpen = original && [original, copy].every((item) => lifecycleOf(item).state !== 'trashed');
      if (!isOpen) continue;
      const [name, copyName] = [original, copy].map((item) => personalItemLabel(kind, { ...item }));
      sentences.push(
        `“${name}” was changed on two phones, and both versions are kept. Compare it with “${copyName}” in MY WORKSPACE, then move the one that is wrong to Trash.`,
      );
    }
  }
  const count =
    contradictedIn(document.calibration.legacyEvidence) + contradictedEventsIn(document.chronographSessions);
  if (count > 0) {
    sentences.push(
      `Two phones recorded ${count} calibration step(s) differently. What reached the server first counts; the rest is kept and changes no calculation. There is nothing to do.`,
    );
  }
  return sentences;
}
