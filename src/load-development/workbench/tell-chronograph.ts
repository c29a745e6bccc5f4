import { firedRounds, placesAmong } from '../../chronograph/same-rounds';
import type { EvidenceSession } from '../../chronograph/session/evidence-session';
import {
  type ChargedRounds,
  chargesAmong,
  createFiredCharges,
} from '../../chronograph/session/fired-charges';
import type { Core } from '../../core/core';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { rememberedBeside } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { nowAfter } from '../../shared/times';
import { runWithout, sourceOf, type TakenBack, takenBackShots } from '../model/evidence/taken-back';
import { roundCharges } from '../model/plans/round-charge';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { grainsOf } from '../model/values/quantity';
import { fileOfRounds } from '../run-editor/rounds-in-files';
import type { Workbench } from './workbench';

/** How much powder each test point of a run had. */
export function grainsByPoint(
  { stepId }: DevelopmentRun,
  revision: DevelopmentRevision,
): ReadonlyMap<string, number> {
  const step = revision.steps.find(({ id }) => id === stepId);
  if (!step) return new Map();
  return new Map(
    roundCharges(revision, step).flatMap(({ point, charge }) =>
      charge ? [[point.id, grainsOf(charge)] as const] : [],
    ),
  );
}

interface Shared {
  run: DevelopmentRun;
  revision: DevelopmentRevision;
}

const asFired = rememberedBeside<{ takenBack: TakenBack }, DevelopmentRun, DevelopmentRun>(
  ['takenBack'],
  ({ takenBack }, run) => runWithout(run, takenBack),
);

/** A session belongs to the run that it was shared out in: what is saved of another one changes nothing here. */
const chargedIn = rememberedBeside<Shared, EvidenceEnvelope, ChargedRounds | null>(
  ['run', 'revision'],
  ({ run, revision }, evidence) => {
    const file = fileOfRounds(evidence);
    if (!file) return null;
    const grains = grainsByPoint(run, revision);
    const grainsOfRound = new Map(
      run.results.flatMap(({ testPointId, shots }) =>
        shots.flatMap(({ velocitySourceReference, velocitySourceObservationId }) =>
          sourceOf(velocitySourceReference) === file.id
            ? [[velocitySourceObservationId, grains.get(testPointId) ?? null] as const]
            : [],
        ),
      ),
    );
    const { rounds } = file;
    return { rounds, grains: rounds.map(({ id }) => grainsOfRound.get(id) ?? null) };
  },
);

/** The rounds of each chronograph's session that was shared out, with the charges that they were fired with. */
export function chargedRounds({
  evidence,
  runs,
  revisions,
  dispositions,
}: Pick<LoadDevelopmentSnapshot, 'evidence' | 'runs' | 'revisions' | 'dispositions'>): ChargedRounds[] {
  const takenBack = takenBackShots(dispositions);
  return evidence.flatMap((each) => {
    const run = runs.find(({ id }) => id === each.runId);
    const revision = revisions.find(({ id }) => id === run?.revisionId);
    return (run && revision && chargedIn({ run: asFired({ takenBack }, run), revision }, each)) ?? [];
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
  /** Most of what is saved of a run changes no charge. */
  let kept: ChargedRounds[] = [];

  function keep(hasNewSessions = true): void {
    const { chronographSessions: sessions } = documents.latest();
    if (isReadLater(sessions)) return;
    const charged = known();
    if (!hasNewSessions && isSameContent(charged, kept)) return;
    kept = charged;
    const toKeep = chargesToKeep(sessions, charged);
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
      if (TOLD.some((list) => snapshot[list] !== before[list])) keep(false);
    }),
    documents.subscribe(({ document }, { document: before }) => {
      if (document.chronographSessions.length !== before.chronographSessions.length) keep();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
