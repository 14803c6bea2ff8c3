/** The font packs, and the dialog that stands while one is on its way to the clock. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joined, t } from '../../../shell/i18n';
import { CloseControl } from '../../../widgets/overlay/dialogs';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Card, CardHead, Row } from '../../../widgets/Page';
import { ProgressBar } from '../../../widgets/marks/ProgressBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, shadeGround } from '../../../widgets/theme';
import { fontFiles, fontSteps, type FontTransfer } from './FontTransfer';

export const FontCard = observer(({ fonts }: { fonts: FontTransfer }) => (
  <Card>
    <CardHead title={t('WEATHER更换字体')} />
    {fonts.state.fontList.map((pack, row, all) => (
      <Row
        key={pack.url + pack.name}
        label={pack.name}
        onPress={() => fonts.choose(pack)}
        last={row === all.length - 1}
        testID="font"
      />
    ))}
    <TransferDialog fonts={fonts} />
  </Card>
));

const TransferDialog = observer(({ fonts }: { fonts: FontTransfer }) => {
  const { run, way, fontIndex, fontState, fontSecond } = fonts.state;
  return (
    <Overlay visible={run !== undefined} onBack={() => fonts.end()}>
      <View style={shadeGround}>
        <View role="dialog" aria-label={t('WEATHER正在上传')} style={styles.box}>
          <Text style={styles.title}>{joined(t('WEATHER正在上传'), `(${fontIndex + 1}/${fontFiles})`)}</Text>
          <Text role="status" style={styles.status}>
            {joined(t(fontSteps[fontState]!), way === 'http' ? '....' : '...', `(${fontSecond})`)}
          </Text>
          <ProgressBar progress={(100 * (fontIndex + 1)) / fontFiles} height={20} />
          <CloseControl onPress={() => fonts.end()} testID="font-close" />
        </View>
      </View>
    </Overlay>
  );
});

const styles = StyleSheet.create({
  box: { width: '100%', maxWidth: 400, gap: 14, padding: 24, borderRadius: radius.card, backgroundColor: colors.card },
  title: { marginHorizontal: 16, fontSize: font.text, fontWeight: '600', textAlign: 'center' },
  status: { color: colors.quiet, textAlign: 'center', fontVariant: ['tabular-nums'] },
});
