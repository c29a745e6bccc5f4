import { useCore } from '../../../core/core-context';
import { withConfirmed } from '../../../records/called-right';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { oldSheetsBeside } from '../../workflow/old-sheets';
import type { PlaceProps } from '../place-props';

/** Tells whoever has a plan on paper that its charges or their maximum have changed, until that is thrown away. */
export function OldSheets({ place }: PlaceProps<'plan'>) {
  const { documents } = useCore();
  const sheets = oldSheetsBeside(place);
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
