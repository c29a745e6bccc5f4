import {
  appendCalibrationProfileVersion,
  normalizeCalibrationLedger,
} from '../../../calibration/ledger/ledger';
import { timeOfNextStep } from '../../../calibration/ledger/ledger-time';
import type { CalibrationLedger } from '../../../calibration/ledger/ledger-types';
import { currentCalibrationProfileHead } from '../../../calibration/ledger/profile-versions';
import { baselineCalibrationProfileVersion } from '../../../calibration/profiles/baseline-profile';
import {
  appliedCalibration,
  observation,
  profileVersion,
  rangeDay,
  shot,
} from '../../../calibration/testing/ledger-fixture';
import { loggedAt } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { resolveReloadWorksheetRevision } from '../../../reloading/worksheet/revisions';
import {
  currentWorksheet,
  knownWorksheets,
  withCurrentWorksheet,
} from '../../../reloading/worksheet/settings';
import { nowAfter } from '../../../shared/times';
import { createTargetPhotoReviewDraft } from '../../../targets/photos/review/draft';
import { reduceTargetPhotoReview } from '../../../targets/photos/review/reduce';
import { mm, photoOf } from '../../../targets/photos/testing/photographed-sheet';
import type { Edit } from './hand';

/** Calculating keeps the profile that it stood on; two phones may well do that for the same rifle and load. */
export const calculate: Edit = (document, { world, now }) => {
  const load = world.pick(document.loads);
  const rifle = document.rifles.find(({ id }) => id === load?.rifleId);
  if (!load || !rifle) return document;
  const version = baselineCalibrationProfileVersion(document.calibration, rifle, load, now);
  return { ...document, calibration: appendCalibrationProfileVersion(document.calibration, version) };
};

/** Fails when the ledger refuses the step: nobody is kept from it by a clock that is or was wrong. */
const withLedger = (document: LocalData, lists: Partial<CalibrationLedger>): LocalData => ({
  ...document,
  calibration: normalizeCalibrationLedger({ ...document.calibration, ...lists }),
});

export const fire: Edit = (document, { name, now }) => {
  const { calibration } = document;
  const fired = shot(`shot-${name}`, 100, { usedAt: timeOfNextStep(calibration, now) });
  return withLedger(document, { shotEvents: [...calibration.shotEvents, fired] });
};

/** The first result of a shot that has none yet here: another phone may be recording the same. */
export const observe: Edit = (document, { world, name, now }) => {
  const { shotEvents, dopeObservations } = document.calibration;
  const seen = new Set(dopeObservations.map(({ shotEventId }) => shotEventId));
  const fired = world.pick(shotEvents.filter(({ id }) => !seen.has(id)));
  if (!fired) return document;
  const observedAt = timeOfNextStep(document.calibration, now);
  return withLedger(document, {
    dopeObservations: [...dopeObservations, observation(`result-${name}`, fired, { observedAt })],
  });
};

/** Puts new values in force for the same rifle and load, whatever another phone does with them. */
export const applyCalibration: Edit = (document, { name, now }) => {
  const { calibrationProposals, calibrationWorkflowEvents, profileVersions } = document.calibration;
  const proposed = timeOfNextStep(document.calibration, now);
  const reviewed = nowAfter(proposed, now);
  const first = profileVersion('base');
  const head = currentCalibrationProfileHead(document.calibration, first.rifleId, first.loadId);
  const applied = appliedCalibration(name, [proposed, reviewed, nowAfter(reviewed, now)], head ?? first);
  const newVersions = applied.profileVersions.filter(
    ({ id }) => !profileVersions.some((old) => old.id === id),
  );
  return withLedger(document, {
    calibrationProposals: [...calibrationProposals, ...applied.calibrationProposals],
    calibrationWorkflowEvents: [...calibrationWorkflowEvents, ...applied.calibrationWorkflowEvents],
    profileVersions: [...profileVersions, ...newVersions],
  });
};

/** Plans a range day, or takes one that is planned a step further. */
export const goToTheRange: Edit = (document, { world, name, now }) => {
  const { rangeDays } = document.calibration;
  const chosen = world.pick(rangeDays.filter(({ events }) => events.length < 2));
  if (!chosen || world.chance(0.3)) {
    const planned = rangeDay(`day-${name}`, { events: [], createdAt: now });
    return withLedger(document, { rangeDays: [...rangeDays, planned] });
  }
  const type = chosen.events.length === 0 ? 'started' : 'completed';
  const at = timeOfNextStep(document.calibration, now);
  const step = { id: `${type}-${name}`, type, at, actorId: 'owner' } as const;
  const further = { ...chosen, events: [...chosen.events, step] };
  return withLedger(document, { rangeDays: rangeDays.map((day) => (day === chosen ? further : day)) });
};

export const logMeasurement: Edit = (document, { world, name, now }) => {
  const chosen = world.pick(document.chronographSessions);
  if (!chosen) return document;
  const { id: sessionId, loadId, calibrationEvents = [] } = chosen;
  const event = { id: `event-${name}`, type: 'reverted', sequence: 1, at: now, sessionId, loadId, to: {} };
  const logged = { ...chosen, ...loggedAt(chosen, now), calibrationEvents: [...calibrationEvents, event] };
  return {
    ...document,
    chronographSessions: document.chronographSessions.map((session) =>
      session === chosen ? logged : session,
    ),
  } as LocalData;
};

/** Another column makes another revision of the worksheet; two phones may give both the same number. */
export const designWorksheet: Edit = (document, { name }) => {
  const current = currentWorksheet(document);
  const fields = [
    current.fields[0]!,
    { key: 'own', label: name, unit: null, kind: 'text', source: 'custom' },
  ];
  const revision = resolveReloadWorksheetRevision(current, knownWorksheets(document), { ...current, fields });
  return withCurrentWorksheet(document, revision);
};

export const photographTarget: Edit = (document, { name, now }) => {
  const original = photoOf(undefined, `photo-${name}`);
  const draft = createTargetPhotoReviewDraft({ id: `review-${name}`, photoId: original.id, createdAt: now });
  const { originals, drafts, ...others } = document.targetPhotoWorkspace;
  return {
    ...document,
    targetPhotoWorkspace: { ...others, originals: [...originals, original], drafts: [...drafts, draft] },
  };
};

export const markHole: Edit = (document, { world, name, now }) => {
  const { drafts } = document.targetPhotoWorkspace;
  const chosen = world.pick(drafts);
  if (!chosen) return document;
  const marked = reduceTargetPhotoReview(chosen, {
    type: 'add_shot_marker',
    id: `hole-${name}`,
    pixel: mm(100, 100),
    at: now,
  });
  return {
    ...document,
    targetPhotoWorkspace: {
      ...document.targetPhotoWorkspace,
      drafts: drafts.map((draft) => (draft === chosen ? marked : draft)),
    },
  };
};
