import { Text } from 'react-native';
import { Button } from '../../ui/Button';
import {
  forFormerBarrel,
  isOfFormerBarrel,
  pinnedRifle,
  rifleInDoubt,
  settleForRifle,
} from '../forms/barrel-of-load';
import type { LoadForm } from '../forms/load-form';
import { knownCaliber } from '../repair/rifle';
import type { RecordScreenProps } from './record-screen';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface CartridgeOfLoadProps extends Pick<RecordScreenProps, 'dialogs' | 'document'> {
  recordForm: RecordForm<LoadForm>;
}

/** Says that a load is for another cartridge than its rifle has, and lets the owner say otherwise. */
export function CartridgeOfLoad({ recordForm, dialogs, document }: CartridgeOfLoadProps) {
  const { draft, change, take } = recordForm;
  const { form, isStored } = draft;
  const rifle = pinnedRifle(form, document);
  const caliber = rifle && knownCaliber(rifle);
  if (!caliber || !isOfFormerBarrel(form, document)) return null;
  const isOpen = !isStored && rifleInDoubt(form, document) !== undefined;
  const [began, goesOn] = isStored
    ? ['This load was made', 'It stays as it is, and can’t be used with this rifle.']
    : isOpen
      ? ['You began this load', 'Which of them is it for?']
      : ['This new load is', 'It can’t be used before that barrel is back.'];
  const status = 'Load chambering corrected to match the selected rifle.';

  function correct(owner: typeof rifle & object) {
    if (isStored) take({ form: { ...form, cartridge: owner.caliber }, status });
    else
      settleForRifle(draft, owner, { dialogs, settings: document.settings }, (next) =>
        take({ form: next, status }),
      );
  }

  return (
    <>
      <Text aria-live="polite" style={recordStyles.warning}>
        {began} for {form.cartridge}, and {rifle.name} has {caliber} by now. {goesOn}
      </Text>
      <Button
        label={`${isStored ? 'IT IS MADE FOR' : 'IT IS FOR'} ${caliber.toUpperCase()}`}
        onPress={() => correct(rifle)}
        variant="secondary"
      />
      {isOpen && (
        <Button
          label={`IT IS FOR ${form.cartridge.toUpperCase()}`}
          onPress={() => change(forFormerBarrel(form))}
          variant="secondary"
        />
      )}
    </>
  );
}
