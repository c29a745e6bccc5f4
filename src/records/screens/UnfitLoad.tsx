import { Fragment, type ReactNode } from 'react';
import { Text } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { misfitsOfRifle } from '../active-pair';
import { createFormRequests } from '../form-requests';
import { recordStyles } from './styles';

interface UnfitLoadProps {
  rifleId: string;
  /** The page in front gives way to the form. */
  onLeave?: () => void;
  /** What there is to say of a rifle without any load. */
  otherwise?: ReactNode;
}

/** Why none of a rifle's loads can be chosen, though it has some, with the way to where that is mended. */
export function UnfitLoad({ rifleId, onLeave, otherwise }: UnfitLoadProps) {
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const { open } = useSubject(createFormRequests);
  const misfits = misfitsOfRifle({ rifles, loads }, rifleId);
  if (misfits.length === 0) return otherwise;
  return (
    <FewAtFirst few={3} items={misfits}>
      {({ title, message, toMend }) => (
        <Fragment key={toMend.id}>
          <Text style={recordStyles.warning}>{`${title}. ${message}`}</Text>
          <Button
            label={toMend.kind === 'rifle' ? 'OPEN THE RIFLE' : 'OPEN THE LOAD'}
            onPress={() => {
              onLeave?.();
              open(toMend);
            }}
            variant="secondary"
          />
        </Fragment>
      )}
    </FewAtFirst>
  );
}
