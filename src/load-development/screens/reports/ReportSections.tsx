import { useState } from 'react';
import { useStore } from 'zustand';
import { type ShownOutcome, useOutcome } from '../../../core/use-outcome';
import type { OutputButton } from '../../../paper/output-button';
import type { DocumentExport } from '../../../paper/ways-out';
import { QuietLine } from '../../../ui/QuietLine';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { developmentResultsExportAvailability } from '../../documents/reports/availability';
import { countedRuns } from '../../model/evidence/taken-back';
import type { ReportOutputs } from '../../workbench/desks/files/report-outputs';
import { countedHere, type Places } from '../../workbench/place';
import { planBlocker } from '../../workflow/readiness';
import { assertPlanStillPublished, limitsNotice } from '../../workflow/still-published';
import { useBench, useIsLocked } from '../bench-context';
import { DocumentOutputs } from '../DocumentOutputs';
import type { PlaceProps } from '../place-props';
import { EarlierResults } from '../runs/EarlierResults';

type Button = OutputButton<[Places['plan']]>;

const PLAN =
  'The plan PDF is a controlled range form pinned to this exact immutable revision. It remains useful even when no result is ever entered.';
const STALE =
  'The prior deterministic analysis is stale after evidence or disposition changes. Raw results remain exportable, but interpreted metrics, candidates and AI are omitted until analysis is regenerated.';
const WITHOUT_ANALYSIS =
  'Measured results are available. Deterministic analysis is not yet present, so the report will identify that section as unavailable rather than inventing conclusions.';
const RESULTS =
  'The result report adds reviewed tables, graphs, deterministic candidates when available, and the selected optional AI audit.';
const TABLES =
  'Raw and curated views preserve blanks as blanks, retain reviewed exclusions, and remain pinned to this revision.';

const printButton = (label: string, doing: string, { print }: ReportOutputs['plan']): Button => ({
  label,
  doing,
  async send(place) {
    return (await print(place)) ? `${doing} completed.` : CALLED_OFF;
  },
});

const CALLED_OFF = 'Cancelled. No file was made.';

const savedText = (saved: DocumentExport | null): string => {
  if (!saved) return CALLED_OFF;
  return saved.status === 'cancelled'
    ? 'Export cancelled. TallowVane still has the file.'
    : 'The file was saved where you chose.';
};

/** Saves the document, or hands it on; the `name` is that of the document in the user's words. */
const fileButtons = (
  label: string,
  name: string,
  { save, share }: Pick<ReportOutputs['csv'], 'save' | 'share'>,
): Button[] => [
  {
    label: `SAVE ${label}`,
    doing: `Save ${name}`,
    isPrimary: true,
    send: async (place) => savedText(await save(place)),
  },
  {
    label: `SHARE ${label}`,
    doing: `Share ${name}`,
    async send(place) {
      return (await share(place)) ? `Share ${name} completed.` : CALLED_OFF;
    },
  },
];

/** Plans, reports and tables of the open revision, one document at a time. */
export function ReportSections({ place }: PlaceProps<'plan'>) {
  const { plan, results, csv, workbook, percent: percentOf, cancel } = useBench().reportOutputs;
  const percent = useStore(percentOf);
  const isLocked = useIsLocked();
  const outcome = useOutcome('The document could not be made.');
  const [pressed, setPressed] = useState('');
  const { acknowledgement: safetyAcknowledgement } = place;
  const problemOfPlan =
    planBlocker({ ...place, safetyAcknowledgement }) || limitsNotice(() => assertPlanStillPublished(place));
  const { runs, others, analyses, overtaken } = countedHere(place);
  const { reason: resultsBlocker } = developmentResultsExportAvailability(
    countedRuns(runs, place.snapshot.dispositions),
  );
  const nameOfStep = (stepId: string) =>
    [place.revision, ...others].flatMap(({ steps }) => steps).find(({ id }) => id === stepId)?.name;

  /** What came of a press is read where it was made. */
  const outputs = (name: string, blocker: string, buttons: readonly Button[]) => {
    const own: ShownOutcome = {
      ...(pressed === name ? outcome : { doing: null, text: '', hasFailed: false }),
      run(doing, work) {
        setPressed(name);
        return outcome.run(doing, work);
      },
    };
    const disabled = isLocked || outcome.doing !== null || blocker !== '';
    const progress = own.doing !== null && percent !== null ? { percent, onCancel: cancel } : undefined;
    return (
      <DocumentOutputs
        buttons={buttons}
        disabled={disabled}
        entry={place}
        outcome={own}
        progress={progress}
      />
    );
  };

  return (
    <>
      <LdSection eyebrow="PLAN DOCUMENTS" title="Controlled plan forms">
        {problemOfPlan !== '' && <LdNotice warning>{problemOfPlan}</LdNotice>}
        <QuietLine onStrong texts={[PLAN]} />
        {outputs('plan', problemOfPlan, [
          printButton('PRINT PLAN', 'Print plan', plan),
          ...fileButtons('PLAN PDF', 'plan PDF', plan),
        ])}
      </LdSection>
      <LdSection eyebrow="RESULTS REPORTS" title="Reviewed results and analysis">
        {overtaken.map(({ id, stepId }) => (
          <LdNotice key={id} warning>
            {analyses.length > 1 ? `${nameOfStep(stepId)}: ${STALE}` : STALE}
          </LdNotice>
        ))}
        {resultsBlocker !== '' && <LdNotice>{resultsBlocker}</LdNotice>}
        {/* A report has only what counts for its revision. */}
        <EarlierResults leadsToExports place={place} />
        {resultsBlocker === '' && analyses.length === overtaken.length && (
          <LdNotice>{WITHOUT_ANALYSIS}</LdNotice>
        )}
        <QuietLine onStrong texts={[RESULTS]} />
        {outputs('results', resultsBlocker, [
          printButton('PRINT RESULTS', 'Print results', results),
          ...fileButtons('RESULTS PDF', 'results PDF', results),
        ])}
      </LdSection>
      <LdSection eyebrow="RAW / TABULAR DATA" title="Portable evidence tables">
        {resultsBlocker === '' ? (
          <QuietLine onStrong texts={[TABLES]} />
        ) : (
          <LdNotice>{resultsBlocker}</LdNotice>
        )}
        {outputs('csv', resultsBlocker, fileButtons('RAW + CURATED CSV', 'results CSV', csv))}
        {outputs('workbook', resultsBlocker, fileButtons('COMPLETE XLSX', 'results XLSX', workbook))}
      </LdSection>
    </>
  );
}
