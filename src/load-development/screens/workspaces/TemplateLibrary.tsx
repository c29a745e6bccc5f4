import { Text } from 'react-native';
import { inWords } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { WorkflowTemplate } from '../../model/records/plan-types';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from '../../templates/built-in';
import { workspaceRoute } from '../../workbench/route/route';
import { useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';

/** The ways of developing a load that plans can begin with. */
export function TemplateLibrary({ place: { profile, snapshot } }: PlaceProps<'workspace'>) {
  const { goTo } = useWorkbench();
  return (
    <>
      <LdButton compact label="← WORKSPACE" onPress={() => goTo(workspaceRoute(profile.id))} />
      <LdSection eyebrow="BUILT-IN + MY TEMPLATES" title="Reusable workflows">
        <Text style={common.text}>
          Templates contain experiment structure only. Powder charges, seating values, component lots, private
          labels, instructions, notes, and results are removed before a publication draft is created.
        </Text>
        {[...BUILT_IN_DEVELOPMENT_TEMPLATES, ...snapshot.templates].map((template) => (
          <TemplateCard key={template.id} template={template} />
        ))}
      </LdSection>
    </>
  );
}

function TemplateCard({ template }: { template: WorkflowTemplate }) {
  const { name, visibility, revision, steps, publicationStatus, description } = template;
  return (
    <LdCard>
      <Text style={common.subheading}>{name}</Text>
      <Text style={common.muted}>
        {`${visibility.toUpperCase()} · revision ${revision} · ${steps.length} steps · ${inWords(publicationStatus)}`}
      </Text>
      <Text style={common.text}>{description}</Text>
      {steps.map((step) => (
        <Text key={step.id} style={common.muted}>
          {`• ${step.name} · ${step.testPoints.length} points`}
        </Text>
      ))}
    </LdCard>
  );
}
