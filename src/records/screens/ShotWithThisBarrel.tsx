import { ask } from '../../core/asking';
import { useCore } from '../../core/core-context';
import type { DocumentChange } from '../../document/document-store';
import { Button } from '../../ui/Button';
import { barrelSinceQuestion } from '../rifle/said-since';

/** Stands beside whatever counts for a former barrel: the one of now may have been entered late. */
export function ShotWithThisBarrel({ said }: { said: DocumentChange | null | undefined }) {
  const { documents, platform } = useCore();
  return (
    said && (
      <Button
        label="SHOT WITH THE BARREL OF NOW"
        onPress={() =>
          ask(platform.dialogs, barrelSinceQuestion(documents.latest(), said), () => documents.update(said))
        }
        variant="ghost"
      />
    )
  );
}
