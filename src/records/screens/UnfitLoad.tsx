import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { misfitOfRifle } from '../active-pair';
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
  const misfit = misfitOfRifle({ rifles, loads }, rifleId);
  if (!misfit) return otherwise;
  return (
    <>
      <Text style={recordStyles.warning}>{`${misfit.title}. ${misfit.message}`}</Text>
      <Button
        label={misfit.toMend.kind === 'rifle' ? 'OPEN THE RIFLE' : 'OPEN THE LOAD'}
        onPress={() => {
          onLeave?.();
          open(misfit.toMend);
        }}
        variant="secondary"
      />
    </>
  );
}
