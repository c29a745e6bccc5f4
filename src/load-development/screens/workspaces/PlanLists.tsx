/*
 * Sorts the plans of a workspace into current, hidden and abandoned ones and gives each group the
 * actions that suit it. Current plans are in plain view, while the other two groups fold behind a
 * button of their own. Opening a plan just changes the route; hiding, showing and reactivating go
 * through a question first and then to the workbench. List, cards and folded groups read the same
 * workbench snapshot, so they judge a plan by the same records.
 */
import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { ask, type Question } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { localTimeText } from '../../../shared/times';
import { inWords, listed } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isSound } from '../../kinds/record-members';
import { lifecycleOf } from '../../model/plans/lifecycle';
import { testedText } from '../../model/plans/point-words';
import { isDevelopmentPlanHidden } from '../../model/plans/visibility';
import type { DevelopmentPlan } from '../../model/records/plan-types';
import { planMarks } from '../../workflow/plan-marks';
import { useIsLocked, useWorkbench, useWorkbenchState } from '../bench-context';
import { HIDE, reactivation, SHOW } from './plan-questions';

const HIDDEN =
  'Hidden plans are only removed from the normal list. Their lifecycle status and every retained revision, run, result, photo, linked target and QR route remain unchanged.';
const ABANDONED =
  'Abandoned plans are retained as secondary read-only history. Opening one does not reactivate it. Reactivation requires the separate confirmed action.';

const NOT_HERE = 'Its newest revision isn’t on this phone yet.';

/** The plans of a workspace: what is worked on first, what was put away behind a press. */
export function PlanLists({ plans }: { plans: readonly DevelopmentPlan[] }) {
  const { do: bench, goTo } = useWorkbench();
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  const { revisions } = useWorkbenchState(({ snapshot }) => snapshot);
  // Looks for the id alone. A revision that is stored but not sound counts as here, and its plan
  // can be opened; the card merely leaves out what it would have read from the steps.
  const isHere = ({ activeRevisionId }: DevelopmentPlan) =>
    revisions.some(({ id }) => id === activeRevisionId);
  // Hidden is judged before abandoned, so a plan that is both stands under HIDDEN PLANS only. The
  // three lists share no plan and miss none: one active, one abandoned, one hidden and one both
  // hidden and abandoned give 1 current, 1 abandoned and 2 hidden.
  const hidden = plans.filter(isDevelopmentPlanHidden);
  const visible = plans.filter((plan) => !isDevelopmentPlanHidden(plan));
  const current = visible.filter(({ status }) => status !== 'abandoned');
  const abandoned = visible.filter(({ status }) => status === 'abandoned');

  // Takes no notice of `isLocked`, unlike the buttons made below, because it changes no record.
  // What it does need is the newest revision, as the route names it.
  const openButton = (label: string, plan: DevelopmentPlan, primary = false) => (
    <LdButton
      disabled={!isHere(plan)}
      label={label}
      onPress={() =>
        goTo({
          view: 'plan',
          rifleProjectileProfileId: plan.rifleProjectileProfileId,
          planId: plan.id,
          revisionId: plan.activeRevisionId,
          branchId: plan.activeBranchId,
        })
      }
      primary={primary}
    />
  );
  // Whatever changes a plan is made here, so that no such button skips the question or stays open
  // while the workbench is locked. `act` is handed over and not called at the press.
  const button = (label: string, question: Question, act: () => unknown, primary = false) => (
    <LdButton
      disabled={isLocked}
      label={label}
      onPress={() => ask(dialogs, question, act)}
      primary={primary}
    />
  );

  // The empty note looks at `plans` and not just at `current`. With two hidden plans and no
  // current one it points to the groups below; it speaks of a first plan only when the workspace
  // has none whatever.
  return (
    <LdSection eyebrow="YOUR PLANS" title="Open or create">
      {current.map((plan) => (
        <PlanCard isHere={isHere(plan)} key={plan.id} plan={plan}>
          {openButton('OPEN CURRENT PLAN', plan, true)}
          {button('HIDE', HIDE, () => bench.hidePlan(plan))}
        </PlanCard>
      ))}
      {current.length === 0 && (
        <LdEmpty>
          {plans.length > 0
            ? 'No visible current plan is open here. Retained abandoned or hidden records are available below.'
            : 'No plan exists for this exact rifle and projectile yet. Create the first plan below.'}
        </LdEmpty>
      )}
      <PutAway name="HIDDEN PLANS" plans={hidden}>
        <LdNotice>{HIDDEN}</LdNotice>
        {hidden.map((plan) => (
          <PlanCard isHere={isHere(plan)} key={plan.id} plan={plan}>
            {openButton('OPEN HIDDEN PLAN', plan)}
            {button('SHOW IN WORKSPACE', SHOW, () => bench.showPlan(plan), true)}
          </PlanCard>
        ))}
      </PutAway>
      <PutAway name="ABANDONED PLANS" plans={abandoned}>
        <LdNotice>{ABANDONED}</LdNotice>
        {abandoned.map((plan) => (
          <PlanCard isHere={isHere(plan)} key={plan.id} plan={plan}>
            {openButton('VIEW HISTORY READ ONLY', plan)}
            {button('HIDE', HIDE, () => bench.hidePlan(plan))}
            {button('REACTIVATE…', reactivation(plan), () => bench.reactivatePlan(plan), true)}
          </PlanCard>
        ))}
      </PutAway>
    </LdSection>
  );
}

