/*
 * Tells what changed when another phone's save meets the plan that is open here. Where somebody
 * was typing, the typed content is carried onto the current revision if typedAgain can do it, and
 * otherwise set beside it to be entered by hand. Where somebody was only reading, the former
 * revision is compared with the new one. Both ways end in one function that writes the differences
 * as lines.
 */
import { useMemo } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useOutcome } from '../../../core/use-outcome';
import { useFormPlace } from '../../../ui/form/use-form-place';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { type RevisionDifference, revisionDifferences } from '../../model/plans/revision-words';
import { editingStateOf, type RevisionContent } from '../../plan-editor/editing-state';
import { typedAgain } from '../../plan-editor/typed-again';
import { isSound, type Places } from '../../workbench/place';
import { useBench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';

/** Where the form leads whoever can't type on. */
export const OVERTAKEN_KEY = 'overtaken';

const KEPT =
  'Another phone has saved this plan while you were changing it. What you typed is kept here, and is in no saved plan.';
const TAKEN_OVER = 'Your changes to the plan as it is saved now:';
const BY_HAND =
  'Your changes can’t be taken over by themselves. Compare the two, and enter in the current revision what is to count:';
const REPLACED = 'Another phone has saved this plan. You see it as it counts now. What changed:';

/** Whether the open revision isn't the plan's current one. */
export const isOvertaken = ({ plan, revision }: Places['plan']): boolean =>
  plan.activeRevisionId !== revision.id;

const FEW = 6;

/** A line for each difference. */
function told(
  intro: string,
  one: RevisionContent,
  other: RevisionContent,
  tell: (difference: RevisionDifference) => string,
): string {
  const title = { label: 'Plan title', one: one.title, other: other.title };
  const differences = [...(title.one === title.other ? [] : [title]), ...revisionDifferences(one, other)];
  // Eight differences give six lines and “and 2 more”.
  const lines = differences.slice(0, FEW).map((each) => `• ${each.label}: ${tell(each)}`);
  if (differences.length > FEW) lines.push(`• and ${differences.length - FEW} more`);
  // Contents may differ in something no line was made for; the intro still needs a line under its
  // colon.
  return [intro, ...(lines.length > 0 ? lines : ['• details only'])].join('\n');
}

/** Another phone has saved the plan while somebody changed it here. */
export function Overtaken({ place, onDiscard }: PlaceProps<'plan'> & { onDiscard: () => void }) {
  const { planEditors } = useBench();
  const editor = usePlanEditor();
  const typed = usePlanContent((content) => content);
  const { view } = useFormPlace(OVERTAKEN_KEY, '');
  const moving = useOutcome('Your changes could not be taken over. They are kept here.');
  const { plan, snapshot } = place;
  // Without a sound current revision there is nothing to compare with or to go on in: the note
  // that the typing is kept and DISCARD CHANGES still show, the comparison and the way on don't.
  const current = snapshot.revisions.find((each) => each.id === plan.activeRevisionId && isSound(each));
  const takenOver = useMemo(() => {
    // Three states meet below: the revision as it was opened, what was typed since, and what is
    // saved now. The first is built from the editor's own plan and revision, the last from those
    // of place, so the two mustn't be swapped.
    const opened = editingStateOf(editor.plan, editor.revision);
    // Null leads to the comparison by hand and takes the button away. An abandoned plan gets no
    // takeover at all.
    return current && plan.status !== 'abandoned'
      ? typedAgain(opened, typed, editingStateOf(plan, current))
      : null;
  }, [editor, typed, plan, current]);
  return (
    <View ref={view} style={{ gap: 10 }}>
      <LdNotice warning>{KEPT}</LdNotice>
      {current && (
        <LdNotice>
          {takenOver
            ? told(TAKEN_OVER, takenOver, current, ({ one, other }) => `${one} in place of ${other}`)
            : told(BY_HAND, typed, current, ({ one, other }) => `\ntyped ${one}\nsaved ${other}`)}
        </LdNotice>
      )}
      {current && takenOver && (
        <LdButton
          disabled={moving.doing !== null}
          label="GO ON WITH MY CHANGES"
          onPress={() =>
            void moving.run('Taking your changes over', async () => {
              await planEditors.goOnIn(current, takenOver);
              return '';
            })
          }
          primary
        />
      )}
      <LdOutcome {...moving} />
      <View style={common.row}>
        <LdButton
          compact
          danger
          disabled={moving.doing !== null}
          label="DISCARD CHANGES"
          onPress={onDiscard}
        />
      </View>
    </View>
  );
}

/** The revision that stood here until another phone saved the plan; undefined once there is more to say. */
export function useReplaced(place: Places['plan']): RevisionContent | undefined {
  const replaced = useStore(useBench().planEditors, (state) => state.replaced);
  // Once B has replaced A, A is handed out while B is open and current. When C becomes current, B
  // is overtaken itself and nothing is told here.
  return replaced?.by === place.revision.id && !isOvertaken(place) ? replaced.revision : undefined;
}

/** Whoever reads a plan that another phone saves is told what stands there now. */
export function Replaced({ place }: PlaceProps<'plan'>) {
  const before = useReplaced(place);
  if (!before) return null;
  return (
    <LdNotice>
      {told(REPLACED, before, place.revision, ({ one, other }) => `${other}, before ${one}`)}
    </LdNotice>
  );
}
