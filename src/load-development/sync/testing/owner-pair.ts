/*
 * Puts two phones of one owner on a local server and gives tests short ways to work on them.
 * Operations go through the workbench and fail loudly when refused, while sync conflicts are
 * answered with a fixed choice and kept as lines of text. Setting up follows a strict order, from
 * the workspace over the safety notice and the plan to the run, because later steps read what
 * earlier ones left in the records or at the open place. Settling then lets the phones take turns
 * and reports questions, differences and leftovers.
 */
import { startServerWithOwner } from '../../../../local-server/testing';
import { createDefaultSettings } from '../../../document/settings';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { ladder, projectile, publishedLimits, rifle } from '../../model/testing/plan-fixture';
import { BLANK_DRAFT } from '../../run-editor/draft';
import { fieldsOfRun } from '../../run-editor/run-fields';
import { prepareSave } from '../../run-editor/save';
import { asCounted } from '../../run-editor/settled-counts';
import { isLoadDevelopmentSyncConflictError } from '../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import { differencesInWords } from '../../store/sync/conflict-words';
import { TEMPLATE_RULES } from '../../templates/rules';
import { requirePlace } from '../../workbench/place';
import { planRoute, runRoute } from '../../workbench/route/route';
import type { Doable } from '../../workbench/runner';
import { createWorkbench } from '../../workbench/workbench';
import { requireDone } from '../../workbench/writes/require-done';
import { differencesOf } from './expectations';
import { syncedPhone } from './synced-phone';

type Answer = LoadDevelopmentConflictResolutionRequest['choice'];

/** The owner at one phone: what he does goes through the workbench, and he is asked what the app asks him. */
async function ownerAt(server: Awaited<ReturnType<typeof startServerWithOwner>>) {
  const phone = await syncedPhone(server);
  const { repository } = phone;
  const workbench = createWorkbench(phone);
  await workbench.open();
  // The workbench answers with a boolean, which a test could easily overlook; `requireDone` turns
  // a refusal into a rejected promise.
  const does = Object.fromEntries(
    Object.entries(workbench.do).map(([name, operation]) => [
      name,
      (...all: never[]) =>
        requireDone(workbench, (operation as (...all: never[]) => Promise<boolean>)(...all)),
    ]),
  ) as { readonly [Name in keyof Doable]: (...given: Parameters<Doable[Name]>) => Promise<void> };
  // Reads the state anew at each call. A snapshot kept in a variable doesn't follow later edits.
  const records = () => workbench.getState().snapshot;
  const asked: string[] = [];

  async function answer(error: unknown, choice: Answer): Promise<void> {
    // Only a conflict can be answered; other errors go on to the caller and end the synchronising.
    if (!isLoadDevelopmentSyncConflictError(error)) throw error;
    const { conflict } = error;
    const known = { ...records(), asCounted: (run: DevelopmentRun) => asCounted(run, records()) };
    const lines = differencesInWords(conflict, known, createDefaultSettings());
    // This list is never emptied, so it also holds the questions from before a later `settle`.
    asked.push(...lines.map(({ label, phone: here, server: there }) => `${label}: ${here} | ${there}`));
    // Both fingerprints go back with the choice, which ties the answer to the two versions that
    // were in conflict.
    await repository.resolveSyncConflict({
      ...conflict,
      expectedLocalFingerprint: conflict.localFingerprint,
      expectedRemoteFingerprint: conflict.remoteFingerprint,
      choice,
    });
  }

  return {
    ...phone,
    workbench,
    does,
    records,
    asked,
    openPlan() {
      const { activeRevisionId } = records().plans[0]!;
      workbench.goTo(planRoute(records().revisions.find(({ id }) => id === activeRevisionId)!));
      // The place is read after `goTo`, since operations such as `createRun` work on what is open.
      return requirePlace('plan', workbench.place());
    },
    // The first run is also what opens when a caller's search found none and passes undefined.
    openRun(run = records().runs[0]!) {
      workbench.goTo(runRoute(run));
      return requirePlace('run', workbench.place());
    },
    /** Types into the run's fields: `notes`, or `0.groupSizeMm` for the first point; and lists of velocities by point. */
    async type(texts: Readonly<Record<string, string>>, velocities: Readonly<Record<number, string>> = {}) {
      workbench.goTo(runRoute(records().runs[0]!));
      // Fields are looked up in the run that `saveRun` hands in, so the draft is built on the same
      // run that it changes.
      await does.saveRun((run: DevelopmentRun) => {
        const fields = fieldsOfRun(run);
        const entries = Object.entries(texts).map(([name, text]) => {
          // `0.groupSizeMm` splits into place 0 and a member, and becomes `point.<id of the first
          // result>.groupSizeMm`. `notes` has no dot and stays the key itself.
          const [place, member] = name.split('.');
          const key = member ? `point.${run.results[Number(place)]!.id}.${member}` : name;
          // `over` keeps what the field showed before the typing. A name that matches no field
          // throws here.
          return [key, { text, over: fields.find((field) => field.key === key)!.load(run) }];
        });
        const lists = Object.entries(velocities).map(([i, list]) => [run.results[Number(i)]!.id, list]);
        const draft = {
          ...BLANK_DRAFT,
          entries: Object.fromEntries(entries),
          velocities: Object.fromEntries(lists),
        };
        return prepareSave({ run, draft }).run;
      });
    },
    async synchronise(choice: Answer) {
      // A conflict interrupts the sync, so it is answered and the sync starts again. Eight
      // conflicts are answered; the ninth failure is thrown, which keeps a quarrel without end
      // from hanging the test.
      for (let questions = 0; ; questions += 1) {
        try {
          const done = await phone.sync();
          // Without this, `records()` would still show the workbench's state from before the sync.
          await workbench.refresh();
          return done;
        } catch (error) {
          if (questions === 8) throw error;
          await answer(error, choice);
        }
      }
    },
  };
}

