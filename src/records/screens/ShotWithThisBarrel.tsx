import { useCore } from '../../core/core-context';
import type { DocumentChange } from '../../document/document-store';
import { Button } from '../../ui/Button';

/** Stands beside whatever counts for a former barrel: the one of now may have been entered late. */
export function ShotWithThisBarrel({ said }: { said: DocumentChange | null | undefined }) {
  const { documents } = useCore();
  return (
    said && (
      <Button label="SHOT WITH THE BARREL OF NOW" onPress={() => documents.update(said)} variant="ghost" />
    )
  );
}
