/** The Modbus connection between the Wi-Fi module and the controller: errors, the baud rate and the address. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../platform/display/Pulse';
import { t } from '../../shell/i18n';
import { ValueBox } from '../../widgets/entry/NumberField';
import { Card, CardHeader, Row } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, radius } from '../../widgets/theme';
import { PendingField } from '../kit/entry/PendingField';
import { BaudRateDialog } from '../kit/settings/BaudRateDialog';
import type { Motor } from './Motor';
import { formatNumber } from './status';

export const ModbusPanel = observer(({ motor }: { motor: Motor }) => {
  const { state, dialogs, fields } = motor;
  return (
    <Card>
      <CardHeader title={t('INDEXWENDU01通讯')} />
      {state.tongXunYiChang ? (
        <View role="alert" style={styles.fault}>
          <Pulse>
            <Icon name="warning" size={22} color={colors.bad} />
          </Pulse>
          <Text style={styles.faultText}>{t('INDEXWENDU01通讯错误')}</Text>
        </View>
      ) : null}
      <Row
        label={`${t('INDEXWENDU01波特率')}:`}
        value={
          <ValueBox
            label={t('INDEXWENDU01波特率')}
            value={formatNumber(state.boTeLv)}
            onPress={() => (dialogs.state.selectBoTeLvVisable = true)}
            style={styles.box}
            testID="rate"
          />
        }
      />
      <Row
        label={`${t('INDEXWENDU01设备地址')}:`}
        last
        value={
          <PendingField
            edit={fields.pendingEdit}
            field="sheDingSheBeiDiZhiValue"
            reported={formatNumber(state.sheBeiDiZhi)}
            label={t('INDEXWENDU01设备地址')}
          />
        }
      />
    </Card>
  );
});

export const BaudRatePicker = observer(({ motor: { state, dialogs } }: { motor: Motor }) => (
  <BaudRateDialog
    visible={dialogs.state.selectBoTeLvVisable}
    rate={state.boTeLv}
    onChoice={rate => dialogs.setBaudRate(rate)}
    onClose={() => (dialogs.state.selectBoTeLvVisable = false)}
  />
));

const styles = StyleSheet.create({
  fault: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 12,
    borderRadius: radius.field,
    backgroundColor: colors.badSoft,
  },
  faultText: { flex: 1, fontSize: font.small, lineHeight: 19, color: colors.bad },
  box: { width: 104 },
});
