/** What a relay does when power comes back: three choices, of which the device's own is marked. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, radius } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type PowerOn, powerOnStates } from '../kit/entry/PowerOn';

export const PowerOnChoices = observer(({ powerOn, onHelp }: { powerOn: PowerOn; onHelp?: () => void }) => (
  <View style={styles.all}>
    <View style={styles.head}>
      <Text style={styles.title}>{t('SC1000164')}</Text>
      {onHelp ? (
        <Touch label={t('提示信息')} onPress={onHelp} reach={12} testID="power-on-help">
          <Picture name="help" size={20} color={colors.faint} />
        </Touch>
      ) : null}
    </View>
    <View role="radiogroup" aria-label={t('SC1000164')} style={styles.choices}>
      {powerOnStates.map((text, status) => {
        const marked = powerOn.state.shangDianStatus === status;
        return (
          <Touch
            key={text}
            role="radio"
            on={marked}
            onPress={() => powerOn.choose(status)}
            style={[styles.choice, marked && styles.marked]}
            testID={`power-on-${status}`}
          >
            <Text numberOfLines={1} style={[styles.text, marked && styles.markedText]}>
              {t(text)}
            </Text>
          </Touch>
        );
      })}
    </View>
  </View>
));

const styles = StyleSheet.create({
  all: { paddingVertical: 14, gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { fontSize: 16 },
  choices: { flexDirection: 'row', gap: 4, padding: 4, borderRadius: radius.field, backgroundColor: colors.page },
  choice: { flex: 1, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 9 },
  marked: { backgroundColor: colors.card, boxShadow: '0 1px 4px rgba(31,35,41,0.16)' },
  text: { fontSize: 15, color: colors.quiet },
  markedText: { color: colors.text, fontWeight: '600' },
});
