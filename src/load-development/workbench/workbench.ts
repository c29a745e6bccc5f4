import { createStore } from 'zustand/vanilla';
import { isConfirmed } from '../../core/asking';
import type { DatabaseConnection } from '../../platform/database';
import type { Dialogs } from '../../platform/dialogs';
import type { SecureStore } from '../../platform/secure-store';
import type { PerhapsHeld } from '../../records/charges/held-rounds';
import { isSameContent } from '../../shared/same-content';
import { systemTimers } from '../../shared/timers';
import { withCountsSettled } from '../run-editor/settled-counts';
import { createLoadDevelopmentRepository, type SQLiteLoadDevelopmentRepository } from '../store/repository';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../store/tables/snapshots';
import type { Plans } from '../workflow/plan-words';
import { releasedQuestions, type SaidToHold } from '../workflow/released-rounds';
import { type BenchSnapshot, isOpen, type Place, placeAt } from './place';
import { AT_THE_BEGINNING, createKeptRoute, type RouteState } from './route/kept-route';
import { resolveLoadDevelopmentRouteForSnapshot, routeAbove } from './route/resolve-route';
import type { LoadDevelopmentRoute } from './route/route';
import { createRunner } from './runner';
import { createGuardedWrites, NO_WRITE, type WriteState, wholeReason } from './writes/guarded-writes';
import { canReconcileSavedRoute } from './writes/readback';
import { WordsToChange } from './writes/require-done';
import { NOT_RESTING, type Rest, restAfterWrites } from './writes/rest';
import { LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS, withLoadDevelopmentTimeout } from './writes/time-limit';

export interface WorkbenchState extends WriteState, RouteState, Rest {
  /** The records as they were read last. */
  snapshot: BenchSnapshot;
  phase: 'opening' | 'still opening' | 'open' | 'failed';
  /** What its owner was asked about last, and wants to change before it is saved. */
  wordsToChange: readonly string[];
  /** Why the records can't be shown. */
  openFailure: string;
  /** What rounds hold in place of what was planned: their owner is asked. */
  asksHeld: HeldQuestion | null;
}

export interface HeldQuestion {
  /** What was written of them. */
  perhaps: PerhapsHeld;
  /** The test points whose rounds it may be. */
  among: readonly string[];
  answer(said: SaidToHold | null): void;
}

export interface WorkbenchPorts {
  /** Whose records these are. */
  ownerUserId: string;
  database: DatabaseConnection;
  secureStore: SecureStore;
  /** Without them nobody is there to ask: what would be asked about isn't saved. */
  dialogs?: Pick<Dialogs, 'show'>;
  /** Hears what was answered here, for the whole account. */
  keep?(answers: readonly string[]): void;
}

