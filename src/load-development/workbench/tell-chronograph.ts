import { firedRounds, placesAmong } from '../../chronograph/same-rounds';
import type { EvidenceSession } from '../../chronograph/session/evidence-session';
import {
  type ChargedRounds,
  chargesAmong,
  createFiredCharges,
} from '../../chronograph/session/fired-charges';
import type { Core } from '../../core/core';
import type { ChronographSession } from '../../records/chronograph-session';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { isSameContent } from '../../shared/same-content';
import { nowAfter } from '../../shared/times';
import { runWithout, sourceOf, takenBackShots } from '../model/evidence/taken-back';
import { roundCharges } from '../model/plans/round-charge';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { grainsOf } from '../model/values/quantity';
import { roundIdOf, sessionIn } from '../run-editor/chronograph-import';
import type { Workbench } from './workbench';

/** How much powder each test point of a run had. */
export function grainsByPoint(
  { revisionId, stepId }: DevelopmentRun,
  { revisions }: Pick<LoadDevelopmentSnapshot, 'revisions'>,
): ReadonlyMap<string, number> {
  const revision = revisions.find(({ id }) => id === revisionId);
  const step = revision?.steps.find(({ id }) => id === stepId);
  if (!revision || !step) return new Map();
  return new Map(
    roundCharges(revision, step).flatMap(({ point, charge }) =>
      charge ? [[point.id, grainsOf(charge)] as const] : [],
    ),
  );
}

/** The rounds of each chronograph's session that was shared out, with the charges that they were fired with. */
export function chargedRounds(snapshot: LoadDevelopmentSnapshot): ChargedRounds[] {
  const takenBack = takenBackShots(snapshot.dispositions);
  const grainsOfRound = new Map<string, number>();
  for (const run of snapshot.runs) {
    const grains = grainsByPoint(run, snapshot);
    for (const { testPointId, shots } of runWithout(run, takenBack).results) {
      const charge = grains.get(testPointId);
      if (charge === undefined) continue;
      for (const { velocitySourceReference, velocitySourceObservationId } of shots) {
        grainsOfRound.set(`${sourceOf(velocitySourceReference)} ${velocitySourceObservationId}`, charge);
      }
    }
  }
  return snapshot.evidence.flatMap((each) => {
    const session = sessionIn(each);
    if (!session) return [];
    const rounds = session.completeImport.shots;
    const grains = rounds.map((round) => grainsOfRound.get(`${session.id} ${roundIdOf(round)}`) ?? null);
    return { rounds, grains };
  });
}

/** The sessions that say other charges than they keep. Only those of a day can have the same rounds. */
function chargesToKeep(
  sessions: readonly ChronographSession[],
  charged: readonly ChargedRounds[],
): ReadonlyMap<string, readonly number[]> {
  const byDay = grouped(charged, ({ rounds }) => rounds[0]?.date ?? '');
  return new Map(
    (sessions as readonly EvidenceSession[]).flatMap((session) => {
      const fired = firedRounds(session);
      const isAmong = ({ rounds }: ChargedRounds) =>
        placesAmong(rounds, fired).some((place) => place !== null);
      // What another phone has shared out may not have come here yet.
      const known = (byDay.get(fired[0]?.date ?? '') ?? []).filter(isAmong);
      const grains = chargesAmong(known, session);
      return known.length > 0 && !isSameContent(grains, session.firedGrains ?? [])
        ? [[session.id, grains]]
        : [];
    }),
  );
}

const TOLD = ['runs', 'revisions', 'evidence', 'dispositions'] as const;

/** Whoever puts a session's mean into a load hears which charges it is of, and so does whoever judges the load's velocity by it. */
export function tellChronograph(
  { documents, subject }: Pick<Core, 'documents' | 'subject'>,
  workbench: Workbench,
): () => void {
  const known = () => chargedRounds(workbench.getState().snapshot);

  function keep(): void {
    const { chronographSessions: sessions } = documents.latest();
    if (isReadLater(sessions)) return;
    const toKeep = chargesToKeep(sessions, known());
    if (toKeep.size === 0) return;
    documents.update((document) => ({
      ...document,
      chronographSessions: document.chronographSessions.map((session) => {
        const firedGrains = toKeep.get(session.id);
        return firedGrains ? { ...session, firedGrains, updatedAt: nowAfter(session.updatedAt) } : session;
      }),
    }));
  }

  keep();
  const stops = [
    subject(createFiredCharges).tellBy(known),
    workbench.subscribe(({ snapshot }, { snapshot: before }) => {
      if (TOLD.some((list) => snapshot[list] !== before[list])) keep();
    }),
    documents.subscribe(({ document }, { document: before }) => {
      if (document.chronographSessions.length !== before.chronographSessions.length) keep();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
