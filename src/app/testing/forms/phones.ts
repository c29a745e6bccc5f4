import { join } from 'node:path';
import type { LocalServer } from '../../../../local-server/server';
import type { FormKind, Ledger } from './ledger';
import { phoneInHand } from './phone-in-hand';
import type { Work } from './work';

const OWNER = { 'Email address': 'owner@example.com', Password: 'a long enough phrase' };

const LONGEST_WAIT_MS = 60_000;

/** The two phones of one person, of which one is in hand, and what was begun on each. */
export function createPhones(ledger: Ledger, server: LocalServer, folder: string) {
  const story: string[] = [];
  const buy = (name: string) => ({
    ...phoneInHand(server, join(folder, name)),
    name,
    /** What was begun in its forms and not saved. */
    works: [] as Work[],
  });
  const phones = [buy('A')];
  let phone = phones[0]!;
  const tell = (what: string) => void story.push(`${phone.name}: ${what}`);

  /** Compares what the phone has stored with what the person typed. */
  async function check(): Promise<void> {
    const faults = ledger.faults(await phone.stored());
    if (faults.length > 0) throw new Error(faults.join('\n'));
  }

  const drop = (...works: Work[]) => {
    phone.works = phone.works.filter((other) => !works.includes(other));
  };
  /** The form shows something else by now. The next one that is typed there has nothing of these. */
  function layAside(kind: FormKind): void {
    for (const work of phone.works) if (work.kind === kind && !work.isGuarded) work.isAside = true;
  }
  /** This is what the form shows from now on. */
  function takeUp(work: Work): void {
    drop(work);
    layAside(work.kind);
    work.isAside = false;
    phone.works = [...phone.works, work];
  }

  /** Waits for what takes the app time, and then for what takes a busy machine long. */
  async function until(what: string, isSo: () => boolean | Promise<boolean>): Promise<void> {
    const began = performance.now();
    for (let tries = 0; tries < 100 || performance.now() - began < LONGEST_WAIT_MS; tries += 1) {
      if (await isSo()) return;
      await phone.pass(tries < 50 || tries >= 100 ? 10 : 1000, 10);
    }
    throw new Error(`${what} never comes. On the screen: ${phone.screenText()}`);
  }

  async function signIn(submit: string): Promise<void> {
    await until(submit, () => phone.sees(submit));
    for (const [field, text] of Object.entries(OWNER)) await phone.type(field, text);
    await phone.press(submit);
    await until('The record', () => phone.sees('Open app menu'));
  }

  return {
    story,
    tell,
    phone: () => phone,
    /** What was begun on either phone. */
    works: () => phones.flatMap(({ works }) => works),
    check,
    drop,
    layAside,
    takeUp,
    until,
    begin: () => signIn('CREATE ACCOUNT'),

    async restart(): Promise<void> {
      tell('starts the app anew');
      for (const { kind } of phone.works) layAside(kind);
      await phone.restart();
      await until('The app', () => phone.sees('Open app menu'));
    },

    /** Both phones are in step before the person goes on with the other one. */
    async takeOtherPhone(): Promise<void> {
      await until('The upload', phone.isInStep);
      await phone.putAway();
      const other = phones.find((each) => each !== phone);
      phone = other ?? buy('B');
      tell('is taken');
      if (other) await phone.take();
      else {
        phones.push(phone);
        await signIn('SIGN IN');
      }
      await until('The other phone’s record', async () => {
        const document = await phone.stored();
        // A new one begins with what the first has in use.
        if (other) ledger.takeUp(document);
        return ledger.faults(document).length === 0;
      }).catch(async (error) => {
        await check();
        throw error;
      });
    },

    close(): void {
      for (const each of phones) each.close();
    },
  };
}

export type Phones = ReturnType<typeof createPhones>;
