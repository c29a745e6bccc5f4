import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FAIR, OFFLINE, STORMY } from '../../../account/record-sync/testing/weather';
import { createWorld } from '../../../account/record-sync/testing/world';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { takeOverClock } from './clock';
import { pickEdit } from './edits';
import { createExpectations, differencesOf, toldIn } from './expectations';
import { type Edit, handAt } from './hand';
import { type App, copyPhone, newPhone, type Phone, type Surroundings, startApp } from './phone';
import { enterChambering, openWorkspace, writePlan } from './plan-edits';
import { openService } from './service';
import { createVersions } from './versions';

interface Owned {
  phone: Phone;
  app: App;
  /** The phone as it was at some time, such as a backup holds it. */
  copy: Phone | null;
}

const STEPS = 30;
const MOST_PHONES = 4;
const MOST_ROUNDS = 12;
const HOURS_OFF_MS = 12 * 3_600_000;

/**
 * Some days of an owner who develops loads with several phones, as one seed decides them. Fails when the phones and the
 * server don't agree in the end, something that was entered is missing, or the owner was asked without a cause, and tells
 * what happened.
 */
export async function simulate(seed: number) {
  const world = createWorld(seed);
  const clock = takeOverClock(world);
  const service = openService(world);
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-phones-'));
  const around: Surroundings = { world, clock, service, folder, chamberings: new Map(), drawer: [] };
  const expectations = createExpectations();
  const versions = createVersions();
  const owned: Owned[] = [];
  const story: string[] = [];
  const faults: string[] = [];
  const tell = (what: string) => story.push(`${world.nowIso().slice(5, 23)} ${what}`);

  /** Not everything happens in every run: rare things meet more often when there is little else. */
  const [clocksAreOff, appDies, losesPhones, clonesPhones, losesServer] = [0.3, 0.5, 0.2, 0.2, 0.3].map(
    world.chance,
  );
  let bought = 0;

  const recordsOf = ({ app }: Owned) => app.workbench.getState().snapshot;

  async function start(phone: Phone): Promise<App> {
    const app = startApp(around, phone);
    await world.pass(100);
    return app;
  }

  async function buyPhone(phone = newPhone('ABCDEFGHIJ'[bought]!)): Promise<Owned> {
    bought += 1;
    phone.deaths = appDies ? 0.002 : 0;
    if (clocksAreOff) phone.clockErrorMs = world.between(-HOURS_OFF_MS, HOURS_OFF_MS);
    const one = { phone, app: await start(phone), copy: null };
    owned.push(one);
    return one;
  }

  async function restart(one: Owned, how = 'closed'): Promise<void> {
    one.app.kill();
    one.app = await start(one.phone);
    tell(`${one.phone.name} restarts, ${how}`);
  }

  /** The app may end at any time, also while it starts. */
  async function revive(one: Owned): Promise<void> {
    while (!one.app.isRunning()) await restart(one, 'killed');
  }

  /** Something that only one phone knew may be lost now. */
  async function expectOnlyWhatIsLeft(): Promise<void> {
    for (const one of owned) {
      one.phone.deaths = 0;
      await revive(one);
      await world.until(one.app.workbench.refresh());
    }
    for (const { phone } of owned) phone.deaths = appDies ? 0.002 : 0;
    const left = [...owned.map(recordsOf), toldIn(service.history())];
    expectations.startAgainFrom(left);
    versions.startAgainFrom(left);
  }

  async function change(one: Owned, what: string, edit: Edit): Promise<void> {
    const { phone, app } = one;
    const { name } = phone;
    clock.show(phone);
    const work = async () => {
      await app.workbench.refresh();
      const before = recordsOf(one);
      await edit(handAt({ ...around, app, name: `${name}${story.length}` }));
      return before;
    };
    try {
      const before = await world.until(work());
      const after = recordsOf(one);
      versions.edited(name, before, after);
      expectations.see(after);
      tell(`${name}: ${what}${before === after ? ', nothing to do it to' : ''}`);
    } catch (error) {
      tell(`${name}: ${what} fails: ${(error as Error).message}`);
      if (app.isRunning()) throw error;
    }
  }

  async function answer({ phone, app }: Owned): Promise<void> {
    const { conflict } = app.sync.getState();
    if (!conflict) return;
    const isOwnKept = world.chance(0.5);
    const fault = versions.faultOf(phone.name, conflict);
    if (fault) faults.push(fault);
    tell(`${phone.name} keeps ${isOwnKept ? 'its own' : 'the server’s'} ${conflict.entityType}`);
    clock.show(phone);
    const request = {
      ...conflict,
      expectedLocalFingerprint: conflict.localFingerprint,
      expectedRemoteFingerprint: conflict.remoteFingerprint,
      choice: isOwnKept ? ('keep_local' as const) : ('accept_remote' as const),
    };
    await world.until(
      app.sync.resolve(request).then(
        () => versions.chosen(phone.name, conflict, isOwnKept),
        (error) => tell(`${phone.name} couldn't choose: ${error.message}`),
      ),
    );
  }

  function backUpPhone(one: Owned): void {
    one.copy = copyPhone(around, one.phone, `copy of ${one.phone.name}`);
  }

  async function goBackToCopy(one: Owned): Promise<void> {
    if (!one.copy) return;
    one.app.kill();
    Object.assign(one.phone, copyPhone(around, one.copy, one.phone.name));
    await restart(one, 'from an older copy');
    await expectOnlyWhatIsLeft();
  }

  async function losePhone(one: Owned): Promise<void> {
    if (owned.length === 1) return;
    one.app.kill();
    owned.splice(owned.indexOf(one), 1);
    tell(`${one.phone.name} is lost`);
    await expectOnlyWhatIsLeft();
  }

  async function buyAnother(): Promise<void> {
    if (owned.length === MOST_PHONES) return;
    const { phone } = await buyPhone();
    tell(`${phone.name} is new`);
  }

  /** The system's backup holds the app's records, but not what names the phone. */
  async function clone({ phone }: Owned): Promise<void> {
    if (owned.length === MOST_PHONES) return;
    const twin = copyPhone(around, phone, 'ABCDEFGHIJ'[bought]!);
    for (const key of twin.secrets.keys()) if (key.includes('device')) twin.secrets.delete(key);
    await buyPhone(twin);
    tell(`${twin.name} is set up from the data of ${phone.name}`);
  }

  function backUpServer(): void {
    service.copy('copy');
    tell(`the server is copied at ${service.history().length}`);
  }

  function putServerBack(): void {
    const name = world.pick(['new', 'copy'])!;
    service.putBack(name);
    tell(`the server goes back to ${service.history().length}`);
  }

  function resetClock({ phone }: Owned): void {
    phone.clockErrorMs = world.between(-HOURS_OFF_MS, HOURS_OFF_MS);
    tell(`${phone.name}'s clock is ${Math.round(phone.clockErrorMs / 60_000)} minutes off`);
  }

  const happenings: [weight: number, happen: (one: Owned) => unknown][] = [
    [48, (one) => change(one, ...pickEdit(world))],
    [14, ({ phone }) => Object.assign(phone, { weather: world.pick([FAIR, STORMY, STORMY, OFFLINE]) })],
    [7, ({ app }) => app.sync.retry()],
    [10, answer],
    [5, (one) => restart(one)],
    [2, buyAnother],
    [losesPhones ? 4 : 0, backUpPhone],
    [losesPhones ? 3 : 0, goBackToCopy],
    [losesPhones ? 2 : 0, losePhone],
    [clonesPhones ? 4 : 0, clone],
    [losesServer ? 4 : 0, backUpServer],
    [losesServer ? 4 : 0, putServerBack],
    [clocksAreOff ? 3 : 0, resetClock],
  ];

  async function live(): Promise<void> {
    const one = world.pick(owned)!;
    await revive(one);
    let dice = world.random() * happenings.reduce((sum, [weight]) => sum + weight, 0);
    const [, happen] = happenings.find(([weight]) => {
      dice -= weight;
      return dice < 0;
    })!;
    await happen(one);
    await world.pass(world.chance(0.5) ? world.between(1, 500) : world.between(500, 90_000));
  }

  /** One pass to its end, with every question answered; gives why it failed. */
  async function synchronise(one: Owned): Promise<string | null> {
    const { app } = one;
    while (app.restore.isRestoring()) await world.pass(1000);
    app.connect();
    clock.show(one.phone);
    const failure = await world.until(
      app.sync.passNow().then(
        () => null,
        (error) => error.message as string,
      ),
    );
    while (app.sync.getState().isBusy) await world.pass(100);
    if (!app.sync.getState().conflict) return failure;
    await answer(one);
    return 'The owner was asked.';
  }

  async function agree(): Promise<LoadDevelopmentSnapshot> {
    let left: string[] = [];
    for (let round = 0; round < MOST_ROUNDS; round += 1) {
      left = [];
      for (const one of owned) {
        const failure = await synchronise(one);
        const { notices, workspaceProblems } = one.app.sync.getState();
        const reasons = [failure, ...notices, ...Object.values(workspaceProblems)].filter(Boolean);
        left.push(...reasons.map((reason) => `${one.phone.name}: ${reason}`));
      }
      const [here, ...others] = owned.map(recordsOf);
      left.push(...others.flatMap((there) => differencesOf(here!, there)));
      if (left.length === 0) return here!;
    }
    throw new Error(`The phones never agree.\n${left.join('\n')}`);
  }

  async function becomeQuiet(): Promise<LoadDevelopmentSnapshot> {
    for (const one of owned) {
      Object.assign(one.phone, { weather: FAIR, deaths: 0 });
      await revive(one);
    }
    await change(owned[0]!, 'enterChambering', enterChambering);
    const records = await agree();
    const { length } = service.history();
    await agree();
    if (service.history().length > length) faults.push('Something was sent again, though nothing was new.');
    return records;
  }

  /** A new phone gets from the server what the others have, and has nothing to tell it. */
  async function restoreAll(records: LoadDevelopmentSnapshot): Promise<void> {
    const { length } = service.history();
    const one = await buyPhone();
    one.phone.clockErrorMs = 0;
    while (one.app.restore.getState().phase !== 'ended') {
      await world.pass(1000);
      const { phase, outcome } = one.app.restore.getState();
      if (phase === 'failed') throw new Error(outcome);
    }
    faults.push(...one.app.restore.getState().leftOut);
    faults.push(...differencesOf(records, recordsOf(one)).map((fault) => `A new phone: ${fault}`));
    await agree();
    if (service.history().length > length) faults.push('A restored phone sent something that was known.');
  }

  try {
    service.copy('new');
    service.copy('copy');
    const first = await buyPhone();
    first.phone.deaths = 0;
    await change(first, 'openWorkspace', openWorkspace);
    await change(first, 'writePlan', writePlan);
    for (let left = world.between(1, 2); left > 0; left -= 1) await buyPhone();
    for (let step = 0; step < STEPS; step += 1) await live();
    const records = await becomeQuiet();
    faults.push(...expectations.missingFrom(records), ...versions.undoneIn(records), ...service.failures);
    await restoreAll(records);
    if (faults.length > 0) throw new Error(faults.join('\n'));
    return { records, story };
  } catch (error) {
    const { message } = error as Error;
    throw new Error(`Seed ${seed}: ${message}\n${story.join('\n')}`, { cause: error });
  } finally {
    for (const { app } of owned) app.kill();
    service.close();
    clock.giveBack();
    rmSync(folder, { recursive: true, force: true });
  }
}
