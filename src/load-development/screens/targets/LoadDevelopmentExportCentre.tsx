/*
 * Lays out the reports, target pack, results intake and archive of a plan, in an order that
 * depends on whether a run is open and whether it stands at its results. Reports and intake each
 * have two possible spots, of which one is used at a time.
 */
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { isOpen, revisionAbove } from '../../workbench/place';
import { planRoute, runRoute } from '../../workbench/route/route';
import { ArchiveSection } from '../archive/ArchiveSection';
import { useBench, useWorkbench } from '../bench-context';
import { IntakeSection } from '../intake/IntakeSection';
import type { PlaceProps } from '../place-props';
import { ReportSections } from '../reports/ReportSections';
import { TargetPackPanel } from './TargetPackPanel';

const NO_RUN = 'Open this centre from a specific run to generate unique target assignments.';

/** Where what a plan and its runs hold leaves the phone. */
export function LoadDevelopmentExportCentre({ place }: PlaceProps<'plan'>) {
  const { goTo } = useWorkbench();
  // Null while only the plan is open: BACK then leads to the plan, and a notice replaces the
  // target panel.
  const { run } = place;
  // Whoever comes from a run's results has some to bring in, and needs no targets for it.
  const isShot = useStore(useBench().stages, ({ section }) => run !== null && section === 'results');
  // The panel is keyed by run id because it reads its starting choices once, on mounting; without
  // the key another run would keep the former run's choices.
  return (
    <>
      <LdButton
        compact
        label="← BACK"
        onPress={() => goTo(run ? runRoute(run) : planRoute(revisionAbove(place)))}
      />
      {!run && <ReportSections place={place} />}
      {isShot && <IntakeSection place={place} />}
      <LdSection eyebrow="TARGET PACKS · A4 · LARGE PURPOSE LABELS" title="Printable target pack">
        {isOpen('run', place) ? (
          <TargetPackPanel key={place.run.id} place={place} />
        ) : (
          <LdNotice>{NO_RUN}</LdNotice>
        )}
      </LdSection>
      {!isShot && <IntakeSection place={place} />}
      {run && <ReportSections place={place} />}
      <ArchiveSection place={place} />
    </>
  );
}
