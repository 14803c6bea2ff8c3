/** The form for the Wi-Fi network's name and password. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Checkbox } from '../../../widgets/entry/Checkbox';
import { LoadingOverlay } from '../../kit/link/BusyOverlayView';
import { type WifiForm, WifiFormOverBluetooth, WifiFormOverWifi } from './WifiForm';

function WifiFormView({ screen }: { screen: WifiForm }) {
  const { state } = screen;
  return (
    <Page footer={state.isKeyBoardShow ? null : <Button text={t('SC1000131')} onPress={() => screen.next()} />}>
      <Card style={styles.head}>
        <Text role="heading" style={styles.heading}>
          {t('WODESHEBEI请将设备进入配网状态')}
        </Text>
        <Text style={styles.line}>{t('WODESHEBEI配置您需要将设备连接到哪个WIFI网络')}</Text>
        <View style={styles.router}>
          <Icon name="router" size={64} color={colors.accent} />
          <Text style={styles.line}>{t('WODESHEBEI路由器')}</Text>
        </View>
        <View style={styles.bands}>
          <WifiBand isSupported text=" 2.4GHz" />
          <WifiBand text=" 5GHz" />
        </View>
      </Card>
      <Text style={styles.hint}>{t('SC1000127')}</Text>
      <Field
        label={`${t('SC1000215')}:`}
        placeholder={t('SC1000218')}
        value={state.nowWiFi}
        onChangeText={text => (state.nowWiFi = text)}
        onFocus={() => screen.onNameFocus()}
        onBlur={() => screen.onNameBlur()}
      />
      {/* Don't set `keyboardType` to "email-address": Android would show the password as plain text. */}
      <Field
        secureTextEntry
        selectTextOnFocus
        autoComplete="off"
        label={`${t('SC1000216')}:`}
        placeholder={t('SC1000129')}
        value={state.wifiPassword}
        onChangeText={text => (state.wifiPassword = text)}
      />
      <Checkbox on={state.isJiZhuMiMa} text={t('SC1000217')} onPress={() => (state.isJiZhuMiMa = !state.isJiZhuMiMa)} />
      <LoadingOverlay
        visible={state.isLoading}
        text={`${t('正在验证wifi网络')}...`}
        onClose={() => (state.isLoading = false)}
      />
    </Page>
  );
}

export const WifiFormOverWifiScreen = createScreen<WifiForm>(WifiFormOverWifi, WifiFormView);
export const WifiFormOverBluetoothScreen = createScreen<WifiForm>(WifiFormOverBluetooth, WifiFormView);

const WifiBand = ({ isSupported, text }: { isSupported?: boolean; text: string }) => (
  <View
    role="img"
    aria-label={`${isSupported ? '✓' : '✗'}${text}`}
    style={[styles.band, { backgroundColor: isSupported ? colors.goodSoft : colors.badSoft }]}
  >
    <Icon name={isSupported ? 'check' : 'close'} size={16} color={isSupported ? colors.good : colors.bad} />
    <Text style={styles.bandText}>{text}</Text>
  </View>
);

const styles = StyleSheet.create({
  head: { paddingVertical: 20, gap: 8 },
  heading: { fontSize: font.title, lineHeight: 25, fontWeight: '600', textAlign: 'center' },
  line: { lineHeight: 22, textAlign: 'center' },
  router: { alignItems: 'center', marginVertical: 4 },
  bands: { flexDirection: 'row', justifyContent: 'center', gap: 12 },
  band: { height: 30, flexDirection: 'row', alignItems: 'center', paddingHorizontal: 12, borderRadius: 15 },
  bandText: { fontSize: font.small },
  hint: { marginHorizontal: 4, fontSize: font.small, lineHeight: 19, color: colors.accentDeep },
});
