/** Selects a relay's power-on state: what it does when power returns. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Icon } from '../../widgets/Icon';
import { SegmentedControl } from '../../widgets/entry/SegmentedControl';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type PowerOnSetting, powerOnOptions } from '../kit/entry/PowerOnSetting';

export const PowerOnChoices = observer(({ powerOn, onHelp }: { powerOn: PowerOnSetting; onHelp?: () => void }) => (
  <View style={styles.container}>
    <View style={styles.head}>
      <Text style={styles.title}>{t('SC1000164')}</Text>
      {onHelp ? (
        <Touch label={t('提示信息')} onPress={onHelp} hitSlop={12} testID="power-on-help">
          <Icon name="help" size={20} color={colors.faint} />
        </Touch>
      ) : null}
    </View>
    <SegmentedControl
      label={t('SC1000164')}
      choices={powerOnOptions.map((text, value) => ({ label: t(text), value, testID: `power-on-${value}` }))}
      selected={powerOn.state.shangDianStatus}
      onChoice={status => powerOn.choose(status)}
    />
  </View>
));

const styles = StyleSheet.create({
  container: { paddingVertical: 14, gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { fontSize: font.text },
});
