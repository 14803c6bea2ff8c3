/** The dialog for the calibration offset of a sensor. */
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueDialog, type ValueDialogProps } from '../../../widgets/overlay/valueDialogs';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';

export interface OffsetDialogProps extends Pick<
  ValueDialogProps,
  'visible' | 'title' | 'onConfirm' | 'busy' | 'onClose'
> {
  value: string;
  unit: string;
  /** The offset must be between `-limit` and `limit`. */
  limit: number;
  isInvalid: boolean;
  onChangeText: (text: string) => void;
}

export const OffsetDialog = ({ value, unit, limit, isInvalid, onChangeText, ...dialog }: OffsetDialogProps) => (
  <ValueDialog
    {...dialog}
    field={{ label: t('SC1000255'), unit, value, onChangeText, style: unit.length > 2 && styles.wideField }}
    warning={isInvalid ? t('SC1000254') : undefined}
  >
    <Text style={styles.range}>{`[-${limit}.0~${limit}.0]`}</Text>
  </ValueDialog>
);

const styles = StyleSheet.create({
  range: { color: colors.quiet, fontSize: font.small, textAlign: 'right' },
  wideField: { width: 132 },
});
