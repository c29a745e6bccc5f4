import { useMemo } from 'react';
import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useDocument, useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { cardStyles } from '../../ui/styles/card';
import { otherRoundsNotice } from '../box-of-shot';
import { CautionLine } from './CautionLine';
import { useOtherBoxBeingShot } from './use-box-being-shot';

/** Says beside the clicks that they are for other rounds than those that the shooter has named. */
export function OtherRounds({ solution }: { solution: BallisticSolution }) {
  const { open } = useSubject(createFormRequests);
  const box = useOtherBoxBeingShot();
  const document = useDocument((now) => now);
  const notice = useMemo(() => box && otherRoundsNotice(document, box, solution), [document, box, solution]);
  if (!notice) return null;
  const { text, request } = notice;
  return request ? (
    <CautionLine action="GO ON WITH THIS BOX" onPress={() => open(request)} onStrong text={text} />
  ) : (
    <Text style={cardStyles.warning}>{text}</Text>
  );
}
