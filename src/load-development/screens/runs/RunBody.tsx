/*
 * Lays out the page of one run: what needs attention first, then the details, then either the
 * ammunition or the results, and last the ways out. The chosen section lives in the stages store,
 * so another screen can open a run at its results, and the tabs write to that same store. Typed
 * text stays in the run editor from the context, and this component takes from it just whether
 * something is pending, which bars the three buttons that leave. The notice at the top watches the
 * editor by itself, so it can appear or go without the rest being drawn again.
 */
import { memo, useEffect, useMemo } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { onTargetInChosenUnits, withChosenUnits } from '../../../shared/units-in-text';
import { useFormPage } from '../../../ui/form/FormPage';
import { onceDrawn } from '../../../ui/once-drawn';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { overtakenFields, overtakenText, takeSaved } from '../../run-editor/draft';
import { type Places, revisionAbove } from '../../workbench/place';
import { planRoute, targetsRoute } from '../../workbench/route/route';
import { ruleByNow } from '../../workflow/counting-runs';
import { useBench } from '../bench-context';
import { RecordSheet } from '../capture/RecordSheet';
import { SupportingAttachments } from '../capture/SupportingAttachments';
import { TargetPhotos } from '../capture/TargetPhotos';
import { useChosenUnits } from '../chosen-units';
import { RuleNeeds } from '../RuleNeeds';
import { TargetsMissing } from '../targets/TargetsMissing';
import { useBroughtIntoView } from '../use-brought-into-view';
import { AmmunitionView } from './AmmunitionView';
import { BoxesCountedApart } from './BoxesCountedApart';
import { BoxesInDoubt } from './BoxesInDoubt';
import { RepeatSection } from './RepeatSection';
import { ResultsView } from './ResultsView';
import { RunDetails } from './RunDetails';
import { useRunContent, useRunEditor } from './run-context';
import { SectionTabs } from './SectionTabs';
import { ShotDispositions } from './ShotDispositions';

interface RunBodyProps {
  place: Places['run'];
  step: DevelopmentStep;
}

/** Drawn anew when the saved records change, and not for a key. */
export const RunBody = memo(function RunBody({ place, step }: RunBodyProps) {
  const editor = useRunEditor();
  const { planEditors, stages } = useBench();
  // A yes or no, so further typing while changes are already pending doesn't draw the page again.
  const isPending = useStore(editor, editor.isPending);
  const section = useStore(stages, (state) => state.section);
  // The plan may judge it otherwise since.
  const { revision, snapshot } = place;
  // A copy of the step in which the rule alone may differ; without a rule by now, the step keeps
  // its own. The needs and the results are given this copy, while the run details get the step as
  // it came in, since its name is what they show.
  const judged = useMemo(
    () => ({ ...step, analysisRule: ruleByNow(revision, step.id, snapshot) ?? step.analysisRule }),
    [revision, snapshot, step],
  );

  // On a small phone the stages fill the screen: whoever chose a view, or came to the run, sees what there is to do.
  const view = useBroughtIntoView(section);
  const page = useFormPage();
  // The ref is read when the callback runs and not when the effect does, because the view may be
  // gone by then. Whatever onceDrawn returns serves as the effect's cleanup.
  useEffect(() => onceDrawn(() => view.current && page?.showOpened(view.current)), [page, view]);
  return (
    <View style={{ gap: 14 }}>
      <Overtaken />
      <TargetsMissing place={place} />
      <SectionTabs onChoose={stages.showSection} section={section} />
      <RunDetails place={place} step={step} />
      <View ref={view} style={{ gap: 14 }}>
        <BoxesInDoubt place={place} />
        <BoxesCountedApart place={place} />
        <RuleNeeds step={judged} />
        {section === 'ammunition' ? (
          <AmmunitionView place={place} />
        ) : (
          <ResultsView place={place} step={judged} />
        )}
      </View>
      {section === 'results' && (
        <>
          <RecordSheet place={place} />
          <TargetPhotos place={place} />
          <SupportingAttachments place={place} />
        </>
      )}
      <ShotDispositions place={place} />
      <RepeatSection place={place} />
      <View style={common.row}>
        <LdButton
          disabled={isPending}
          label="← PLAN"
          onPress={() => planEditors.leaveFor(planRoute(revisionAbove(place)))}
        />
        <LdButton disabled={isPending} label="ANALYSIS" onPress={() => stages.open('ANALYSIS')} />
        <LdButton
          disabled={isPending}
          label="EXPORT / INTAKE"
          onPress={() => planEditors.leaveFor(targetsRoute(place.run))}
        />
      </View>
    </View>
  );
});

/**
 * Ends in a colon because the overtaken fields follow, each on a line of its own.
 */
const OVERTAKEN =
  'Another phone changed this run while you were typing. What you typed is still here, and SAVE RUN CHANGES puts it in place of that:';

/** Another phone saved the run while somebody typed here. */
function Overtaken() {
  const { edit } = useRunEditor();
  const units = useChosenUnits();
  // Joined into one string inside the selector, because strings compare by their content: an array
  // would be a new value at each call and would count as a change every time. Two overtaken fields
  // give "\n• first\n• second", and none gives the empty string.
  const fields = useRunContent((content) =>
    overtakenFields(content)
      .map((field) => {
        // What is measured on the target has a conversion of its own, so the field decides which
        // of the two rewrites its text.
        const inUnits = field.isOnTarget ? onTargetInChosenUnits : withChosenUnits;
        return `\n• ${inUnits(overtakenText(field, content), units)}`;
      })
      .join(''),
  );
  // Empty means that no field was overtaken, so neither the notice nor its button is drawn.
  if (fields === '') return null;
  return (
    <View style={{ gap: 8 }}>
      <LdNotice warning>{OVERTAKEN + fields}</LdNotice>
      <LdButton label="TAKE WHAT THE OTHER PHONE SAVED" onPress={() => edit(takeSaved)} />
    </View>
  );
}
