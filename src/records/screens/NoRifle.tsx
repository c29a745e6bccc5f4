import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { withRifle } from '../active-pair';
import { putAwayFromUse } from '../put-away';
import { RifleChoice } from './RifleChoice';
import type { RecordScreenProps } from './record-screen';

interface NoRifleProps extends Pick<RecordScreenProps, 'document' | 'documents' | 'openForm'> {
  /** None where the form beneath offers the way back already. */
  restore?: RecordScreenProps['restore'];
}

/** Stands in place of the loads while no rifle is in use, with every way to have one. */
export function NoRifle({ document, documents, openForm, restore }: NoRifleProps) {
  const lost = putAwayFromUse(document);
  return (
    <>
      <Empty
        text={[lost?.text, 'Create or select a rifle before adding a load profile.']
          .filter(Boolean)
          .join(' ')}
      />
      <RifleChoice document={document} documents={documents} />
      {lost?.restore && restore && (
        <Button
          label={lost.restore}
          onPress={() => {
            restore(lost);
            documents.update((current) => withRifle(current, lost.id));
          }}
          variant="secondary"
        />
      )}
      <Button label="CREATE RIFLE PROFILE" onPress={() => openForm({ kind: 'rifle' })} variant="secondary" />
    </>
  );
}
