import { FormPage } from '../../../ui/form/FormPage';
import { LdErrorDisclosure } from '../../../ui/strong/LdErrorDisclosure';
import { MOBILE_WORKFLOW_STAGE_IDS } from '../../workflow/stages';
import { LdWorkflowStepHelp } from './LdWorkflowStepHelp';

/** What the workbench says of its stages, and of a failure at its start. */
export const StageSamples = () => (
  <FormPage>
    {MOBILE_WORKFLOW_STAGE_IDS.map((stage) => (
      <LdWorkflowStepHelp key={stage} stage={stage} />
    ))}
    <LdErrorDisclosure detail="database disk image is malformed" title="Could not open the local workspace" />
  </FormPage>
);
