/** The dialog for the inching setting of a device: whether it switches itself off, and after what time. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Switch } from '../../../widgets/entry/Switch';
import { NumberField } from '../../../widgets/entry/NumberField';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { LoadingIndicator } from '../lists/PagedListView';
import { useHasReplyTimedOut } from '../page/useHasReplyTimedOut';

export interface InchingDialogProps {
  visible: boolean;
  title: string;
  /** Explains the limits of the time. */
  note?: string;
  /** `undefined` until the device reports its setting. */
  on: boolean | undefined;
  onSwitch: (on: boolean) => void;
  timeLabel: string;
  /** Whether the times may have decimals. */
  allowsDecimals?: boolean;
  times: { value: string; unit: string; onChange: (text: string) => void }[];
  onConfirm: () => void;
  onClose: () => void;
}

export const InchingDialog = ({
  on,
  onSwitch,
  note,
  timeLabel,
  allowsDecimals,
  times,
  onClose,
  ...modal
}: InchingDialogProps) => (
  <CustomModal {...modal} buttonAlone={t('SC1000139')} onClose={onClose}>
    {on === undefined ? (
      <LoadingSetting />
    ) : (
      <View style={styles.rows}>
        {on && note ? <Text style={styles.note}>{note}</Text> : null}
        <View style={styles.row}>
          <Text style={styles.label}>{t('SC1000174')}</Text>
          <Switch on={on} label={t('SC1000174')} onPress={() => onSwitch(!on)} />
        </View>
        {on ? (
          <View style={styles.row}>
            <Text style={styles.label}>{timeLabel}</Text>
            {times.map(({ value, unit, onChange }) => (
              <NumberField
                key={unit}
                value={value}
                unit={unit}
                label={`${timeLabel} ${unit}`}
                onChangeText={onChange}
                keyboardType={allowsDecimals ? 'decimal-pad' : 'number-pad'}
                style={times.length > 1 && styles.time}
              />
            ))}
          </View>
        ) : null}
      </View>
    )}
  </CustomModal>
);

function LoadingSetting() {
  return useHasReplyTimedOut() ? <Text style={styles.timeoutText}>{t('SC1000173')}</Text> : <LoadingIndicator />;
}

const styles = StyleSheet.create({
  timeoutText: { fontSize: font.text, textAlign: 'center', color: colors.quiet },
  rows: { gap: 14 },
  note: { color: colors.bad, fontSize: font.small, lineHeight: 19 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 50 },
  label: { flex: 1, fontSize: font.text },
  time: { minWidth: 0, width: 82 },
});
