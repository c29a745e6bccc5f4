/*
 * Takes one plan through a change of barrel and checks at each stage what its texts say of the
 * rifling. Each commit adds a revision to the same workbench, and the lands functions judge by the
 * times of those revisions against the end of the former barrel, so the order of the steps
 * matters. The first measurement comes before the change and the second after it; later checks go
 * back to the first revision and its values.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { nowAfter } from '../../shared/times';
import { lengthsToSeat, seatedText } from '../model/plans/round-lengths';
import { charge, ladder, quantity } from '../model/testing/plan-fixture';
import { enterQuantity, RECIPE_QUANTITIES } from '../plan-editor/inputs';
import type { PlanEditorState } from '../store/plan-commits/plan-editor-draft';
import { requirePlace } from '../workbench/place';
import { planRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { roundsByNow } from './loaded-boxes';
import { landsNotice, withLands, withLandsOfBarrel } from './measured-lands';

const mm = (text: string) => quantity(text, 'mm', 'cbto_mm');

test('where the rifling begins belongs to the barrel in which it was measured', async () => {
  const workbench = await (await phoneWithRun()).start();
  const place = () => requirePlace('plan', workbench.place());
  const { rifle } = place().profile;
  const depths = ladder(['55.56'], { kind: 'seating_depth', variable: 'cbto_mm' });
  const step = { ...depths, charge: charge('41') };
  // The patch is laid over the recipe of the revision at hand, so members that a call leaves out
  // carry over. Going to the plan again afterwards makes place() give the new revision.
  const commit = async (members: object) => {
    workbench.goTo(planRoute(place().revision));
    const { fixedRecipe } = place().revision;
    const patch = { fixedRecipe: { ...fixedRecipe, ...members }, steps: [step] };
    expect(await workbench.do.commitRevision(patch, 'Changed')).toBe(true);
    workbench.goTo(planRoute(place().revision));
  };
  const barrelChanged = (until: string) =>
    workbench.hear({
      rifles: [
        {
          ...{ ...rifle, caliber: '6.5 mm', barrelLengthMm: 660 },
          formerBarrels: [{ part: '', published: '', barrelLengthMm: 500, until }],
        },
      ],
    });
  const [point] = step.testPoints;
  const seated = () => seatedText(withLandsOfBarrel(place()), place().revision.steps[0]!, point!);

  await commit({ coal: mm('71.3'), cbto: mm('55.56'), landsContactCbto: mm('56.1') });
  // 56.1 less 55.56 is 0.54 mm, or about 21 thou.
  expect(seated()).toBe('COAL 71.3 mm (worked out) · JUMP 21 thou (worked out)');
  const measured = place().revision;
  // The former barrel ends after the revision was created, so its 56.1 mm belongs to that barrel
  // and no jump is worked out of it.
  barrelChanged(nowAfter(measured.createdAt));
  expect(seated()).toBe('COAL 71.3 mm (worked out)');
  expect(landsNotice(place())).toMatch(/^The lands contact of 56.1 mm was measured in the former barrel/);

  // A revision that only changes something else has measured nothing.
  await commit({ primer: 'Magpie LR' });
  // The text of the lands is still 56.1 mm, so the time of measuring goes back to the first
  // revision that said so.
  expect(landsNotice(place())).not.toBe('');

  const lands = RECIPE_QUANTITIES.find(({ quantity }) => quantity === 'landsContactCbto')!;
  const entered = enterQuantity(
    lands,
    '55.5',
  )({
    ...place().revision,
    unappliedInputKeys: [],
  } as unknown as PlanEditorState);
  await commit(entered.fixedRecipe);
  expect(landsNotice(place())).toBe('');
  // 55.5 less 55.56 is -0.06 mm, about -2 thou: the bullet stands in the rifling.
  expect(seated()).toBe('COAL 71.3 mm (worked out) · JUMP -2 thou (worked out)');
  // A charge ladder is seated as the recipe says.
  const charges = lengthsToSeat(withLandsOfBarrel(place()), ladder(['41']), null!);
  expect(charges).toBe('COAL 71.3 mm · CBTO 55.56 mm');
  // Whoever still loads by the former revision does so for this barrel.
  const before = { ...place(), revision: measured };
  // The older revision still says 56.1 mm, but a later one of the plan has measured the barrel of
  // now, and its 55.5 mm is used instead.
  expect(landsNotice(before)).toBe('');
  expect(roundsByNow(before, step)[0]?.jammed).toBe('into the rifling: HIGHER PRESSURE');

  // So is the cabinet told, once the plan goes on from there.
  await commit({ ...measured.fixedRecipe, landsMeasuredAt: measured.createdAt });
  const { plan, snapshot } = place();
  const published = [{ planId: plan.id }] as unknown as PublishedCharge[];
  // The latest revision says 56.1 mm again, with the time of the former barrel, so the 55.5 mm of
  // the revision before it is told.
  expect(withLands(published, snapshot)).toMatchObject([{ touchingCbtoMm: 55.5 }]);
});
