/** Shows the dialog that `ValueEditor` has opened. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { keepChinese, t } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { NumberField } from '../../widgets/entry/NumberField';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { roundToInteger } from '../kit/readings/decimals';
import type { ColdStore } from './ColdStore';
import { convertMinutesToHoursAndMinutes } from './status';

export const EntryDialog = observer(({ screen: { editor, link } }: { screen: ColdStore }) => {
  const { dialog, jingGao } = editor.state;
  if (!dialog) return null;
  const { title, rows, totalMinutes, closesOnTap } = dialog;
  const close = () => editor.closeDialog();
  return (
    <CustomModal
      visible
      title={title}
      buttonAlone={t('SC1000139')}
      onConfirm={() => editor.confirmDialog()}
      onClose={close}
      closeOnTitlePress={closesOnTap}
    >
      <View style={styles.rows}>
        {jingGao ? (
          <Text role="alert" style={styles.warning}>
            {jingGao}
          </Text>
        ) : null}
        {rows.map(row => {
          const { label, unit, usesNumericKeyboard, toggle } = row;
          const text = editor.getFieldText(row);
          // Leave out the property otherwise, because `undefined` would replace the field's own keyboard.
          const keyboardProps = usesNumericKeyboard ? ({ keyboardType: 'numeric' } as const) : {};
          return (
            <View key={label} style={styles.row}>
              <Text onPress={closesOnTap && close} style={styles.label}>
                {label}
              </Text>
              {toggle ? (
                <Switch on={editor.isToggleOn(row)} label={label} onPress={() => editor.toggleSwitch(row)} />
              ) : null}
              <NumberField
                label={label}
                unit={unit}
                {...keyboardProps}
                value={text ?? '--'}
                readOnly={text === undefined}
                autoFocus={rows.length === 1}
                onChangeText={input => editor.changeField(row, input)}
              />
            </View>
          );
        })}
        {totalMinutes ? (
          <View style={styles.row}>
            <Text style={styles.label}>{keepChinese('累计时间')}</Text>
            <Text style={styles.total} testID="total">
              {convertMinutesToHoursAndMinutes(roundToInteger(link.getReportedText(totalMinutes)))}
            </Text>
          </View>
        ) : null}
      </View>
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  rows: { gap: 12 },
  row: { minHeight: 38, flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  total: { paddingRight: 10, fontSize: font.text, color: colors.quiet, fontVariant: ['tabular-nums'] },
  warning: { color: colors.bad, fontSize: font.small, lineHeight: 19 },
});
