import { useMemo } from 'react';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { comparisonOf, knownCharge, maximumNotice } from '../../records/known-charge';
import { firingContext } from '../firing-context';
import { CautionLine } from './CautionLine';

/** Says in one line that the load in use is not to be fired; what its card says of it stands behind that. */
export function ChargeCaution({ onStrong = false }: { /** For a dark card. */ onStrong?: boolean }) {
  const { platform } = useCore();
  const { open } = useSubject(createFormRequests);
  const load = useDocument((document) => firingContext(document).activeLoad);
  const published = useDocument((document) => document.publishedCharges);
  const [ofCharge, ofWords, toCompare] = useMemo(() => {
    if (!load) return [];
    const known = knownCharge(load, published);
    const notices = [[], [load.name, load.notes]].map((words) =>
      maximumNotice(load.powderChargeGrains, known, words),
    );
    return [...notices, comparisonOf(load, published)?.message];
  }, [load, published]);
  const message = ofCharge || ofWords || toCompare;
  if (!load || !message) return null;
  const check = () =>
    platform.dialogs.show({
      title: load.name,
      message,
      dismissable: true,
      buttons: [
        { label: 'LATER', look: 'cancel' },
        { label: 'OPEN THE LOAD', onPress: () => open({ kind: 'load', id: load.id }) },
      ],
    });
  const text = ofCharge
    ? 'Charge above the published maximum.'
    : ofWords
      ? 'Its name or notes tell of a charge above the published maximum.'
      : 'Compare its charge with what is published for a similar powder.';
  return <CautionLine onPress={check} onStrong={onStrong} text={text} />;
}
