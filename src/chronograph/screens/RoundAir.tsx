import { useState } from 'react';
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { FormButton } from '../../ui/form/FormButton';
import { FormFields } from '../../ui/form/FormFields';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import { AIR_FIELDS, type AirTexts, isWhole, readAir } from '../import/round-air';

interface RoundAirProps {
  texts: AirTexts;
  /** The fit waits for it; otherwise it can still be corrected. */
  isDue: boolean;
}

/** The conditions of rounds that may have been fired hours or months ago: those of the SOLUTION tab are of now. */
export function RoundAir({ texts, isDue }: RoundAirProps) {
  const { fitInAir, import: imports } = useSubject(createChronograph);
  const done = useStore(imports, ({ reading }) => reading?.done);
  const [isOpen, open] = useState(false);
  if (!isDue && !isOpen) {
    return <Button label="CORRECT THIS AIR" onPress={() => open(true)} variant="ghost" />;
  }
  return (
    <>
      <Text style={textStyles.cardBody}>
        Enter what the rounds were fired in. The conditions on the SOLUTION tab stay as they are.
      </Text>
      <FormFields lines={[AIR_FIELDS]} />
      <FormButton
        disabled={!isWhole(texts) || done !== undefined}
        label={done === undefined ? 'FIT IN THIS AIR' : `FITTING… ${Math.round(done * 100)} %`}
        onPress={() => void fitInAir(readAir(texts))}
        variant="secondary"
      />
    </>
  );
}
