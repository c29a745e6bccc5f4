import { ask, askWhich } from '../../core/asking';
import type { Core } from '../../core/core';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { dayText, nowAfter, nowIso } from '../../shared/times';
import { rifleLengthText } from '../../shared/units';
import { listed } from '../../shared/words';
import type { FormerMounted, RifleProfile } from '../record-types';
import { enteredTime, withUnnamedBarrel } from './barrel';
import {
  isOtherMount,
  isOtherScope,
  isTakenOff,
  neverChanged,
  riflesWithScopeOf,
  scopePartOf,
} from './mounted';
import { saidOfRifle } from './rifle-change';
import { clickText } from './scope-click';
import { isSameClick, isSameHeight, isSameSight, type Sight, sightOf, wrongSightsOf } from './sight';

/** A rifle as it is typed, with what its zero rests on. */
export type TypedSight = Sight &
  Pick<RifleProfile, 'id' | 'caliber' | 'scope' | 'barrelLengthMm' | 'componentAttachments'>;

/**
 * Before a rifle is saved with another sight height or click, or with the first name of its scope: with another scope or mount its zero
 * has ended, while a corrected record changes nothing of what its loads did there. Only its owner knows.
 */
export function settleSight(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, calibration, zeroings, settings }: LocalData,
  typed: TypedSight,
  save: (settled: DocumentChange) => void,
): void {
  const stored = rifles.find(({ id }) => id === typed.id);
  const isZeroKnown =
    zeroings.some(({ rifleId }) => rifleId === typed.id) ||
    calibration.shotEvents.some(({ snapshot }) => snapshot.rifle.id === typed.id);
  const isFirstName = stored?.scope.trim() === '' && typed.scope.trim() !== '';
  const isAsBefore = !stored || (isSameSight(stored, typed) && !isFirstName);
  if (isAsBefore || !isZeroKnown || isSurelyRemounted(stored, typed)) {
    save((document) => document);
    return;
  }
  const isNew = () => save(saidOfRifle(typed.id, { remountedAt: nowIso(), correctedSight: undefined }));
  if (isSameSight(stored, typed)) {
    const [other] = riflesWithScopeOf(rifles, { ...typed, ownScope: stored.ownScope });
    const alsoThere = other
      ? ` By its record, ${other.name} has it, too: if it was always on this rifle, each of them has its own.`
      : '';
    const question = {
      title: 'Is this a new scope?',
      message: `“${typed.scope}” is the first scope that you name here. If it is new on this rifle, what was shot at the zero counts no longer.${alsoThere}`,
    };
    askWhich(dialogs, question, {
      'IT IS A NEW ONE': isNew,
      'IT WAS ALWAYS ON': () =>
        save(other ? saidOfRifle(typed.id, { ownScope: scopePartOf(typed) }) : (document) => document),
    });
    return;
  }
  const changes = changesText([stored, typed], settings);
  const question = {
    title: 'Was the scope or its mount changed?',
    message: `You changed ${changes}. If the scope or its mount is another one, or sits otherwise, what was shot at the zero counts no longer. If only the number was wrong, it still counts.`,
  };
  askWhich(dialogs, question, {
    'IT WAS CHANGED': isNew,
    'ONLY THE RECORD WAS WRONG': () => settleWrongSight(dialogs, stored, typed, save),
  });
}

/** "the sight height from 45 to 50 mm and the click from ¼ MOA to 0.1 MRAD" */
function changesText([before, now]: readonly [Sight, Sight], settings: LocalData['settings']): string {
  const heights = [before, now].map(({ sightHeightMm }) => sightHeightMm);
  const clicks = [before, now].map(({ clickUnit, clickValue }) => clickText(clickUnit, clickValue));
  return listed([
    ...(isSameHeight(before, now) ? [] : [`the sight height from ${rifleLengthText(heights, settings)}`]),
    ...(isSameClick(before, now) ? [] : [`the click from ${clicks.join(' to ')}`]),
  ]);
}

/** Where the record had said the same before, the change in between may have been the slip, and then nothing was ever changed. */
function settleWrongSight(
  dialogs: Pick<Dialogs, 'show'>,
  stored: RifleProfile,
  typed: TypedSight,
  save: (settled: DocumentChange) => void,
): void {
  const corrected = (...written: readonly (Sight & Pick<RifleProfile, 'correctedSight'>)[]) => ({
    correctedSight: {
      right: sightOf(typed),
      wrong: written.flatMap((sight) => [sightOf(sight), ...wrongSightsOf(sight)]),
    },
  });
  const isCorrected = saidOfRifle(typed.id, corrected(stored));
  const former = formerOfSight(stored, typed);
  if (!former) {
    save(isCorrected);
    return;
  }
  const question = {
    title: 'Was the scope or its mount ever changed?',
    message: `Until ${dayText(enteredTime(former))}, this record said so, too. If nothing was changed since, what was shot until then counts again.`,
  };
  askWhich(dialogs, question, {
    'IT WAS CHANGED THEN': () => save(isCorrected),
    'IT WAS NEVER CHANGED': () =>
      save(saidOfRifle(typed.id, { ...corrected(stored, former), ...neverChanged(stored) })),
  });
}

/** What the rifle’s zero rested on before, where only the sight in its record told that from what is on, and this is that sight. */
function formerOfSight(stored: RifleProfile, typed: TypedSight): FormerMounted | undefined {
  const former = stored.formerMounted?.at(-1);
  if (!former || !isSameSight(former, typed)) return undefined;
  const asStored = { ...former, ...sightOf(stored) };
  const isElseChanged =
    isOtherScope(asStored, stored) ||
    isOtherMount(asStored, stored) ||
    stored.formerBarrels?.at(-1)?.until === former.until;
  return isElseChanged ? undefined : former;
}

/** Asked where shots say that a scope which was called the same is another one. */
export function askIfChanged(
  { documents, platform }: Pick<Core, 'documents' | 'platform'>,
  rifleId: string,
  former: Sight,
): void {
  const now = documents.latest().rifles.find(({ id }) => id === rifleId);
  if (!now) return;
  const [was, is] = [former, now].map(({ clickUnit, clickValue }) => clickText(clickUnit, clickValue));
  const question = {
    title: 'Was the scope changed?',
    message: `You changed the click from ${was} to ${is}, and said that only the record was wrong. If the scope is another one, press IT WAS CHANGED: what was shot with the former one then counts in its own clicks again.`,
    confirm: 'IT WAS CHANGED',
    cancel: 'LATER',
  };
  ask(platform.dialogs, question, () => {
    const saidOf =
      (said: Partial<RifleProfile>): DocumentChange =>
      (document) => ({
        ...document,
        rifles: document.rifles.map((each) =>
          each.id === rifleId ? { ...each, ...said, updatedAt: nowAfter(each.updatedAt) } : each,
        ),
      });
    // First the former one as it was: an edit keeps what it takes off.
    documents.update(saidOf({ ...former, correctedSight: undefined }));
    documents.update(saidOf({ ...sightOf(now), remountedAt: nowIso() }));
  });
}

export function isSurelyRemounted(stored: RifleProfile, typed: TypedSight): boolean {
  const { scope, caliber, barrelLengthMm, componentAttachments } = typed;
  const now = { ...stored, scope, caliber, barrelLengthMm, componentAttachments };
  return isTakenOff(stored, withUnnamedBarrel(stored, now));
}
