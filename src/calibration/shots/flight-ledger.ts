import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { withRoundsAsKnown } from '../ledger/rounds-then';
import { isMistake } from '../ledger/standing-shots';
import { type EnteredTwice, enteredTwice } from './entered-twice';
import { toldLedger } from './put-away';
import { withoutOpenScopes } from './scope/open-scope';
import { withScopesAsKnown } from './scope/scope-then';
import { isTurretTest, turretTests } from './turret-tests';

type Results = Pick<LocalData, 'calibration' | 'dopeRecords' | 'targetPhotoWorkspace' | 'confirmedChanges'>;
type Known = Pick<LocalData, 'calibration' | 'rifles' | 'zeroings' | 'firedBoxes'>;
export type Shots = Results & Known;

const READ_BY_SHOTS: Readonly<Record<keyof Shots, true>> = {
  calibration: true,
  dopeRecords: true,
  targetPhotoWorkspace: true,
  confirmedChanges: true,
  rifles: true,
  zeroings: true,
  firedBoxes: true,
};

/** The parts of a document by which its shots are read. */
export const OF_SHOTS = Object.keys(READ_BY_SHOTS) as readonly (keyof Shots)[];

/** The shots with what is known by now of the scope and the rounds that each was fired with. */
export const asKnownNow = (document: Known, ledger: CalibrationLedger): CalibrationLedger =>
  withScopesAsKnown(document, withRoundsAsKnown(document, ledger));

/**
 * What the shots tell of how a load flies, by what is known of their scopes and rounds now: those that tried the turret tell nothing of that, nor
 * do those of which only their owner knows with which scope they were fired.
 */
export const flightLedger = (document: Shots): CalibrationLedger =>
  asKnownNow(document, withoutOpenScopes(document.rifles)(firedToHit(document)));

/** The same with what their owner hasn’t told yet. */
export const firedToHit = (document: Shots): CalibrationLedger =>
  countedOnce(enteredTwice(document))(shotAtTargets(document));

/** Results of which nobody knows whether they are of the same shots. */
export const openTwice = (document: Results): readonly EnteredTwice[] =>
  enteredTwice(document)(shotAtTargets(document));

const shotAtTargets = (document: Results): CalibrationLedger =>
  // By how it was noted first, a turret that was forgotten is known from one that was tried.
  withoutMistakes(withoutTurretTests(turretTests(document))(toldLedger(document)));

/** What was never fired as it was recorded tells of no scope either. */
const withoutMistakes = remembered((ledger: CalibrationLedger): CalibrationLedger => {
  const shotEvents = ledger.shotEvents.filter(({ id }) => !isMistake(ledger, id));
  return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
});

/** What may be one group is one witness. */
const countedOnce = remembered((twiceIn: ReturnType<typeof enteredTwice>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const again = new Set(twiceIn(ledger).map(({ again }) => again.shot));
    if (again.size === 0) return ledger;
    return { ...ledger, shotEvents: ledger.shotEvents.filter((shot) => !again.has(shot)) };
  }),
);

const withoutTurretTests = remembered((sheets: ReadonlySet<string>) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const shotEvents = ledger.shotEvents.filter((shot) => !isTurretTest(sheets, ledger, shot));
    return shotEvents.length < ledger.shotEvents.length ? { ...ledger, shotEvents } : ledger;
  }),
);
