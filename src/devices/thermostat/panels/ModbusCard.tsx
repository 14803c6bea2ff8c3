/** The card with the baud rate and the bus address that the Wi-Fi module uses to reach the controller. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHeader, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { AlarmIcon } from '../../kit/page/BigReading';
import { inputSize, type PanelProps, ValueRow } from './ValueRow';

export const ModbusCard = observer(({ link, switches, ...rest }: PanelProps) => {
  const { status, tongXunYiChang } = link.state;
  return (
    <Card>
      <CardHeader title={t('INDEXWENDU01通讯')} />
      {tongXunYiChang ? (
        <Text role="alert" style={styles.error}>
          {t('INDEXWENDU01通讯错误')}
        </Text>
      ) : null}
      <Row
        label={t('INDEXWENDU01波特率')}
        value={
          <ValueBox
            label={t('INDEXWENDU01波特率')}
            value={status?.baudRate}
            onPress={() => (switches.state.selectBoTeLvVisable = true)}
            style={inputSize}
            testID="baudRate"
          />
        }
      />
      <ValueRow {...rest} name="address" last>
        {tongXunYiChang ? <AlarmIcon label={t('INDEXWENDU01通讯错误')} /> : null}
      </ValueRow>
    </Card>
  );
});

const styles = StyleSheet.create({ error: { color: colors.bad, fontSize: font.small, lineHeight: 19, marginTop: -6 } });
