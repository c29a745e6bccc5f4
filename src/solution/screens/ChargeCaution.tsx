/*
 * Draws a pressable line for each of the gravest cautions about the rounds at hand, narrowed by
 * `only` where the caller asks for that. A press reads the latest document and gathers the
 * messages told with that line into one dialog. Its buttons put the matter off, lead to the run,
 * the batch or the load concerned, and, where stored batches stand behind the caution, offer one
 * answer for them. The lines are drawn from a hook, the dialog from the document at the press, so
 * the dialog can already know of later changes.
 */
import { useCore, useSubject } from '../../core/core-context';
import { activeLoad } from '../../records/active-pair';
import { withConfirmed } from '../../records/called-right';
import { ANOTHER_POWDER } from '../../records/charges/names/powder-question';
import { createFormRequests } from '../../records/form-requests';
import { findBatchRow } from '../../reloading/batch/stored-batches';
import {
  createRunBoxes,
  gravestOf,
  isToldWith,
  type RoundsCaution,
} from '../../reloading/book/rounds-at-hand';
import { keptOfOtherPowder } from '../../reloading/editor/batch-notices';
import { createReloading } from '../../reloading/reloading';
import { roundsSpent } from '../../reloading/screens/rounds-spent';
import { createRoundsBeingShot } from '../rounds-being-shot';
import { CautionLine, type CautionLineProps } from './CautionLine';
import { useCautionsNow } from './use-cautions-now';

interface ChargeCautionProps extends Pick<CautionLineProps, 'onStrong' | 'style'> {
  /** Beside the clicks, without boxes that lie beside the rounds of that shot; beside plans, without the load in use. */
  only?: keyof typeof ONLY;
}

const ONLY = {
  'next shot': ({ isBeside }: RoundsCaution) => !isBeside,
  'boxes of runs': ({ runIds }: RoundsCaution) => runIds !== undefined,
};

/** Says in a line that the load in use, or a box that fits its rifle, is not to be fired; what stands there is told behind that. */
export function ChargeCaution({ only, ...look }: ChargeCautionProps) {
  const core = useCore();
  const { platform, documents, navigation } = core;
  const { open } = useSubject(createFormRequests);
  const { openBatch } = useSubject(createReloading);
  const { cautionsNow } = useSubject(createRoundsBeingShot);
  const runBoxes = useSubject(createRunBoxes);
  // The target is chosen in a fixed order: runs first, then the named batch, and the load in use
  // only where the caution names neither.
  const check = (gravest: RoundsCaution) => {
    const { batchId, batchIds, runIds, title } = gravest;
    const document = documents.latest();
    const load = activeLoad(document);
    // A photographed sheet may wait to be one.
    const batches = batchIds?.filter((id) => findBatchRow(document, id)) ?? [];
    // An id without a row adds nothing here, so `rows` holds found batches only and can be handed
    // on without further checks.
    const rows = batches.flatMap((id) => findBatchRow(document, id) ?? []);
    const kept = rows.length > 0 ? keptOfOtherPowder(rows, document) : undefined;
    // There is room for one more button.
    const answer = kept
      ? { label: ANOTHER_POWDER, onPress: () => documents.update(withConfirmed(kept)) }
      : roundsSpent(core, batches);
    // A `batchId` that has no stored row counts as a photo, which changes the words of the button
    // but not where it leads.
    const what = batchId && findBatchRow(document, batchId) ? 'BATCH' : 'PHOTO';
    platform.dialogs.show({
      title: title ?? load?.name ?? '',
      message: cautionsNow(document)
        .filter((caution) => isToldWith(caution, gravest))
        .map(({ message }) => message)
        .join('\n\n'),
      dismissable: true,
      buttons: [
        { label: 'LATER', look: 'cancel' },
        runIds
          ? {
              label: runIds.length > 1 ? 'OPEN THE FIRST RUN' : 'OPEN THE RUN',
              onPress: () => runBoxes.getState().open(runIds[0]!),
            }
          : batchId
            ? {
                label: `OPEN THE ${batchIds && batchIds.length > 1 ? 'FIRST ' : ''}${what}`,
                // `openBatch` is handed to `goTo` as its second argument instead of being called
                // beside it, so the navigation decides when the batch opens.
                onPress: () =>
                  navigation.goTo({ tab: 'records', recordTab: 'reloading' }, () => openBatch(batchId)),
              }
            : { label: 'OPEN THE LOAD', onPress: () => open({ kind: 'load', id: document.activeLoadId }) },
        ...(batches.length > 0 ? [answer] : []),
      ],
    });
  };
  return gravestOf(useCautionsNow())
    .filter((caution) => !only || ONLY[only](caution))
    .map((caution) => (
      <CautionLine key={caution.line} onPress={() => check(caution)} text={caution.line} {...look} />
    ));
}
