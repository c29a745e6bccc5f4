/*
 * Holds the words that are asked before a plan is hidden, shown again or reactivated.
 */
import type { Question } from '../../../core/asking';
import type { DevelopmentPlan } from '../../model/records/plan-types';

export const HIDE: Question = {
  title: 'Hide this plan?',
  message:
    'The plan will move to Hidden plans. Its status, revisions, runs, results, photos, linked targets and QR routes remain retained.',
  confirm: 'HIDE PLAN',
};

export const SHOW: Question = {
  title: 'Show this plan again?',
  message:
    'The plan will return to its normal workspace list with its existing status and all retained records unchanged.',
  confirm: 'SHOW PLAN',
};

/**
 * Built for each plan because the message begins with its title: a plan called “Ladder” is asked
 * about as “Ladder and every retained revision remain unchanged.”
 */
export const reactivation = ({ title }: DevelopmentPlan): Question => ({
  title: 'Reactivate abandoned plan?',
  message: `${title} and every retained revision remain unchanged. The plan will return as PAUSED so you can review it before creating new work.`,
  confirm: 'REACTIVATE AS PAUSED',
});
