/*
 * Lets the user pick one typed velocity of a point that was saved wrong. The pick is moved to null
 * through useMoveShots, and then the form's guide leads to the velocity field of the same point
 * for the right value. Whether the choices are open is the only state held here.
 */
import { useState } from 'react';
import { roundTo } from '../../../shared/numbers';
import { measuredVelocityText } from '../../../shared/units';
import { useFormState } from '../../../ui/form/Form';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { velocitiesKey } from '../../run-editor/run-fields';
import { isOfFile } from '../../run-editor/without-files';
import type { Places } from '../../workbench/place';
import { useIsLocked } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { useMoveShots } from './use-move-shots';

/** A saved velocity can't be typed over: it is taken back, and the cursor stands where the right one is typed. */
export function MistypedVelocity({
  place,
  result,
}: {
  place: Places['run'];
  result: DevelopmentPointResult;
}) {
  const [isOpen, setIsOpen] = useState(false);
  const isOff = useIsLocked();
  const units = useChosenUnits();
  const { guide } = useFormState();
  const move = useMoveShots(place);
  // Shots without a velocity and shots that isOfFile recognizes are not offered. With none left,
  // the button isn't drawn either.
  const typed = result.shots.filter((shot) => shot.velocityFps !== null && !isOfFile(shot));
  if (typed.length === 0) return null;

  async function takeBack(shotId: string) {
    const wrong = typed.filter(({ id }) => id === shotId);
    // A move that doesn't succeed ends here: the choices stay open and the cursor stays where it
    // is, so the same velocity can be picked again.
    if (!(await move(wrong, null))) return;
    setIsOpen(false);
    guide.goTo(velocitiesKey(result.id));
  }
  return (
    <>
      <LdButton
        compact
        disabled={isOff}
        label={isOpen ? 'ALL ARE RIGHT' : 'A VELOCITY IS WRONG'}
        onPress={() => setIsOpen(!isOpen)}
      />
      {isOpen && (
        <LdChoices
          caption="WHICH ONE? IT IS TAKEN BACK, AND YOU TYPE THE RIGHT ONE"
          disabled={isOff}
          labelOf={(id) => {
            // The options are ids from typed, so the shot is found, and its filter has already
            // dropped null velocities.
            const fps = typed.find((shot) => shot.id === id)!.velocityFps!;
            return units.velocityUnit === 'fps' ? `${roundTo(fps, 1)}` : measuredVelocityText(fps, units);
          }}
          onChoose={(id) => void takeBack(id)}
          options={typed.map(({ id }) => id)}
          value=""
        />
      )}
    </>
  );
}
