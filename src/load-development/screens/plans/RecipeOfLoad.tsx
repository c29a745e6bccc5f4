import { useMemo } from 'react';
import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { knownCharge } from '../../../records/charges/known-charge';
import { notedText, quotesIn } from '../../../records/charges/noted-rounds';
import { nameAmong } from '../../../records/names/name-among';
import { toldNotes } from '../../../records/rounds/noted-lines';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import type { PowderPlan } from '../../model/plans/plan-powders';
import { enterParts, limitsOfLoad, partsOfLoad } from '../../plan-editor/parts-of-load';
import { loadsOfWorkspace } from '../../workbench/desks/choices';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';

interface RecipeOfLoadProps extends PlaceProps<'plan'> {
  isOff: boolean;
}

/** The load that the workspace's bullet is shot with by now, and what of it a plan doesn't say yet. */
export function usePartsOfLoad({ profile, snapshot }: RecipeOfLoadProps['place']) {
  const load = useDocument((document) =>
    loadsOfWorkspace(profile, document, snapshot).find(isPersonalItemVisible),
  );
  const published = useDocument(({ publishedCharges }) => publishedCharges);
  const known = useMemo(() => load && limitsOfLoad(load, published, snapshot), [load, published, snapshot]);
  const mostGrains = useMemo(() => knownCharge(load, published).published?.mostGrains, [load, published]);
  const partsIn = (plan: PowderPlan) => (load ? partsOfLoad(load, plan, known, mostGrains) : []);
  return { load, partsIn };
}

/** Whether a plan develops another powder than its load has, only its owner knows: they press for it. */
export function RecipeOfLoad({ place, isOff }: RecipeOfLoadProps) {
  const { edit, shown } = usePlanEditor();
  const { load, partsIn } = usePartsOfLoad(place);
  const name = useDocument(({ loads, settings }) => load && nameAmong('load', load, { loads, settings }));
  const told = usePlanContent((plan) =>
    partsIn(plan)
      .map((part) => part.told)
      .join(' · '),
  );
  if (isOff || told === '') return null;
  const note = load ? toldNotes(load) : '';
  return (
    <>
      <LdButton label={`AS IN ${name}: ${told}`} onPress={() => edit(enterParts(partsIn(shown())))} />
      {/* What its owner wrote of it may speak against taking it over. */}
      {note !== '' && <QuietLine gist={[notedText([note])]} lines={3} onStrong texts={quotesIn(note)} />}
    </>
  );
}
