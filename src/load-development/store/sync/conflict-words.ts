import { textOf } from '../../../shared/stored-values';
import { localTimeText } from '../../../shared/times';
import type { AllUnits } from '../../../shared/units';
import { onTargetInChosenUnits } from '../../../shared/units-in-text';
import { capitalized, spaced } from '../../../shared/words';
import { isWhole, valueAt } from '../../kinds/record-members';
import { MATERIALIZED_NOTES } from '../../model/evidence/hydration';
import { countBeyond, withAllObservations } from '../../model/evidence/run-versions';
import { revisionDifferences } from '../../model/plans/revision-words';
import { equalRevisions } from '../../model/plans/same-revision';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { developmentQuantityLabel } from '../../model/values/quantity';
import type { ConflictDifference } from './conflict-differences';
import type { ConflictingVersions } from './conflict-error';
import { type ContestedKind, contestedKind } from './server-versions';

/** One thing that the phone and the server say differently of a record, as its owner reads it. */
export interface DifferenceInWords {
  /** Tells it from the others. */
  path: string;
  /** "Run notes", "Group size at 41.5 gr". */
  label: string;
  phone: string;
  server: string;
  /** Of both versions, whichever is chosen. */
  isKept?: true;
}

/** What a member is called, and how its value reads. Null: it is an id, which tells nobody anything. */
type Line = readonly [label: string, show?: ((value: unknown, units: AllUnits) => string) | null];
type Lines = Readonly<Record<string, Line>>;

const entered = (value: unknown): string => textOf(value).trim() || 'Nothing entered';
const code = (value: unknown): string => spaced(entered(value));
const time = (value: unknown): string => localTimeText(entered(value));
/** A day that was entered without a time is the same day everywhere. */
const day = (value: unknown): string => {
  const [date = '', ...rest] = textOf(value).split('T00:00:00.000Z');
  return rest.length > 0 ? date : time(value);
};
const measured = (unit: string) => (value: unknown, units: AllUnits) =>
  textOf(value) ? onTargetInChosenUnits(`${textOf(value)} ${unit}`, units) : entered(value);
const [MM, FPS, CELSIUS] = [measured('mm'), measured('fps'), measured('°C')];

const REVISION = 'activeRevisionId';
/** Every change moves it, so it says nothing of what was changed. */
const CHANGED = 'updatedAt';

/** In the order in which the owner reads them. */
const LINES: Readonly<Record<ContestedKind, Lines>> = {
  profiles: {
    name: ['Name'],
    notes: ['Notes'],
    'rifle.name': ['Rifle'],
    'rifle.calibre': ['Chambering'],
    'rifle.barrelId': ['Barrel'],
    'rifle.barrelRoundCount': ['Shots through the barrel'],
    'projectile.manufacturer': ['Maker of the projectile'],
    'projectile.model': ['Projectile'],
    'projectile.weightGrains': ['Weight of the projectile', measured('gr')],
    'projectile.diameterInches': ['Diameter of the projectile', measured('in')],
    'projectile.partNumber': ['Part number'],
    'projectile.catalogVersion': ['Edition of the catalogue'],
    createdAt: ['Opened', time],
  },
  plans: {
    title: ['Title'],
    status: ['Status', code],
    objective: ['Objective', code],
    customObjective: ['Objective in your words'],
    hiddenAt: ['Hidden since', (value) => (value ? time(value) : 'Not hidden')],
    [REVISION]: ['Recipe and steps', null],
    activeBranchId: ['Branch', null],
  },
  runs: {
    status: ['Status', code],
    label: ['Run label'],
    notes: ['Run notes'],
    results: ['Results'],
    loadedAt: ['Date loaded', day],
    shotAt: ['Date shot', day],
    distanceM: ['Distance', measured('m')],
    ambientTemperatureC: ['Ambient temperature', CELSIUS],
    ammunitionTemperatureC: ['Ammunition temperature', CELSIUS],
    shooter: ['Shooter'],
    wind: ['Wind / conditions'],
    muzzleDevice: ['Muzzle device / tuner'],
    boreState: ['Bore state', code],
  },
};

/** What a run says of one test point. */
const RESULT_LINES: Lines = {
  actualShotsFired: ['Shots fired'],
  groupSizeMm: ['Group size', MM],
  groupSizeMoa: ['Group size', measured('MOA')],
  groupsShot: ['Number of groups'],
  meanRadiusMm: ['Mean radius', MM],
  centroidXmm: ['Group centre to the right', MM],
  centroidYmm: ['Group centre upwards', MM],
  summaryAverageVelocityFps: ['Average velocity', FPS],
  summaryEsFps: ['Extreme spread', FPS],
  summarySdFps: ['Standard deviation', FPS],
  heldGrains: ['Charge really in the rounds', measured('gr')],
  grainsOfSome: ['Charge really in some of the rounds', measured('gr')],
  heldPowder: ['Powder really in the rounds'],
  notes: ['Notes'],
};

/** What is only ever added to it. */
const RESULT_LISTS = {
  shots: 'shot',
  captures: 'measurement',
  functionObservations: 'function check',
} as const;

type Versions = Pick<ConflictingVersions, 'entityType' | 'localPayload' | 'remotePayload' | 'differences'>;

