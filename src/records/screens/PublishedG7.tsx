/*
 * Shows what publishedG7Choice finds for the load form: a row of velocity bands where there are
 * choices, and a hint beneath. Without an offer nothing is drawn, while an offer without choices
 * still shows its hint, as a warning if it is open. Choosing a band sends a whole new form through
 * onChange.
 */
import { Text } from 'react-native';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { textStyles } from '../../ui/styles/text';
import type { LoadForm } from '../forms/load-form';
import { choosePublishedG7, publishedG7Choice } from '../forms/load-g7';
import { recordStyles } from './styles';

interface PublishedG7Props {
  form: LoadForm;
  onChange: (form: LoadForm) => void;
  velocityUnit: string;
}

/** What the chosen projectile publishes, and the choice among it. */
export function PublishedG7({ form, onChange, velocityUnit }: PublishedG7Props) {
  const offer = publishedG7Choice(form, velocityUnit);
  if (!offer) return null;
  return (
    <>
      {offer.choices.length > 0 && (
        <ChoiceRow
          choices={offer.choices}
          label="Published G7 velocity band"
          onChange={(factKey) => onChange(choosePublishedG7(form, factKey))}
          value={offer.selectedKey}
        />
      )}
      <Text style={offer.isOpen ? recordStyles.warning : textStyles.smallMuted}>{offer.hint}</Text>
    </>
  );
}
