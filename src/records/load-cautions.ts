import type { LocalData } from '../document/local-data';
import { remembered, rememberedBeside } from '../shared/remembered';
import { textOf } from '../shared/stored-values';
import { maximumNotice } from './charges/charge-doubts';
import {
  askedAtLoad,
  comparisonOf,
  isWrittenKnowingly,
  knownOfStored,
  loadNotice,
  notedAtLoad,
  slipAtLoad,
} from './charges/load-notices';
import type { WordsNotice } from './charges/words';
import { bulletMisfit, valuesOfLoad } from './plausible/plausible-load';
import { recallsOf } from './recalls';
import type { LoadProfile } from './record-types';

/** What speaks against firing a load as it is. Every page that names the load, prints it or shoots with it has it from here. */
export interface LoadCaution {
  /** In a line, where the load is in use. */
  line: string;
  /** Before its name on a sheet that is shot at. */
  onPaper: string;
  /** As the load's card says it. */
  message: string;
  /** In a few words, for whoever only hears the clicks. */
  aloud: { doubt: 'load' | 'charge above maximum' | 'box above maximum' };
  /** It concerns only who loads by its words. */
  isForLoading?: boolean;
}

type Held = Pick<LocalData, 'publishedCharges'> &
  Partial<Pick<LocalData, 'confirmedChanges' | 'components' | 'formerRecords' | 'reloadBatches'>>;

const caution = (line: string, onPaper: string, message = ''): LoadCaution => ({
  line,
  onPaper,
  message,
  aloud: { doubt: 'load' },
});

/** What stands at a load whose bullet its barrel can't take, whoever said that it is right. */
const misfitOf = remembered((load: LoadProfile): LoadCaution[] => {
  const wrong = bulletMisfit(textOf(load.bullet), valuesOfLoad({ ...load }));
  return wrong
    ? [
        caution(
          'Its bullet does not fit this barrel.',
          'BULLET DOES NOT FIT',
          `${wrong} Do not load or fire it.`,
        ),
      ]
    : [];
});

const COMPARE = 'COMPARE ITS CHARGE FIRST';

/** What speaks against its charge, the gravest first. */
export const chargeCautions = rememberedBeside<Held, LoadProfile, LoadCaution[]>(
  ['publishedCharges', 'confirmedChanges'],
  (document, load) => {
    const { publishedCharges } = document;
    const known = knownOfStored(load, publishedCharges);
    const isLoadedAbove = maximumNotice(load.powderChargeGrains, known) !== '';
    const above: LoadCaution = {
      ...caution(
        isLoadedAbove
          ? 'Charge above the published maximum.'
          : 'Its name or notes tell of a charge above the published maximum.',
        'ABOVE PUBLISHED MAXIMUM',
        loadNotice(load, publishedCharges),
      ),
      aloud: { doubt: isLoadedAbove ? 'charge above maximum' : 'load' },
      isForLoading: !isLoadedAbove && isWrittenKnowingly(load, publishedCharges),
    };
    const isToCompare = !above.message || above.isForLoading || known.similar?.inDoubt;
    return [
      above,
      ...notedAtLoad(load, document).map(({ message }) =>
        caution('Its name or notes may mean more powder, or another one.', COMPARE, message),
      ),
      ...slipAtLoad(load, document).map(({ message }) =>
        caution('Its powder charge looks like a slip.', COMPARE, message),
      ),
      ...(isToCompare
        ? [
            caution(
              'Compare its charge with what is published.',
              COMPARE,
              comparisonOf(load, publishedCharges)?.message,
            ),
          ]
        : []),
    ].filter(({ message }) => message);
  },
);

const recallCautionsOf = (load: LoadProfile, document: Held): LoadCaution[] =>
  recallsOf(load, document).map(({ message }) =>
    caution('A recall is noted that may concern it.', 'RECALL NOTED', message),
  );

export const loadCautions = (load: LoadProfile, document: Held): LoadCaution[] => [
  ...misfitOf(load),
  ...chargeCautions(document, load),
  // A saved load mustn't have all others judged again because it has brought a part along.
  ...recallCautionsOf(load, document),
];

/** What its owner can answer of them, wherever they are told. The same question may come of what is published, and of what was noted. */
export function askedOfLoad(load: LoadProfile, document: Held): WordsNotice[] {
  const comparison = comparisonOf(load, document.publishedCharges);
  return [
    ...askedAtLoad(load, document),
    ...(comparison?.answers ? [{ ...comparison, words: load.powder }] : []),
    ...recallsOf(load, document),
  ];
}

/** The same for whoever fires its rounds. */
export const firingCautions = (load: LoadProfile, document: Held): LoadCaution[] =>
  loadCautions(load, document).filter(({ isForLoading }) => !isForLoading);

/** The same of rounds that have another charge than their load. */
export const cautionsBesideCharge = (load: LoadProfile, document: Held): LoadCaution[] => [
  ...misfitOf(load),
  ...recallCautionsOf(load, document),
];
