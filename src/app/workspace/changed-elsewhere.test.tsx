/*
 * Checks what becomes of typed, unsaved entries when the stored document changes underneath an
 * open form. Each test renders the whole MainScreen on a signed-in core, works it through its
 * labels and buttons, and plays the other phone by calling `core.documents.update` directly. Then
 * it saves, and looks at the questions on the screen and at the latest document. The first group
 * runs once for each of the two places where a record is edited. The tests after it also cover
 * changes that arrive while a dialog is still waiting, which `answer` from `signedInApp` then
 * settles.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { describe, expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { MainScreen } from '../MainScreen';

// A form is open while another phone changes its record.

const load: LoadProfile = {
  ...exampleLoad,
  bullet: 'Karoo 140',
  powder: 'Kestrel N 150',
  powderChargeGrains: 41,
};
/**
 * The click in use and the manual one agree at the start. Tests below look for this 0.11 again: as
 * "0.11 MRAD" in a message, and as the value that returns when MIL is chosen once more.
 */
const ownClick = {
  clickUnit: 'mil',
  clickValue: 0.11,
  manualClickUnit: 'mil',
  manualClickValue: 0.11,
} as const;
const rifle: RifleProfile = {
  ...exampleRifle,
  ...ownClick,
  scope: 'Ridge 10x',
  scopeAdjustmentSource: 'manual',
};

/**
 * Opened pages stay mounted after they are left, and a query by label finds their fields too.
 * Whatever has an aria-hidden ancestor is dropped before the first match is taken.
 */
const visible = (elements: HTMLElement[]) =>
  elements.filter((element) => !element.closest('[aria-hidden="true"]'));
/**
 * The async `act` lets promises and state updates that the click set off settle before the test
 * goes on, so callers have to await it.
 */
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(visible(screen.getAllByRole('button', { name }))[0]!));
const type = (label: RegExp, value: string) =>
  fireEvent.change(visible(screen.getAllByLabelText(label))[0]!, { target: { value } });

/** The two places where a record is changed. */
const FORMS = {
  'on its own page': { open: () => press('EDIT'), save: 'SAVE CHANGES' },
  'in the cabinet’s editor': {
    // Takes two steps, because the edit button is looked for after the item's details were opened.
    // The record's own page needs no name: there the first visible EDIT is pressed.
    async open(name: string) {
      await press(`Show details for ${name}`);
      await press(`Edit ${name}`);
    },
    save: 'Save item changes',
  },
};

/** What either place calls a value. */
const LABELS = {
  muzzleVelocityFps: /^Muzzle velocity/,
  powderChargeGrains: /^(Powder charge|Charge)/,
  bcG7: /^(Your|Working . measured) G7 BC/,
  notes: /^Notes/,
  clickValue: /^(Confirmed click value|Custom click increment)/,
};

/**
 * The two forms word this differently, so each pattern accepts either beginning. The one for MIL
 * also allows other text between the colon and the unit.
 */
const OF_CLICK = {
  MOA: /^(Adjustment system|Confirmed unit): MOA/,
  MIL: /^(Adjustment system|Confirmed unit): .*MIL/,
};

