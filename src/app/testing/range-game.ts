/*
 * Plays one random game of a shooter at the range and throws as soon as the page offers something
 * that the simulated physics contradicts. The seed sets up a world, from which come the record,
 * the physics, the phones and the one special circumstance of the game. Helpers for shooting,
 * measuring, scopes and barrels share these and a memory of what the shooter knows. Weighted moves
 * are then drawn one at a time, time passing before each and a check following it. What happens is
 * told into a story, which is returned at the end or becomes part of the error.
 */
import { createWorld } from '../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { createBarrels } from './range/barrels';
import { calibrate } from './range/calibrate';
import { createChronograph } from './range/chronograph';
import { createClicks } from './range/clicks';
import { firstRecord } from './range/first-record';
import { createLateScopes } from './range/late-scopes';
import { createMemory } from './range/memory';
import { createMountains } from './range/mountains';
import { createNotebook } from './range/notebook';
import { createPhones } from './range/phones';
import { anglesOf, createPhysics, MOST_FASTER_FPS } from './range/physics';
import { createScope } from './range/scopes';
import { createShooter } from './range/shooter';
import { createTurrets } from './range/turrets';
import { untruthOf, untruthOfVelocity } from './range/verdict';

const STEPS = 14;
/** At the first, people check a scope that is zeroed farther away. */
const DISTANCES = [80, 100, 200, 300, 400, 500, 600, 700, 800];
/**
 * Distances in metres at which a rifle may be zeroed anew.
 */
const ZEROS = [100, 200];
/**
 * Each row is drawn as a whole and handed to one calibration, nearest distance first.
 */
const RANGE_DAYS = [
  [400, 600, 800],
  [300, 500, 700],
  [500, 700, 800],
] as const;
/** What else happens in some games: rare things meet more often when there is little else. */
const WAYS = [
  'nothing else',
  'new barrels',
  'late scopes',
  'one scope for two rifles',
  'powder',
  'new lots',
  'unmarked clicks',
  'two shooters',
  'misjudged winds',
  'mountains',
  'forgotten turrets',
  'notebooks',
] as const;
const HOUR_MS = 3_600_000;

/**
 * A shooter whose rifle follows physics, and who dials, enters and says what is true. What the page then offers must hit where it
 * was shot, and what it reckons for other distances must not lie.
 */
