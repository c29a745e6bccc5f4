import { DOUBT } from './form-words';
import type { Person } from './person';

const SAVE = 'SAVE ACCEPTED LOAD ONCE';
const SAVE_PLAN = 'SAVE PLAN & CONTINUE';

/** What is pressed or typed, in turn, until a load has been developed: with one charge, shot once. */
const WAY: readonly (string | RegExp | { field: string | RegExp; text: string })[] = [
  'START THIS WORKSPACE',
  { field: 'Plan name', text: 'Ladder' },
  'CREATE ADAPTABLE PLAN',
  { field: 'Start', text: '41' },
  { field: 'Increment', text: '0.2' },
  { field: 'Number of points', text: '2' },
  'APPLY PROGRESSION TO THIS STEP',
  'Show FIXED RECIPE FOR THIS REVISION',
  { field: 'Powder', text: 'N 150' },
  'Show USER-ENTERED PUBLISHED DATA BOUNDARY',
  { field: 'Published source / edition / page', text: 'Manual, page 212' },
  { field: 'Published start (gr)', text: '40' },
  { field: 'Published maximum (gr)', text: '43' },
  'ACCEPT CURRENT USER RESPONSIBILITY NOTICE',
  SAVE_PLAN,
  /^2. Ammunition/,
  'CREATE NEW AMMUNITION RUN',
  /^4. Results/,
  { field: /^Point 1, new velocities/, text: '2700 2704 2710' },
  { field: /^Point 1, Group size/, text: '12' },
  'SAVE RUN CHANGES',
  /^5. Analysis/,
  'GENERATE DETERMINISTIC ANALYSIS',
  /^6. Next decision/,
  '41 gr',
  'ACCEPT 41 gr',
  SAVE,
];

export const COMPLETE = 'COMPLETE THIS LOAD';

/** Another plan may give less for the same powder. */
async function compareMaxima(phone: ReturnType<Person['phone']>): Promise<void> {
  await phone.pass(100, 10);
  const label = phone.question()?.buttons?.find((button) => / PUBLISHED$/.test(button.label))?.label;
  if (label) await phone.answer(label);
}

/** Goes through load development until the cabinet has a load by it. False: it can't begin. */
export async function developLoad(person: Person): Promise<boolean> {
  const phone = person.phone();
  if (!phone.sees(WAY[0] as string)) return false;
  for (const step of WAY) {
    const name = typeof step === 'object' && 'field' in step ? step.field : step;
    await person.until(`${name}`, () => phone.sees(name));
    if (name === step) await phone.press(name);
    else await phone.type(name, (step as { text: string }).text);
    if (name === SAVE_PLAN) await compareMaxima(phone);
  }
  // A bullet's name may read like a charge.
  await person.until(COMPLETE, () => phone.sees(COMPLETE) || phone.sees(DOUBT));
  while (phone.sees(DOUBT)) {
    await phone.press(DOUBT);
    await phone.press(SAVE);
  }
  await person.until(COMPLETE, () => phone.sees(COMPLETE));
  return true;
}
