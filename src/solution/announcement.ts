import type { BallisticSolution } from '../ballistics/firing-solution-types';

type Clicks = Pick<
  BallisticSolution,
  'elevationClicks' | 'elevationDirection' | 'windClicks' | 'windDirection'
>;

const ENGLISH = {
  elevation: 'Elevation adjustment',
  wind: 'Wind adjustment',
  click: 'click',
  clicks: 'clicks',
  UP: 'up',
  DOWN: 'down',
  LEFT: 'left',
  RIGHT: 'right',
  CENTER: 'zero clicks. Hold centre',
};

const AFRIKAANS: typeof ENGLISH = {
  elevation: 'Hoogteverstelling',
  wind: 'Windverstelling',
  click: 'klik',
  clicks: 'klikke',
  UP: 'op',
  DOWN: 'af',
  LEFT: 'links',
  RIGHT: 'regs',
  CENTER: 'nul klikke. Hou middel',
};

/** The solution as the shooter hears it; any language but Afrikaans is English. */
export function buildSolutionAnnouncement(solution: Clicks, language: string): string {
  const words = language === 'af' ? AFRIKAANS : ENGLISH;
  const counted = (clicks: number) => `${clicks} ${clicks === 1 ? words.click : words.clicks}`;
  const { elevationClicks, elevationDirection, windClicks, windDirection } = solution;
  const elevation = `${counted(elevationClicks)} ${words[elevationDirection]}`;
  const wind = windDirection === 'CENTER' ? words.CENTER : `${counted(windClicks)} ${words[windDirection]}`;
  return `${words.elevation}: ${elevation}. ${words.wind}: ${wind}.`;
}
