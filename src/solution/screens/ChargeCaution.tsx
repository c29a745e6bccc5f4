import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { cautionsInUse } from '../../records/load-cautions';
import { firingContext } from '../firing-context';
import { CautionLine, type CautionLineProps } from './CautionLine';

/** Says in one line that the load in use is not to be fired; what its card says of it stands behind that. */
export function ChargeCaution(look: Pick<CautionLineProps, 'onStrong' | 'style'>) {
  const { platform, documents } = useCore();
  const { open } = useSubject(createFormRequests);
  // What batches tell is told once they are read.
  useStore(documents, ({ isRead }) => isRead);
  const line = useDocument((document) => cautionsInUse(document)[0]?.line);
  if (!line) return null;
  const check = () => {
    const document = documents.latest();
    const { activeLoad: load } = firingContext(document);
    if (!load) return;
    platform.dialogs.show({
      title: load.name,
      message: cautionsInUse(document)
        .map(({ message }) => message)
        .join('\n\n'),
      dismissable: true,
      buttons: [
        { label: 'LATER', look: 'cancel' },
        { label: 'OPEN THE LOAD', onPress: () => open({ kind: 'load', id: load.id }) },
      ],
    });
  };
  return <CautionLine onPress={check} text={line} {...look} />;
}
