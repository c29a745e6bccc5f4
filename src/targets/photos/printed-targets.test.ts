/*
 * Checks that one sheet stays one entry in the list of printed sheets, whether it is printed
 * again, restored from JSON or merged from several phones. What was known of the paper must
 * survive each of these.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { newSheet } from '../targets';
import { withPrintedTargets } from './printed-targets';
import { createTargetPhotoTargetLink } from './target-link';
import { mergeTargetPhotoWorkspaceStates } from './workspace/merge';
import { normalizeTargetPhotoWorkspaceState } from './workspace/restore';

test('a sheet that is printed or shot again is one sheet, the last one, and still says for which distance', () => {
  const [first, second] = [newSheet(), newSheet()].map((sheet) => createTargetPhotoTargetLink(sheet));
  // Only this print of the first sheet carries a distance and a load; the later one in the list
  // has neither.
  const at100 = { ...first!, printedForM: 100, printedForLoadId: 'match' };
  const printed = withPrintedTargets(createDefaultData(), [at100, second!, first!]).targetPhotoWorkspace;
  // Printing the first sheet again moves it behind the second, and its 100 m is kept because the
  // new link is spread over the old one.
  expect(printed.printedTargets).toEqual([second, at100]);
  const reopened = normalizeTargetPhotoWorkspaceState(JSON.parse(JSON.stringify(printed)));
  expect(reopened.printedTargets).toEqual([second, at100]);
});

test('two phones that have printed one sheet for two distances or rifles agree on one', () => {
  const link = createTargetPhotoTargetLink(newSheet());
  const context = { profileLabel: 'Ridge' };
  const papers = [
    { printedForM: 100 },
    { printedForM: 100, context },
    { printedForM: 100, context: { profileLabel: 'Vale' } },
    { printedForM: 300 },
    {},
  ];
  const phones = papers.map((paper) =>
    normalizeTargetPhotoWorkspaceState({ schemaVersion: 1, printedTargets: [{ ...link, ...paper }] }),
  );
  // Each of the five phones takes a turn as the starting point and merges all five, itself
  // included, so the outcome can't hang on who begins.
  for (const own of phones) {
    const joined = phones.reduce((known, other) => mergeTargetPhotoWorkspaceStates(known, other), own);
    expect(joined.printedTargets).toEqual([{ ...link, printedForM: 100, context }]);
  }
});
