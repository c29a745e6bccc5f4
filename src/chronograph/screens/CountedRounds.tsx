import { Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import { LdChip } from '../../ui/strong/LdChip';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { ReviewedRound } from '../import/import-review';
import { importStyles as styles } from './styles';

/** A misread round, or a fouling shot, is left out before anything of it reaches a load. */
export function CountedRounds({ rounds }: { rounds: readonly ReviewedRound[] }) {
  const { countRound } = useSubject(createChronograph);
  return (
    <View style={styles.card}>
      <Text style={styles.eyebrow}>ROUNDS THAT COUNT</Text>
      <Text style={textStyles.smallMuted}>
        Tap a round to leave it out of the figures, or to count it again. All of them stay in the record.
      </Text>
      <View style={styles.rounds}>
        {rounds.map(({ velocity, counts, isMisread }, place) => (
          <LdChip
            // biome-ignore lint/suspicious/noArrayIndexKey: rounds never change their places
            key={place}
            label={`#${place + 1} · ${velocity}${counts ? (isMisread ? ' · MISREAD?' : '') : ' · LEFT OUT'}`}
            onPress={() => countRound(place, !counts)}
            selected={counts}
          />
        ))}
      </View>
    </View>
  );
}
