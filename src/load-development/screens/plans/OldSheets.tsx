import { useCore } from '../../../core/core-context';
import { withConfirmed } from '../../../records/called-right';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { oldSheets } from '../../workflow/old-sheets';
import type { PlaceProps } from '../place-props';

/** Tells whoever has a plan on paper that its charges, or the most that they may be, have changed since, until that is thrown away. */
export function OldSheets({ place }: PlaceProps<'plan'>) {
  const { documents } = useCore();
  const sheets = oldSheets(place);
  if (sheets.length === 0) return null;
  return (
    <>
      <LdNotice warning>
        {[
          'What was printed of this plan doesn’t count any more. Throw it away:',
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
