import { ask } from '../core/asking';
import type { DocumentChange } from '../document/document-store';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import type { DialogButton, Dialogs } from '../platform/dialogs';
import { counted } from '../shared/words';
import { mayBeSameCartridge } from './case-capacities';
import { formerBarrelDoubt } from './former-values';
import { bulletMisfit } from './plausible-load';
import type { CartridgeAnswer, LoadProfile, RifleProfile } from './record-types';
import {
  type IsMeant,
  isNamedBy,
  isSurelyFor,
  type Renamed,
  SAME_OR_OTHER,
  takeAlong,
  withCartridgeAnswer,
  withoutAnswer,
} from './renamed-cartridge';
import { answerAbout, isSameCartridge } from './same-cartridge';

// A rifle's cartridge gets another name: whether it is another cartridge, and what its loads are for then, only the owner knows.

type Made = Pick<LoadProfile, 'rifleId' | 'cartridge'>;
type Said = Pick<CartridgeAnswer, 'isSame' | 'isCorrection'>;

/** What hangs on the answer. */
interface InDoubt {
  former: string;
  caliber: string;
  /** As the owner sees them: not those in the archive or Trash. */
  loads: LoadProfile[];
  arePlans: boolean;
}

type Save = (settled: DocumentChange) => void;

/** Before a rifle is saved: goes on with what becomes of its loads and plans. */
export const settleLoads = (
  dialogs: Dialogs,
  document: LocalData,
  rifle: Renamed & Pick<RifleProfile, 'barrelLengthMm'>,
  save: Save,
): void =>
  settleNames(dialogs, document, rifle, (settled) => {
    const message = velocityDoubt(document, settled, rifle);
    if (!message) save(settled);
    else
      ask(
        dialogs,
        { title: 'Another barrel length?', message, cancel: 'KEEP EDITING', confirm: 'IT IS RIGHT' },
        () => save(settled),
      );
  });

/** Loads that go on under another name, with velocities of another length of barrel. */
function velocityDoubt(
  document: LocalData,
  settled: DocumentChange,
  { id, caliber, barrelLengthMm }: Parameters<typeof settleLoads>[2],
): string | undefined {
  const stored = document.rifles.find((rifle) => rifle.id === id);
  if (!stored || isSameCartridge(stored.caliber, caliber)) return undefined;
  const after = settled(document).loads;
  const goingOn = document.loads.filter((_, i) => isSameCartridge(after[i]?.cartridge, caliber));
  return formerBarrelDoubt({ caliber: stored.caliber, barrelLengthMm }, stored, goingOn)?.message;
}

function settleNames(
  dialogs: Dialogs,
  document: LocalData,
  { id, caliber: typed }: Renamed,
  save: Save,
): void {
  const rifle = { id, caliber: typed.trim() };
  const { caliber } = rifle;
  const stored = document.rifles.find((each) => each.id === id);
  const former = stored?.caliber ?? '';
  const isSure = isSurelyFor(caliber);
  const isOfFormer: IsMeant = ({ cartridge }) => isSameCartridge(cartridge, former);
  const isInDoubt = (made: Made) => made.rifleId === id && isOfFormer(made) && !isSure(made);
  const doubt: InDoubt = {
    former,
    caliber,
    loads: document.loads.filter((load) => isInDoubt(load) && isPersonalItemVisible(load)),
    arePlans: document.publishedCharges.some(isInDoubt),
  };
  const said = stored && !isSure({ cartridge: former }) ? answerAbout(stored, former, caliber) : undefined;

  const settle = (answer: Said) =>
    save((current) => {
      const renamed = answer.isSame ? current.loads.filter(isInDoubt).map((load) => load.id) : [];
      const isMeant: IsMeant = (load) => isSure(load) || (answer.isSame && isOfFormer(load));
      return withCartridgeAnswer(id, { names: [former, caliber], ...answer, renamed })(
        takeAlong(rifle, isMeant)(current),
      );
    });

  if (doubt.loads.length === 0 && !doubt.arePlans) {
    // What nobody sees stays what it was made for, and an earlier word on the two names was said of another barrel.
    if (said?.isSame) settle({ isSame: false });
    else save(takeAlong(rifle, isSure));
    return;
  }
  const back = said?.isSame && isSameCartridge(said.names[0], caliber) ? said : undefined;
  const goingBack = back ? doubt.loads.filter(isNamedBy(back)) : [];
  if (!back || goingBack.length === 0 || !canBeFor(caliber, goingBack)) {
    askForCartridge(dialogs, doubt, settle);
    return;
  }
  const takeBack = withoutAnswer(id, back);
  askWhetherBack(dialogs, { ...doubt, loads: goingBack }, (isBack) => {
    if (!isBack) settle({ isSame: false });
    else
      settleNames(dialogs, takeBack(document), rifle, (settled) =>
        save((current) => settled(takeBack(current))),
      );
  });
}

