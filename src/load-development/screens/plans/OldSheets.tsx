import { useCore } from '../../../core/core-context';
import { withConfirmed } from '../../../records/called-right';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { oldSheets } from '../../workflow/old-sheets';
import { plansForSame } from '../../workflow/shelf';
import type { PlaceProps } from '../place-props';

/** Tells whoever has a plan on paper, or another one for the same rounds, that its charges or their maximum have changed, until that is thrown away. */
export function OldSheets({ place }: PlaceProps<'plan'>) {
  const { documents } = useCore();
  const { plan, snapshot } = place;
  const sheets = plansForSame(place).flatMap((each) =>
    oldSheets({ plan: each, snapshot }).map(({ text, gone }) => ({
      gone,
      text: each === plan ? text : `“${each.title}”: ${text}`,
    })),
  );
  if (sheets.length === 0) return null;
  return (
    <>
      <LdNotice warning>
        {[
          'What was printed doesn’t count any more. Throw it away:',
          ...sheets.map(({ text }) => `• ${text}`),
        ].join('\n')}
      </LdNotice>
      <LdButton
        label={sheets.length > 1 ? 'THEY ARE THROWN AWAY' : 'IT IS THROWN AWAY'}
        onPress={() => documents.update(withConfirmed(sheets.map(({ gone }) => gone)))}
      />
    </>
  );
}