describe.each(Object.entries(FORMS))('a record that is open %s', (place, { open, save }) => {
  // Stores one rifle and one load, both active, then navigates to the place under test and opens
  // the form. Entries typed afterwards are therefore based on the record as it was before
  // `changeElsewhere` runs.
  async function openForm(kind: 'rifles' | 'loads') {
    const record = { rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id };
    const { core } = signedInApp(normalizePersonalItemData({ ...createDefaultData(), ...record }));
    renderIn(core, <MainScreen />);
    act(() =>
      core.navigation.goTo({ tab: 'records', recordTab: place === 'on its own page' ? kind : 'cabinet' }),
    );
    await open(kind === 'loads' ? load.name : rifle.name);
    return {
      core,
      // Changes records by kind and not by id, which is enough because there is one of each. The
      // time of the change is renewed along with the members.
      changeElsewhere: (members: object) =>
        act(() =>
          core.documents.update((document) => ({
            ...document,
            [kind]: document[kind].map((item) => ({
              ...item,
              ...members,
              updatedAt: new Date().toISOString(),
            })),
          })),
        ),
    };
  }

  // Each row holds the member typed here, its new value, what changes elsewhere, and the question
  // expected, if any. A row without a question must merge silently. With 2704 fps typed, a charge
  // going from 41 to 41.2 gr passes, but one going to 39 gr makes the velocity doubtful. Notes
  // depend on neither bullet nor charge, so they pass whatever happens to those.
  test.each<[keyof typeof LABELS, string | number, Partial<LoadProfile>, RegExp?]>([
    ['muzzleVelocityFps', 2704, { powderChargeGrains: 41.2 }],
    [
      'muzzleVelocityFps',
      2704,
      { powderChargeGrains: 39 },
      /^In this load, 2704 fps was entered as the velocity with 41 gr .* with 39 gr/,
    ],
    ['powderChargeGrains', 41.2, { muzzleVelocityFps: 2710 }],
    [
      'powderChargeGrains',
      40,
      { muzzleVelocityFps: 2710 },
      /^In this load, 2710 fps was the velocity with 41 gr .* with 40 gr/,
    ],
    [
      'powderChargeGrains',
      41.2,
      { powder: 'Heron 60' },
      /^41\.2 gr was entered as the charge of Kestrel N 150\./,
    ],
    [
      'bcG7',
      0.31,
      { bullet: 'Veld 130', bulletWeightGrains: 130 },
      /^0\.31 was entered as the G7 of .*Karoo 140/,
    ],
    ['notes', 'Windy', { bullet: 'Veld 130', powderChargeGrains: 39 }],
  ])(
    'whose %s becomes %s here keeps %j, and its owner is asked: %s',
    async (member, typed, elsewhere, question) => {
      const { core, changeElsewhere } = await openForm('loads');
      type(LABELS[member], String(typed));
      changeElsewhere(elsewhere);
      await press(save);
      const { latest } = core.documents;
      // The first save must hold the typed value back: with 2704 typed, the stored velocity is
      // still that of `load` until the Keep button is pressed.
      if (question) {
        expect(latest().loads).toMatchObject([{ [member]: load[member as keyof LoadProfile] }]);
        screen.getByText(question);
        await press(/^Keep [\d.]+ as/);
      }
      // Both ways end alike, with the change from elsewhere and the typed value side by side. As
      // neither edit gave way, `overruledEdits` has to be empty.
      expect(latest()).toMatchObject({ loads: [{ ...elsewhere, [member]: typed }], overruledEdits: [] });
    },
  );

  // `cleanup` unmounts the screen while the core lives on. Save is then pressed without opening
  // the form again, so both the open form and the typed 0.05 must come back from what outlives the
  // components.
  test('asks whether a typed click is that of the scope which is on by now, also after the app’s end', async () => {
    const { core, changeElsewhere } = await openForm('rifles');
    type(LABELS.clickValue, '0.05');
    changeElsewhere({ scope: 'Hawk 4-16' });
    cleanup();
    renderIn(core, <MainScreen />);
    await press(save);
    screen.getByText(/^0\.05 MRAD was entered as the click of Ridge 10x\. Is it right for this scope, too\?/);
    await press('YES, KEEP 0.05 MRAD');
    expect(core.documents.latest().rifles).toMatchObject([{ scope: 'Hawk 4-16', clickValue: 0.05 }]);
  });

  // Here both sides changed the same member. All four click members have to arrive together, since
  // 0.125 next to the old mil would be a different click. The 0.3 that is given up leaves no entry
  // in `overruledEdits`, because the owner decided it.
  test('asks about a click with its unit, and takes it whole', async () => {
    const { core, changeElsewhere } = await openForm('rifles');
    type(LABELS.clickValue, '0.3');
    const click = { clickUnit: 'moa', clickValue: 0.125, manualClickUnit: 'moa', manualClickValue: 0.125 };
    changeElsewhere(click);
    await press(save);
    screen.getByText(/changed to 0\.125 MOA meanwhile, and here stands 0\.3 (MRAD|MIL)\./);
    await press('CHANGE TO 0.125 MOA');
    expect(core.documents.latest()).toMatchObject({ rifles: [click], overruledEdits: [] });
  });

  // Each unit keeps its own entry: going back to MIL brings 0.11 again. On the second visit to MOA
  // the ⅛ button is absent, and saving asks about ½ MOA, so the earlier choice holds without being
  // made anew.
  test('asks what a click is in another unit, and gives back what was entered for one', async () => {
    await openForm('rifles');
    const choose = (unit: 'MOA' | 'MIL') =>
      act(async () => void fireEvent.click(screen.getByRole('radio', { name: OF_CLICK[unit] })));
    await choose('MOA');
    await press(/: ½ MOA$/);
    await choose('MIL');
    expect(visible(screen.getAllByLabelText(LABELS.clickValue))).toMatchObject([{ value: '0.11' }]);
    await choose('MOA');
    expect(screen.queryByRole('button', { name: /: ⅛ MOA$/ })).toBeNull();
    await press(save);
    screen.getByText(/^Few scopes click ½ MOA/);
  });

  test('isn’t saved without the click that it had', async () => {
    const { core } = await openForm('rifles');
    const clicks = () => core.documents.latest().rifles.map((each) => [each.clickUnit, each.clickValue]);
    fireEvent.click(screen.getByRole('radio', { name: OF_CLICK.MOA }));
    await press(save);
    screen.getAllByText(/^It was 0\.11 MRAD\. Choose what one click is in MOA/);
    // The refused save must leave unit and value as a pair. Neither 0.11 as MOA nor MOA without a
    // value may reach the document.
    expect(clicks()).toEqual([['mil', 0.11]]);
    // Choosing the click completes the save that was held up, as no second press of the save
    // button follows.
    await press(/: ⅛ MOA$/);
    expect(clicks()).toEqual([['moa', 0.125]]);
  });
});

