import { expect, test } from 'vitest';
import { normalizeCalibrationLedger } from '../../calibration/ledger/ledger';
import { nextActor } from '../../calibration/ledger/step';
import { completeRangeDay, rangeDayView } from '../../calibration/range-day/controls';
import { dopeHistory, resultCard } from '../../calibration/shots/result-cards';
import { createShooter } from '../../calibration/testing/outing';
import { keptApart } from './kept-apart';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

/** Two phones of one account that go out with the same rifle and load. */
function outing() {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  /** What somebody does on a phone, with the ledger and the Range Day that it has by then. */
  async function on(one: Owned, act: (shooter: ReturnType<typeof createShooter>) => void) {
    const { calibration, rangeDayId } = one.document();
    const shooter = createShooter({
      ledger: calibration,
      rangeDayId,
      now: () => nextActor(one.document()).at,
    });
    act(shooter);
    one.edit((document) => ({ ...document, calibration: normalizeCalibrationLedger(shooter.ledger) }));
    await world.pass(3000);
  }
  const shoot = (one: Owned, ...distancesM: number[]) =>
    on(one, (shooter) => {
      for (const distanceM of distancesM) shooter.enterResult(shooter.fire(distanceM));
    });
  const begin = (one: Owned) => on(one, (shooter) => shooter.startDay());
  const end = (one: Owned) => {
    const { day } = view(one)!;
    return on(one, (shooter) => shooter.take(completeRangeDay(shooter.ledger, day.id, shooter.actor())));
  };
  const part = () => {
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
  };
  async function meet(first = a, second = b) {
    for (const { phone } of [a, b]) phone.weather = FAIR;
    await world.pass(MINUTE);
    for (const one of [first, second, first, second]) await one.sync();
  }
  return { a, b, begin, end, shoot, part, meet };
}

const view = (one: Owned) => {
  const { calibration, rangeDayId } = one.document();
  return rangeDayView(calibration, rangeDayId);
};
const shotAt = (one: Owned) =>
  view(one)?.rows.flatMap(({ state, row }) => (state === 'recorded' ? row.distanceM : []));
const told = (one: Owned) => [...one.document().overruledEdits, ...keptApart(one.document())];

test('a Range Day that is being shot stays in use beside an empty one of another phone, which gives way', async () => {
  const { a, b, begin, shoot, part, meet } = outing();
  part();
  await begin(b);
  await begin(a);
  await shoot(a, 300);
  const { day } = view(a)!;
  await meet(b, a);
  expect([a, b].map((one) => view(one)?.day.id)).toEqual([day.id, day.id]);
  expect(view(a)?.waiting).toMatch(/\(\d+:\d+.*\) was begun as well, and waits here/);
  expect(told(a)).toEqual([]);
  expect(told(b)).toEqual([
    expect.stringMatching(/ was begun on another phone and has shots .* waits until/),
  ]);
  await shoot(a, 400);
  expect(shotAt(a)).toEqual([300, 400]);
});

test('two phones that each shoot their own Range Day both go on with it', async () => {
  const { a, b, begin, shoot, part, meet } = outing();
  part();
  for (const one of [a, b]) {
    await begin(one);
    await shoot(one, 300);
  }
  const days = [a, b].map((one) => view(one)?.day.id);
  for (const order of [[a, b] as const, [b, a] as const]) {
    await meet(...order);
    expect([a, b].map((one) => view(one)?.day.id)).toEqual(days);
  }
  for (const one of [a, b]) await shoot(one, 400);
  await meet();
  expect([a, b].map(shotAt)).toEqual([
    [300, 400],
    [300, 400],
  ]);
  expect([a, b].flatMap(told)).toEqual([]);
});

test.each(['ended', 'shot'])(
  'a Range Day goes on that one phone ended early while another one shot it: first comes the one that has %s it',
  async (first) => {
    const { a, b, begin, end, shoot, part, meet } = outing();
    await begin(a);
    await meet();
    part();
    await shoot(b, 300, 400);
    await end(a);
    await (first === 'ended' ? meet(a, b) : meet(b, a));
    for (const one of [a, b]) {
      expect(shotAt(one)).toEqual([300, 400]);
      expect(view(one)?.propose).toEqual({ isEnabled: true });
    }
    expect(told(a)).toEqual([expect.stringMatching(/^The Range Day .* so it goes on\./)]);
    expect(told(b)).toEqual([]);
    // Its shots are known to whoever ends it now.
    await end(a);
    await meet();
    expect([a, b].map(view)).toEqual([null, null]);
    expect(told(b)).toEqual([expect.stringMatching(/^Another phone has ended .* early\./)]);
  },
);

test('of two groups for one planned distance, both phones hear that the calibration goes by one', async () => {
  const { a, b, begin, shoot, part, meet } = outing();
  await begin(a);
  await meet();
  part();
  await shoot(a, 300);
  await shoot(b, 300, 400);
  await meet();
  const roles = (one: Owned) => {
    const { calibration, settings } = one.document();
    const { rifle, load } = calibration.shotEvents[0]!.snapshot;
    const cards = dopeHistory(calibration, rifle.id, load.id).map((each) =>
      resultCard(each, settings, rifle),
    );
    return cards.map(({ lines }) => lines[0]!.split(' · ')[0]);
  };
  for (const one of [a, b]) {
    expect(told(one)).toEqual([
      expect.stringMatching(/^Two phones shot 300 m for the Range Day .* one result/),
    ]);
    expect(roles(one).sort()).toEqual(['CALIBRATION FIT', 'CALIBRATION FIT', 'RECORD ONLY']);
  }
});
