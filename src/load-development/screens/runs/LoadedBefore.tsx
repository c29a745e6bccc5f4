/*
 * Deals with rounds that were loaded before a plan was changed and are still unfired. isFromBefore
 * asks whether rounds being confirmed are those same ones and resolves with the answer;
 * LoadedBefore lists the boxes by run and leads to each run's ammunition. Both describe a box
 * through lineOfBox, so the question and the notice speak of it in the same words.
 */
import { View } from 'react-native';
import { ask } from '../../../core/asking';
import type { Dialogs } from '../../../platform/dialogs';
import { grouped } from '../../../shared/grouped';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { revisionName } from '../../model/plans/revision-words';
import type { DevelopmentBatch } from '../../model/records/run-types';
import { codeOnBox } from '../../model/runs/taken-over';
import type { Places } from '../../workbench/place';
import type { BoxBefore } from '../../workflow/boxes-before';
import { useBench } from '../bench-context';

/**
 * Takes all batches first, as codeOnBox needs them to name one box; what it returns can then be
 * handed straight to map.
 */
const lineOfBox =
  (all: readonly DevelopmentBatch[]) =>
  ({ box, left, held, pointId }: BoxBefore): string =>
    `• ${counted(left, 'round')} with ${held}, box “${codeOnBox(box, all)}”${pointId ? '' : ': no test point has them by now'}`;

/** Whether rounds that are confirmed are those of former boxes; null where nobody has said. */
export const isFromBefore = (
  dialogs: Dialogs,
  boxes: readonly BoxBefore[],
  all: readonly DevelopmentBatch[],
): Promise<boolean | null> =>
  new Promise((answer) => {
    const question = {
      title: 'Are these the rounds from before?',
      message: [
        'Loaded before the plan was changed, and not fired yet:',
        ...boxes.map(lineOfBox(all)),
        'If they are the same, they count here, and in their former run no longer.',
      ].join('\n'),
      // The first of the two is the main button: mostly they are the same.
      another: { label: 'YES, THE SAME ROUNDS', onPress: () => answer(true) },
      confirm: 'NO, OTHER ROUNDS',
      cancel: 'DON’T CONFIRM',
    };
    // Three answers leave by three ways: true through another in the question, false through
    // confirm, null through cancel. One of them has to be called, or whoever awaits the promise
    // never goes on.
    ask(
      dialogs,
      question,
      () => answer(false),
      () => answer(null),
    );
  });

interface LoadedBeforeProps {
  place: Places['plan'];
  boxes: readonly BoxBefore[];
  onOpen?: () => void;
}

/** Rounds that were loaded before the plan was changed, with the way to their run. */
export function LoadedBefore({ place, boxes, onOpen }: LoadedBeforeProps) {
  // A place that has its run already is not told that a new run can take the rounds over. Without
  // one, the line appears once at least one box of the group has a test point.
  const { revision, snapshot, run: newRun } = place;
  const { stages } = useBench();
  const lineOf = lineOfBox(snapshot.developmentBatches);
  // A group exists only because a box fell into it, so its first box is there. That box's revision
  // names the whole group.
  return [...grouped(boxes, ({ run }) => run)].map(([run, ofRun]) => (
    <View key={run.id} style={{ gap: 8 }}>
      <LdNotice warning>
        {[
          `Loaded for ${revisionName(ofRun[0]!.planned, revision)}, and not fired yet:`,
          ...ofRun.map(lineOf),
          ...(!newRun && ofRun.some(({ pointId }) => pointId) ? ['A new run can take them over.'] : []),
        ].join('\n')}
      </LdNotice>
      <View style={common.row}>
        <LdButton
          compact
          label="OPEN THAT RUN"
          onPress={() => {
            // onOpen comes before the stage is opened, and the opening is not waited for.
            onOpen?.();
            void stages.openRun(run, 'ammunition');
          }}
        />
      </View>
    </View>
  ));
}
