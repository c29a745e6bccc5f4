/*
 * Lists the visible rifles and puts the chosen one into use through withRifle. Rifles that were
 * put away are left out before nameAmong compares names, so they don't count there either. The
 * update works on the document current at that moment, not on the one drawn.
 */
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { withRifle } from '../active-pair';
import { nameAmong } from '../names/name-among';
import type { RecordScreenProps } from './record-screen';

interface RifleChoiceProps {
  document: Pick<RecordScreenProps['document'], 'rifles' | 'settings'>;
  documents: Pick<RecordScreenProps['documents'], 'update'>;
  chosenId?: string;
}

/** The rifles that can be put into use; nothing where there is none. */
export function RifleChoice({ document, documents, chosenId = '' }: RifleChoiceProps) {
  const rifles = document.rifles.filter(isPersonalItemVisible);
  if (rifles.length === 0) return null;
  return (
    <ChoiceRow
      choices={rifles.map((rifle) => ({
        value: rifle.id,
        label: nameAmong('rifle', rifle, { rifles, settings: document.settings }),
      }))}
      label="Rifle"
      onChange={(rifleId) => documents.update((current) => withRifle(current, rifleId))}
      value={chosenId}
    />
  );
}
