import { PLAN_OPERATIONS } from './plans';
import { RUN_OPERATIONS } from './runs';
import { WORKSPACE_OPERATIONS } from './workspaces';

/** All that can be done at the workbench. A new operation is a line in one of these. */
export const OPERATIONS = { ...WORKSPACE_OPERATIONS, ...PLAN_OPERATIONS, ...RUN_OPERATIONS };
