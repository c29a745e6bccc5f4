import { useMemo } from 'react';
import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { maximumNotice, pressureNotice } from '../../records/charges/charge-doubts';
import {
  comparisonOf,
  isWrittenKnowingly,
  knownOfStored,
  loadWordsNotice,
  namedAtLoad,
  notedBelowLoad,
} from '../../records/charges/load-notices';
import { createFormRequests } from '../../records/form-requests';
import { misfitNotice } from '../../records/record-words';
import { createRetoldVelocities, retoldText } from '../../records/retold-velocities';
import { withChosenUnits } from '../../shared/units';
import { firingContext } from '../firing-context';
import { CautionLine } from './CautionLine';

/** In one line, and what the load's card says of it; empty where there is nothing to say. */
type Caution = [text: string, message: string];

/** Says in one line that the load in use is not to be fired; what its card says of it stands behind that. */
export function ChargeCaution({ onStrong = false }: { /** For a dark card. */ onStrong?: boolean }) {
  const { platform } = useCore();
  const { open } = useSubject(createFormRequests);
  const load = useDocument((document) => firingContext(document).activeLoad);
  const published = useDocument((document) => document.publishedCharges);
  const rifles = useDocument((document) => document.rifles);
  const confirmedChanges = useDocument((document) => document.confirmedChanges);
  const notedMaxima = useDocument((document) => document.notedMaxima);
  const settings = useDocument((document) => document.settings);
  const retold = useStore(useSubject(createRetoldVelocities), ({ byLoad }) => byLoad.get(load?.id ?? ''));
  const cautions = useMemo((): Caution[] => {
    if (!load) return [];
    const known = knownOfStored(load, published);
    const document = { publishedCharges: published, rifles, confirmedChanges, notedMaxima };
    return [
      ['Its bullet does not fit this barrel.', misfitNotice(load)],
      ['Charge above the published maximum.', maximumNotice(load.powderChargeGrains, known)],
      [
        'Its name or notes tell of a charge above the published maximum.',
        isWrittenKnowingly(load, published, rifles) ? '' : loadWordsNotice(load, published, rifles),
      ],
      ['Its name or notes name another powder or bullet.', namedAtLoad(load, document)[0]?.message ?? ''],
      ['You have noted a lower maximum for this powder.', notedBelowLoad(load, document)[0]?.message ?? ''],
      [
        'You have noted pressure signs at this charge or less.',
        pressureNotice(load.powderChargeGrains, known),
      ],
      ['Compare its charge with what is published.', comparisonOf(load, published)?.message ?? ''],
      [
        'The shots behind its velocity say something else by now.',
        retold === undefined ? '' : withChosenUnits(retoldText(load, retold), settings),
      ],
    ];
  }, [load, published, rifles, confirmedChanges, notedMaxima, retold, settings]);
  const [text, message] = cautions.find(([, told]) => told) ?? [];
  if (!load || !text) return null;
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
  return <CautionLine onPress={check} onStrong={onStrong} text={text} />;
}