/** The workbench of one owner, without its screens: what is stored, what lies open, and what can be done. */
export function createWorkbench({
  ownerUserId,
  database,
  secureStore,
  dialogs,
  keep = () => {},
}: WorkbenchPorts) {
  const store = createStore<WorkbenchState>(() => ({
    ...NO_WRITE,
    ...NOT_RESTING,
    ...AT_THE_BEGINNING,
    snapshot: EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
    phase: 'opening',
    wordsToChange: [],
    openFailure: '',
    asksHeld: null,
  }));
  const { getState, setState } = store;
  const route = createKeptRoute({ ownerUserId, secureStore, state: store });
  let openRepository: SQLiteLoadDevelopmentRepository | null = null;
  let here = placeAt(getState().route, getState().snapshot);
  let begunReads = 0;
  let shownRead = 0;
  const stoodByAt = new Map<string, Set<string>>();

  function repository(): SQLiteLoadDevelopmentRepository {
    if (!openRepository) throw new Error('The load-development repository is not ready.');
    return openRepository;
  }

  /** Whoever waited for it finds what it read, or something newer. */
  async function readSnapshot(): Promise<void> {
    begunReads += 1;
    const own = begunReads;
    const snapshot = await repository().loadSnapshot();
    if (own < shownRead) return;
    shownRead = own;
    // What was heard of the cabinet stays.
    setState((before) => ({ snapshot: { ...before.snapshot, ...withCountsSettled(snapshot) } }));
  }

  const refresh = () =>
    withLoadDevelopmentTimeout(readSnapshot(), { operationName: 'Refreshing saved Load Development data' });

  async function openRecords(): Promise<void> {
    openRepository ??= await createLoadDevelopmentRepository(database, ownerUserId);
    await readSnapshot();
  }

  /** The same object for as long as nothing of it changes. */
  function place(): Place {
    const { route, snapshot } = getState();
    if (here.route !== route || here.snapshot !== snapshot) here = placeAt(route, snapshot);
    return here;
  }

  /** What the owner stands by at the open plan. Of another one's rounds the same words may say something else. */
  function stoodBy(): Set<string> {
    const id = place().plan?.id ?? '';
    const words = stoodByAt.get(id) ?? new Set<string>();
    stoodByAt.set(id, words);
    return words;
  }

  /** A place whose records are gone is left for the nearest one that is there. */
  store.subscribe(({ snapshot, route: current, phase, busy, readback }) => {
    const isKnown = canReconcileSavedRoute({ busy: busy !== '', postCommitRefreshError: readback !== null });
    if (phase !== 'open' || !isKnown) return;
    const resolved = resolveLoadDevelopmentRouteForSnapshot(current, snapshot);
    if (!isSameContent(resolved, current)) route.goTo(resolved);
  });

  /** Why something can't be done at one place is told there: at the next one other charges and maxima count. */
  store.subscribe(({ route: current, busy, isRefused }, before) => {
    if (isRefused && busy === '' && !isSameContent(current, before.route)) {
      setState({ problem: '', isRefused: undefined });
    }
  });

  /** Whoever says less of rounds than was found in them takes that back. */
  async function isTakenBack(said: SaidToHold): Promise<boolean> {
    const at = place();
    const questions = isOpen('run', at) && at.step ? releasedQuestions({ ...at, step: at.step }, said) : [];
    for (const question of questions) {
      if (!dialogs || !(await isConfirmed(dialogs, question))) return false;
    }
    return true;
  }

  /** All that may be true of them has no room in a dialog. Null where nobody says anything new. */
  async function askWhatTheyHold(perhaps: PerhapsHeld, among: readonly string[]): Promise<SaidToHold | null> {
    const said = await new Promise<SaidToHold | null>((answer) =>
      setState({ asksHeld: { perhaps, among, answer } }),
    );
    setState({ asksHeld: null });
    return said && (await isTakenBack(said)) ? said : null;
  }

  restAfterWrites(store);
  const { runGuardedWrite, reloadSavedRecords } = createGuardedWrites({ state: store, refresh });

  return {
    ...store,
    ownerUserId,
    repository,
    refresh,
    place,
    goTo: route.goTo,
    retryRoute: route.retry,
    reloadSavedRecords,
    do: createRunner({
      ...{ ownerUserId, repository, refresh, place, stoodBy, keep, runGuardedWrite },
      goTo: route.goTo,
      change: (wordsToChange) =>
        setState({ wordsToChange, problem: new WordsToChange().message, isRefused: true }),
      async isConfirmed(question) {
        // Nobody is told to change what they are still asked about.
        setState({ problem: '' });
        return dialogs !== undefined && isConfirmed(dialogs, question);
      },
      askWhatTheyHold,
    }),
    askWhatTheyHold,

    /** The owner was asked about these words: no save asks once more. */
    standBy: (text: string) => void stoodBy().add(text.trim()),
    isStoodBy: (text: string) => stoodBy().has(text.trim()),

    /** What the cabinet says by now. */
    hear: (
      told: Pick<
        Plans,
        'rifles' | 'parts' | 'powders' | 'powdersInUse' | 'bullets' | 'elsewhere' | 'answers' | 'roundsNamed'
      >,
    ) => setState(({ snapshot }) => ({ snapshot: { ...snapshot, ...told } })),

    /** Brings in an archive as its owner reviewed it. */
    restoreArchive: (...given: Parameters<SQLiteLoadDevelopmentRepository['restorePortableArchiveAtomic']>) =>
      runGuardedWrite('Restore portable archive', () => repository().restorePortableArchiveAtomic(...given)),

    /** Opens the records, and the place that was left. To be called again after a failure. */
    async open(): Promise<void> {
      setState({ phase: 'opening', openFailure: '', problem: '' });
      // However long a slow phone takes, it gets there: only a failure is one.
      const stopTimer = systemTimers.after(LOAD_DEVELOPMENT_OPEN_TIMEOUT_MS, () =>
        setState({ phase: 'still opening' }),
      );
      try {
        await Promise.all([openRecords(), route.restore()]);
        setState({ phase: 'open' });
      } catch (error) {
        setState({ phase: 'failed', openFailure: wholeReason(error) });
      } finally {
        stopTimer();
      }
    },

    /** What this place is a part of; null where the workbench begins. */
    above: (): LoadDevelopmentRoute | null => routeAbove(getState().route, getState().snapshot),
  };
}

export type Workbench = ReturnType<typeof createWorkbench>;