export async function simulate(seed: number): Promise<{ story: string[] }> {
  const world = createWorld(seed);
  const { pick, between, chance } = world;
  const clock = Date.now;
  // Counts up with each call, so two readings differ even while the world's time stands still: at
  // 1000 ms the first two looks of a game give 1001 and 1002.
  let looks = 0;
  // Every look at the clock takes a moment.
  Date.now = () => world.nowMs() + ++looks;
  const way = pick(WAYS)!;
  const record = firstRecord(world, way === 'one scope for two rifles');
  const { rifles, loads } = record;
  // The circumstance bends the truth here, and the page isn't told by this call. With 'powder', a
  // draw of 5 gives half of MOST_FASTER_FPS; with 'unmarked clicks', a draw of -3 gives a factor
  // of 0.97.
  const physics = createPhysics(
    world,
    loads.map(({ id }) => id),
    way === 'powder' || way === 'mountains' ? (between(2, 10) / 10) * MOST_FASTER_FPS : 0,
    way === 'unmarked clicks' ? 1 + between(-5, 5) / 100 : 1,
    way === 'misjudged winds',
  );
  const phones = createPhones(world, record);
  const memory = createMemory(phones.known);
  // The story opens with the truths, so that a failure can be compared with them.
  const story = [...physics.truths].map(([id, truth]) => `${id} is ${JSON.stringify(truth)}`);
  const hasSecondPhone = way === 'two shooters' || chance(0.4);
  const isSteady = chance(0.5);
  // The name is read at the moment of telling, so each line belongs to the phone then in hand.
  const tell = (what: string) => void story.push(`${hasSecondPhone ? `${phones.name()}: ` : ''}${what}`);
  const turrets = createTurrets(world, phones, way === 'forgotten turrets');
  const shooter = createShooter(world, physics, phones, memory, turrets, tell);
  const barrels = createBarrels(world, physics, phones, memory, rifles[0]!, tell);
  const chronograph = createChronograph(world, physics, phones, memory, shooter, tell);
  const scope = createScope(world, physics, phones, memory, tell);
  const lateScopes = createLateScopes(world, physics, phones, memory, tell, way === 'late scopes');
  const mountains = createMountains(world, physics, phones, memory, shooter, tell);
  const enterLater = createNotebook(world, phones, shooter, tell);
  const clicks = createClicks(world, physics, phones, shooter, loads, tell);
  // Asked anew each time, because a scope that moves between rifles changes which loads can be
  // fired.
  const loadsToFire = () => loads.filter(scope.isOnRifleOf);
  const anyLoad = () => pick(loadsToFire())!.id;

  function check(): void {
    // Comes before the early return, so that shots are learned from even when nothing is judged
    // afterwards.
    scope.learnFromShots();
    // What was mistyped misleads anybody until it is corrected, and clicks of a former scope until the new one is entered.
    if (memory.mistyped() || !lateScopes.isTold()) return;
    for (const { id } of loadsToFire()) {
      const ofVelocity = untruthOfVelocity(shooter.open(id, 500), memory.velocityOf(id));
      if (ofVelocity) throw new Error(`${id}: ${ofVelocity}`);
      // Without knowledge of the lot only the velocity is judged, not the clicks.
      if (memory.knowsLot(id)) for (const distanceM of DISTANCES) checkClicks(id, distanceM);
    }
  }

  function checkClicks(id: string, distanceM: number): void {
    const page = shooter.open(id, distanceM);
    // Windage without any wind; each of the two candidate winds is added to it below, and the one
    // with the smaller offMoa from the page counts.
    const inCalm = physics.neededRad(id, distanceM);
    // In the wind that was entered, or in the one that blows: groups that were shot in it may have shown how strong it is.
    const [wind = 0] = [page.solution.windageRadSigned, physics.windRad(page.solution)]
      .map((windRad) => inCalm.wind + windRad)
      .sort((one, other) => page.offMoa('wind', one) - page.offMoa('wind', other));
    const neededRad = { ...inCalm, wind };
    const untruth = untruthOf(page, {
      neededRad,
      liftRad: physics.liftRad(id),
      warmthRad: (warmerC) => physics.warmthRad(page.solution, warmerC),
      distanceM,
      seen: memory.seen(id),
      shots: memory.shots(id),
      // Positive where the page offers too little elevation: 0.010 rad needed and 0.009 offered
      // leave 0.001.
      missedRad: (atM) =>
        physics.neededRad(id, atM).elevation - shooter.open(id, atM).solution.elevationRadSigned,
      isJustRemounted: memory.isJustRemounted(),
      isOfFormerZero: memory.isOfFormerZero,
      isZeroKnown: memory.knowsZero(),
    });
    if (!untruth) return;
    // Only for the message: an angle of 0.003 rad with clicks of 0.0001 rad reads as 30.0.
    const clicks = anglesOf((turret) => neededRad[turret] / page.clickRad);
    const needed = `${clicks.elevation.toFixed(1)} clicks up and ${clicks.wind.toFixed(1)} right`;
    throw new Error(`${untruth}: ${id} at ${distanceM} m needs ${needed}. The page says: ${page.text()}`);
  }

  function knock(): void {
    // Drawn once, so that the physics and the story get the same numbers.
    const byMoa = { elevation: between(-4, 4), wind: chance(0.5) ? between(-4, 4) : 0 };
    physics.turnScales(anglesOf((turret) => byMoa[turret] * RADIANS_PER_MOA));
    memory.happens({ what: 'turned' });
    tell(`knocks the scope: ${byMoa.elevation} MOA up, ${byMoa.wind} right`);
  }

  // Unlike a bare knock, the scope is checked within the same move, before the page is judged.
  function zeroAfterKnock(): void {
    knock();
    shooter.checkScope(anyLoad());
  }

  function waitForOtherAir(): void {
    physics.changeAir();
    const { temperatureC, pressureHpa, windSpeedKmh, windFromClock } = physics.air();
    const wind = windSpeedKmh ? `, in wind ${windSpeedKmh} km/h from ${windFromClock} o'clock` : '';
    tell(`shoots on at ${temperatureC} °C and ${pressureHpa} hPa${wind}`);
  }

  // With nothing mistyped the move does nothing, but still uses up a step.
  function correct(): void {
    const mistyped = memory.mistyped();
    if (!mistyped) return;
    memory.correct(mistyped);
    tell(`corrects what ${mistyped.seen.loadId} did at ${mistyped.seen.distanceM} m`);
  }

  async function haveReception(): Promise<void> {
    await phones.meetServer();
    tell('hears of the other phone');
  }

  function takeOtherPhone(): void {
    // Switch first, tell second: the line then carries the name of the phone just taken.
    phones.takeOther();
    tell('is in hand');
  }

  // A weight is the number of times a move lies in the bag, and 0 keeps it out. With 'nothing
  // else', a steady scope and one phone, the bag holds 14 entries, 6 of them plain shooting.
  const moves: [weight: number, move: () => unknown][] = [
    [6, () => shooter.shoot(anyLoad(), pick(DISTANCES)!, false)],
    [2, () => shooter.answer(anyLoad(), pick(DISTANCES)!)],
    [2, correct],
    [way === 'powder' || way === 'misjudged winds' ? 4 : 1, waitForOtherAir],
    [way === 'powder' ? 4 : 1, () => chronograph.measure(anyLoad(), barrels.on())],
    [way === 'new lots' ? 3 : 0, () => chronograph.measureNewLot(anyLoad(), barrels.on())],
    [1, () => calibrate(anyLoad(), pick(RANGE_DAYS)!, shooter, phones, tell)],
    [isSteady ? 0 : 1, knock],
    [isSteady ? 0 : 1, zeroAfterKnock],
    [way === 'two shooters' ? 3 : 1, () => shooter.zeroAt(anyLoad(), pick(ZEROS)!)],
    [way === 'new barrels' ? 2 : 0, barrels.change],
    [way === 'new barrels' ? 1 : 0, barrels.tellOfIt],
    [way === 'new barrels' ? 1 : 0, barrels.correct],
    [way === 'late scopes' ? 2 : 0, () => lateScopes.change(anyLoad())],
    [way === 'late scopes' ? 3 : 0, lateScopes.tellOfIt],
    [way === 'one scope for two rifles' ? 3 : 0, scope.move],
    [way === 'unmarked clicks' ? 2 : 0, clicks.measure],
    [way === 'mountains' ? 6 : 0, () => mountains.shoot(anyLoad(), pick(DISTANCES)!)],
    [way === 'notebooks' ? 4 : 0, () => enterLater(anyLoad(), [pick(DISTANCES)!, pick(DISTANCES)!])],
    [hasSecondPhone ? 3 : 0, takeOtherPhone],
    [hasSecondPhone ? 3 : 0, haveReception],
  ];
  const bag = moves.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));
  try {
    // Stands inside the try, so that a failure here also names the seed and still restores the
    // clock.
    if (hasSecondPhone) await phones.buySecond();
    for (let step = 0; step < STEPS; step += 1) {
      await world.pass(between(1, 3) * HOUR_MS);
      // Some moves are synchronous and some return a promise; awaiting covers both, so the check
      // sees a finished move.
      await pick(bag)!();
      check();
    }
    return { story };
  } catch (error) {
    // The seed and the story go into the message, and the first error stays as the cause with its
    // own stack.
    throw new Error(`Seed ${seed}: ${(error as Error).message}\n${story.join('\n')}`, { cause: error });
  } finally {
    phones.close();
    // Date.now is global, so without this whatever runs after the game would still read the
    // world's time.
    Date.now = clock;
  }
}
