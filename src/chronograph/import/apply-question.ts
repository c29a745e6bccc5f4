/*
 * Words the questions that stand between a pending import and a change of the user's record.
 * applyQuestion looks up the draft's load, describes the change of its velocity or its G7, and
 * lets withTies go on from there with what measuredIn gathers from the draft. Null has two
 * meanings here: from applyQuestion nothing can be applied, from saveAgainQuestion there is
 * nothing to ask about.
 */
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { toldFps, toldG7 } from '../../records/names/load-words';
import { nameAmong } from '../../records/names/name-among';
import { isQualifiedApparentG7Fit } from '../labradar/g7-evidence';
import { figureTexts } from '../report-lines';
import { type LoadedAs, type Measured, withTies } from '../session/apply-doubts';
import { savedBeforeText } from '../session/session-setup';
import { visibleSetups } from './destinations';
import type { ChronographImportDraft } from './import-file';
import type { SaveMode } from './save-import';

/** What is asked before a pending import changes its load; null when there is nothing to apply, or no load. */
export function applyQuestion(
  document: LocalData,
  draft: ChronographImportDraft,
  mode: Exclude<SaveMode, 'record_only'>,
  loadedAs: LoadedAs,
): Question | null {
  const { targetLoadId, analysis, apparentG7Fit } = draft;
  // A load that was archived or trashed since it was chosen, alone or with its rifle, isn't found
  // here, so nothing is asked although the draft still names it.
  const load = visibleSetups(document).loads.find(({ id }) => id === targetLoadId);
  if (!load) return null;
  const { muzzleVelocityFps, bcG7 } = load;
  const name = nameAmong('load', load, document);
  const savedBefore = savedBeforeText(draft, document);
  if (mode === 'apply_mean_velocity') {
    const question = {
      title: 'Apply reviewed mean V0?',
      message: `Change only ${name} from ${toldFps(muzzleVelocityFps, document.settings)} to ${figureTexts(analysis, document.settings).mean}? The exact source manifest, previous value and version IDs will be saved in an append-only Apply/Revert audit.`,
      confirm: 'APPLY',
    };
    // Only these two are taken: the air of the fit and the time of the first shot reach withTies
    // on the G7 path alone.
    const { facts, saved } = measuredIn(draft);
    // loadedAs is spread last, so its values win over those of the same name.
    const measured = { facts, saved, savedBefore, velocities: analysis, ...loadedAs };
    return withTies(question, measured, load, document);
  }
  if (!isQualifiedApparentG7Fit(apparentG7Fit)) return null;
  const question = {
    title: 'Apply private apparent G7?',
    message: `Change only ${name} from ${toldG7(bcG7)} to ${apparentG7Fit?.fittedBcG7?.toFixed(4)}? The fit evidence and previous value will be saved. Any existing solution stays visible and is marked as previous until recalculated.`,
    confirm: 'APPLY',
  };
  // Neither velocities nor loadedAs go along, since this change leaves the load's velocity as it
  // is.
  return withTies(question, { ...measuredIn(draft), savedBefore }, load, document);
}

/** What is asked before the same rounds are saved a second time; null for others. */
export function saveAgainQuestion(document: LocalData, draft: ChronographImportDraft): Question | null {
  const message = savedBeforeText(draft, document);
  return message ? { title: 'Save these rounds again?', message, confirm: 'SAVE AGAIN' } : null;
}

/** What a pending import is tied to, with the air of its fit. */
export const measuredIn = ({
  facts,
  fromBox,
  importedAt: createdAt,
  labradarImport,
  apparentG7Atmosphere: air,
  airOrigin: origin,
}: ChronographImportDraft): Measured => ({
  facts,
  saved: { createdAt, facts, fromBox },
  firedFrom: labradarImport?.shots[0]?.time,
  air: air && origin && { ...air, origin },
});
