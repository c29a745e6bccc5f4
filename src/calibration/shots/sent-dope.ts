import type { LocalData, StoredRecord } from '../../document/local-data';
import { dopeOf } from '../../records/profiles/told-of-profile';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { membersOf, type Stored } from '../../shared/stored-values';
import { disputedOf, disputedResults, effectiveObservationForShot } from '../ledger/shot-results';
import { exceptionsIn } from './dope-exceptions';
import { anglesOf, formerZeroOf, knownShotOf, type Told } from './dope-record-texts';
import { shotOfRecord } from './entry/save-result';
import { sentShotOf } from './learned/sent-results';
import { toldOfFlight } from './learned/sent-shot';
import { disputedResultText } from './result-cards';
import { zeroOfShot } from './scope/former-setup';
import { measuredThen } from './shot-texts';
import { beforeKnock, zeroOfLoad } from './zero/zero-of-load';
import { zeroThenOf } from './zero/zero-then';

// Flat records leave in a file, and their shots don’t: what only those tell goes along.

type Sent = Told & Pick<LocalData, 'loads'>;

/**
 * The flat records of a rifle and load whose results count: what was put away, corrected or contradicted, or is still disputed, would pass for
 * confirmed elsewhere.
 */
export function countingDope(document: Sent, rifle: RifleProfile, load: LoadProfile): StoredRecord[] {
  const disputed = new Set(disputedResults(document.calibration).map(({ shot }) => shot.id));
  const toldOf = toldOfShots(document, rifle, load);
  return dopeOf(document, rifle, load)
    .filter(({ id }) => !exceptionsIn(document).has(id) && !disputed.has(shotOfRecord(document, id) ?? ''))
    .map((record) => ({ ...record, ...toldOf(record) }));
}

/** Why some of them are missing in a file that leaves; empty where none is. */
export function missingDope(document: Sent, rifle: RifleProfile, load: LoadProfile): string {
  const disputed = disputedOf(document.calibration, { rifleId: rifle.id, loadId: load.id });
  const [it, is] = disputed.length > 1 ? ['these shots', 'are'] : ['this shot', 'is'];
  const texts = disputed.map(({ shot }) => disputedResultText(shot, document.settings));
  return texts.length > 0
    ? `${texts.join(' ')} Until you say in DOPE which is true, ${it} ${is} not in the file.`
    : '';
}

/** For what the clicks of each were worked out. */
function toldOfShots(
  document: Sent,
  rifle: RifleProfile,
  load: LoadProfile,
): (record: StoredRecord) => Stored {
  // The scope goes along as it is now, with what the load misses by since. Years of results ask that once.
  const pair = { rifleId: rifle.id, loadId: load.id, inputs: rifle };
  const knockedAt = beforeKnock(zeroOfLoad(document, pair));
  const zeroThen = zeroThenOf(document, pair, knockedAt);
  return (record) => {
    const shot = knownShotOf(record, document);
    const formerZero = formerZeroOf(record, document, rifle, true);
    const { elevationMoa, windMoa, ofWind } = anglesOf(record, document);
    const observation = shot && effectiveObservationForShot(document.calibration, shot.id);
    // Whoever got this result in a file has no shot of it, and may send it on.
    const shotThen = (formerZero || knockedAt) && (shot ?? sentShotOf(record, rifle, load));
    return {
      // Older releases kept weather in a record that only its shot tells from a measured one.
      ...measuredThen(record, shot?.snapshot),
      elevationMoa,
      windMoa,
      firedFor: {
        ...membersOf(record.firedFor),
        ...(shot && {
          shotAngleDeg: shot.snapshot.environment.shotAngleDeg,
          zeroDistanceM: zeroOfShot(shot).zeroDistanceM,
          writtenDay: shot.snapshot.writtenDay,
        }),
        ...(observation && toldOfFlight({ shot, observation }, load)),
        ...(formerZero && { formerZero }),
        ...(ofWind && { ofWind }),
        ...(shotThen &&
          (formerZero || shotThen.usedAt <= knockedAt) && { zeroThen: zeroThen(shotThen) ?? undefined }),
      },
    };
  };
}
