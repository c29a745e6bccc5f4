import { Fragment } from 'react';
import { useCore } from '../../core/core-context';
import { answerTo, withConfirmed } from '../../records/called-right';
import { QuietLine } from '../../ui/QuietLine';
import { LdButton } from '../../ui/strong/LdButton';
import { nicknamesAt } from '../workflow/loaded-boxes';

/** Lower maxima for bullets that may be the plan's own under another name, until its owner has said whether they are. */
export function Nicknames({
  place,
  onStrong,
}: {
  place: Parameters<typeof nicknamesAt>[0];
  onStrong?: boolean;
}) {
  const { documents } = useCore();
  return nicknamesAt(place).map(({ message, answers }) => (
    <Fragment key={message}>
      <QuietLine lines={3} onStrong={onStrong} texts={[message]} />
      {answers.map(({ label, keeps }) => (
        <LdButton
          compact
          key={label}
          label={label}
          onPress={() => documents.update(withConfirmed(keeps.map((each) => answerTo(each, place.plan.id))))}
        />
      ))}
    </Fragment>
  ));
}
