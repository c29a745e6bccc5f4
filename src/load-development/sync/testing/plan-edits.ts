import { nowAfter } from '../../../shared/times';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { ladder, projectile, publishedLimits, rifle } from '../../model/testing/plan-fixture';
import { TEMPLATE_RULES } from '../../templates/rules';
import { type Places, requirePlace } from '../../workbench/place';
import { planRoute, workspaceRoute } from '../../workbench/route/route';
import type { Edit, Hand } from './hand';

const RIFLES = ['rifle-1', 'rifle-2', 'rifle-3'];
/** Opened before anybody knows for what cartridge it is chambered. */
const UNKNOWN_RIFLE = 'rifle-3';
const DIAMETERS = [0.264, null];

export const openWorkspace: Edit = async ({ world, does, chamberings }) => {
  const id = world.pick(RIFLES)!;
  const place = world.between(1, DIAMETERS.length);
  const calibre = id === UNKNOWN_RIFLE ? chamberings.get(id) : rifle.calibre;
  await does.openWorkspace(
    { ...rifle, id, calibre },
    { ...projectile, rifleId: id, key: `projectile-${place}`, diameterInches: DIAMETERS[place - 1] },
  );
};

export const enterChambering: Edit = async ({ chamberings }) => {
  chamberings.set(UNKNOWN_RIFLE, '.308 Win');
};

/** A plan that may go to the loading bench. */
export const writePlan: Edit = async ({ world, app, records, does, name }) => {
  const profile = world.pick(records.profiles);
  if (!profile) return;
  app.workbench.goTo(workspaceRoute(profile.id));
  const known = records.safetyAcknowledgements.find((each) => each.rifleProjectileProfileId === profile.id);
  const acknowledgement = known ?? createDevelopmentSafetyAcknowledgement({ profile });
  if (!known) await does.acceptSafetyNotice(acknowledgement);
  const step = ladder(['41', '41.5'], { analysisRule: TEMPLATE_RULES.groups });
  await does.createPlan(`Plan ${name}`, { steps: [step] });
  const { fixedRecipe, safetyEnvelope } = requirePlace('plan', app.workbench.place()).revision;
  const patch = {
    fixedRecipe: { ...fixedRecipe, powderName: 'N 150', primer: 'Large 210' },
    safetyEnvelope: { ...safetyEnvelope, ...publishedLimits(acknowledgement) },
  };
  await does.commitRevision(patch, 'Ready to load');
};

/** Opens a plan at its newest revision, unless it was given up, and does something there. */
const inPlan =
  (work: (hand: Hand, place: Places['plan']) => Promise<void>): Edit =>
  async (hand) => {
    const { app, world, records } = hand;
    const plan = world.pick(records.plans.filter(({ status }) => status !== 'abandoned'));
    const revision = records.revisions.find(({ id }) => id === plan?.activeRevisionId);
    // The rest of a plan may just be on its way from another phone.
    if (!revision) return;
    app.workbench.goTo(planRoute(revision));
    await work(hand, requirePlace('plan', app.workbench.place()));
  };

/** Now and then what another phone may say of the same revision, too. */
export const revise = inPlan(({ world, does, name }, { revision }) =>
  does.commitRevision({ title: `Plan ${world.chance(0.3) ? revision.revisionNumber : name}` }, 'Again'),
);

export const branch = inPlan(({ does, name }) =>
  does.branchPlan(`Branch ${name}`, 'Another way', { title: `Plan ${name}` }),
);

export const goBack = inPlan(async ({ world, records, does }, { plan }) => {
  const earlier = records.revisions.filter(
    ({ planId, id }) => planId === plan.id && id !== plan.activeRevisionId,
  );
  const revision = world.pick(earlier);
  if (revision) await does.restoreRevision(revision);
});

export const changeStatus = inPlan(({ world, does }) =>
  does.changePlanStatus(world.pick(['active', 'paused', 'complete', 'abandoned'] as const)!),
);

export const reactivate: Edit = async ({ world, app, records, does }) => {
  const plan = world.pick(records.plans.filter(({ status }) => status === 'abandoned'));
  if (!plan) return;
  app.workbench.goTo(workspaceRoute(plan.rifleProjectileProfileId));
  await does.reactivatePlan(plan);
};

export const hideOrShow = inPlan(({ does }, { plan }) =>
  plan.hiddenAt ? does.showPlan(plan) : does.hidePlan(plan),
);

export const keepAsTemplate = inPlan(({ world, does, name }, { revision }) =>
  does.saveAsTemplate(`Template ${name}`, world.chance(0.5), revision.steps),
);

export const publishTemplate: Edit = async ({ world, records, does }) => {
  const template = world.pick(records.templates);
  if (!template) return;
  const publicationStatus = world.pick(['pending_moderation', 'withdrawn'] as const)!;
  await does.saveTemplate({ ...template, publicationStatus, updatedAt: nowAfter(template.updatedAt) });
};

export const planRun = inPlan(async ({ does }, { profile, revision, acknowledgement }) => {
  // Who went back to the first revision has no powder yet, and may load nothing.
  const isComplete = revision.fixedRecipe.powderName !== '';
  // The server names the state of the rifle that a run belongs to.
  if (profile.canonicalScope && acknowledgement && isComplete) await does.createRun(revision.steps[0]!.id);
});
