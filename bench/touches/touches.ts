/*
 * Lists the touches of a walk through the app as pairs of a printed name and an action on the
 * page. Small builders make the actions: one finds a control by role and name and taps it, another
 * presses a single key in a labelled field. The order of the list is part of its meaning, because
 * a touch relies on the screen, the open panels and the typed text that earlier ones left. The
 * names serve the output alone and don't affect what is found.
 */
import type { Page } from 'playwright-core';

/** One touch of somebody who goes through the whole app, and what it is called. Each begins where the last one ended. */
export type Touch = [name: string, touch: (page: Page) => Promise<unknown>];

/** How long a finger stays on the screen. */
const TAP_MS = 80;

type Role = Parameters<Page['getByRole']>[0];
type Name = string | RegExp;

/**
 * The filter comes before `first`: a page that was left can still hold a button of the same name,
 * and without the filter that hidden one might be chosen. Among several visible matches the first
 * in the document is taken, so `EDIT` means the topmost one. `exact` matters for strings only;
 * Playwright ignores it for a regular expression.
 */
const named = (role: Role, name: Name) => (page: Page) =>
  page.getByRole(role, { name, exact: true }).filter({ visible: true }).first().click({ delay: TAP_MS });
const press = (name: Name) => named('button', name);
const choose = (name: Name) => named('radio', name);

/** One key, with the cursor behind the text. */
const type = (label: string, key: string) => async (page: Page) => {
  // Pages that were left stay alive.
  const field = page.getByLabel(label, { exact: true }).filter({ visible: true }).first();
  // The cursor is set in the page itself, because focusing a field by script doesn't promise a
  // cursor at the end. In front of the text, `Backspace` would delete nothing and the touch would
  // measure no change.
  await field.evaluate((input: HTMLInputElement) => {
    input.focus();
    // Browsers throw an error when `setSelectionRange` is called on an email field, so there the
    // cursor stays where focusing puts it. The list types into one such field, and only a single
    // letter.
    if (input.type !== 'email') input.setSelectionRange(input.value.length, input.value.length);
  });
  // One key press is one touch: it gives the stopwatch a single `keydown` to measure from, where
  // filling in the whole value would give none.
  await field.press(key);
};

/**
 * Every change of tab needs the menu open first, so this touch is shared and appears in the output
 * under the same name each time.
 */
const MENU: Touch = ['menu', press('Open app menu')];
/**
 * Gives two touches, which is why the list spreads it. `tab('IMPORT', ', first time')` becomes
 * `menu` and `tab IMPORT, first time`. The second argument goes into the printed name alone; the
 * tab is looked up as `IMPORT`.
 */
const tab = (name: string, when = ''): Touch[] => [MENU, [`tab ${name}${when}`, named('tab', name)]];
/**
 * A page inside the workspace needs no menu, so this is a single touch and isn't spread.
 * `page('Rifles')` looks for a tab called `Show Rifles`.
 */
const page = (name: string, when = ''): Touch => [`page ${name}${when}`, named('tab', `Show ${name}`)];

/**
 * A new touch has to leave the app where the next one expects it. The 5 typed into the distance,
 * for instance, is taken back before the calculation, and the search is cleared before the batches
 * are shown alone. Tabs and pages that come up twice are told apart by `first time` and `again`,
 * as building a page and returning to it are different work. Entries with a regular expression
 * match labels that go on with changing text; the one for `OTHERS` needs a number of exactly two
 * digits.
 */
