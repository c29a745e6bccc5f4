import type { ShotAtZero } from '../../ballistics/missing-at-zero';
import type { ClickUnit } from '../../records/record-types';

/** What the photo of a target needs of the shot that was fired at it. */
export interface PhotographedShot {
  id: string;
  targetId: string;
  usedAt: string;
  /** What the shot was fired for: a photo may qualify for more than that. */
  evidenceRole: string;
  target: { distanceM: number };
  snapshot: {
    rifle: {
      id: string;
      name: string;
      clickUnit: ClickUnit;
      clickValue: number;
    } & ShotAtZero['snapshot']['rifle'];
    load: { id: string; name: string };
    calculation: ShotAtZero['snapshot']['calculation'];
    unmeasured?: ShotAtZero['snapshot']['unmeasured'];
    writtenDay?: string;
  };
  actualInitialDial: { elevationClicks: number; windClicks: number; scopeTrackingScale: number };
}
