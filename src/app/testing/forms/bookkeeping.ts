import { isSameCartridge } from '../../../records/cartridges/same-cartridge';
import { localDateOnly } from '../../../shared/times';
import { type Entry, inRounds, type Ledger, nameOf, recordsIn } from './ledger';
import type { Phones } from './phones';
import type { Work } from './work';

/** What the person writes into their ledger once something was saved: what each record must hold from then on. */
export function createBookkeeping(ledger: Ledger, { phone, works, check, drop }: Phones) {
  /** Writes down what was begun and is saved now, and whether that put it into use. */
  async function book(work: Work, isUsed: boolean): Promise<void> {
    drop(work);
    const { kind, id, typed, owner, renamed } = work;
    if (renamed && renamed[1] === typed.bullet) renamePart(...renamed);
    const found = { ...work.found, ...work.ofLoad };
    const records = recordsIn(await phone().stored());
    const name = nameOf({ texts: { ...found, ...typed } });
    const isIt = (record: Entry) => record.kind === kind && !ledger.get(record.id) && nameOf(record) === name;
    const saved = records.find((record) => (id === null ? isIt(record) : record.id === id));
    if (!saved) {
      await check();
      throw new Error(`The ${kind} ${name} was not saved.`);
    }
    const before = ledger.get(saved.id);
    // A charge that was typed for another powder than the other phone has written there meanwhile.
    const isOfOther = before && !typed.powder && found.powder && found.powder !== before.texts.powder;
    if (kind === 'load' && isOfOther && typed.charge === saved.texts.charge && !work.isChargeAsked) {
      throw new Error(
        `${typed.charge} gr was typed for ${found.powder}, and is saved with ${saved.texts.powder}.`,
      );
    }
    const meant = Object.entries(saved.texts).map(([key, text]) => {
      // What the other phone has changed meanwhile may stand there, or what the person saw.
      const known = typed[key] ?? before?.texts[key] ?? found[key] ?? '';
      const notes = key === 'notes' ? [typed.notes, before?.texts.notes] : [];
      // What was noted on both phones stays.
      if (notes.length > 0 && notes.every((note) => note && text.includes(note))) return [key, text];
      if (!(key in typed) && work.emptied?.includes(key)) return [key, ''];
      // What the former batch didn't say was in its load, which is what the next one has.
      const part = work.isGuarded && kind === 'reloadBatch' && !known && inRounds(ledger.get(owner)!)[key];
      if (!before && key !== 'charge' && part) return [key, part];
      if (!before && key === 'date' && work.isOfToday && !(key in typed)) return [key, localDateOnly()];
      // A new tool that is made out of a stored one has a number of its own.
      if (!before && key === 'serialNumber' && !(key in typed) && text === '') return [key, ''];
      // What was noted for another cartridge says so.
      const isOfOther = key === 'notes' && known && work.emptied?.includes('charge');
      if (isOfOther && /^For .+: /.test(text) && text.endsWith(known)) return [key, text];
      // Of a stored record, only what they have typed is another value than before: what they saw may be old by now.
      if (before && kind !== 'reloadBatch') {
        // Whoever types what stands there already has changed nothing.
        const isSameAgain = typed[key] === found[key] && text === before.texts[key];
        return [key, isSameAgain ? text : known];
      }
      return [key, key in typed || text !== found[key] ? known : text];
    });
    const entry = {
      ...saved,
      texts: Object.fromEntries(meant),
      state: 'active' as const,
      owner: before?.owner ?? owner,
      // A note changes nothing else.
      rest: before && Object.keys(typed).join() === 'notes' ? before.rest : saved.rest,
    };
    // A new load that is made out of a stored one is for what that was for.
    const madeOf =
      before ??
      ledger.get(work.madeOf ?? '') ??
      ledger.entries().find((other) => other.kind === kind && nameOf(other) === nameOf({ texts: found }));
    entry.cartridge = work.barrel ?? madeOf?.cartridge ?? '';
    if (kind === 'load' && ledger.fits(entry)) entry.cartridge = ledger.barrelOf(owner) ?? '';
    else if (kind === 'load' && !before && !work.isBarrelSaid) {
      throw new Error(`Nobody said that the new load ${name} is for ${entry.cartridge}.`);
    }
    ledger.write(entry);
    if (kind === 'load' && before) ledger.changeLoad(before, entry, work.wasWrong ?? false);
    if (kind === 'load' && !before) bringBackBullet(entry, records);
    if (kind === 'rifle' && before) hearOfCartridge(work, before, entry.texts.caliber!);
    if (kind === 'component' && before) renameBullet(nameOf(before), nameOf(entry));
    if (!isUsed) return;
    if (kind === 'load' && ledger.fits(entry)) ledger.choose({ rifle: saved.owner, load: saved.id });
    if (kind === 'rifle' && ledger.pair().rifle !== saved.id) ledger.takeRifle(saved.id);
  }

  /** Whoever makes a new load with a bullet that was put away uses that again. */
  function bringBackBullet({ texts: { bullet } }: Entry, records: readonly Entry[]): void {
    const part = ledger
      .entries()
      .find((entry) => entry.kind === 'component' && entry.state !== 'active' && nameOf(entry) === bullet);
    const isAnother = records.some(
      (record) => record.kind === 'component' && record.id !== part?.id && nameOf(record) === bullet,
    );
    if (part && !isAnother) ledger.write({ ...part, state: 'active' });
  }

  /** Loads and batches go by the new name of what they are made with. */
  function renameBullet(former: string, bullet: string): void {
    for (const entry of ledger.entries()) {
      if (entry.kind !== 'component' && entry.texts.bullet === former) {
        ledger.write({ ...entry, texts: { ...entry.texts, bullet } });
      }
    }
  }

  /** The same of a part that got its name in one of them. */
  function renamePart(former: string, name: string): void {
    for (const entry of ledger.entries()) {
      if (entry.kind === 'component' && nameOf(entry) === former) {
        ledger.write({ ...entry, texts: { ...entry.texts, name } });
      }
    }
    renameBullet(former, name);
  }

  /** Writes down what the person has said of the rifle's former and new caliber. */
  function hearOfCartridge({ isRenamed, areLoadsBack }: Work, rifle: Entry, now: string): void {
    const former = rifle.texts.caliber!;
    const said = ledger.said(rifle.id, former, now);
    if (areLoadsBack) {
      for (const id of said?.renamed ?? []) {
        const load = ledger.get(id);
        if (!load || !isSameCartridge(load.cartridge, former)) continue;
        ledger.write({ ...load, cartridge: now });
        for (const work of works()) if (work.id === id) work.barrel = now;
      }
    }
    // Nobody is asked where no load is in sight: then an earlier word on the two names counts no more.
    const isSame = isRenamed ?? (said?.isSame && !isSameCartridge(former, now) ? false : undefined);
    if (isSame === undefined) return;
    const renamed = isSame ? renameLoads(rifle, now) : [];
    ledger.hear(rifle.id, { names: [former, now], isSame, renamed });
  }

  function renameLoads(rifle: Entry, cartridge: string): string[] {
    const renamed = ledger
      .entries()
      .filter((load) => load.owner === rifle.id && isSameCartridge(load.cartridge, rifle.texts.caliber));
    for (const load of renamed) ledger.write({ ...load, cartridge });
    // What was begun for the former name goes on under the new one, also on the other phone.
    for (const work of works()) {
      const isMeant = work.owner === rifle.id && isSameCartridge(work.barrel, rifle.texts.caliber);
      if (isMeant) work.barrel = cartridge;
    }
    return renamed.map(({ id }) => id);
  }

  return { book };
}
