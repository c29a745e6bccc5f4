import { useState } from 'react';
import { withConfirmed } from '../called-right';
import type { RenamedInLoad } from '../forms/renamed-bullet';
import { withPartCalled } from '../parts/renamed-part';
import { askWhichIsMeant } from './new-record-ways';
import type { RecordScreenProps } from './record-screen';
import { useAfterDrawing } from './use-after-drawing';

/**
 * Asks once whether a part only got another name in a record, before a save judges what stands beside it. The save goes on with the
 * answer; false where there is nothing to ask.
 */
export function usePartQuestion<Way>(
  {
    dialogs,
    documents,
  }: Pick<RecordScreenProps, 'dialogs'> & { documents: Pick<RecordScreenProps['documents'], 'commit'> },
  save: (way: Way) => void,
) {
  /** The name that is another part's than this one, as the owner has said. In the next record, it may be this one's. */
  const [other, setOther] = useState<Pick<RenamedInLoad, 'id' | 'name'>>();
  const saveOn = useAfterDrawing(save);

  return (part: RenamedInLoad | undefined, way: Way): boolean => {
    if (!part || (part.id === other?.id && part.name === other.name)) return false;
    const { id, name, keptAsOther } = part;
    askWhichIsMeant(dialogs, {
      ...part,
      cancel: 'KEEP EDITING',
      add() {
        documents.commit(withConfirmed(keptAsOther));
        setOther({ id, name });
        saveOn(way);
      },
      change() {
        if (documents.commit(withPartCalled(id, name))) saveOn(way);
      },
    });
    return true;
  };
}
