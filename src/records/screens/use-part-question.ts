import { useEffect, useState } from 'react';
import { useEvent } from '../../ui/use-event';
import { withConfirmed } from '../called-right';
import type { RenamedInLoad } from '../forms/renamed-bullet';
import { withPartCalled } from '../parts/renamed-part';
import { askWhichIsMeant } from './new-record-ways';
import type { RecordScreenProps } from './record-screen';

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
  const [toSave, setToSave] = useState<{ way: Way } | null>(null);
  const saveOn = useEvent((way: Way) => {
    setToSave(null);
    save(way);
  });
  // What the record says by then has to be drawn first.
  useEffect(() => {
    if (toSave) saveOn(toSave.way);
  }, [toSave, saveOn]);

  return (part: RenamedInLoad | undefined, way: Way): boolean => {
    if (!part || (part.id === other?.id && part.name === other.name)) return false;
    const { id, name, keptAsOther } = part;
    askWhichIsMeant(dialogs, {
      ...part,
      cancel: 'KEEP EDITING',
      add() {
        documents.commit(withConfirmed(keptAsOther));
        setOther({ id, name });
        setToSave({ way });
      },
      change() {
        if (documents.commit(withPartCalled(id, name))) setToSave({ way });
      },
    });
    return true;
  };
}