export const TOUCHES: readonly Touch[] = [
  ['solution: open the range conditions', press(/^Show Range conditions/)],
  ['solution: distance, a key', type('Target distance', '5')],
  ['solution: distance, a key taken back', type('Target distance', 'Backspace')],
  ['solution: wind, a key taken back', type('Wind speed', 'Backspace')],
  ['solution: calculate', press('CALCULATE + ANNOUNCE')],
  ['solution: details of the profile', press(/^Show active firing profile/)],
  ['solution: change the profile', press('CHANGE FIRING PROFILE')],
  ['solution: close the chooser', press('CLOSE')],
  ['solution: Coriolis', named('switch', 'Coriolis')],
  ...tab('MY WORKSPACE', ', first time'),
  ['cabinet: search, a key', type('Search personal items', '7')],
  ['cabinet: clear the search', type('Search personal items', 'Backspace')],
  ['cabinet: batches alone', press(/^Show batches/)],
  ['cabinet: all again', press('Show all item types')],
  ['cabinet: details of a rifle', press('Show details for Rifle 1')],
  page('Rifles', ', first time'),
  ['rifles: edit', press('EDIT')],
  ['rifles: notes, a key', type('Notes', 'a')],
  ['rifles: save', press('SAVE CHANGES')],
  ['rifles: use another one', press('USE RIFLE')],
  page('Loads', ', first time'),
  ['loads: edit', press('EDIT')],
  ['loads: charge, a key', type('Charge', '1')],
  ['loads: charge, a key taken back', type('Charge', 'Backspace')],
  ['loads: notes, a key', type('Notes', 'a')],
  ['loads: save', press('SAVE CHANGES')],
  ['loads: use another one', press('USE LOAD')],
  page('Parts', ', first time'),
  page('Equipment', ', first time'),
  ['equipment: name, a key', type('Name', 'a')],
  page('Reloading', ', first time'),
  ['reloading: basic batch', press('BASIC BATCH')],
  ['reloading: individual rounds', press('INDIVIDUAL ROUNDS')],
  ['reloading: lot, a key', type('Lot / batch', '7')],
  ['reloading: rounds, a key', type('Rounds', '5')],
  ['reloading: charge, a key', type('Powder charge', '4')],
  ['reloading: save the batch', press('SAVE QUICK BASIC BATCH')],
  page('DOPE', ', first time'),
  ['dope: distance, a key taken back', type('Row 1 distance in metres', 'Backspace')],
  ['dope: distance, a key', type('Row 1 distance in metres', '0')],
  ['dope: one more distance', press('+ ADD DISTANCE')],
  ['dope: the observed evidence', press(/^Show Observed evidence/)],
  page('Chronograph', ', first time'),
  ['chronograph: a report', press(/^IMMUTABLE LABRADAR REPORT/)],
  page('Rifles', ' again'),
  page('Loads', ' again'),
  page('Equipment', ' again'),
  page('Reloading', ' again'),
  page('DOPE', ' again'),
  page('Chronograph', ' again'),
  page('My Workspace', ' again'),
  ...tab('SOLUTION', ' again'),
  ...tab('MY WORKSPACE', ' again'),
  ...tab('TARGET LIBRARY', ', first time'),
  ['targets: another design', press('SELECT DESIGN')],
  ['targets: letter paper', press('LETTER')],
  ['targets: copies, a key', type('Page copies (1–50)', '2')],
  ...tab('IMPORT', ', first time'),
  ...tab('DEVICES', ', first time'),
  ...tab('SETTINGS', ', first time'),
  ['settings: yards', choose('Distance: Yards')],
  ['settings: metres', choose('Distance: Metres')],
  ['settings: a friend’s address, a key', type("Friend's email", 'a')],
  ['settings: synchronise', press('SYNC NOW')],
  ['settings: close what came of it', press('OK')],
  ...tab('LOAD DEVELOPMENT', ', first time'),
  ['development: the other rifles', press(/^OTHERS · \d\d$/)],
  ['development: a rifle', press('Rifle 1 · 6.5 mm')],
  ['development: a projectile', press('Fielding Match 140 gr')],
  ['development: open the workspace', press('OPEN THIS WORKSPACE')],
  ['development: open a plan', press('OPEN CURRENT PLAN')],
  ['development: stage of the results', press(/^4\. Results/)],
  ['development: open a run', press('OPEN THIS EXACT RUN')],
  ['development: a point of the run', press(/^Show POINT 1/)],
  ['development: analyse the runs', press('ANALYSE ALL COMPATIBLE RUNS')],
  ['development: stage of the plan', press(/^1\. Plan/)],
  ['development: title of the plan, a key', type('Plan title', 'a')],
  ['development: save the plan', press('SAVE PLAN & CONTINUE')],
  ['header: how it stands', press(/^TallowVane\./)],
  ['header: close that', press('OK')],
  ...tab('SOLUTION', ' at the end'),
];
