import { useMemo } from 'react';
import { QuietLine } from '../../ui/QuietLine';
import { LdNotice } from '../../ui/strong/panels';
import { isSound } from '../kinds/record-members';
import { type Remark, remarksOn, remarkText } from '../model/evidence/remarks';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';

interface RemarksProps {
  place: {
    revision: DevelopmentRevision;
    step: DevelopmentStep | null;
    snapshot: LoadDevelopmentSnapshot;
  };
  pointIds: readonly string[];
  /** What is being written of this run stands there already. */
  exceptRunId?: string;
}

/** What was written of test points, and of weaker charges. */
export function useRemarks({ place: { revision, step, snapshot }, pointIds, exceptRunId }: RemarksProps) {
  const points = pointIds.join();
  return useMemo(() => {
    if (!step || points === '') return [];
    const revisions = snapshot.revisions.filter(isSound);
    const runs = snapshot.runs.filter(({ id }) => id !== exceptRunId);
    return remarksOn(revision, step, points.split(','), { ...snapshot, revisions, runs });
  }, [revision, step, snapshot, points, exceptRunId]);
}

/** What was written of these very charges stands out from what was written of weaker ones, which is read in passing. */
export function RemarkNotices({ remarks }: { remarks: readonly Remark[] }) {
  const [own, weaker] = [false, true].map((isWeaker) =>
    remarks.filter((remark) => remark.isWeaker === isWeaker).map(remarkText),
  ) as [string[], string[]];
  return (
    <>
      {own.length > 0 && <LdNotice>{own.join('\n')}</LdNotice>}
      {weaker.length > 0 && <QuietLine lines={3} onStrong texts={weaker} />}
    </>
  );
}

/** Whoever is about to load these rounds again reads once more what they wrote of them. */
export const Remarks = (props: RemarksProps) => <RemarkNotices remarks={useRemarks(props)} />;
