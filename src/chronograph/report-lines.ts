import type { DocumentSettings } from '../document/local-data';
import { figuresInFull, type SessionFigures, toldVelocity } from '../records/velocity/session-figures';
import { roundCalculated } from '../shared/numbers';
import { listOf, textOf } from '../shared/stored-values';
import { placesLeftOut, type Velocities } from './left-out';

// A session keeps the lines of its report. Which rounds count may change later, and what the lines say of that changes with it.

type Told = Velocities & SessionFigures;

type FigureTexts = Readonly<Record<'mean' | 'sd' | 'populationSd' | 'es', string>>;
type FiguresText = (figures: FigureTexts) => string;

/** How the report of each chronograph tells them. */
const FIGURES = {
  labradar: ({ mean, sd, es }) => `V0 mean ${mean}, sample SD ${sd}, ES ${es}.`,
  garmin: ({ mean, sd, populationSd, es }) =>
    `Mean ${mean} · sample SD ${sd} · population SD ${populationSd} · ES ${es}.`,
  csv: ({ mean, sd, es }) => `Mean ${mean}, SD ${sd}, ES ${es}.`,
} satisfies Record<string, FiguresText>;

/** In feet per second, with the chosen unit before them where one is given. */
export function figureTexts(told: Told, units?: Pick<DocumentSettings, 'velocityUnit'>): FigureTexts {
  const { mean, sd, populationSd, es } = figuresInFull(told);
  const text = (fps: number | null) => (fps === null ? '-' : toldVelocity(fps, units));
  return { mean: text(mean), sd: text(sd), populationSd: text(populationSd), es: text(es) };
}

export const figuresLine = (source: keyof typeof FIGURES, told: Told): string =>
  FIGURES[source](figureTexts(told));

const ANY = String.raw`(?:-|\d[\d.]* fps)`;

/** What a line says of the rounds that count, and what is to be said of them by now: nothing where it holds no more. */
const FOLLOWING: readonly [
  said: RegExp,
  now: (told: Told, line: string, value: string, units?: DocumentSettings) => string,
][] = [
  ...Object.values<FiguresText>(FIGURES).map((text): (typeof FOLLOWING)[number] => [
    new RegExp(text({ mean: ANY, sd: ANY, populationSd: ANY, es: ANY }).replace(/\.$/, '\\.')),
    (told, _line, _value, units) => text(figureTexts(told, units)),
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
export function reportByNow(
  session: Told & { report?: readonly string[] },
  units?: DocumentSettings,
): string[] {
  const lines = listOf(session.report).map((line) =>
    FOLLOWING.reduce(
      (text, [said, now]) => text.replace(said, (found, value) => now(session, found, value, units)),
      textOf(line),
    ).trim(),
  );
  return [...new Set(lines)].filter(Boolean);
}
