import { roundCalculated } from '../shared/numbers';
import { listOf, textOf } from '../shared/stored-values';
import { summaryOf } from '../shared/summary';
import { placesLeftOut, spreadFps, type Velocities } from './left-out';

// A session keeps the lines of its report. Which rounds count may change later, and what the lines say of that changes with it.

interface Told extends Velocities {
  meanFps?: number | null;
  standardDeviationFps?: number | null;
  extremeSpreadFps?: number | null;
}

type Figure = 'mean' | 'sd' | 'populationSd' | 'es';
type FiguresText = (figures: Readonly<Record<Figure, string>>) => string;

/** How the report of each chronograph tells them. */
const FIGURES = {
  labradar: ({ mean, sd, es }) => `V0 mean ${mean}, sample SD ${sd}, ES ${es}.`,
  garmin: ({ mean, sd, populationSd, es }) =>
    `Mean ${mean} · sample SD ${sd} · population SD ${populationSd} · ES ${es}.`,
  csv: ({ mean, sd, es }) => `Mean ${mean}, SD ${sd}, ES ${es}.`,
} satisfies Record<string, FiguresText>;

const fpsText = (fps: number | null | undefined): string =>
  typeof fps === 'number' ? `${roundCalculated(fps, 1)} fps` : '-';

function figuresIn(told: Told): Record<Figure, string> {
  const { n = 0, sampleStandardDeviation = null } = summaryOf(told.acceptedVelocitiesFps ?? []) ?? {};
  return {
    mean: fpsText(told.meanFps),
    sd: fpsText(spreadFps(told.standardDeviationFps, told)),
    populationSd: fpsText(sampleStandardDeviation && sampleStandardDeviation * Math.sqrt((n - 1) / n)),
    es: fpsText(spreadFps(told.extremeSpreadFps, told)),
  };
}

export const figuresLine = (source: keyof typeof FIGURES, told: Told): string =>
  FIGURES[source](figuresIn(told));

const ANY = String.raw`(?:-|\d[\d.]* fps)`;

/** What a line says of the rounds that count, and what is to be said of them by now: nothing where it holds no more. */
const FOLLOWING: readonly [said: RegExp, now: (told: Told, line: string, value: string) => string][] = [
  ...Object.values<FiguresText>(FIGURES).map((text): (typeof FOLLOWING)[number] => [
    new RegExp(text({ mean: ANY, sd: ANY, populationSd: ANY, es: ANY }).replace(/\.$/, '\\.')),
    (told) => text(figuresIn(told)),
  ]),
  [
    /every physical round remains included/,
    (told, line) => (placesLeftOut(told).length > 0 ? 'no round was automatically excluded' : line),
  ],
  [
    /Accepted (\d+) and ignored \d+ statistical outlier\(s\)\./,
    ({ acceptedVelocitiesFps = [] }, line, accepted) =>
      acceptedVelocitiesFps.length === Number(accepted) ? line : '',
  ],
  [
    /#\d+ is left out: ([\d.]+) fps can’t be a muzzle velocity\. It stays in the record\./,
    ({ acceptedVelocitiesFps = [] }, line, fps) =>
      acceptedVelocitiesFps.some((accepted) => roundCalculated(accepted, 1) === Number(fps)) ? '' : line,
  ],
];

/** The report of a saved session by the rounds that count now. What its owner wrote there stands. */
export function reportByNow(session: Told & { report?: readonly string[] }): string[] {
  const lines = listOf(session.report).map((line) =>
    FOLLOWING.reduce(
      (text, [said, now]) => text.replace(said, (found, value) => now(session, found, value)),
      textOf(line),
    ).trim(),
  );
  return [...new Set(lines)].filter(Boolean);
}
