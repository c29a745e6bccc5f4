import { countedText } from '../../../records/charges/counted-as';
import type { Counted } from '../../../ui/form/fields';
import { grainsOf } from '../values/quantity';
import { chargesText, heldText, type RoundCharge, unloadedText } from './round-charge';

/** What rounds of a plan count as, whatever is written of them; undefined where there is no powder in any. `bullet`: where all have the same. */
export function countedRounds(
  all: readonly RoundCharge[],
  bullet = '',
  who = 'These boxes count',
): Counted | undefined {
  const rounds = all.filter((round) => unloadedText(round) === '');
  // Of several boxes, the one tells what may be added to which the least is left.
  const [nearest] = rounds
    .flatMap(({ mayHold, powder, limits: { publishedMaxCharge: maximum } }) =>
      mayHold ? { powder, grains: grainsOf(mayHold), most: maximum ? grainsOf(maximum) : undefined } : [],
    )
    .sort((one, other) => leftOf(one) - leftOf(other));
  if (!nearest) return undefined;
  const [round, ...others] = rounds;
  const haveSeveral = rounds.some(({ powder }) => powder !== nearest.powder);
  const told =
    others.length > 0
      ? {
          who,
          charge: chargesText(rounds),
          powder: '',
          mostOf: haveSeveral ? nearest.powder : '',
        }
      : { charge: heldText(round!) };
  return countedText({ ...nearest, ...told, bullet });
}

const leftOf = ({ grains, most = Number.POSITIVE_INFINITY }: { grains: number; most?: number }): number =>
  most - grains;
