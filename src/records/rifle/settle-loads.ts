import { ask } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { counted, listed } from '../../shared/words';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import {
  isNamedBy,
  isSurelyFor,
  type Renamed,
  takeAlong,
  withCartridgeAnswer,
  withoutAnswer,
} from '../cartridges/renamed-cartridge';
import { answerAbout, isSameCartridge } from '../cartridges/same-cartridge';
import { toldByPlans } from '../charges/published/published-charges';
import { bulletMisfit } from '../plausible/plausible-load';
import type { CartridgeAnswer, LoadProfile } from '../record-types';

// A rifle's cartridge gets another name. Either the rifle was changed, and what was made for its former barrel stays so; or it
// always fired that, and all of it goes by the new name. Only its owner knows.

/** Before a rifle is saved: goes on with what becomes of its loads and plans. */
export function settleLoads(
  dialogs: Dialogs,
  document: LocalData,
  { id, caliber: typed }: Renamed,
  save: (settled: DocumentChange) => void,
): void {
  const rifle = { id, caliber: typed.trim() };
  const { caliber } = rifle;
  const stored = document.rifles.find((each) => each.id === id);
  const former = stored?.caliber ?? '';
  const isSure = isSurelyFor(caliber);
  const takeSureOnes = takeAlong(rifle, isSure);
  if (!stored || isSure({ cartridge: former })) {
    save(takeSureOnes);
    return;
  }

  const isInDoubt = (made: Pick<LoadProfile, 'rifleId' | 'cartridge'>) =>
    made.rifleId === id && isSameCartridge(made.cartridge, former) && !isSure(made);
  const names: [string, string] = [former, caliber];
  const isCorrection = !mayBeSameCartridge(former, caliber);

  const wasChanged: DocumentChange = (current) =>
    withCartridgeAnswer(id, { names, isSame: false })(takeSureOnes(current));
  const firedItAlways =
    (said: Pick<CartridgeAnswer, 'areTwoNames'> = {}): DocumentChange =>
    (current) => {
      const renamed = current.loads.filter(isInDoubt).map((load) => load.id);
      return withCartridgeAnswer(id, { names, isSame: true, isCorrection, renamed, ...said })(
        takeAlong(rifle, (load) => isSure(load) || isSameCartridge(load.cartridge, former))(current),
      );
    };

  const loads = document.loads.filter((load) => isInDoubt(load) && isPersonalItemVisible(load));
  const published = document.publishedCharges.filter(isInDoubt);
  const said = answerAbout(stored, former, caliber);
  const slip = said?.isSame ? said : undefined;
  if (loads.length === 0 && published.length === 0) {
    // What nobody sees stays what it was made for, and an earlier word on the two names was said of another barrel.
    save(slip ? wasChanged : takeSureOnes);
    return;
  }
  const made = [
    loads.length > 0 && counted(loads.length, 'load'),
    toldByPlans(published).length > 0 && 'development plans',
    published.some(({ isOfBook, loadId }) => isOfBook || loadId) && 'published maxima',
  ];
  const inDoubt = { former, caliber, made: listed(made.filter((each) => each !== false)) };
  const calledOtherwise = slip ? loads.filter(isNamedBy(slip)).length : 0;
  askWhetherChanged(
    dialogs,
    inDoubt,
    () => {
      if (!slip || calledOtherwise === 0) save(wasChanged);
      else
        askForBarrel(dialogs, { ...inDoubt, made: counted(calledOtherwise, 'load') }, (areForThis) =>
          save(areForThis ? (current) => wasChanged(withoutAnswer(id, slip)(current)) : wasChanged),
        );
    },
    canBeFor(caliber, loads)
      ? {
          firedItAlways: () => save(firedItAlways()),
          // Where a maximum hangs on it, a wrong name is another answer than a second one.
          areTwoNames:
            published.length > 0 && !isCorrection
              ? () => save(firedItAlways({ areTwoNames: true }))
              : undefined,
        }
      : {},
  );
}

/** A bullet of another diameter shows what a load was made for. */
const canBeFor = (cartridge: string, loads: readonly LoadProfile[]): boolean =>
  loads.every(
    ({ bullet, bulletDiameterInches: diameterInches = 0 }) =>
      !bulletMisfit(bullet, { cartridge, diameterInches }),
  );

interface InDoubt {
  /** Such as "2 loads". */
  made: string;
  former: string;
  caliber: string;
}

function askWhetherChanged(
  dialogs: Dialogs,
  { made, former, caliber }: InDoubt,
  wasChanged: () => void,
  { firedItAlways, areTwoNames }: { firedItAlways?: () => void; areTwoNames?: () => void },
): void {
  const always = `IT ALWAYS FIRED ${caliber.toUpperCase()}`;
  /** Two cartridges never become one by a single press. */
  const confirmAlways = () =>
    ask(
      dialogs,
      {
        title: `Never ${former}?`,
        message: `“${former}” and “${caliber}” are two cartridges. What you made for “${former}” counts as made for “${caliber}” then. In the wrong barrel, a load can burst the rifle.`,
        cancel: 'KEEP EDITING',
        confirm: always,
        isDestructive: true,
      },
      () => firedItAlways?.(),
    );
  const told = [
    `This rifle has ${made} for “${former}”. If it got another barrel or chamber since, that stays as it is.`,
    firedItAlways && `If it always fired “${caliber}”, that counts as made for it.`,
    areTwoNames && 'If both are right names of one cartridge, its published maxima hold as they are.',
  ];
  dialogs.show({
    title: 'Was this rifle changed?',
    message: told.filter(Boolean).join(' '),
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'IT WAS CHANGED', onPress: wasChanged },
      ...(areTwoNames ? [{ label: 'ONE CARTRIDGE BY TWO NAMES', onPress: areTwoNames }] : []),
      ...(firedItAlways
        ? [{ label: always, onPress: mayBeSameCartridge(former, caliber) ? firedItAlways : confirmAlways }]
        : []),
    ],
  });
}

/** Loads had this name before an earlier word on the two: that may have been a slip. */
const askForBarrel = (
  dialogs: Dialogs,
  { made, former, caliber }: InDoubt,
  answer: (areForThis: boolean) => void,
): void =>
  dialogs.show({
    title: 'For which barrel?',
    message: `Before you called its cartridge “${former}”, this rifle had ${made} for “${caliber}”. For which of the two barrels was that made?`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: `FOR ${former.toUpperCase()}`, onPress: () => answer(false) },
      { label: `FOR ${caliber.toUpperCase()}`, onPress: () => answer(true) },
    ],
  });
