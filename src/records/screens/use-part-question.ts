import type { Dialogs } from '../../platform/dialogs';
import { withConfirmed } from '../called-right';
import type { RenamedInLoad } from '../forms/renamed-in-load';
import type { SaveAnswer } from '../forms/save-answers';
import { withPartCalled } from '../parts/renamed-part';
import { askWhichIsMeant } from './new-record-ways';
import { useAfterDrawing } from './use-after-drawing';

interface Asking<Way> {
  dialogs: Pick<Dialogs, 'show'>;
  answers: readonly SaveAnswer[];
  answer(given: SaveAnswer): void;
  save(way: Way): void;
}

/**
 * Asks once whether a part only got another name in a record, before a save judges what stands beside it. The save goes on with the
 * answer; false where there is nothing to ask.
 */
export function usePartQuestion<Way>({ dialogs, answers, answer, save }: Asking<Way>) {
  const saveOn = useAfterDrawing(save);

  const isAnswered = ({ id, name }: RenamedInLoad) =>
    answers.some(({ part }) => part?.id === id && part.name === name);

  return (parts: readonly RenamedInLoad[], way: Way): boolean => {
    const part = parts.find((each) => !isAnswered(each));
    if (!part) return false;
    const { id, member, name, keptAsOther } = part;
    function goOn(change: SaveAnswer['change']) {
      answer({ part: { id, member, name }, change });
      saveOn(way);
    }
    askWhichIsMeant(dialogs, {
      ...part,
      cancel: 'KEEP EDITING',
      add: () => goOn(withConfirmed(keptAsOther)),
      change: (weightGrains, keeps = []) =>
        goOn((document) => withConfirmed(keeps)(withPartCalled(id, name, weightGrains)(document))),
    });
    return true;
  };
}
