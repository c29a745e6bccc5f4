import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FAIR, OFFLINE, STORMY } from '../../../account/record-sync/testing/weather';
import { createWorld } from '../../../account/record-sync/testing/world';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { takeOverClock } from './clock';
import { pickEdit } from './edits';
import { createExpectations, differencesOf, toldIn } from './expectations';
import { Declined, type Edit, handAt } from './hand';
import { type App, copyPhone, newPhone, type Phone, type Surroundings, startApp } from './phone';
import { enterChambering, openWorkspace, planRun, writePlan } from './plan-edits';
import { openService } from './service';
import { createVersions } from './versions';

interface Owned {
  phone: Phone;
  app: App;
  /** The phone as it was at some time, such as a backup holds it. */
  copy: Phone | null;
  /** The records as they were seen last while somebody edited them. */
  seen: LoadDevelopmentSnapshot;
}

const STEPS = 30;
const MOST_PHONES = 4;
const MOST_ROUNDS = 12;
const LONGEST_WAIT_MS = 3_600_000;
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
  let deaths = appDies ? 0.002 : 0;
  let bought = 0;
  let isOrderLost = false;
  const lost = new Set<string>();

  const recordsOf = ({ app }: Owned) => app.workbench.getState().snapshot;

  async function start(phone: Phone): Promise<App> {
    const app = startApp(around, phone);
    await world.pass(0);
    return app;
  }

  /** Whatever an edit has stored so far counts, also when the app ends before it does. */
  function noteEdits(one: Owned): void {
    const records = recordsOf(one);
    versions.edited(one.phone.name, one.seen, records);
    expectations.see(records);
    one.seen = records;
  }

  async function buyPhone(phone = newPhone('ABCDEFGHIJ'[bought]!)): Promise<Owned> {
    bought += 1;
    phone.deaths = deaths;
    if (clocksAreOff) phone.clockErrorMs = world.between(-HOURS_OFF_MS, HOURS_OFF_MS);
    const app = await start(phone);
    const one = { phone, app, copy: null, seen: app.workbench.getState().snapshot };
    owned.push(one);
    return one;
  }

  async function restart(one: Owned, how = 'closed'): Promise<void> {
    one.app.kill();
    one.app = await start(one.phone);
    if (one.app.isRunning()) noteEdits(one);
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
    for (const { phone } of owned) phone.deaths = deaths;
    const left = [...owned.map(recordsOf), toldIn(service.history())];
    expectations.startAgainFrom(left);
    versions.startAgainFrom(left);
  }

  async function change(one: Owned, what: string, edit: Edit): Promise<void> {
    const { phone, app } = one;
    clock.show(phone);
    const work = async () => {
      await app.workbench.refresh();
      const before = recordsOf(one);
      one.seen = before;
      const stop = app.workbench.subscribe(() => noteEdits(one));
      await edit(handAt({ ...around, app, name: `${phone.name} no. ${story.length}` })).finally(stop);
      return before === one.seen;
    };
    try {
      const isIdle = await world.until(work());
      tell(`${phone.name}: ${what}${isIdle ? ', nothing to do it to' : ''}`);
    } catch (error) {
      const isDeclined = error instanceof Declined;
      tell(`${phone.name}: ${what} ${isDeclined ? 'is declined' : `fails: ${(error as Error).message}`}`);
      if (app.isRunning() && !isDeclined) throw error;
    }
  }

  async function answer({ phone, app }: Owned): Promise<void> {
    const { conflict } = app.sync.getState();
    if (!conflict) return;
    const isOwnKept = world.chance(0.5);
    const fault = versions.faultOf(phone.name, conflict, { isOrderLost, told: toldIn(service.history()) });
    tell(`${phone.name} keeps ${isOwnKept ? 'its own' : 'the server’s'} ${conflict.entityType}`);
    clock.show(phone);
    const request = {
      ...conflict,
      expectedLocalFingerprint: conflict.localFingerprint,
      expectedRemoteFingerprint: conflict.remoteFingerprint,
      choice: isOwnKept ? ('keep_local' as const) : ('accept_remote' as const),
    };
    const note = (...kept: boolean[]) => {
      for (const isKept of kept) versions.chosen(phone.name, conflict, isKept);
      // What can't be answered any more is asked anew.
      if (fault) faults.push(fault);
    };
    await world.until(
      app.sync.resolve(request).then(
        () => note(isOwnKept),
        (error) => {
          tell(`${phone.name} couldn't choose: ${error.message}`);
          // It may be stored all the same, or not.
          if (!app.isRunning()) note(true, false);
        },
      ),
    );
  }

  function backUpPhone(one: Owned): void {
    one.copy = copyPhone(around, one.phone, `copy of ${one.phone.name}`);
  }

  async function goBackToCopy(one: Owned): Promise<void> {
    if (!one.copy) return;
    one.app.kill();
    Object.assign(one.phone, copyPhone(around, one.copy, one.phone.name), { deaths: 0 });
    one.app = await start(one.phone);
    one.seen = recordsOf(one);
    versions.forget(one.phone.name);
    tell(`${one.phone.name} goes back to an older copy`);
    await expectOnlyWhatIsLeft();
  }

  async function losePhone(one: Owned): Promise<void> {
    if (owned.length === 1) return;
    one.app.kill();
    owned.splice(owned.indexOf(one), 1);
    lost.add(one.phone.name);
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
    versions.copied(phone.name, twin.name);
    tell(`${twin.name} is set up from the data of ${phone.name}`);
  }

  function backUpServer(): void {
    service.copy('copy');
    tell(`the server is copied at ${service.history().length}`);
  }

  /** By its landmark a phone knows the server again. One that was restored a moment ago has none yet. */
  const hasRead = ({ phone }: Owned) => [...phone.secrets.keys()].some((key) => key.includes('landmark'));

  async function putServerBack(): Promise<void> {
    if (!owned.every(hasRead)) return;
    const name = world.pick(['new', 'copy'])!;
    service.putBack(name);
    isOrderLost = true;
    await expectOnlyWhatIsLeft();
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
    [3, ({ app }) => app.restore.retry()],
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

  /** Lets time pass until something is so; but not for ever. */
  async function wait(isSo: () => boolean, otherwise: string): Promise<void> {
    for (let left = LONGEST_WAIT_MS; !isSo(); left -= 1000) {
      if (left <= 0) throw new Error(otherwise);
      await world.pass(1000);
    }
  }

  /** One pass to its end, with every question answered; gives why it failed. */
  async function synchronise(one: Owned): Promise<string | null> {
    const { app, phone } = one;
    clock.show(phone);
    app.connect();
    if (app.restore.getState().phase === 'failed') app.restore.retry();
    await wait(() => !app.restore.isRestoring(), `${phone.name} never ends its restore.`);
    clock.show(phone);
    let result: string | null | undefined;
    app.sync.passNow().then(
      () => {
        result = null;
      },
      (error) => {
        result = error.message;
      },
    );
    await wait(
      () => result !== undefined && !app.sync.getState().isBusy,
      `${phone.name} never ends its pass.`,
    );
    if (!app.sync.getState().conflict) return result!;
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
    deaths = 0;
    for (const one of owned) {
      Object.assign(one.phone, { weather: FAIR, deaths });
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
    await wait(() => one.app.restore.getState().phase === 'ended', 'A new phone was given nothing.');
    faults.push(...one.app.restore.getState().leftOut);
    const restored = recordsOf(one);
    // The server may know a workspace from a phone that was lost before it told more than its name.
    const isTold = ({ id }: RifleProjectileProfile) => records.profiles.some((known) => known.id === id);
    const profiles = restored.profiles.filter(isTold);
    const differences = differencesOf(records, { ...restored, profiles });
    faults.push(...differences.map((fault) => `A new phone: ${fault}`));
    await agree();
    const news = restored.profiles.length - profiles.length;
    if (service.history().length > length + news) {
      faults.push('A restored phone sent something that was known.');
    }
  }

  try {
    service.copy('new');
    service.copy('copy');
    const first = await buyPhone();
    first.phone.deaths = 0;
    await change(first, 'openWorkspace', openWorkspace);
    await change(first, 'writePlan', writePlan);
    // A run can be planned once the server knows the workspace.
    await world.pass(10_000);
    await change(first, 'planRun', planRun);
    for (let left = world.between(1, 2); left > 0; left -= 1) await buyPhone();
    for (let step = 0; step < STEPS; step += 1) await live();
    const records = await becomeQuiet();
    faults.push(...expectations.missingFrom(records), ...service.failures);
    // Which of two versions is the later one, only clocks tell after a loss.
    if (!(isOrderLost && clocksAreOff)) {
      // Once the server has lost who knew what, only a phone itself can tell that its words came without another's.
      faults.push(...versions.undoneIn(records, isOrderLost ? lost : new Set()));
    }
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
