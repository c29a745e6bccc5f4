import { fieldTimeOf, withGivenUp } from '../../../document/items/fields';
import type { LocalData } from '../../../document/local-data';
import { RECORD_FIELDS } from '../../../records/join/record-fields';
import { preferStored } from '../../../shared/prefer-stored';
import { nowAfter } from '../../../shared/times';
import { trueSince, type Zeroing } from './zeroing';

type Side = Pick<LocalData, 'rifles' | 'zeroings'>;

/**
 * The document after it has met another phone's. Whoever zeroed the scope last did so for the distance that stood in their own
 * record: what the other phone had entered before gives way, or all clicks would count from there.
 */
export function withZerosAsSaid(document: LocalData, sides: readonly Side[]): LocalData {
  const rifles = document.rifles.map((rifle) => {
    const word = document.zeroings.findLast(({ rifleId, isNew }) => isNew && rifleId === rifle.id);
    const isGivenWay =
      word &&
      word.zeroDistanceM !== rifle.zeroDistanceM &&
      trueSince(word) > fieldTimeOf(rifle, 'zero') &&
      isNewsFrom(sides, word);
    if (!isGivenWay) return rifle;
    const { zeroDistanceM } = word;
    const said = { ...rifle, zeroDistanceM, updatedAt: nowAfter(rifle.updatedAt) };
    return withGivenUp(RECORD_FIELDS.rifle, said, rifle, ['zero']);
  });
  return preferStored(document, { ...document, rifles: preferStored(document.rifles, rifles) });
}

/** Whether the other phone hears of it only now, and the own one had that distance in its record. */
function isNewsFrom(sides: readonly Side[], { at, rifleId, zeroDistanceM }: Zeroing): boolean {
  const told = sides.filter(({ zeroings }) =>
    zeroings.some((each) => each.at === at && each.rifleId === rifleId),
  );
  const isAsSaid = ({ rifles }: Side) =>
    rifles.some((rifle) => rifle.id === rifleId && rifle.zeroDistanceM === zeroDistanceM);
  return told.length === 1 && told.every(isAsSaid);
}
