/*
 * Checks when the audit view lets a request through and how it marks a report that was overtaken.
 * Each test renders the view by way of `open`, which lays the case's changes over props that leave
 * only consent wanting. Buttons are found by their exact labels, so a new wording in the view has
 * to be repeated here.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { DevelopmentAiAudit } from '../../model/records/outcome-types';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { createReadyPlan } from '../../model/testing/plan-fixture';
import { LoadDevelopmentAiAuditView } from './LoadDevelopmentAiAuditView';

const analysis = analysisWithCandidate(createReadyPlan().revision, 'point-2');
/**
 * Holds only part of a real audit, hence the cast through `unknown`. The three lists must be there
 * even when empty, because the view maps over them. The missing `completedAt` shows as a dash.
 */
const report = {
  id: 'audit-1',
  analysisRunId: analysis.id,
  analysisFingerprint: analysis.analysisFingerprint,
  status: 'complete',
  title: 'Report',
  summary: 'One run was shot.',
  claims: [],
  suggestions: [
    { id: 'suggestion-1', title: 'repeat unchanged', rationale: 'Shot once.', action: 'repeat_run' },
  ],
  limitations: [],
  createdAt: '2026-08-20T12:05:00.000Z',
} as unknown as DevelopmentAiAudit;

type Changes = Partial<Parameters<typeof LoadDevelopmentAiAuditView>[0]>;

function open(changes: Changes = {}) {
  const onGenerate = vi.fn();
  const props = { analysis, audits: [], online: true, available: true, onBack: vi.fn(), onGenerate };
  // `changes` come after the defaults and win over them. `onUseSuggestion` is set last, since
  // without it the draft button would not be drawn at all.
  render(<LoadDevelopmentAiAuditView {...props} {...changes} onUseSuggestion={vi.fn()} />);
  return onGenerate;
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const isOff = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true';
const consent = () => press('REVIEW AND CONFIRM DATA SHARING');

const GENERATE = 'GENERATE OPTIONAL AI AUDIT';
const AGAIN = 'GENERATE A NEW AUDIT OF THIS ANALYSIS';
const DRAFT = 'USE AS A USER-REVIEWED DRAFT';

// Apart from the first row, consent is given before the press, so that it cannot be what stops the
// request. The last row holds a report, which is why its button bears the other label.
test.each<[string, Changes, string]>([
  ['there is no consent', {}, GENERATE],
  ['one is under way', { doing: 'Waiting' }, GENERATE],
  ['there is no connection', { online: false }, GENERATE],
  ['the server has no service', { available: false, audits: [report] }, AGAIN],
])('nothing is asked while %s', (obstacle, changes, button) => {
  const onGenerate = open(changes);
  if (obstacle !== 'there is no consent') consent();
  press(button);
  expect(onGenerate).not.toHaveBeenCalled();
});

test('a request that failed says why, and goes again', () => {
  const onGenerate = open({ failure: 'The server is being repaired.' });
  // `getByText` throws when nothing matches, so this line is itself the check that the reason is
  // shown.
  screen.getByText('The server is being repaired.');
  consent();
  press('RETRY');
  expect(onGenerate).toHaveBeenCalledOnce();
});

// The two stale rows take different ways: one is told by the caller, the other is found by
// comparing fingerprints.
test.each<[string, Changes, boolean]>([
  ['COMPLETE', {}, false],
  ['COMPLETE · STALE', { analysisStale: true }, true],
  ['COMPLETE · STALE', { audits: [{ ...report, analysisFingerprint: 'older' }] }, true],
])('a report shows as %s', (eyebrow, changes, isOvertaken) => {
  open({ audits: [report], ...changes });
  screen.getByText(eyebrow);
  expect(isOff(DRAFT)).toBe(isOvertaken);
});
