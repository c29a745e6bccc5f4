/*
 * Defines which sections the evidence panel has, in which order, and what each one draws. The
 * panel walks the list, calls count with the model for the toggle, and mounts the body only while
 * the section is open. Counts therefore have to work for a closed section and for older models,
 * which is why those that read optional data fall back to zero. The smaller bodies stand here and
 * take the unit settings from the document themselves.
 */
import type { ComponentType } from 'react';
import { Text } from 'react-native';
import { useDocument } from '../../../core/core-context';
import { EvidenceTable } from '../../../ui/EvidenceTable';
import type { LabradarReportModel } from '../../report/report-model';
import { deviceVelocities } from '../../report/report-tables';
import { BarGraph } from './BarGraph';
import { CalibrationAudit } from './CalibrationAudit';
import { FitEvidence } from './FitEvidence';
import { velocityBars } from './graph-bars';
import { LinkAudit } from './LinkAudit';
import type { PanelProps } from './panel-props';
import { roundColumns, SOURCE_COLUMNS, statisticColumns } from './panel-tables';
import { evidenceStyles as styles } from './styles';
import { TraceTable } from './TraceTable';

/**
 * The title is also the React key in the panel, so two sections can't share one. A section without
 * count shows no number, and one without startsOpen begins closed.
 */
export interface PanelSection {
  title: string;
  count?(model: LabradarReportModel): number;
  startsOpen?: boolean;
  Body: ComponentType<PanelProps>;
}

/** The panel's sections, from top to bottom. */
export const PANEL_SECTIONS: readonly PanelSection[] = [
  {
    title: 'PER-ROUND V0 / V10 / V20 TABLE',
    count: ({ importData }) => importData.shots.length,
    startsOpen: true,
    Body: Rounds,
  },
  { title: 'VELOCITY-VS-DISTANCE GRAPH', startsOpen: true, Body: VelocityGraph },
  {
    title: 'PER-DISTANCE STATISTICS',
    count: ({ completeImport }) => completeImport?.distanceStatistics.length ?? 0,
    Body: Statistics,
  },
  {
    title: 'RAW TRACK TRACE',
    // Counts all the trace rows, not those of the page that TraceTable shows.
    count: ({ completeImport }) => completeImport?.rawTraceRows.length ?? 0,
    Body: TraceTable,
  },
  {
    title: 'FIT / RESIDUAL EVIDENCE',
    // Counts residuals, not fits: a fit that retained none shows 0 here, though its body still has
    // a verdict to show.
    count: ({ fitEvidence }) => fitEvidence?.result.residuals.length ?? 0,
    Body: FitEvidence,
  },
  {
    title: 'PARSER / SOURCE MANIFEST',
    count: ({ completeImport }) => completeImport?.parserManifest.sourceFiles.length ?? 0,
    Body: Manifest,
  },
  {
    title: 'RANGE DAY / DOPE / PHOTO LINKS',
    // Counts the events of the log, not the current links, so the number can differ from that of
    // the link cards inside.
    count: ({ evidenceLinkEvents }) => evidenceLinkEvents.length,
    startsOpen: true,
    Body: LinkAudit,
  },
  {
    title: 'CALIBRATION APPLY / REVERT AUDIT',
    count: ({ calibrationEvents }) => calibrationEvents.length,
    startsOpen: true,
    Body: CalibrationAudit,
  },
];

/**
 * Like the other bodies below, this must stay a function declaration: PANEL_SECTIONS refers to it
 * when the module loads, and a const arrow placed down here would not be initialised by then.
 */
function Rounds({ model }: PanelProps) {
  const settings = useDocument((document) => document.settings);
  return (
    <>
      <EvidenceTable columns={roundColumns(model, settings)} rows={model.importData.shots} />
      <Text style={styles.muted}>
        Provenance: R = Report V0, T = exact Track point, I = interpolation between displayed brackets, U =
        unavailable. TallowVane never extrapolates. {deviceVelocities(model)}
      </Text>
    </>
  );
}

function VelocityGraph({ model }: PanelProps) {
  const settings = useDocument((document) => document.settings);
  return (
    <>
      <BarGraph
        bars={velocityBars(model, settings)}
        empty="No downrange velocity graph data."
        legend="VELOCITY VS DISTANCE · mean of available physical rounds · fps"
      />
      <Text style={styles.muted}>
        Phone preview plots the per-distance mean. The PDF and genuine XLSX chart include every physical round
        as a separate series plus the mean.
      </Text>
    </>
  );
}

/**
 * An import without statistics gets a sentence instead of a table with headers only. The settings
 * are read before that return, because hooks must run in the same order on each render.
 */
function Statistics({ model }: PanelProps) {
  const settings = useDocument((document) => document.settings);
  const rows = model.completeImport?.distanceStatistics ?? [];
  if (rows.length === 0) return <Text style={styles.muted}>No structured distance statistics.</Text>;
  return <EvidenceTable columns={statisticColumns(settings)} rows={rows} />;
}

/**
 * Shows both digests in full, where the summary at the top of the panel shortens them, so here
 * they can be compared character by character.
 */
function Manifest({ model }: PanelProps) {
  const manifest = model.completeImport?.parserManifest;
  if (!manifest) {
    return (
      <Text style={styles.muted}>
        No parser-v2 source manifest. Re-import original files for complete evidence.
      </Text>
    );
  }
  return (
    <>
      <Text style={styles.code}>SOURCE SET SHA-256 {manifest.sourceSetSha256}</Text>
      <Text style={styles.code}>PARSED MODEL SHA-256 {manifest.parsedModelSha256}</Text>
      <EvidenceTable columns={SOURCE_COLUMNS} rows={manifest.sourceFiles} />
    </>
  );
}
