/*
 * Shows the owner's templates, the built-in ones and those of the community, and lets an own
 * template be submitted or withdrawn. Cards only display; the buttons go through one shared set of
 * actions, which runs the work and shows its outcome at the template it was begun from. What the
 * community store currently offers is laid over the own templates before they are shown.
 */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { counted, inWords } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { WorkflowTemplate } from '../../model/records/plan-types';
import { asOffered } from '../../sync/community-templates';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from '../../templates/built-in';
import { workspaceRoute } from '../../workbench/route/route';
import { useBench } from '../bench-context';
import { Fold } from '../Fold';
import type { PlaceProps } from '../place-props';
import { CommunityTemplates } from './CommunityTemplates';
import { TemplateButton } from './TemplateButton';
import { type TemplateActions, useTemplateActions } from './use-template-actions';

/** The ways of developing a load that plans can begin with. */
export function TemplateLibrary({ place: { profile, snapshot } }: PlaceProps<'workspace'>) {
  const { workbench, communityTemplates } = useBench();
  // Goes into asOffered for the card alone. The publication buttons get the template as the
  // snapshot holds it.
  const offered = useStore(communityTemplates, (state) => state.offered);
  // Made once here and passed both to the own templates and to the community list. While one thing
  // is being done, the buttons that heed isOff are off in both, so a second call to this hook
  // further down would let two things run at once.
  const actions = useTemplateActions();
  return (
    <>
      <LdButton compact label="← WORKSPACE" onPress={() => workbench.goTo(workspaceRoute(profile.id))} />
      <LdSection eyebrow="BUILT-IN + MY TEMPLATES" title="Reusable workflows">
        <Text style={common.text}>
          Templates contain experiment structure only. Powder charges, seating values, component lots, private
          labels, instructions, notes, and results are removed before a publication draft is created.
        </Text>
        {snapshot.templates.map((template) => (
          <TemplateCard key={template.id} template={asOffered(template, offered)}>
            <Publication actions={actions} template={template} />
          </TemplateCard>
        ))}
        <Fold
          startsOpen={snapshot.templates.length === 0}
          summary="Come with the app"
          title={`BUILT-IN · ${BUILT_IN_DEVELOPMENT_TEMPLATES.length}`}
        >
          {BUILT_IN_DEVELOPMENT_TEMPLATES.map((template) => (
            <TemplateCard key={template.id} template={template} />
          ))}
        </Fold>
      </LdSection>
      <CommunityTemplates actions={actions} />
    </>
  );
}

/**
 * The built-in templates pass no children, so their cards end with the list of steps and offer no
 * action.
 */
function TemplateCard({ template, children }: { template: WorkflowTemplate; children?: ReactNode }) {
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
          {`• ${step.name} · ${counted(step.testPoints.length, 'point')}`}
        </Text>
      ))}
      {children}
    </LdCard>
  );
}

const PREVIEW =
  'Preview is recipe-free and attested. Submission requires connected normalized sync and enters server moderation; the app never marks it published.';

/** The way of an own template to the community, and back. */
function Publication({ template, actions }: { template: WorkflowTemplate; actions: TemplateActions }) {
  const { communityTemplates } = useBench();
  // The id is also the place where the outcome is told: the buttons give it as toldAt, and
  // outcomeAt shows something only for the id that began the last work.
  const { id, visibility, publicationStatus, publicationId } = template;
  const isDraft = publicationStatus === 'draft_pending_moderation';
  // Submitted and published templates can both be withdrawn, but the button also needs a
  // publicationId. A template in any other status, apart from a draft, gets no button, though an
  // outcome told at it stays visible.
  const isOut = publicationStatus === 'pending_moderation' || publicationStatus === 'published';
  // Stands after the hook, since React needs the same hooks in every render.
  if (visibility !== 'personal') return null;
  return (
    <>
      {actions.outcomeAt(id)}
      {isDraft && (
        <>
          <LdNotice>{PREVIEW}</LdNotice>
          <TemplateButton
            actions={actions}
            doing="Submit publication"
            done="Submitted. Once the server offers it to everybody, it is called published here."
            label="SUBMIT RECIPE-FREE DRAFT FOR MODERATION"
            toldAt={id}
            work={() => communityTemplates.publish(template)}
          />
        </>
      )}
      {isOut && publicationId && (
        <TemplateButton
          actions={actions}
          danger
          doing="Withdraw publication"
          done="Withdrawn. It stays among your own templates."
          label="WITHDRAW PUBLICATION"
          toldAt={id}
          work={() => communityTemplates.withdraw(template)}
        />
      )}
    </>
  );
}
