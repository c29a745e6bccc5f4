/*
 * Shows the warnings that a solution carries, split by `solutionNotices` into those due for this
 * shot and those it merely rests on. Due ones stand in full, and those for a range day can be
 * pressed to plan one. The rest share one quiet line with a remark on the load.
 */
import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useDocument, useSubject } from '../../core/core-context';
import { comparedAtLoad } from '../../records/charges/load-notices';
import { createDopeParts } from '../../records/dope-parts';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { solutionNotices } from '../solution-basis';
import { CautionLine } from './CautionLine';

/** The calculation's own warnings: those that matter for this shot in sight, the others in one line. */
export function SolutionNotices({ solution }: { solution: BallisticSolution }) {
  const { leadTo } = useSubject(createDopeParts);
  const { due, basis } = solutionNotices(solution);
  // The load is looked up in the document as it is now. If it is gone, there is nothing to
  // compare.
  const compared = useDocument((document) => {
    const load = document.loads.find(({ id }) => id === solution.loadId);
    return load ? comparedAtLoad(load, document) : '';
  });
  // Drops the empty text of a load without a remark, so that it neither counts nor opens the quiet
  // line.
  const notices = [...basis, compared].filter(Boolean);
  return (
    <>
      {due.map(({ warning, meaning, isForRangeDay }) => {
        // The trim takes away the space that an empty meaning leaves behind.
        const text = `NOTICE: ${warning} ${meaning}`.trim();
        return isForRangeDay ? (
          <CautionLine
            action="PLAN A RANGE DAY"
            key={warning}
            onPress={() => leadTo('range day')}
            onStrong
            text={text}
          />
        ) : (
          <Text key={warning} style={cardStyles.warning}>
            {text}
          </Text>
        );
      })}
      {notices.length > 0 && (
        <QuietLine
          onStrong
          texts={notices.map((warning) => `NOTICE: ${warning}`)}
          title="What this solution rests on"
        />
      )}
    </>
  );
}