export type OwnerPhone = Awaited<ReturnType<typeof ownerAt>>;

/** Two phones of one owner in step over a plan that may be loaded, and, unless it is left out, one run. */
export async function openOwnerPair({ isWithRun = true, moreSteps = [] as DevelopmentStep[] } = {}) {
  const server = await startServerWithOwner();
  const [here, there] = [await ownerAt(server), await ownerAt(server)];
  const { does, workbench } = here;
  await does.openWorkspace(rifle, projectile);
  // Needs the profile that opening the workspace has just made; the published limits further down
  // are built from the same acknowledgement.
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: here.records().profiles[0]! });
  await does.acceptSafetyNotice(acknowledgement);
  const step = ladder(['41', '41.5', '42'], { analysisRule: TEMPLATE_RULES.groups });
  await does.createPlan('Find the charge', { steps: [step, ...moreSteps] });
  // Creating the plan leaves the workbench at it, so its revision can be read from the place. The
  // patch spreads the old values, and changes only what it names.
  const { fixedRecipe, safetyEnvelope } = requirePlace('plan', workbench.place()).revision;
  const ready = {
    fixedRecipe: { ...fixedRecipe, powderName: 'N 150', primer: 'Large 210' },
    safetyEnvelope: { ...safetyEnvelope, ...publishedLimits(acknowledgement) },
  };
  await does.commitRevision(ready, 'Ready to load');
  // A run names the rifle's barrel as the server knows it.
  await here.synchronise('keep_local');
  if (isWithRun) await does.createRun(here.openPlan().revision.steps[0]!.id);
  await here.synchronise('keep_local');
  // The second phone comes last, when the server already has the plan and the run.
  await there.synchronise('keep_local');

  return {
    here,
    there,
    /** One that has nothing of the account yet. */
    async freshPhone() {
      const phone = await ownerAt(server);
      await phone.synchronise('keep_local');
      return phone;
    },
    /** Both synchronise until all is told. Gives what was asked, where the two differ, and what can't be sent or read. */
    async settle(choice: Answer = 'keep_local') {
      // Reasons from all rounds are gathered, once each, even if a later round got rid of them.
      const left = new Set<string>();
      // One turn each isn't enough: what the second phone sends, or how it answers a conflict,
      // reaches the first only at its next turn.
      for (const phone of [here, there, here, there, here, there]) {
        const { waiting } = await phone.synchronise(choice);
        for (const reason of [...waiting, ...phone.putAside]) left.add(reason);
      }
      return {
        asked: [...here.asked, ...there.asked],
        differences: differencesOf(here.records(), there.records()),
        left: [...left],
      };
    },
  };
}

/** What `settle` gives when nobody notices the other phone. */
export const UNNOTICED = { asked: [], differences: [], left: [] };
