import { Text } from 'react-native';
import { lifecycleOf } from '../../document/items/lifecycle';
import { Button } from '../../ui/Button';
import { activeRifle } from '../active-pair';
import type { LoadForm } from '../forms/load-form';
import { loadSaving, pinnedRifle } from '../forms/load-saving';
import { nameOfForm, PUT_AWAY, seenFrom } from '../forms/record-form';
import type { RecordScreenProps } from './record-screen';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface RifleOfLoadProps extends Pick<RecordScreenProps, 'document' | 'restore'> {
  recordForm: RecordForm<LoadForm>;
}

/** Says which rifle the load is for where solutions use another one or none, with the ways on. */
export function RifleOfLoad({ recordForm, document, restore }: RifleOfLoadProps) {
  const { draft, goOn, startFor, cancel } = recordForm;
  const { rifleId } = draft.form;
  const inUse = activeRifle(document);
  if (rifleId === inUse?.id) return null;
  const pinned = pinnedRifle(draft.form, document);
  const name = pinned?.name ?? 'unavailable rifle';
  const load = nameOfForm(draft.form, loadSaving);
  const place = pinned && PUT_AWAY[lifecycleOf(pinned).state];
  const isOpen = activeRifle(seenFrom(draft, loadSaving, document))?.id === rifleId;

  function whose() {
    if (!inUse) {
      const owner = pinned?.name ?? 'a rifle that was deleted for good';
      return isOpen ? '' : `${load ? `“${load}”` : 'The load that you began'} is for ${owner}.`;
    }
    return isOpen
      ? `This load is for ${name}. Solutions go on with ${inUse.name} until you save it.`
      : `Retained draft: ${name}. Re-select it before saving; these values will not be applied to ${inUse.name}.`;
  }
  const notice = [whose(), place && `${name} is ${place}.`].filter(Boolean).join(' ');
  return (
    <>
      {notice !== '' && (
        <Text aria-live="polite" style={recordStyles.warning}>
          {notice}
        </Text>
      )}
      {pinned && !isOpen && (
        <Button
          label={`${place ? 'RESTORE' : 'GO ON FOR'} ${name.toUpperCase()}`}
          onPress={() => {
            if (place) restore({ kind: 'rifle', id: rifleId });
            goOn();
          }}
          variant="secondary"
        />
      )}
      {!inUse && !isOpen && (
        // The form with its CANCEL isn't there.
        <Button compact label="DISCARD YOUR ENTRIES" onPress={cancel} variant="ghost" />
      )}
      {inUse && (
        <Button
          compact={isOpen}
          label={`NEW LOAD FOR ${inUse.name.toUpperCase()}`}
          onPress={() => startFor(inUse.id)}
          variant={isOpen ? 'ghost' : 'secondary'}
        />
      )}
    </>
  );
}
