/** The list of font packs, and the progress dialog during a transfer. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { CloseButton } from '../../../widgets/overlay/dialogs';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Card, CardHeader, Row } from '../../../widgets/Page';
import { ProgressBar } from '../../../widgets/indicators/ProgressBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, backdropStyle } from '../../../widgets/theme';
import { fontFileCount, fontStateTexts, type FontTransfer } from './FontTransfer';

export const FontCard = observer(({ fonts }: { fonts: FontTransfer }) => (
  <Card>
    <CardHeader title={t('WEATHER更换字体')} />
    {fonts.state.fontList.map((pack, row, all) => (
      <Row
        key={pack.url + pack.name}
        label={pack.name}
        onPress={() => fonts.confirmDownload(pack)}
        last={row === all.length - 1}
        testID="font"
      />
    ))}
  </Card>
));

export const TransferDialog = observer(({ fonts }: { fonts: FontTransfer }) => {
  const { transfer, transport, fontIndex, fontState, fontSecond } = fonts.state;
  return (
    <Overlay visible={transfer !== undefined} onBackKey={() => fonts.endTransfer()}>
      <View style={backdropStyle}>
        <View role="dialog" aria-label={t('WEATHER正在上传')} style={styles.box}>
          <Text style={styles.title}>{joinTexts(t('WEATHER正在上传'), `(${fontIndex + 1}/${fontFileCount})`)}</Text>
          <Text role="status" style={styles.status}>
            {joinTexts(t(fontStateTexts[fontState]!), transport === 'http' ? '....' : '...', `(${fontSecond})`)}
          </Text>
          <ProgressBar progress={(100 * (fontIndex + 1)) / fontFileCount} height={20} />
          <CloseButton onPress={() => fonts.endTransfer()} testID="font-close" />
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
