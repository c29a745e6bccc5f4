/** What must hold of something from outside, in the order in which it is looked at, each with what is said otherwise. */
export type Rules<Checked, Refusal extends readonly string[] = [sentence: string]> = readonly (readonly [
  ...refusal: Refusal,
  holds: (checked: Checked) => boolean,
])[];

/** Fails with the first rule that is broken; `refuse` makes the failure of what the rule says. */
export function requireRules<Checked, Refusal extends readonly string[] = [sentence: string]>(
  rules: Rules<Checked, Refusal>,
  checked: Checked,
  refuse: (...refusal: Refusal) => Error = (...refusal) => new Error(refusal.at(-1)),
): void {
  for (const rule of rules) {
    const holds = rule.at(-1) as (checked: Checked) => boolean;
    if (!holds(checked)) throw refuse(...(rule.slice(0, -1) as unknown as Refusal));
  }
}
