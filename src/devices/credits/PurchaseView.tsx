/** The view of the screens that sell credits. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../navigation/createScreen';
import { globals } from '../../shell/globals';
import { spaceBetween, keepChinese, t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { usePageSize } from '../../widgets/usePageSize';
import { Button } from '../../widgets/buttons/Button';
import { Card, CardHeader, Page } from '../../widgets/Page';
import { SegmentedControl } from '../../widgets/entry/SegmentedControl';
import { slowDoubleTapTime } from '../../widgets/overlay/shield';
import { Text } from '../../widgets/Text';
import { colors, font, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { ListPlaceholder } from '../kit/lists/ListPlaceholder';
import { formatRawNumber } from '../kit/readings/decimals';
import { fillPlaceholders } from './fillPlaceholders';
import { creditKinds, Purchase, type ServiceProduct } from './Purchase';

function ProductTile({
  product,
  isSelected,
  onPress,
}: {
  product: ServiceProduct;
  isSelected: boolean;
  onPress: () => void;
}) {
  const textColor = { color: isSelected ? colors.accentDeep : colors.quiet };
  const isNarrow = usePageSize().width < 360;
  const bandStyle = [styles.band, isNarrow && styles.narrowBand, isSelected && styles.bandChosen];
  const months = product.validTime;
  const termStyle = [styles.small, isNarrow && styles.narrowTerm, textColor];
  return (
    <View style={styles.third}>
      <Touch
        role="radio"
        on={isSelected}
        onPress={onPress}
        style={[styles.tile, isSelected && styles.chosen]}
        testID="product"
      >
        <Text style={[bandStyle, styles.offer]}>{t('限时优惠')}</Text>
        <View style={styles.middle}>
          <View style={styles.amount}>
            <Text style={[styles.quantity, isNarrow && styles.narrowQuantity, textColor]}>{product.quantity}</Text>
            <Text style={[styles.small, textColor]}>{product.unit.split('|')[globals.curYuYan === 'zh' ? 0 : 1]}</Text>
          </View>
          <Text style={termStyle}>
            {t('有效期')}
            {spaceBetween(t('有效期'), months)}
            <Text style={[termStyle, styles.bold]}>{months}</Text>
            {spaceBetween(months, t('月'))}
            {t('月')}
          </Text>
        </View>
        <Text style={bandStyle}>{`￥${formatRawNumber(product.price, 2) ?? '--'}${keepChinese('元')}`}</Text>
      </Touch>
    </View>
  );
}

const PurchaseView = ({ screen }: { screen: Purchase }) => {
  const { state } = screen;
  return (
    <Page
      footer={
        state.zhiFuFangShi === 'wechat' ? (
          <Button
            text={t(state.jiXuGouMai ? 'GOUMAIINDEX继续购买' : 'GOUMAIINDEX提交订单')}
            tone={state.jiXuGouMai ? 'quiet' : 'main'}
            minTapInterval={slowDoubleTapTime}
            onPress={() => void screen.submit()}
          />
        ) : null
      }
    >
      <Card>
        <CardHeader title={t(screen.kind.heading)} />
        <ListPlaceholder
          list={state.services}
          hasLoadingFailed={state.hasLoadingFailed}
          onRetry={() => void screen.getServiceProductByProductBusinessId()}
        />
        <View role="radiogroup" aria-label={t(screen.kind.heading)} style={styles.tiles}>
          {state.services?.map((product, n) => (
            <ProductTile
              // oxlint-disable-next-line react/no-array-index-key -- the list is loaded once
              key={n}
              product={product}
              isSelected={product.type === state.selectType}
              onPress={() => (state.selectType = product.type)}
            />
          ))}
        </View>
      </Card>
      <Card style={styles.payment}>
        <CardHeader title={t('GOUMAIINDEX选择支付方式')} />
        <SegmentedControl
          label={t('GOUMAIINDEX选择支付方式')}
          choices={
            [
              { label: t('GOUMAIINDEX微信支付'), value: 'wechat' },
              { label: t('GOUMAIINDEX其他方式'), value: 'other' },
            ] as const
          }
          selected={state.zhiFuFangShi}
          onChoice={method => (state.zhiFuFangShi = method)}
        />
        {state.zhiFuFangShi === 'other' ? (
          <Text selectable style={styles.hint}>
            {fillPlaceholders('GOUMAIINDEX邮件咨询', { email: settings.salesEmail })}
          </Text>
        ) : null}
      </Card>
    </Page>
  );
};

export default createScreenVariants(Purchase, PurchaseView, creditKinds);

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -4, paddingBottom: cardPadding - 4 },
  third: { width: '33.33%', padding: 4 },
  tile: { flexGrow: 1, borderRadius: 10, borderWidth: 1, borderColor: colors.border, overflow: 'hidden' },
  chosen: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  band: {
    paddingVertical: 6,
    color: colors.quiet,
    fontSize: font.small,
    fontWeight: '600',
    textAlign: 'center',
    backgroundColor: colors.page,
  },
  bandChosen: { color: colors.card, backgroundColor: colors.accentBackground },
  narrowBand: { fontSize: font.small },
  narrowQuantity: { fontSize: font.small },
  narrowTerm: { fontSize: font.tiny },
  offer: { paddingVertical: 3, fontSize: font.tiny },
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 6, paddingVertical: 12 },
  amount: { alignItems: 'center' },
  quantity: { fontSize: font.text, fontWeight: '700' },
  small: { fontSize: font.tiny, textAlign: 'center' },
  bold: { fontWeight: '700' },
  payment: { paddingBottom: cardPadding },
  hint: { marginTop: 12, color: colors.quiet, fontSize: font.small, lineHeight: 20 },
});
