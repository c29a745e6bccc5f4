import { clickRadians } from '../../../ballistics/angles';
import { leastMissRad } from '../../../ballistics/group-centre';
import type { ShotResult } from '../../ledger/shot-results';

/** Whether a group was beside its aim by so much that it asks for clicks. */
export function wasBeside(result: ShotResult, turret: 'elevation' | 'wind'): boolean {
  const offRad = offClicksOf(result)[turret] * clickRadians(result.shot.actualInitialDial);
  return Math.abs(offRad) >= leastMissRad();
}

/** What it lacked on its turrets, up and right being positive. */
const offClicksOf = ({ shot: { actualInitialDial: dial }, observation }: ShotResult) => {
  const { elevation, wind } = observation.observedCorrection!;
  return { elevation: elevation.clicks - dial.elevationClicks, wind: wind.clicks - dial.windClicks };
};

/** How far to the right of its aim it went. */
export const wentRightRad = (result: ShotResult): number =>
  -offClicksOf(result).wind * clickRadians(result.shot.actualInitialDial);
