/** Shows the remaining credits in large digits, with buttons to get more. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';

interface CreditBalanceProps {
  label: string;
  count: string;
  unit: string;
  /** Shows the count beside its label instead of below it. */
  isOneLine?: boolean;
  buyText: string;
  onBuy: () => void;
  /** Runs when the user taps "earn credits with a video". Without this function, there is no such button. */
  onWatchVideo?: () => void;
}

export const CreditBalance = ({ label, count, unit, isOneLine, buyText, onBuy, onWatchVideo }: CreditBalanceProps) => (
  <View style={styles.container}>
    <View style={isOneLine && styles.line}>
      <Text style={styles.quiet}>{label}</Text>
      <View style={styles.line}>
        <Text style={styles.count} testID="credits">
          {count}
        </Text>
        <Text style={styles.quiet}>{unit}</Text>
      </View>
    </View>
    <View style={styles.buttons}>
      <Button text={buyText} onPress={onBuy} style={styles.button} />
      {onWatchVideo ? (
        <Button text={t('看广告赚次数')} tone="quiet" onPress={onWatchVideo} style={styles.button} />
      ) : null}
    </View>
  </View>
);

const styles = StyleSheet.create({
  container: { gap: 10, paddingBottom: cardPadding },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 6 },
  quiet: { color: colors.quiet, fontSize: font.small },
  count: { color: colors.accentDeep, fontSize: font.huge, fontWeight: '700', fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1, height: 44, paddingHorizontal: 12 },
});
