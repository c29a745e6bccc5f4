import type { DocumentSettings, LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { measuredVelocityText } from '../../shared/units';
import { listed } from '../../shared/words';
import { readTypedNumber } from '../../ui/form/typed-number';
import { inheritedRifleChambering } from '../cartridges/chambering';
import { isSurelyFor } from '../cartridges/renamed-cartridge';
import { isSameCartridge, saidToBeOne } from '../cartridges/same-cartridge';
import type { RifleProfile } from '../record-types';
import { knownCaliber } from '../repair/rifle';
import { type LoadForm, NOT_COUNTED } from './load-form';
import type { RecordDraft } from './record-form';

// A rifle may get a barrel for another cartridge. What was loaded for the former one stays that; for which of the two a new
// load is, only its owner knows.

type Rifles = Pick<LocalData, 'rifles'>;
type Entries = Pick<RecordDraft<LoadForm>, 'form' | 'untouched' | 'entered'>;

interface AskingPorts {
  dialogs: Pick<Dialogs, 'show'>;
  settings: DocumentSettings;
}

export function pinnedRifle(
  { rifleId }: Pick<LoadForm, 'rifleId'>,
  { rifles }: Rifles,
): RifleProfile | undefined {
  return rifles.find(({ id }) => id === rifleId);
}

/**
 * A new load under the name that its cartridge has by now, as stored ones get it when their rifle's is corrected. The rifle
 * may have a barrel since whose cartridge is called what the load's was called by mistake.
 */
export function calledAsCorrected(form: LoadForm, document: Rifles): LoadForm {
  const rifle = pinnedRifle(form, document);
  const answers = rifle?.cartridgeAnswers ?? [];
  const { answersKnown, cartridge } = form;
  if (!rifle || answersKnown === answers.length) return form;
  const since = answersKnown === NOT_COUNTED ? 0 : Math.max(answers.length - answersKnown, 0);
  const called = answers
    .slice(0, since)
    .reduceRight(
      (name, { names: [former, now], isSame }) => (isSame && isSameCartridge(name, former) ? now : name),
      cartridge,
    );
  return { ...form, cartridge: called, answersKnown: answers.length };
}

const isForAnother = ({ cartridge }: Pick<LoadForm, 'cartridge'>, rifle: RifleProfile): boolean =>
  cartridge !== '' &&
  !isSurelyFor(rifle.caliber)({ cartridge }) &&
  !saidToBeOne(rifle, cartridge, rifle.caliber);

/** Whether the load was made for another cartridge than its rifle has by now. */
export function isOfFormerBarrel(form: Pick<LoadForm, 'rifleId' | 'cartridge'>, document: Rifles): boolean {
  const rifle = pinnedRifle(form, document);
  return rifle !== undefined && isForAnother(form, rifle);
}

/** What the load is for. */
export function cartridgeOf(form: LoadForm, document: Rifles): string {
  const rifle = isOfFormerBarrel(form, document) ? undefined : pinnedRifle(form, document);
  return inheritedRifleChambering(rifle ?? form.cartridge);
}

/** Its rifle, where a new load could be for the former barrel as well as for the one by now, and nobody has said which. */
export function rifleInDoubt(form: LoadForm, document: Rifles): RifleProfile | undefined {
  const rifle = pinnedRifle(form, document);
  const isOpen = !form.isForFormerBarrel && isOfFormerBarrel(form, document);
  return rifle && isOpen && knownCaliber(rifle) !== null ? rifle : undefined;
}

export const forFormerBarrel = (form: LoadForm): LoadForm => ({ ...form, isForFormerBarrel: true });

const knownCartridge = ({ cartridge }: LoadForm): string | null => knownCaliber({ caliber: cartridge });
const cartridgeNamed = (form: LoadForm): string => knownCartridge(form) ?? 'another rifle';

/** A load that was begun before anybody knew its rifle's caliber fits that rifle, and maybe no other one. */
const mayNotFit = (form: LoadForm, rifle: RifleProfile): boolean =>
  isForAnother(form, rifle) || (form.rifleId !== rifle.id && knownCartridge(form) === null);

/** A value that holds only for the barrel or cartridge that it was found out with. */
interface OwnValue {
  key: 'charge' | 'velocity' | 'brass';
  told: string;
}

function ownValues(form: LoadForm, rifle: RifleProfile, settings: DocumentSettings): OwnValue[] {
  const velocity = measuredVelocityText(readTypedNumber(form.velocity) ?? 0, settings);
  const measured: OwnValue = { key: 'velocity', told: `a muzzle velocity of ${velocity}` };
  const powder = [form.charge.trim(), 'gr', form.powder.trim() && `of ${form.powder.trim()}`];
  const ofCartridge: OwnValue[] = [
    { key: 'charge', told: powder.filter(Boolean).join(' ') },
    measured,
    { key: 'brass', told: `brass “${form.brass.trim()}”` },
  ];
  return (mayNotFit(form, rifle) ? ofCartridge : [measured]).filter(({ key }) => form[key].trim() !== '');
}

/** What the stored load has stays with that; of what was entered, only its owner knows for what that is. */
const enteredValues = ({ form, untouched, entered }: Entries, values: readonly OwnValue[]): OwnValue[] =>
  values.filter(({ key }) => entered.has(key) || form[key] !== untouched[key]);

/** The same entries for a load of this rifle as it is now, without these. */
function loadForRifle(form: LoadForm, rifle: RifleProfile, without: readonly OwnValue[] = []): LoadForm {
  const { cartridge: _, ...catalogReferences } = form.catalogReferences;
  return {
    ...form,
    ...Object.fromEntries(without.map(({ key }) => [key, ''])),
    rifleId: rifle.id,
    cartridge: rifle.caliber,
    answersKnown: NOT_COUNTED,
    isForFormerBarrel: false,
    catalogReferences,
    unshown: { acceptedLoadProvenance: undefined, muzzleVelocityTemperatureC: undefined },
  };
}

/** The same where nothing of it was found out for this rifle: also its words don't pass for that. */
function loadLikeThat(form: LoadForm, rifle: RifleProfile, without: readonly OwnValue[]): LoadForm {
  const next = loadForRifle(form, rifle, without);
  if (!mayNotFit(form, rifle)) return next;
  const isNamedByCharge = form.charge.trim() !== '' && form.name.includes(form.charge.trim());
  const notesBegin = form.notes.trim() && `For ${cartridgeNamed(form)}:`;
  return {
    ...next,
    name: isNamedByCharge ? '' : form.name,
    notes: notesBegin && `${notesBegin} ${form.notes}`,
    notesBegin,
  };
}

/** Gives a load's entries to this rifle as it is now, once their owner has said whether they hold there. */
export function settleForRifle(
  entries: Entries,
  rifle: RifleProfile,
  ports: AskingPorts,
  goOnWith: (form: LoadForm) => void,
): void {
  const { form } = entries;
  const values = ownValues(form, rifle, ports.settings);
  const inDoubt = enteredValues(entries, values);
  const left = values.filter((value) => !inDoubt.includes(value));
  askWhetherTheyHold(form, rifle, inDoubt, ports.dialogs, (doTheyHold) =>
    goOnWith(doTheyHold ? loadForRifle(form, rifle, left) : loadLikeThat(form, rifle, values)),
  );
}

/** Gives the stored load itself to another rifle for its cartridge. */
export function giveToRifle(
  form: LoadForm,
  rifle: RifleProfile,
  { dialogs, settings }: AskingPorts,
  goOnWith: (form: LoadForm) => void,
): void {
  const values = ownValues(form, rifle, settings);
  askWhetherTheyHold(form, rifle, values, dialogs, (doTheyHold) =>
    goOnWith({ ...loadForRifle(form, rifle, doTheyHold ? [] : values), unshown: form.unshown }),
  );
}

/** Only the shooter knows with which rifle a value was found out. */
function askWhetherTheyHold(
  form: LoadForm,
  rifle: RifleProfile,
  values: readonly OwnValue[],
  dialogs: AskingPorts['dialogs'],
  goOnWith: (doTheyHold: boolean) => void,
): void {
  const hasCharge = values.some(({ key }) => key === 'charge');
  if (!hasCharge && !values.some(({ key }) => key === 'velocity')) {
    goOnWith(false);
    return;
  }
  const told = listed(values.map((value) => value.told));
  const caliber = knownCaliber(rifle);
  const [known, other] =
    rifle.id === form.rifleId ? [`its ${rifle.caliber} barrel`, 'barrel'] : [rifle.name, 'rifle'];
  dialogs.show({
    ...(hasCharge
      ? {
          title: `Worked up for ${caliber ?? rifle.name}?`,
          message: `You entered ${told} in a load for ${cartridgeNamed(form)}. ${caliber ? `${rifle.name} has ${caliber}` : `Nobody has said what ${rifle.name} has`}: a charge for another cartridge can burst it.`,
        }
      : {
          title: `Measured with ${known}?`,
          message: `This load has ${told}. Measured with another ${other}, it would give wrong clicks.`,
        }),
    dismissable: true,
    buttons: [
      { label: `NO, LEAVE ${values.length > 1 ? 'THEM' : 'IT'} EMPTY`, onPress: () => goOnWith(false) },
      { label: `YES, KEEP ${values.length > 1 ? 'THEM' : 'IT'}`, onPress: () => goOnWith(true) },
    ],
  });
}

/**
 * Asks for which barrel a new load is, and gives its entries as they follow from that, with the first that has to be
 * entered anew.
 */
export function askForBarrel(
  entries: Entries,
  rifle: RifleProfile,
  ports: AskingPorts,
  goOnWith: (form: LoadForm, toEnter?: keyof LoadForm) => void,
): void {
  const { form } = entries;
  const inDoubt = enteredValues(entries, ownValues(form, rifle, ports.settings));
  const forRifle = () =>
    settleForRifle(entries, rifle, ports, (next) =>
      goOnWith(next, inDoubt.find(({ key }) => next[key] === '')?.key),
    );
  ports.dialogs.show({
    title: 'For which cartridge?',
    message: `You began this load for ${form.cartridge}, and ${rifle.name} has ${rifle.caliber} by now. In the wrong barrel, a load can burst the rifle.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: `FOR ${rifle.caliber.toUpperCase()}`, onPress: forRifle },
      { label: `FOR ${form.cartridge.toUpperCase()}`, onPress: () => goOnWith(forFormerBarrel(form)) },
    ],
  });
}