interface PlanCardProps {
  plan: DevelopmentPlan;
  /** Its current revision may be on its way from another phone, or have been refused here. */
  isHere: boolean;
  /**
   * The buttons, which differ from group to group; the card only sets them in a row.
   */
  children: ReactNode;
}

function PlanCard({ plan, isHere, children }: PlanCardProps) {
  const { title, hiddenAt, updatedAt } = plan;
  const snapshot = useWorkbenchState((state) => state.snapshot);
  // Worked out by the same function as in `PutAway`, so a closed group names just those plans
  // whose cards bear a warning once it is open.
  const marks = planMarks(plan, snapshot);
  // Searched by the same id and in the same snapshot as `isHere`, so it is undefined when the
  // notice about the missing revision shows.
  const revision = snapshot.revisions.find(({ id }) => id === plan.activeRevisionId);
  // The check comes before `steps` is touched: a damaged revision counts as one without steps and
  // can't break the whole list.
  const steps = revision && isSound(revision) ? revision.steps : [];
  // An empty or missing text becomes an empty list, which `flatMap` drops, and `slice` keeps the
  // first of the rest. Steps that give nothing, “A” and “B” leave just “A”. A plan with no such
  // text and no `hiddenAt` has two facts: its lifecycle and when it was updated.
  const facts = [
    inWords(lifecycleOf(plan, snapshot.runs)),
    ...steps.flatMap(({ testPoints }) => testedText(testPoints) || []).slice(0, 1),
    ...(hiddenAt ? [`HIDDEN ${localTimeText(hiddenAt)}`] : []),
    `updated ${localTimeText(updatedAt)}`,
  ];
  return (
    <LdCard>
      <Text style={common.subheading}>{title}</Text>
      <Text style={common.muted}>{facts.join(' · ')}</Text>
      {!isHere && <LdNotice warning>{NOT_HERE}</LdNotice>}
      {marks.length > 0 && <LdNotice warning>{marks.join('\n')}</LdNotice>}
      <View style={common.row}>{children}</View>
    </LdCard>
  );
}

interface PutAwayProps {
  name: string;
  plans: readonly DevelopmentPlan[];
  children: ReactNode;
}

function PutAway({ name, plans, children }: PutAwayProps) {
  // Each group folds by itself and starts closed. Its cards are mounted only while it is open.
  const [isOpen, setIsOpen] = useState(false);
  const snapshot = useWorkbenchState((state) => state.snapshot);
  // An empty group shows neither button nor notice. It stays mounted all the same, so one that was
  // open is still open when a plan comes back to it.
  if (plans.length === 0) return null;
  // Folding would bury the warnings on the cards, so the titles of the marked plans are brought
  // out in front. Once the group is open the notice goes, since the cards then speak for
  // themselves.
  const marked = plans.filter((plan) => planMarks(plan, snapshot).length > 0);
  const warning = `A warning stands at ${listed(marked.map(({ title }) => `“${title}”`))}.`;
  return (
    <>
      {/* Nobody looks there for the boxes on their shelf. */}
      {!isOpen && marked.length > 0 && <LdNotice warning>{warning}</LdNotice>}
      <LdButton
        label={`${isOpen ? 'HIDE' : 'SHOW'} ${name} · ${plans.length}`}
        onPress={() => setIsOpen(!isOpen)}
      />
      {isOpen && children}
    </>
  );
}
