/** What the pages that sell credits show. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../navigation/asScreen';
import { globals } from '../../shell/globals';
import { blankBetween, chinese, t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { useColumn } from '../../widgets/column';
import { Button } from '../../widgets/buttons/Button';
import { Card, CardHead, Page } from '../../widgets/Page';
import { Segments } from '../../widgets/entry/Segments';
import { slowDoubleTap } from '../../widgets/overlay/shield';
import { Text } from '../../widgets/Text';
import { colors, font, space } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { ListState } from '../kit/lists/ListState';
import { scaled } from '../kit/readings/decimals';
import { filled } from './placeholders';
import { kinds, Purchase, type ServiceProduct } from './Purchase';

function Tile({ product, chosen, onPress }: { product: ServiceProduct; chosen: boolean; onPress: () => void }) {
  const ink = { color: chosen ? colors.accentDeep : colors.quiet };
  const narrow = useColumn().width < 360;
  const band = [styles.band, narrow && styles.narrowBand, chosen && styles.bandChosen];
  const months = product.validTime;
  const term = [styles.small, narrow && styles.narrowTerm, ink];
  return (
    <View style={styles.third}>
      <Touch role="radio" on={chosen} onPress={onPress} style={[styles.tile, chosen && styles.chosen]} testID="product">
        <Text style={[band, styles.offer]}>{t('限时优惠')}</Text>
        <View style={styles.middle}>
          <View style={styles.amount}>
            <Text style={[styles.quantity, narrow && styles.narrowQuantity, ink]}>{product.quantity}</Text>
            <Text style={[styles.small, ink]}>{product.unit.split('|')[globals.curYuYan === 'zh' ? 0 : 1]}</Text>
          </View>
          <Text style={term}>
            {t('有效期')}
            {blankBetween(t('有效期'), months)}
            <Text style={[term, styles.bold]}>{months}</Text>
            {blankBetween(months, t('月'))}
            {t('月')}
          </Text>
        </View>
        <Text style={band}>{`￥${scaled(product.price, 2, 2) ?? '--'}${chinese('元')}`}</Text>
      </Touch>
    </View>
  );
}

const PurchaseView = ({ screen }: { screen: Purchase }) => {
  const { state } = screen;
  return (
    <Page
      fixed={
        state.zhiFuFangShi === 'wechat' ? (
          <Button
            text={t(state.jiXuGouMai ? 'GOUMAIINDEX继续购买' : 'GOUMAIINDEX提交订单')}
            tone={state.jiXuGouMai ? 'quiet' : 'main'}
            apart={slowDoubleTap}
            onPress={() => void screen.submit()}
          />
        ) : null
      }
    >
      <Card>
        <CardHead title={t(screen.kind.heading)} />
        <ListState
          list={state.services}
          isLost={state.isLost}
          onRetry={() => void screen.getServiceProductByProductBusinessId()}
        />
        <View role="radiogroup" aria-label={t(screen.kind.heading)} style={styles.tiles}>
          {state.services?.map((product, n) => (
            <Tile
              // oxlint-disable-next-line react/no-array-index-key -- the list is loaded once
              key={n}
              product={product}
              chosen={product.type === state.selectType}
              onPress={() => (state.selectType = product.type)}
            />
          ))}
        </View>
      </Card>
      <Card style={styles.payment}>
        <CardHead title={t('GOUMAIINDEX选择支付方式')} />
        <Segments
          label={t('GOUMAIINDEX选择支付方式')}
          choices={
            [
              { label: t('GOUMAIINDEX微信支付'), value: 'wechat' },
              { label: t('GOUMAIINDEX其他方式'), value: 'other' },
            ] as const
          }
          marked={state.zhiFuFangShi}
          onChoice={way => (state.zhiFuFangShi = way)}
        />
        {state.zhiFuFangShi === 'other' ? (
          <Text selectable style={styles.hint}>
            {filled('GOUMAIINDEX邮件咨询', { email: settings.salesEmail })}
          </Text>
        ) : null}
      </Card>
    </Page>
  );
};

export default asScreens(Purchase, PurchaseView, kinds);

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -4, paddingBottom: space - 4 },
  third: { width: '33.33%', padding: 4 },
  tile: { flexGrow: 1, borderRadius: 10, borderWidth: 1, borderColor: colors.rim, overflow: 'hidden' },
  chosen: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  band: {
    paddingVertical: 6,
    color: colors.quiet,
    fontSize: font.small,
    fontWeight: '600',
    textAlign: 'center',
    backgroundColor: colors.page,
  },
  bandChosen: { color: colors.card, backgroundColor: colors.accentGround },
  narrowBand: { fontSize: font.small },
  narrowQuantity: { fontSize: font.small },
  narrowTerm: { fontSize: font.tiny },
  offer: { paddingVertical: 3, fontSize: font.tiny },
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 6, paddingVertical: 12 },
  amount: { alignItems: 'center' },
  quantity: { fontSize: font.text, fontWeight: '700' },
  small: { fontSize: font.tiny, textAlign: 'center' },
  bold: { fontWeight: '700' },
  payment: { paddingBottom: space },
  hint: { marginTop: 12, color: colors.quiet, fontSize: font.small, lineHeight: 20 },
});
