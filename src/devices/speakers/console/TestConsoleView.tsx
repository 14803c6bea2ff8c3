/**
 * The view of the test console: the dialog for the Wi-Fi network, and either the list of devices or the controls of the
 * connected one.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Card, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { PillButton } from '../cards/PillButton';
import { PanelCards } from '../frames/PanelCards';
import { TestConsole } from './TestConsole';

interface Props {
  screen: TestConsole;
}

/**
 * Reads the screen's state inside an observer, so the rows follow `data` as it changes. The `id`
 * is the React key and is also compared with `connectingId`, so it must be unique: duplicates
 * would clash as keys and would both be marked as connecting.
 */
const Devices = observer(({ screen }: Props) => {
  const { data, scaning, connectingId } = screen.state;
  return (
    <>
      <Text style={styles.note}>{t('WIFIPEIZHI蓝牙权限打开提醒')}</Text>
      <Button text={t(scaning ? 'SC1000273' : 'SC1000275')} onPress={() => screen.scan()} />
      <Card title={t('SC1000297')}>
        {data.map(({ id, name }, n) => (
          <Row
            key={id}
            label={name}
            detail={id}
            value={id === connectingId ? t('SC1000272') : undefined}
            onPress={() => void screen.connect(id)}
            last={n === data.length - 1}
          />
        ))}
      </Card>
    </>
  );
});

/**
 * The version text stays empty until the speaker reports a version. `isNewFirmware` decides
 * `hasCustomEffect`, so V1.2.1 turns it off and V1.2.2 turns it on. With `ignoreAliases`, an
 * option is selected if the reported code equals its `code`; a match with `aliasCode` isn't
 * enough.
 */
const Panel = observer(({ screen }: Props) => {
  const { panel } = screen;
  return (
    <>
      <Card style={styles.head}>
        <Text style={styles.version}>
          {panel.hasVersion() ? joinTexts(t('LANYA版本'), ':', panel.state.dangQianBanBen) : ''}
        </Text>
        <PillButton text={t('SC1000276')} onPress={() => screen.disconnect()} />
      </Card>
      <PanelCards panel={panel} hasCustomEffect={panel.isNewFirmware()} ignoreAliases />
    </>
  );
});

/**
 * The dialog stands beside the list and the panel, so `isWIFIVisable` can open it with or without
 * a connected speaker. `saveWIFI` gets no arguments, so the fields write each change to the state
 * right away.
 */
function TestConsoleView({ screen }: Props) {
  const { state } = screen;
  return (
    <Page>
      {state.isConnected ? <Panel screen={screen} /> : <Devices screen={screen} />}
      <CustomModal
        visible={state.isWIFIVisable}
        title={t('WODESHEBEI配置您需要将设备连接到哪个WIFI网络')}
        buttonAlone={t('SC1000320')}
        onConfirm={() => screen.saveWIFI()}
      >
        <View style={styles.fields}>
          <Field label={t('SC1000215')} value={state.wifiName} onChangeText={text => (state.wifiName = text)} />
          <Field
            secret
            label={t('SC1000216')}
            value={state.wifiPassword}
            onChangeText={text => (state.wifiPassword = text)}
          />
        </View>
      </CustomModal>
    </Page>
  );
}

/**
 * `justifyContent` matters once the button has wrapped onto its own line: it then stays at the
 * right edge. On a shared line, the growing version text already takes up the free space.
 */
const styles = StyleSheet.create({
  note: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
  // On narrow phones, the button wraps below the version.
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 8,
    paddingVertical: 12,
  },
  version: { flexGrow: 1, fontSize: font.text },
  fields: { gap: 12 },
});

export default createScreen(TestConsole, TestConsoleView);
