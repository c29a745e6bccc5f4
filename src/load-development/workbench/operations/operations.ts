import { ANALYSIS_OPERATIONS } from './analyses';
import { ARTIFACT_OPERATIONS } from './artifacts';
import { EVIDENCE_OPERATIONS } from './evidence';
import { OUTCOME_OPERATIONS } from './outcomes';
import { PLAN_OPERATIONS } from './plans';
import { RUN_OPERATIONS } from './runs';
import { WORKSPACE_OPERATIONS } from './workspaces';

/** All that can be done at the workbench. A new operation is a line in one of these. */
export const OPERATIONS = {
  ...WORKSPACE_OPERATIONS,
  ...PLAN_OPERATIONS,
  ...RUN_OPERATIONS,
  ...ANALYSIS_OPERATIONS,
  ...OUTCOME_OPERATIONS,
  ...ARTIFACT_OPERATIONS,
  ...EVIDENCE_OPERATIONS,
};
