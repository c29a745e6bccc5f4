/*
 * Turns a question held in the `stages` store into a sheet of choices. While the question is about
 * the revision on the page, the sheet lists what `choicesFor` returns for the stage, and a press
 * hands the entry to `stages.choose`. Boxes loaded before and earlier results are offered beside
 * them at the stages they concern. The sheet has no state of its own, so closing it means telling
 * the store through `closeChoices`.
 */
import { ScrollView, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { Empty } from '../../../ui/Empty';
import { Sheet } from '../../../ui/Sheet';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { textStyles } from '../../../ui/styles/text';
import type { Places } from '../../workbench/place';
import { planRoute } from '../../workbench/route/route';
import { boxesAside } from '../../workflow/boxes-before';
import type { WorkflowStageChoice } from '../../workflow/stage-choices';
import { STAGE_LABELS, type WorkflowStageId } from '../../workflow/stages';
import { useBench, useIsLocked } from '../bench-context';
import { EarlierResults } from '../runs/EarlierResults';
import { LoadedBefore } from '../runs/LoadedBefore';

/**
 * The line gives way to the blocker when a choice has one, while the button keeps its label and is
 * merely shut. A new kind of choice doesn't compile until it has its words here.
 */
const OFFER: Readonly<Record<WorkflowStageChoice['kind'], { line: string; button: string }>> = {
  existing_run: { line: 'Open this exact existing run.', button: 'OPEN THIS EXACT RUN' },
  offline_targets: {
    line: 'Opens an unlinked offline target set; no run is created.',
    button: 'OPEN OFFLINE TARGETS',
  },
  new_run: {
    line: 'Explicitly create one new ammunition run for this step.',
    button: 'CREATE NEW AMMUNITION RUN',
  },
};

/**
 * At these stages earlier results are listed below the choices; they start unfolded only if there
 * is no choice at all.
 */
const SHOWS_RESULTS: readonly WorkflowStageId[] = ['RESULTS', 'ANALYSIS', 'NEXT_DECISION'];

const NOTHING = 'No exact work is available for this revision. Nothing was selected or created.';

/** Asks with which run a stage is meant: no other one is ever put in its place. */
export function StagePicker({ place }: { place: Places['plan'] }) {
  const { workbench, stages } = useBench();
  const isLocked = useIsLocked();
  const asked = useStore(stages, (state) => state.asked);
  // A question about another revision draws nothing, so its runs can't be picked over this page.
  // Without any question the left side is undefined, which differs from the id as well. The hooks
  // stand above this return because React needs them in the same order at every render.
  if (asked?.revisionId !== place.revision.id) return null;
  // A step that was asked for is passed on here and also filters the boxes below. Without one, the
  // boxes beside all steps of the revision are gathered.
  const choices = stages.choicesFor(asked.stage, place, asked.stepId);
  return (
    <Sheet eyebrow="SELECT A SAVED ITEM" onClose={stages.closeChoices} title={STAGE_LABELS[asked.stage]}>
      <Text style={textStyles.cardBody}>
        Choosing an existing run only opens that run. A new ammunition run is created only after you
        explicitly choose its enabled action.
      </Text>
      <ScrollView contentContainerStyle={{ gap: 10 }}>
        {asked.stage === 'AMMUNITION' && (
          <LoadedBefore
            boxes={place.revision.steps
              .filter(({ id }) => !asked.stepId || id === asked.stepId)
              .flatMap((step) => boxesAside({ ...place, step }))}
            onOpen={stages.closeChoices}
            place={place}
          />
        )}
        {choices.map((choice) => (
          <LdCard key={choice.key}>
            <Text style={common.subheading}>{choice.label}</Text>
            <Text style={choice.blocker ? common.warning : common.muted}>
              {choice.blocker ?? OFFER[choice.kind].line}
            </Text>
            <LdButton
              disabled={isLocked || choice.blocker !== null}
              label={OFFER[choice.kind].button}
              onPress={() => void stages.choose(choice)}
              primary
            />
          </LdCard>
        ))}
        {SHOWS_RESULTS.includes(asked.stage) && (
          <EarlierResults onOpen={stages.closeChoices} place={place} startsOpen={choices.length === 0} />
        )}
        {choices.length === 0 && <Empty text={NOTHING} />}
      </ScrollView>
      <View style={common.row}>
        <LdButton label="CLOSE" onPress={stages.closeChoices} />
        <LdButton
          label="BACK TO PLAN"
          onPress={() => {
            // The plan page belongs to the same revision, so a question left standing would still
            // match there and keep the sheet over the page.
            stages.closeChoices();
            workbench.goTo(planRoute(place.revision));
          }}
        />
      </View>
    </Sheet>
  );
}
