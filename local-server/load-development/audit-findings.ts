import { listOf, textOf } from '../../src/shared/stored-values';
import type { AuditManifest, Figure } from './audit-manifest';

/** A value of the manifest: the record that it stands in, and its place there. */
export interface ValuePlace {
  kind: 'analysis' | 'metric' | 'candidate';
  id: string;
  path: string;
}

type Says = readonly (string | ValuePlace)[];

export interface Finding {
  type: 'observation' | 'data_limitation' | 'exclusion_sensitive_finding';
  says: Says;
  /** The records that it rests on. */
  evidence: readonly string[];
  /** Where the owner may want to look next. */
  suggests?: { intent: string; pointIds: readonly string[] };
}

const inAnalysis = ({ analysis: { id } }: AuditManifest, path: string): ValuePlace => ({
  kind: 'analysis',
  id,
  path,
});

const namesOf = (pointIds: readonly string[], manifest: AuditManifest): Says =>
  pointIds.flatMap((id, i) => [i > 0 ? ', ' : '', inAnalysis(manifest, `/pointNames/${id}`)]);

const measuredIn = ({ analysis }: AuditManifest): Figure[] =>
  analysis.metrics.filter(({ value }) => value !== null);

const MEASURES = [
  { measure: 'group_mean', label: 'Average group size', one: 'group', several: 'groups' },
  { measure: 'velocity_mean', label: 'Average velocity', one: 'velocity', several: 'velocities' },
  { measure: 'velocity_sd', label: 'Standard deviation of velocity', one: 'velocity', several: 'velocities' },
];

/** The lowest and the highest of what was measured at several test points. */
function comparisons(manifest: AuditManifest): Finding[] {
  const { id, metrics, runIds } = manifest.analysis;
  return MEASURES.flatMap(({ measure, label, one, several }) => {
    const figures = measuredIn(manifest)
      .filter((figure) => figure.measure === measure)
      .sort((a, b) => Number(a.value) - Number(b.value));
    const [lowest, highest] = [figures[0], figures.at(-1)];
    if (!lowest || !highest || lowest === highest) return [];
    const measured = ({ key }: Figure): ValuePlace => ({
      kind: 'metric',
      id: `${id}:${key}`,
      path: '/rounded',
    });
    const told = (figure: Figure): Says => [
      measured(figure),
      ' at ',
      ...namesOf([figure.pointId], manifest),
      ' from ',
      inAnalysis(manifest, `/metrics/${metrics.indexOf(figure)}/sampleCount`),
      ` ${figure.sampleCount === 1 ? one : several}`,
    ];
    const points = figures.map(({ pointId }) => pointId);
    const says =
      lowest.rounded === highest.rounded
        ? [`${label}: `, measured(lowest), ' at each of ', ...namesOf(points, manifest), '.']
        : [`${label}: lowest `, ...told(lowest), '; highest ', ...told(highest), '.'];
    return [{ type: 'observation', says, evidence: runIds }];
  });
}

/** What the phone's own analysis proposes, in its own words. */
const candidateFindings = (manifest: AuditManifest): Finding[] =>
  manifest.candidates.map((candidate) => {
    const id = textOf(candidate.id);
    const pointIds = listOf(candidate.pointIds).map(textOf);
    const words = listOf(candidate.satisfiedPredicates).map((_, i): ValuePlace => {
      return { kind: 'candidate', id, path: `/satisfiedPredicates/${i}` };
    });
    return {
      type: 'observation',
      says: ['The phone’s analysis names ', ...namesOf(pointIds, manifest), ': ', ...words],
      evidence: [id],
      suggests: { intent: 'confirm_existing_tested_point', pointIds },
    };
  });

const FEW = 3;

const NO_AI = 'This server has no AI. It only compares what was measured, and judges nothing.';

/** What the values can't show. */
function limits(manifest: AuditManifest): Finding[] {
  const { id, runIds, exclusionSensitivity } = manifest.analysis;
  const measured = measuredIn(manifest);
  const scarce = measured.filter(({ sampleCount }) => sampleCount < FEW);
  const scarceIds = [...new Set(scarce.map(({ pointId }) => pointId))];
  const findings: [applies: boolean, finding: Finding][] = [
    [
      measured.length === 0,
      { type: 'data_limitation', says: ['No velocity and no group size was measured.'], evidence: [id] },
    ],
    [
      scarceIds.length > 0,
      {
        type: 'data_limitation',
        says: [
          'Fewer than three values stand behind some figures at: ',
          ...namesOf(scarceIds, manifest),
          '.',
        ],
        evidence: runIds,
        suggests: { intent: 'add_observation_run', pointIds: scarceIds },
      },
    ],
    [
      measured.length > 0 && runIds.length === 1,
      {
        type: 'data_limitation',
        says: ['All values come from a single run.'],
        evidence: runIds,
        suggests: { intent: 'repeat_unchanged', pointIds: [] },
      },
    ],
    [
      exclusionSensitivity === 'candidate_shifted',
      {
        type: 'exclusion_sensitive_finding',
        says: ['The results that were left out change what the analysis finds.'],
        evidence: [id],
        suggests: { intent: 'review_exclusion_sensitivity', pointIds: [] },
      },
    ],
  ];
  return findings.filter(([applies]) => applies).map(([, finding]) => finding);
}

/** What a comparison of the values shows. Nothing here is a judgement, and it says so first. */
export const findingsOf = (manifest: AuditManifest): Finding[] => [
  { type: 'data_limitation', says: [NO_AI], evidence: [manifest.analysis.id] },
  ...comparisons(manifest),
  ...candidateFindings(manifest),
  ...limits(manifest),
];
