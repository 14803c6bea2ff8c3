/** The view of `AutoBacklight`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { NumberField } from '../../widgets/entry/NumberField';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Slider } from '../../widgets/slider/Slider';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { SwitchRow } from '../kit/page/SwitchRow';
import { type AutoBacklight, backlightSwitchPosition, backlightTimePositions } from './AutoBacklight';

export const AutoBacklightDialog = observer(({ dialog }: { dialog: AutoBacklight }) => {
  const ABL = dialog.ABL.values;
  if (!dialog.state.beiguangModalShow) return null;
  const renderField = (position: number, label: string) => (
    <NumberField
      label={label}
      value={dialog.getFieldText(position)}
      onChangeText={text => dialog.editField(position, text)}
      keyboardType="number-pad"
      style={styles.field}
    />
  );
  return (
    <CustomModal
      visible
      title={t('SHOUSHI自动背光')}
      button1={t('WODESHEBEI取消')}
      button2={t('SC10008')}
      onCancel={() => dialog.close()}
      onBackKey={() => dialog.close()}
      onConfirm={() => dialog.confirm()}
    >
      <SwitchRow
        label={`${t('SHOUSHI自动背光')}:`}
        on={ABL[backlightSwitchPosition] === 1}
        onSwitch={on => dialog.setValue(backlightSwitchPosition, Number(on))}
        last
        testID="auto-backlight"
      />
      {backlightTimePositions.map(({ hour, minute, level }, n) => (
        <View key={hour} style={styles.time}>
          <View style={styles.row}>
            {renderField(hour, `${t('SC100064')} ${n + 1}`)}
            <Text>:</Text>
            {renderField(minute, `${t('SC100065')} ${n + 1}`)}
            <Text style={styles.label}>{`${t('SHOUSHI背光等级')}:`}</Text>
            <Text style={styles.level}>{ABL[level]}</Text>
          </View>
          <View style={styles.track}>
            <Slider
              label={`${t('SHOUSHI背光等级')} ${n + 1}`}
              value={ABL[level]!}
              maximumValue={8}
              onValueChange={value => dialog.setValue(level, value)}
              onSlidingComplete={value => dialog.setValue(level, value)}
              testID={`auto-level-${n + 1}`}
            />
          </View>
        </View>
      ))}
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  time: {
    paddingTop: 12,
    paddingBottom: 6,
    gap: 4,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  field: { minWidth: 0, width: 46 },
  label: { flex: 1, textAlign: 'right', fontSize: font.small, color: colors.quiet },
  level: { fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  track: { paddingHorizontal: 13 },
});
