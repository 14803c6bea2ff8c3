/** A row with a switch, for what a device can turn on and off. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';

export interface SwitchRowProps {
  label: string;
  /** Says in a word how the switch stands. */
  stateText?: string;
  /** Nothing until the device has told: then there is nothing to switch either. */
  on: boolean | undefined;
  onSwitch: (on: boolean) => void;
  last?: boolean;
  testID: string;
}

export const SwitchRow = ({ label, stateText, on, onSwitch, last, testID }: SwitchRowProps) => (
  <Row
    label={label}
    last={last}
    value={
      on === undefined ? (
        '--'
      ) : (
        <View style={styles.value}>
          {stateText ? <Text style={styles.stateText}>{stateText}</Text> : null}
          <Switch on={on} label={label} onPress={() => onSwitch(!on)} testID={testID} />
        </View>
      )
    }
  />
);

/** The last of the rows in which a device keeps its settings. Whoever it is shared with gets no notices of it. */
export const NoticeRow = ({
  isShare,
  ...switchProps
}: Pick<SwitchRowProps, 'stateText' | 'on' | 'onSwitch'> & { isShare: boolean }) =>
  isShare ? null : <SwitchRow {...switchProps} label={`${t('SHEBEICAOZUO微信通知')}:`} last testID="notice" />;

const styles = StyleSheet.create({
  value: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  stateText: { color: colors.quiet },
});
