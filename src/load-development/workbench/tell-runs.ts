import { rifleIdOf } from '../../chronograph/session/session-setup';
import { createWaitingRuns } from '../../chronograph/session/waiting-runs';
import type { Core } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { compareText } from '../../shared/text-order';
import { isOver } from '../model/analysis/run-evidence';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentRun } from '../model/records/run-types';
import { asLoaded } from '../model/runs/reload-batches';
import { measuredSession } from '../run-editor/measured-sessions';
import { sharedSoFar } from '../run-editor/rounds-so-far';
import { isTakenOver } from '../workflow/boxes-before';
import { runNameAmong } from '../workflow/run-names';
import type { Stages } from './desks/stages';
import { type BenchSnapshot, isOpen, placeAt } from './place';
import { runRoute } from './route/route';
import { grainsByPoint } from './tell-chronograph';
import type { Workbench } from './workbench';

interface WaitingFor {
  run: DevelopmentRun;
  rifleId: string;
}

/** Whether anybody has noted that its rounds were loaded. */
const isLoaded = ({ id, status, loadedAt }: DevelopmentRun, { developmentBatches }: BenchSnapshot): boolean =>
  status !== 'planned' ||
  loadedAt !== null ||
  developmentBatches.some(({ runId, actualRoundsLoaded }) => runId === id && (actualRoundsLoaded ?? 0) > 0);

/** Whether a chronograph can have measured rounds of it that the run has no velocity of. Groups may be missing for weeks. */
function lacksVelocities(run: DevelopmentRun, { dispositions, developmentBatches }: BenchSnapshot): boolean {
  const planned = asLoaded(run, developmentBatches).intendedSampleCountsByTestPoint;
  return runWithout(run, takenBackShots(dispositions)).results.some(
    ({ testPointId, shots }) =>
      shots.filter(({ velocityFps }) => velocityFps !== null).length < (planned[testPointId] ?? 1),
  );
}

/** The runs that still wait for results of a chronograph: those that were loaded come first, and of them the latest. */
const waitingIn = (snapshot: BenchSnapshot): WaitingFor[] =>
  snapshot.runs
    .flatMap((run) => {
      const place = placeAt(runRoute(run), snapshot);
      const isWaiting =
        isOpen('run', place) &&
        place.plan.status !== 'abandoned' &&
        run.status !== 'stopped' &&
        !isOver(run, place.step, snapshot) &&
        !isTakenOver(run, snapshot) &&
        lacksVelocities(run, snapshot);
      return isWaiting ? { run, rifleId: place.profile.rifle.id } : [];
    })
    .sort(
      (a, b) =>
        Number(isLoaded(b.run, snapshot)) - Number(isLoaded(a.run, snapshot)) ||
        compareText(b.run.createdAt, a.run.createdAt),
    );

/** Those that the rounds of a session can belong to: of those that have none of them, only the ones of its rifle that wait. */
function runsFor(
  session: ChronographSession,
  waiting: readonly WaitingFor[],
  snapshot: BenchSnapshot,
  document: LocalData,
): DevelopmentRun[] {
  const measured = measuredSession(session);
  if (!measured) return [];
  const { holders, mayGoTo } = sharedSoFar(measured, session, snapshot);
  if (holders.length > 0) return holders.filter(mayGoTo);
  const fired = rifleIdOf(session, document);
  return waiting.flatMap(({ run, rifleId }) => (rifleId === fired && mayGoTo(run) ? run : []));
}

function hasSeveralCharges(run: DevelopmentRun, { revisions }: BenchSnapshot): boolean {
  const revision = revisions.find(({ id }) => id === run.revisionId);
  return revision !== undefined && new Set(grainsByPoint(run, revision).values()).size > 1;
}

/** From a session on the chronograph's page, one press leads to the run that its rounds were loaded for. */
export function tellRuns(
  { documents, navigation, subject }: Pick<Core, 'documents' | 'navigation' | 'subject'>,
  { workbench, stages }: { workbench: Workbench; stages: Pick<Stages, 'openRun'> },
): () => void {
  const told = subject(createWaitingRuns);

  function tell(): void {
    const { snapshot } = workbench.getState();
    let waiting: WaitingFor[] | undefined;
    told.setState({
      runsFor(session) {
        // Only whoever looks at a session needs them.
        waiting ??= waitingIn(snapshot);
        return runsFor(session, waiting, snapshot, documents.latest()).map((run) => ({
          id: run.id,
          // Of years of runs, a page shows two: telling each from all others would hold up the phone for seconds.
          get name() {
            return runNameAmong(run, snapshot);
          },
          get hasSeveralCharges() {
            return hasSeveralCharges(run, snapshot);
          },
          open: (sessionId) =>
            void navigation.goTo(
              { tab: 'development' },
              () => void stages.openRun(run, 'results', { sessionId }),
            ),
        }));
      },
    });
  }

  tell();
  const stop = workbench.subscribe(({ snapshot }, before) => {
    if (snapshot !== before.snapshot) tell();
  });
  return () => {
    stop();
    told.setState(told.getInitialState());
  };
}
