import type { DocumentSettings, LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { velocityText } from '../../shared/units';
import { readTypedNumber } from '../../ui/form/typed-number';
import { inheritedRifleChambering } from '../chambering';
import type { RifleProfile } from '../record-types';
import { isSurelyFor } from '../renamed-cartridge';
import { knownCaliber } from '../repair/rifle';
import { saidToBeOne } from '../same-cartridge';
import type { LoadForm } from './load-form';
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

/** Whether the load was made for another cartridge than its rifle has by now. */
export function isOfFormerBarrel(form: Pick<LoadForm, 'rifleId' | 'cartridge'>, document: Rifles): boolean {
  const rifle = pinnedRifle(form, document);
  return (
    rifle !== undefined &&
    form.cartridge !== '' &&
    !isSurelyFor(rifle.caliber)(form) &&
    !saidToBeOne(rifle, form.cartridge, rifle.caliber)
  );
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

/** The same entries for a load of this rifle as it is now, without what was found out with another rifle or barrel. */
export function settleForRifle(
  { form, untouched, entered }: Entries,
  rifle: RifleProfile,
  ports: AskingPorts,
  goOnWith: (form: LoadForm) => void,
): void {
  const goOn = (velocity: string) => goOnWith(loadForRifle(form, rifle, velocity));
  // The stored load keeps what was measured for it.
  if (form.velocity === untouched.velocity && !entered.has('velocity')) goOn('');
  else settleVelocity(form, rifle, ports, goOn);
}

export function loadForRifle(form: LoadForm, { id, caliber }: RifleProfile, velocity: string): LoadForm {
  const { cartridge: _, ...catalogReferences } = form.catalogReferences;
  return {
    ...form,
    rifleId: id,
    cartridge: caliber,
    isForFormerBarrel: false,
    velocity,
    catalogReferences,
    unshown: { acceptedLoadProvenance: undefined, muzzleVelocityTemperatureC: undefined },
  };
}

/** Only the shooter knows with which of the two a velocity was measured. */
export function settleVelocity(
  { velocity, rifleId }: LoadForm,
  { id, name, caliber }: RifleProfile,
  { dialogs, settings }: AskingPorts,
  goOnWith: (velocity: string) => void,
): void {
  if (!velocity.trim()) {
    goOnWith('');
    return;
  }
  const [known, other] = id === rifleId ? [`its ${caliber} barrel`, 'barrel'] : [name, 'rifle'];
  dialogs.show({
    title: `Measured with ${known}?`,
    message: `This load has a muzzle velocity of ${velocityText(readTypedNumber(velocity) ?? 0, settings)}. Measured with another ${other}, it would give wrong clicks.`,
    dismissable: true,
    buttons: [
      { label: 'NO, LEAVE IT EMPTY', onPress: () => goOnWith('') },
      { label: 'YES, KEEP IT', onPress: () => goOnWith(velocity) },
    ],
  });
}

/** Asks for which barrel a new load is, and gives its entries as they follow from that. */
export function askForBarrel(
  entries: Entries,
  rifle: RifleProfile,
  ports: AskingPorts,
  goOnWith: (form: LoadForm) => void,
): void {
  const { form } = entries;
  ports.dialogs.show({
    title: 'For which cartridge?',
    message: `${rifle.name} has a barrel for ${rifle.caliber} now. What you are saving was begun as a load for ${form.cartridge}, which its former barrel had. In the wrong barrel, a load can burst the rifle.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      {
        label: `FOR ${rifle.caliber.toUpperCase()}`,
        onPress: () => settleForRifle(entries, rifle, ports, goOnWith),
      },
      { label: `FOR ${form.cartridge.toUpperCase()}`, onPress: () => goOnWith(forFormerBarrel(form)) },
    ],
  });
}
