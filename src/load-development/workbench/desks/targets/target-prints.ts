/*
 * Makes the PDFs of targets, either for a planned step or for the rounds of a run, and gives them
 * to the paper's outputs. Both ways wait for hearFirst, draw from the snapshot as it is then, save
 * the PDF, record it through the workbench and only then return it. If one of these steps fails,
 * the promise rejects and no PDF is handed on. A pack also looks back at what was last recorded
 * for its run, and names it as its source if it looks the same.
 */
import type { HearFirst } from '../../../../core/other-phones';
import type { Paper } from '../../../../paper/paper';
import type { KeptPdf } from '../../../../paper/ways-out';
import type { Platform } from '../../../../platform/platform';
import type { SaidOfRounds } from '../../../documents/targets/labels';
import { createOfflinePlanTargetSet, type OfflineSetEntry } from '../../../documents/targets/offline-set';
import { createDevelopmentTargetOutput } from '../../../documents/targets/output';
import {
  createDevelopmentTargetPack,
  type DevelopmentTargetPack,
  type TargetPackEntry,
} from '../../../documents/targets/pack';
import { packOfRun } from '../../../documents/targets/pack-manifest';
import { isSameLook, type PrintedLook, printedLook } from '../../../documents/targets/visual-settings';
import { withPowderByNow } from '../../../model/plans/powder';
import type { DevelopmentArtifact } from '../../../model/records/evidence-types';
import type { DevelopmentRevision } from '../../../model/records/plan-types';
import type { DevelopmentRun } from '../../../model/records/run-types';
import { newest } from '../../../model/values/newest';
import { notedOfRun, notToFire, saidOfCharges } from '../../../workflow/loaded-boxes';
import { resolveOfflinePlanTargetsReadiness } from '../../../workflow/readiness';
import { runNameAmong } from '../../../workflow/run-names';
import { placeAt, requirePlace } from '../../place';
import { offlineTargetsRoute } from '../../route/route';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
import { retainedFile } from '../files/retained-file';

/** What was printed last for the run. */
export function lastPackOf(
  artifacts: readonly DevelopmentArtifact[],
  run: DevelopmentRun,
): DevelopmentTargetPack | null {
  // packOfRun serves twice: first it leaves out artifacts that hold no pack of this run, then it
  // reads the pack out of the newest one. Without any, the result is null.
  const last = newest(artifacts.filter((artifact) => packOfRun(artifact, run)));
  return last && packOfRun(last, run);
}

/** The pack of which the next one is a reprint. Whoever changes the look makes other paper. */
export function reprintedPack(
  artifacts: readonly DevelopmentArtifact[],
  run: DevelopmentRun,
  look: PrintedLook,
): DevelopmentTargetPack | null {
  // Only the last pack is compared. After packs with look A and then look B, another with look A
  // is a reprint of none.
  const last = lastPackOf(artifacts, run);
  return last && isSameLook(last, look) ? last : null;
}

interface TargetPrintPorts extends Pick<Platform, 'files' | 'sha256'> {
  workbench: Workbench;
  paper: Paper;
  hearFirst: HearFirst;
}

