import { Fragment } from 'react';
import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LoadProfile } from '../../../records/record-types';
import { useRetoldGroup } from '../../../records/screens/RetoldGroup';
import { useRetoldVelocity } from '../../../records/screens/RetoldVelocity';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { cabinetLoadOf } from '../../model/accepted-load/cabinet-load';
import type { Places } from '../../workbench/place';

interface RetoldLoadsProps {
  place: Places['step'] | Places['run'];
  /** A load's receipt says it of its group by itself. */
  hasReceipts?: boolean;
}

/** The loads that came of this step, or were measured in it, where its shots say something else by now of their velocity, or of the group that they were chosen by. */
export function RetoldLoads({ place: { revision, step, snapshot }, hasReceipts = false }: RetoldLoadsProps) {
  const loads = useDocument((document) => document.loads);
  const ofStep = new Set(
    snapshot.analyses.flatMap(({ id, revisionId, stepId }) =>
      revisionId === revision.id && stepId === step?.id ? id : [],
    ),
  );
  return snapshot.acceptedLoads.map((accepted) => {
    const load = cabinetLoadOf(accepted, loads);
    const isChosenHere = ofStep.has(accepted.provenance.analysisRunId);
    const isMeasuredHere = ofStep.has(load?.velocityOfShots?.analysisId ?? '');
    return load && isPersonalItemVisible(load) && (isChosenHere || isMeasuredHere) ? (
      <Fragment key={load.id}>
        {isChosenHere && !hasReceipts && <RetoldGroupNotice load={load} />}
        <RetoldLoad load={load} />
      </Fragment>
    ) : null;
  });
}

export function RetoldGroupNotice({ load }: { load: LoadProfile }) {
  const text = useRetoldGroup(load);
  return text ? <LdNotice warning>{text}</LdNotice> : null;
}

function RetoldLoad({ load }: { load: LoadProfile }) {
  const retold = useRetoldVelocity(load);
  if (!retold) return null;
  const { text, ...button } = retold;
  return (
    <>
      <LdNotice warning>{text}</LdNotice>
      <LdButton {...button} />
    </>
  );
}