test('what another phone saves while the editor asks something isn’t replaced, nor taken for what was judged', async () => {
  const record = { rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id };
  const { core, answer } = signedInApp(normalizePersonalItemData({ ...createDefaultData(), ...record }));
  renderIn(core, <MainScreen />);
  act(() => core.navigation.goTo({ tab: 'records', recordTab: 'cabinet' }));
  await FORMS['in the cabinet’s editor'].open(rifle.name);
  type(/^Profile name/, 'Stalker');
  type(/^Manufacturer/, 'Aldermoor');
  // This save stops at a dialog, which stays open until `answer` is called. The zero distance
  // changes in between.
  await press('Save item changes');
  act(() =>
    core.documents.update((document) => ({
      ...document,
      rifles: document.rifles.map((each) => ({ ...each, zeroDistanceM: 150 })),
    })),
  );
  await act(async () => answer('CHANGE IT'));

  const [stored] = core.documents.latest().rifles;
  // The answer was given about the rifle as it stood before the zero distance changed, so nothing
  // typed is stored yet: the name is the old one and the 150 from elsewhere remains.
  expect([stored?.name, stored?.zeroDistanceM]).toEqual([rifle.name, 150]);
  expect(screen.getByText(/^Another phone has changed this item/)).toBeTruthy();

  // Whose entries they are was said already.
  await press('Save item changes');
  // The second save joins both sides, with the typed name next to the 150 that the form never
  // contained.
  expect(core.documents.latest().rifles[0]).toMatchObject({ name: 'Stalker', zeroDistanceM: 150 });
});