const show = (dialogs: Dialogs, title: string, message: string, ...ways: DialogButton[]): void =>
  dialogs.show({ title, message, buttons: [{ label: 'KEEP EDITING', look: 'cancel' }, ...ways] });

/** The rifle has its former cartridge again: loads that got another name meanwhile may have been for that one all the time. */
const askWhetherBack = (
  dialogs: Dialogs,
  { former, caliber, loads }: InDoubt,
  answer: (isBack: boolean) => void,
): void =>
  show(
    dialogs,
    'Back to the former cartridge?',
    `Before it had “${former}”, this rifle had ${counted(loads.length, 'load')} for “${caliber}”. For which of the two was that made?`,
    { label: `FOR ${former.toUpperCase()}`, onPress: () => answer(false) },
    { label: `FOR ${caliber.toUpperCase()}`, onPress: () => answer(true) },
  );

function askForCartridge(dialogs: Dialogs, doubt: InDoubt, answer: (said: Said) => void): void {
  const { former, caliber, loads, arePlans } = doubt;
  const made = [loads.length > 0 && counted(loads.length, 'load'), arePlans && 'development plans'];
  const has = `This rifle has ${made.filter(Boolean).join(' and ')} for “${former}”`;
  const other = { label: SAME_OR_OTHER.other, onPress: () => answer({ isSame: false }) };
  if (mayBeSameCartridge(former, caliber)) {
    const same = { label: SAME_OR_OTHER.same, onPress: () => answer({ isSame: true }) };
    const question = `Is “${caliber}” another name for that, or has the rifle another barrel now?`;
    show(dialogs, 'The same cartridge?', `${has}. ${question}`, other, same);
    return;
  }
  const slip = {
    label: `${former.toUpperCase()} WAS A SLIP`,
    onPress: () => askWhetherSlip(dialogs, doubt, () => answer({ isSame: true, isCorrection: true })),
  };
  show(
    dialogs,
    'Another barrel?',
    `${has}, and “${caliber}” is another cartridge. What was made for the former barrel stays as it is.`,
    other,
    ...(canBeFor(caliber, loads) ? [slip] : []),
  );
}

/** A bullet of another diameter shows what a load was made for. */
const canBeFor = (cartridge: string, loads: readonly LoadProfile[]): boolean =>
  loads.every(
    ({ bullet, bulletDiameterInches: diameterInches = 0 }) =>
      !bulletMisfit(bullet, { cartridge, diameterInches }),
  );

/** Two cartridges never become one by a single press. */
const askWhetherSlip = (dialogs: Dialogs, { former, caliber }: InDoubt, correct: () => void): void =>
  show(
    dialogs,
    `Never had ${former}?`,
    `What was made for “${former}” counts as made for “${caliber}” then. In the wrong barrel, a load can burst the rifle.`,
    { label: `IT WAS ALWAYS ${caliber.toUpperCase()}`, look: 'destructive', onPress: correct },
  );
