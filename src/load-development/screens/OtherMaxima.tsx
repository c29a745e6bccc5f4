import { Fragment } from 'react';
import { useCore } from '../../core/core-context';
import { answerTo, withConfirmed } from '../../records/called-right';
import { QuietLine } from '../../ui/QuietLine';
import { LdButton } from '../../ui/strong/LdButton';
import { higherConfirmed, nicknamesAt } from '../workflow/loaded-boxes';

/** What other plans say of a plan's rounds: a higher maximum that counts, and lower ones for what may be its bullet under another name. */
export function OtherMaxima({
  place,
  onStrong,
}: {
  place: Parameters<typeof nicknamesAt>[0];
  onStrong?: boolean;
}) {
  const { documents } = useCore();
  const higher = higherConfirmed(place);
  const nicknames = nicknamesAt(place).map(({ message, answers }) => (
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
  return (
    <>
      {higher.length > 0 && <QuietLine lines={3} onStrong={onStrong} texts={higher} />}
      {nicknames}
    </>
  );
}