// In each row `leave` is the button that makes the app ask something, `elsewhere` is written while
// that dialog waits, and `goOn` is the answer to it. Afterwards `question` must be on the screen.
test.each([
  {
    what: 'a charge that was typed for one powder',
    kind: 'loads',
    enter: () => type(/^Charge/, '41.2'),
    leave: 'Go to Solution',
    elsewhere: { powder: 'Heron 60' },
    goOn: 'SAVE CHANGES',
    question: /^41\.2 gr was entered as the charge of Kestrel N 150\./,
  },
  {
    what: 'a click that was typed for one scope',
    kind: 'rifles',
    enter() {
      type(/^Barrel length/, '700');
      type(LABELS.clickValue, '0.05');
    },
    leave: 'SAVE CHANGES',
    elsewhere: { scope: 'Hawk 4-16' },
    goOn: 'IT WAS CHANGED',
    question: /^0\.05 MRAD was entered as the click of Ridge 10x\./,
  },
] as const)(
  '$what isn’t saved with another one that came while the app asked something',
  async ({ kind, enter, leave, elsewhere, goOn, question }) => {
    const record = { rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id };
    const { core, answer } = signedInApp(normalizePersonalItemData({ ...createDefaultData(), ...record }));
    renderIn(core, <MainScreen />);
    act(() => core.navigation.goTo({ tab: 'records', recordTab: kind }));
    await press('EDIT');
    enter();
    await press(leave);
    const changed = (document: LocalData) => ({
      ...document,
      [kind]: document[kind].map((each) => ({ ...each, ...elsewhere })),
    });
    act(() => core.documents.update(changed));
    // Taken after the change from elsewhere, so the comparison proves two things: that change is
    // still there, and nothing typed was added. In the first row, Heron 60 stays with 41 gr and
    // doesn't get the 41.2.
    const before = core.documents.latest()[kind];
    await act(async () => answer(goOn));
    expect(core.documents.latest()[kind]).toEqual(before);
    screen.getByText(question);
  },
);

// The length is third in the list when the form opens and first once the two before it are gone.
// An entry that was matched by position would miss it or land on another specification.
test('what was typed for one specification stays with it while the ones before it are removed elsewhere', async () => {
  const specified = (fieldKey: string, label: string, value: number) => ({ fieldKey, label, value });
  const length = specified('projectile_length_in', 'Projectile length', 1.42);
  const values = [
    specified('projectile_weight_gr', 'Projectile weight', 140),
    specified('bc_g7', 'Working G7 BC', 0.3),
    length,
  ];
  const components = [{ id: 'bullet', categoryCode: 'projectile', name: 'Karoo 140', values }];
  // The components are given with just the members this test needs, hence the cast. They go
  // through normalization before the app gets them.
  const document = normalizePersonalItemData({ ...createDefaultData(), components } as unknown as LocalData);
  const { core } = signedInApp(document);
  renderIn(core, <MainScreen />);
  act(() => core.navigation.goTo({ tab: 'records', recordTab: 'cabinet' }));
  await FORMS['in the cabinet’s editor'].open('Karoo 140');
  type(/^Working G7 BC/, '0.31');
  type(/^Projectile length/, '1.435');
  act(() =>
    core.documents.update((now) => ({
      ...now,
      components: now.components.map((part) => ({ ...part, values: part.values.slice(2) })),
    })),
  );
  await press('Save item changes');
  // The 0.31 has no specification left to go to, so the first save reports it instead of dropping
  // it silently.
  screen.getByText(/^You had entered BC G7 0\.31, and that value was removed elsewhere since\./);
  await press('Save item changes');
  // `toMatchObject` compares the length of arrays, too. The removed G7 value must not return, and
  // the one specification left carries the typed 1.435 instead of 1.42.
  expect(core.documents.latest().components).toMatchObject([{ values: [{ ...length, value: 1.435 }] }]);
});
