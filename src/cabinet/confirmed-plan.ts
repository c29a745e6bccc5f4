/** What is shown to the user before a change that they must confirm. */
export interface TokenPlan {
  /** Stands for everything else in the plan. */
  token: string;
}

/** The plan with its token. */
export function sealed<Plan extends TokenPlan>(plan: Plan, digest: (text: string) => string): Plan {
  return { ...plan, token: digest(JSON.stringify({ ...plan, token: undefined })) };
}

interface Refusals {
  unconfirmed: string;
  changed: string;
}

/**
 * The one way to a change that can't be taken back: the user confirmed the token of the plan that they read, and
 * planning again on the document of this moment gives that very plan.
 */
export function confirmAgain<Outcome extends { plan: TokenPlan }>(
  reviewed: TokenPlan,
  confirmedToken: string | undefined,
  planAgain: () => Outcome,
  { unconfirmed, changed }: Refusals,
): Outcome {
  if (!confirmedToken || confirmedToken !== reviewed.token) throw new Error(unconfirmed);
  const outcome = planAgain();
  if (outcome.plan.token !== reviewed.token) throw new Error(changed);
  return outcome;
}