/** What else the phone knows of the records. */
interface Known {
  revisions: readonly DevelopmentRevision[];
  /** A run without what was taken back: nobody has fired that, and it stays in every version. */
  asCounted: (run: DevelopmentRun) => DevelopmentRun;
}

/** What the owner compares before choosing one of the versions, the weightiest first. */
export function differencesInWords(
  versions: Versions,
  { revisions, asCounted }: Known,
  units: AllUnits,
): readonly DifferenceInWords[] {
  const { entityType, localPayload, remotePayload, differences } = versions;
  const lines = LINES[contestedKind(entityType) ?? 'runs'];
  const order = [...Object.keys(lines), ...differences.map(({ path }) => path)];
  return differences
    .filter(({ path }) => path !== CHANGED)
    .sort((a, b) => order.indexOf(a.path) - order.indexOf(b.path))
    .flatMap((difference) => {
      const { path } = difference;
      if (path === 'results') {
        const runs = [localPayload, remotePayload] as unknown as [DevelopmentRun, DevelopmentRun];
        return resultsInWords(asCounted(runs[0]), asCounted(runs[1]), units);
      }
      const line = lines[path];
      if (line && path === REVISION) return revisionsInWords(line, versions, revisions, units);
      return line ? lineInWords(path, line, localPayload, remotePayload, units) : unnamedInWords(difference);
    });
}

function lineInWords(
  path: string,
  [label, show = entered]: Line,
  here: object,
  there: object,
  units: AllUnits,
) {
  if (!show) return { path, label, phone: 'Its own', server: 'Another one' };
  return { path, label, phone: show(valueAt(here, path), units), server: show(valueAt(there, path), units) };
}

/** A plan names its revision by an id. Its owner knows it by the reason for it, and chooses by what it says. */
function revisionsInWords(
  line: Line,
  { localPayload, remotePayload }: Versions,
  known: readonly DevelopmentRevision[],
  units: AllUnits,
): DifferenceInWords[] {
  const revisions = known.filter((revision) => isWhole('revisions', revision));
  const unnamed = lineInWords(REVISION, line, localPayload, remotePayload, units);
  const [here, there] = [localPayload, remotePayload].map((plan) =>
    revisions.find(({ id }) => id === plan[REVISION]),
  );
  const told = ({ changeReason, createdAt }: DevelopmentRevision) =>
    `${changeReason} · saved ${time(createdAt)}`;
  const named = {
    ...unnamed,
    phone: here ? told(here) : unnamed.phone,
    server: there ? told(there) : unnamed.server,
  };
  if (!here || !there) return [named];
  if (equalRevisions(revisions, here).includes(there)) return [];
  const content = revisionDifferences(here, there).map(({ label, one, other }, i) => ({
    path: `${REVISION}.${i}`,
    label,
    phone: one,
    server: other,
  }));
  return [named, ...content];
}

/** What has no name here may come from a newer app. */
function unnamedInWords({ path, local, remote }: ConflictDifference): DifferenceInWords {
  const words = path.replaceAll('.', ', ').replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
  return { path, label: capitalized(words), phone: local, server: remote };
}

function resultsInWords(phone: DevelopmentRun, server: DevelopmentRun, units: AllUnits): DifferenceInWords[] {
  // With what was added to either of them, as they are once one is chosen.
  const [ours, theirs] = [withAllObservations(phone, server), withAllObservations(server, phone)];
  return phone.results.flatMap((result) => {
    const inThisPoint = ({ results }: DevelopmentRun) =>
      results.find(({ testPointId }) => testPointId === result.testPointId);
    const [other, chosen, otherChosen] = [server, ours, theirs].map(inThisPoint);
    if (!other || !chosen || !otherChosen) return [];
    const point = developmentQuantityLabel(result.testPointQuantity, result.testPointLabel);
    const measurements = Object.entries(RESULT_LINES)
      .map(([member, [label, show]]) =>
        lineInWords(member, [`${label} at ${point}`, show], chosen, otherChosen, units),
      )
      .filter((difference) => difference.phone !== difference.server);
    return [...measurements, ...addedInWords(result, other, point)].map((difference) => ({
      ...difference,
      path: `results.${result.id}.${difference.path}`,
    }));
  });
}

/** How much more either version holds. The owner needn't choose between that. */
const addedInWords = (
  here: DevelopmentPointResult,
  there: DevelopmentPointResult,
  point: string,
): DifferenceInWords[] =>
  Object.entries(RESULT_LISTS).flatMap(([path, thing]) => {
    const [ours, theirs] = [here, there].map((result) =>
      // What came as evidence alone is the other phone's.
      result[path as keyof typeof RESULT_LISTS].filter((each) => each.notes !== MATERIALIZED_NOTES),
    );
    const [more, moreThere] = [countBeyond(ours!, theirs!), countBeyond(theirs!, ours!)];
    if (more + moreThere === 0) return [];
    const told = (count: number) => `${count || 'no'} ${thing}${count === 1 ? '' : 's'} more`;
    const label = `At ${point}, kept either way`;
    return { path, label, phone: `${told(more)} here`, server: `${told(moreThere)} there`, isKept: true };
  });
