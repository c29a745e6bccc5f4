import { createStore } from 'zustand/vanilla';
import { createDevelopmentSession } from '../account/development-session/development-session';
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import { createAppPaper } from '../paper/paper';
import { type AcceptedLoads, createAcceptedLoads } from './workbench/accepted-loads';
import { type Attachments, createAttachments } from './workbench/attachments';
import { createIntakeDesk, type IntakeDesk } from './workbench/intake-desk';
import { createPlanEditors, type PlanEditors } from './workbench/plan-editors';
import { createReportOutputs, type ReportOutputs } from './workbench/report-outputs';
import { createRunEditors, type RunEditors } from './workbench/run-editors';
import { createServerScopes, type ServerScopes } from './workbench/server-scopes';
import { createStages, type Stages } from './workbench/stages';
import { createTargetPrints, type TargetPrints } from './workbench/target-prints';
import { keepHere, tellApp } from './workbench/tell-app';
import { createWorkbench, type Workbench } from './workbench/workbench';

/** The workbench of an owner, with what connects it to the server. */
export interface OwnersBench {
  workbench: Workbench;
  scopes: ServerScopes;
  planEditors: PlanEditors;
  runEditors: RunEditors;
  stages: Stages;
  acceptedLoads: AcceptedLoads;
  targetPrints: TargetPrints;
  reportOutputs: ReportOutputs;
  intakeDesk: IntakeDesk;
  attachments: Attachments;
  /** Whether what lies open holds something that isn't saved. */
  isPending(): boolean;
}

/** The workbench of whoever is signed in; null while nobody is. It is open from the first look at it on. */
export function createLoadDevelopment(core: Core) {
  const { platform, storage } = core;
  const connection = core.subject(createDevelopmentSession);
  const { setState, ...store } = createStore<OwnersBench | null>(() => null);
  let close = () => {};

  function open(ownerUserId: string): OwnersBench {
    const { secureStore } = platform;
    const workbench = createWorkbench({ ownerUserId, database: storage.database(), secureStore });
    const scopes = createServerScopes({
      workbench,
      secureStore,
      connection,
      chamberingOf: (rifleId) => core.documents.latest().rifles.find(({ id }) => id === rifleId)?.caliber,
    });
    const planEditors = createPlanEditors(workbench, platform.dialogs);
    const unsaved = core.subject(createUnsavedForms);
    const runEditors = createRunEditors(workbench, unsaved);
    const stages = createStages({ workbench, planEditors, runEditors, alert: core.alert });
    const acceptedLoads = createAcceptedLoads(core, workbench);
    const targetPrints = createTargetPrints({ ...platform, workbench, paper: core.subject(createAppPaper) });
    const reportOutputs = createReportOutputs({ ...platform, workbench, askServer: core.askServer });
    const intakeDesk = createIntakeDesk({ ...platform, workbench, unsaved });
    const attachments = createAttachments({ ...platform, workbench });
    const isPending = () => planEditors.isPending() || runEditors.isPending();
    const stops = [
      workbench.subscribe(planEditors.follow),
      workbench.subscribe(runEditors.follow),
      workbench.subscribe(stages.follow),
      workbench.subscribe(intakeDesk.follow),
      tellApp(core, workbench),
      keepHere(core, () => workbench.getState().readback !== null || isPending()),
      // A workspace gets its ids as soon as there is one, and a server that can be asked.
      workbench.subscribe(({ snapshot, phase }, before) => {
        if (snapshot.profiles !== before.snapshot.profiles || phase !== before.phase) void scopes.reconcile();
      }),
      connection.subscribe(({ loadDevelopmentRequest }, before) => {
        if (loadDevelopmentRequest !== before.loadDevelopmentRequest) void scopes.reconcile();
      }),
    ];
    close = () => {
      for (const stop of stops) stop();
    };
    void workbench.open();
    return {
      workbench,
      scopes,
      planEditors,
      runEditors,
      stages,
      acceptedLoads,
      targetPrints,
      reportOutputs,
      intakeDesk,
      attachments,
      isPending,
    };
  }

  /** The same one for as long as the owner stays; nothing of it is left to the next one. */
  function follow(): void {
    const { ownerUserId } = connection.getState();
    if (ownerUserId === (store.getState()?.workbench.ownerUserId ?? null)) return;
    close();
    close = () => {};
    setState(ownerUserId ? open(ownerUserId) : null, true);
  }

  follow();
  connection.subscribe(follow);
  return store;
}
