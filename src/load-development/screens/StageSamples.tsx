import { FormPage } from '../../ui/form/FormPage';
import { LdErrorDisclosure } from '../../ui/strong/LdErrorDisclosure';
import { WORKFLOW_STAGE_GUIDANCE, type WorkflowStageId } from '../workflow/stage-guidance';
import { LdWorkflowStepHelp } from './LdWorkflowStepHelp';

const STAGES = Object.keys(WORKFLOW_STAGE_GUIDANCE) as WorkflowStageId[];

/** What the workbench says of its stages, and of a failure at its start. */
export const StageSamples = () => (
  <FormPage>
    {STAGES.map((stage) => (
      <LdWorkflowStepHelp key={stage} stage={stage} />
    ))}
    <LdErrorDisclosure detail="database disk image is malformed" title="Could not open the local workspace" />
  </FormPage>
);
