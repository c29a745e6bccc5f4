/*
 * Shows the title, reason and proposed action of an audit suggestion above the plan's usual
 * controls. It only displays them and changes nothing in the plan.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { spaced } from '../../../shared/words';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { useBench } from '../bench-context';

/** What an audit suggests for this plan, once the owner has asked to see it here. */
export function SuggestionSection({ planId }: { planId: string }) {
  const suggested = useStore(useBench().aiAudits, (state) => state.suggested);
  // Covers two cases: no suggestion was asked for, or it belongs to another plan. Past this line
  // the suggestion is known to exist.
  if (suggested?.planId !== planId) return null;
  const { title, rationale, action } = suggested.suggestion;
  return (
    <LdSection eyebrow="UNSAVED AI SUGGESTION DRAFT" title={title}>
      <LdNotice warning>{rationale}</LdNotice>
      <Text style={common.text}>
        {`Suggested action: ${spaced(action)}. Review the ordinary plan/run controls below. Nothing has been created, branched, repeated, or saved by AI.`}
      </Text>
    </LdSection>
  );
}