/** Targets on paper. Each set is kept and recorded before any dialog opens: none reaches the range unknown. */
export function createTargetPrints({ workbench, paper, hearFirst, files, sha256 }: TargetPrintPorts) {
  const output = createDevelopmentTargetOutput(paper, files.documents);

  const retained = (pdf: KeptPdf) => retainedFile({ files, sha256 }, pdf);

  /** The revision as its powder is called by now: a box and its target say the same. */
  const asCalledNow = (revision: DevelopmentRevision) =>
    withPowderByNow(revision, workbench.getState().snapshot.powders);

  /** What there is to say of planned rounds, or of those that were loaded for a run. */
  function saidOfRounds(revision: DevelopmentRevision, stepId: string, run?: DevelopmentRun): SaidOfRounds {
    const { snapshot } = workbench.getState();
    const plan = snapshot.plans.find(({ id }) => id === revision.planId);
    const step = revision.steps.find(({ id }) => id === stepId);
    // Spread into a set or pack, an empty object adds no field.
    if (!plan || !step) return {};
    const place = { plan, revision, snapshot };
    return {
      warnings: saidOfCharges(place),
      notToFire: notToFire(place, step, run),
      noted: run && notedOfRun(snapshot, run),
    };
  }

  /** Another phone may have planned other charges since the button was drawn. */
  function assertStillPlanned({ revision, stepId }: OfflineSetEntry): void {
    // The entry holds the revision and step as they were when the button was drawn, so both are
    // looked up again by their ids. Throwing here ends keepOfflineSet before a PDF exists.
    const { snapshot } = workbench.getState();
    const place = requirePlace('step', placeAt(offlineTargetsRoute(revision, stepId), snapshot));
    const safetyAcknowledgement = place.acknowledgement;
    const { ready, message } = resolveOfflinePlanTargetsReadiness({
      ...place,
      safetyAcknowledgement,
      stepId,
    });
    if (!ready) throw new Error(message);
  }

  async function keepOfflineSet(entry: OfflineSetEntry): Promise<KeptPdf> {
    const { revision, stepId } = entry;
    // This wait has to come before the first look at the snapshot, so that what arrives meanwhile
    // counts in the check and in the words on the sheets.
    await hearFirst();
    assertStillPlanned(entry);
    // The entry is spread first, so that the revision with the powder's present name replaces its
    // own.
    const set = createOfflinePlanTargetSet({
      ...entry,
      revision: asCalledNow(revision),
      ...saidOfRounds(revision, stepId),
    });
    const pdf = await output.saveOfflinePlanTargetPdf(set);
    // The record gets the revision as the entry has it; the present powder name is only for the
    // paper.
    const file = { ...(await retained(pdf)), revision };
    // Awaited before the PDF is returned, so a set that can't be recorded never gets to the
    // printer or the share sheet.
    await requireDone(workbench, workbench.do.recordOfflineTargets(file, stepId, set));
    return pdf;
  }

  // The caller can't say what is being reprinted: that is found here, from the artifacts.
  async function keepPack(entry: Omit<TargetPackEntry, 'reprintOf'>): Promise<KeptPdf> {
    const { revision, run } = entry;
    await hearFirst();
    const { snapshot } = workbench.getState();
    const { artifacts, developmentBatches: boxes } = snapshot;
    // Searched after hearFirst, so a pack that arrived during the wait can be the one reprinted.
    const reprintOf = reprintedPack(artifacts, run, printedLook(entry));
    // The run's label is changed in a copy, to tell apart runs that are called the same. The
    // record below gets the run itself.
    const pack = createDevelopmentTargetPack({
      ...entry,
      run: { ...run, label: runNameAmong(run, snapshot) },
      revision: asCalledNow(revision),
      boxes,
      reprintOf,
      ...saidOfRounds(revision, run.stepId, run),
    });
    const pdf = await output.saveDevelopmentTargetPdf(pack);
    const { printBatchId, reprintOfBatchId, printInstances, density } = pack;
    // The whole pack goes into the manifest, because both the lookup of a scanned code and
    // lastPackOf read it from there later.
    const document = {
      ...(await retained(pdf)),
      revision,
      run,
      kind: 'target_pdf',
      metadata: {
        printBatchId,
        reprintOfBatchId: reprintOfBatchId ?? '',
        physicalTargetCount: printInstances.length,
        density,
      },
      manifest: { ...pack },
    } as const;
    await requireDone(workbench, workbench.do.recordArtifact(document));
    return pdf;
  }

  // Printing and sharing both go through the same function, so neither can skip the recording.
  return {
    offlineSets: paper.outputOf(keepOfflineSet, 'Share TallowVane offline plan targets'),
    packs: paper.outputOf(keepPack, 'Share load-development targets'),
  };
}

export type TargetPrints = ReturnType<typeof createTargetPrints>;
