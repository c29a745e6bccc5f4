import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { displayDistance } from '../shared/units';
import type { ChangeableInput, ChangedInput } from './seen-clicks';

type Clicks = Pick<
  BallisticSolution,
  'distanceM' | 'elevationClicks' | 'elevationDirection' | 'windClicks' | 'windDirection'
>;

interface Listener {
  language: string;
  distanceUnit: string;
}

const ENGLISH = {
  m: 'metres',
  yd: 'yards',
  changed: 'Changed since your last clicks',
  isNow: 'is now',
  rifle: 'rifle',
  load: 'load',
  'shot angle': 'shot angle',
  'zero distance': 'zero distance',
  'sight height': 'sight height',
  click: 'click',
  'muzzle velocity': 'muzzle velocity',
  'G7 BC': 'G7',
  elevation: 'Elevation adjustment',
  wind: 'Wind adjustment',
  oneClick: 'click',
  clicks: 'clicks',
  UP: 'up',
  DOWN: 'down',
  LEFT: 'left',
  RIGHT: 'right',
  CENTER: 'zero clicks. Hold centre',
} satisfies Record<ChangeableInput, string> & Record<string, string>;

const AFRIKAANS: typeof ENGLISH = {
  m: 'meter',
  yd: 'jaart',
  changed: 'Verander sedert jou vorige klikke',
  isNow: 'is nou',
  rifle: 'geweer',
  load: 'lading',
  'shot angle': 'skiethoek',
  'zero distance': 'nulafstand',
  'sight height': 'visierhoogte',
  click: 'klik',
  'muzzle velocity': 'mondingsnelheid',
  'G7 BC': 'G7',
  elevation: 'Hoogteverstelling',
  wind: 'Windverstelling',
  oneClick: 'klik',
  clicks: 'klikke',
  UP: 'op',
  DOWN: 'af',
  LEFT: 'links',
  RIGHT: 'regs',
  CENTER: 'nul klikke. Hou middel',
};

/**
 * The solution as the shooter hears it, for which distance first; any language but Afrikaans is English. What has
 * changed beneath it stands before the clicks: nobody listens on once he has them.
 */
export function buildSolutionAnnouncement(
  solution: Clicks,
  { language, distanceUnit }: Listener,
  changes: readonly ChangedInput[] = [],
): string {
  const words = language === 'af' ? AFRIKAANS : ENGLISH;
  const counted = (clicks: number) => `${clicks} ${clicks === 1 ? words.oneClick : words.clicks}`;
  const { distanceM, elevationClicks, elevationDirection, windClicks, windDirection } = solution;
  const distance = `${Math.round(displayDistance(distanceM, distanceUnit))} ${distanceUnit === 'yd' ? words.yd : words.m}`;
  const changed = changes.map(({ input, now }) => `${words[input]} ${words.isNow} ${now}`).join('; ');
  const elevation = `${counted(elevationClicks)} ${words[elevationDirection]}`;
  const wind = windDirection === 'CENTER' ? words.CENTER : `${counted(windClicks)} ${words[windDirection]}`;
  return [
    distance,
    changed && `${words.changed}: ${changed}`,
    `${words.elevation}: ${elevation}`,
    `${words.wind}: ${wind}`,
  ]
    .filter(Boolean)
    .map((sentence) => `${sentence}.`)
    .join(' ');
}
