import type { LocalData } from '../../document/local-data';
import { findShot } from '../ledger/ledger-lookup';
import { isSameProfileVersion } from '../ledger/profile-versions';
import { baselineCalibrationProfileVersion } from '../profiles/baseline-profile';
import { learnedMisses, quietMiss } from './learned-miss';
import { windBeside } from './quiet-miss';
import { wasCentred } from './shot-texts';
import { missToldAtZero, zeroOfLoad } from './zero-of-load';

/** Where the next solution will tell a result that was just saved, or why it doesn't count yet; empty where there is nothing to tell. */
export function nextClicksText(document: LocalData, shotId: string): string {
  const { calibration, rifles, loads } = document;
  const snapshot = findShot(calibration, shotId)?.snapshot;
  const rifle = rifles.find(({ id }) => id === snapshot?.rifle.id);
  const load = loads.find(({ id }) => id === snapshot?.load.id);
  if (!snapshot || !rifle || !load) return '';
  const { calculation: solution, ballisticProfileVersion } = snapshot;
  // Another velocity or zero since gives other clicks than those that missed.
  const now = baselineCalibrationProfileVersion(calibration, rifle, load);
  if (!isSameProfileVersion(now, ballisticProfileVersion)) return '';
  const isThis = (told?: { shot: { id: string } }) => told?.shot.id === shotId;
  const isOfZero = isThis(missToldAtZero(zeroOfLoad(document, solution)));
  const misses = learnedMisses(document, solution).filter(isThis);
  if (!isOfZero && misses.length === 0) {
    const quiet = quietMiss(document, solution);
    return quiet && isThis(quiet) ? quiet.why : '';
  }
  // Whoever dialled other clicks than the solution's may have hit.
  const isHit = !isOfZero && misses.every((miss) => wasCentred(miss, miss.turret === 'wind'));
  const where = isOfZero ? 'all clicks of this load' : `your next clicks for ${solution.distanceM} m`;
  const told = `The SOLUTION tab tells ${isHit ? 'what hit' : 'this miss'} beside ${where}.`;
  return [told, windBeside(misses)].filter(Boolean).join(' ');
}
