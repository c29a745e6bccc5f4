import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { ask, type Question } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { localTimeText } from '../../../shared/times';
import { inWords } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isDevelopmentPlanHidden } from '../../model/plans/visibility';
import type { DevelopmentPlan } from '../../model/records/plan-types';
import { useIsLocked, useWorkbench } from '../bench-context';
import { HIDE, reactivation, SHOW } from './plan-questions';

const HIDDEN =
  'Hidden plans are only removed from the normal list. Their lifecycle status and every retained revision, run, result, photo, linked target and QR route remain unchanged.';
const ABANDONED =
  'Abandoned plans are retained as secondary read-only history. Opening one does not reactivate it. Reactivation requires the separate confirmed action.';

/** The plans of a workspace: what is worked on first, what was put away behind a press. */
export function PlanLists({ plans }: { plans: readonly DevelopmentPlan[] }) {
  const { do: bench, goTo } = useWorkbench();
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  const hidden = plans.filter(isDevelopmentPlanHidden);
  const visible = plans.filter((plan) => !isDevelopmentPlanHidden(plan));
  const current = visible.filter(({ status }) => status !== 'abandoned');
  const abandoned = visible.filter(({ status }) => status === 'abandoned');

  const opened = (plan: DevelopmentPlan) =>
    goTo({
      view: 'plan',
      rifleProjectileProfileId: plan.rifleProjectileProfileId,
      planId: plan.id,
      revisionId: plan.activeRevisionId,
      branchId: plan.activeBranchId,
    });
  const button = (label: string, question: Question, act: () => unknown, primary = false) => (
    <LdButton
      disabled={isLocked}
      label={label}
      onPress={() => ask(dialogs, question, act)}
      primary={primary}
    />
  );

  return (
    <LdSection eyebrow="YOUR PLANS" title="Open or create">
      {current.map((plan) => (
        <PlanCard key={plan.id} plan={plan}>
          <LdButton label="OPEN CURRENT PLAN" onPress={() => opened(plan)} primary />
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
      <PutAway count={hidden.length} name="HIDDEN PLANS">
        <LdNotice>{HIDDEN}</LdNotice>
        {hidden.map((plan) => (
          <PlanCard key={plan.id} plan={plan}>
            <LdButton label="OPEN HIDDEN PLAN" onPress={() => opened(plan)} />
            {button('SHOW IN WORKSPACE', SHOW, () => bench.showPlan(plan), true)}
          </PlanCard>
        ))}
      </PutAway>
      <PutAway count={abandoned.length} name="ABANDONED PLANS">
        <LdNotice>{ABANDONED}</LdNotice>
        {abandoned.map((plan) => (
          <PlanCard key={plan.id} plan={plan}>
            <LdButton label="VIEW HISTORY READ ONLY" onPress={() => opened(plan)} />
            {button('HIDE', HIDE, () => bench.hidePlan(plan))}
            {button('REACTIVATE…', reactivation(plan), () => bench.reactivatePlan(plan), true)}
          </PlanCard>
        ))}
      </PutAway>
    </LdSection>
  );
}

function PlanCard({ plan, children }: { plan: DevelopmentPlan; children: ReactNode }) {
  const { title, status, hiddenAt, updatedAt } = plan;
  const facts = [
    inWords(status),
    ...(hiddenAt ? [`HIDDEN ${localTimeText(hiddenAt)}`] : []),
    `updated ${localTimeText(updatedAt)}`,
  ];
  return (
    <LdCard>
      <Text style={common.subheading}>{title}</Text>
      <Text style={common.muted}>{facts.join(' · ')}</Text>
      <View style={common.row}>{children}</View>
    </LdCard>
  );
}

function PutAway({ name, count, children }: { name: string; count: number; children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false);
  if (count === 0) return null;
  return (
    <>
      <LdButton label={`${isOpen ? 'HIDE' : 'SHOW'} ${name} · ${count}`} onPress={() => setIsOpen(!isOpen)} />
      {isOpen && children}
    </>
  );
}
