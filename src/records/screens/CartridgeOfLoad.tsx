import { Text } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { Button } from '../../ui/Button';
import type { LoadForm } from '../forms/load-form';
import { isOfFormerBarrel, pinnedRifle } from '../forms/load-saving';
import { knownCaliber } from '../repair/rifle';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface CartridgeOfLoadProps {
  recordForm: RecordForm<LoadForm>;
  document: LocalData;
}

/** Says that a load was made for another cartridge than its rifle has, and lets the owner say otherwise. */
export function CartridgeOfLoad({ recordForm: { draft, take }, document }: CartridgeOfLoadProps) {
  const { form, isStored } = draft;
  const rifle = pinnedRifle(form, document);
  const caliber = rifle && knownCaliber(rifle);
  if (!caliber || !isOfFormerBarrel(form, document)) return null;
  return (
    <>
      <Text aria-live="polite" style={recordStyles.warning}>
        {isStored ? 'This load was made' : 'You began this load'} for {form.cartridge}, and {rifle.name} has{' '}
        {caliber} by now. It stays as it is, and can’t be used with this rifle.
      </Text>
      <Button
        label={`IT IS MADE FOR ${caliber.toUpperCase()}`}
        onPress={() =>
          take({
            form: { ...form, cartridge: caliber },
            status: 'Load chambering corrected to match the selected rifle.',
          })
        }
        variant="secondary"
      />
    </>
  );
}
