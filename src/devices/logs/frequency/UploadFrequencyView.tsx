/** The view of `UploadFrequency`. For cold stores, it has a flat layout. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { clamp } from '../../../shell/clamp';
import { joinTexts, t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Card, CardHeader } from '../../../widgets/Page';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { CreditBalance } from '../../kit/credits/CreditBalance';
import { renderOrderWithStatusDot, OrderTableHeader, renderOrderWithoutDot } from '../../kit/credits/OrderRows';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ChoiceRow } from '../../kit/page/ChoiceRow';
import { parseNumber } from '../../kit/readings/parseNumber';
import { LoadingIndicator, PagedListView } from '../../kit/lists/PagedListView';
import { dialects } from './dialects';
import { UploadFrequency } from './UploadFrequency';

interface Props {
  screen: UploadFrequency;
  isFlat: boolean;
}

/**
 * The window height from which the two cards stay in place while the orders scroll, in px. In a lower window, the cards
 * scroll together with the orders. Otherwise they would leave no space for the orders.
 */
const minStickyHeight = 780;

const Section = ({ title, isFlat, children }: { title: string; isFlat: boolean; children: ReactNode }) => (
  <Card style={isFlat && styles.flat}>
    <CardHeader title={title} />
    {children}
  </Card>
);

const RemainingCredits = observer(({ screen, isFlat }: Props) => (
  <CreditBalance
    label={t('ALISLSINDEX您当前的可用次数为') + (isFlat ? ':' : '')}
    count={String(screen.state.dangQianShengYuCiShu ?? '--')}
    unit={t('ALISLSINDEX次')}
    isOneLine={isFlat}
    buyText={t('ALISLSINDEX立即购买')}
    onBuy={() => screen.buyCredits()}
    onWatchVideo={screen.offersVideo ? () => screen.openRewardedVideo() : undefined}
  />
));

const FrequencyControls = observer(({ screen, isFlat }: Props) => {
  if (screen.state.dangQianShengYuCiShu === undefined) return <LoadingIndicator />;
  if (!screen.hasCredits) {
    const isLoaded = screen.state.dangQianShengYuCiShu !== '--';
    return (
      <View style={styles.tip}>
        <Text style={styles.tipText}>
          {t(isLoaded ? 'ALISLSINDEX您当前剩余次数不足只能使用默认五分钟一次频率' : '加载失败')}
        </Text>
      </View>
    );
  }
  const { maxValue, form } = screen;
  const { pinCiDanWei: unit = 'M', pinCiValue } = form.values;
  const unitNames = { M: t('ALISLSINDEX分钟'), S: t('ALISLSINDEX秒钟') };
  const intervalText = `${t('ALISLSINDEX每')} ${pinCiValue} ${unitNames[unit]}`;
  return (
    <>
      <ChoiceRow
        label={t('ALISLSINDEX时间单位') + (isFlat ? ':' : '')}
        choices={(['M', 'S'] as const).map(value => ({ value, label: unitNames[value] }))}
        selected={unit}
        onChoice={choice => screen.chooseUnit(choice)}
      />
      <View style={[styles.interval, isFlat && styles.line]}>
        <View style={styles.line}>
          <Text style={isFlat ? styles.caption : styles.every} testID="interval">
            {joinTexts(isFlat ? `${unitNames[unit]}:` : '', intervalText)}
          </Text>
          {isFlat ? null : <Text style={styles.range}>1 - {maxValue}</Text>}
        </View>
        <View style={[styles.slider, isFlat && styles.fill]}>
          <Slider
            key={unit}
            label={t('ALISLSINDEX频次调整')}
            value={clamp(parseNumber(pinCiValue) || 1, 1, maxValue)}
            minimumValue={1}
            maximumValue={maxValue}
            onValueChange={value => screen.previewValue(value)}
            onSlidingComplete={value => screen.wenDuSheBeiSet(value)}
            onSlidingCancel={() => form.clearChanges()}
            testID="interval-slider"
          />
        </View>
      </View>
    </>
  );
});

function PageContent({ screen, isFlat }: Props) {
  const { height } = usePageSize();
  return (
    <PagedListView
      list={screen.orders}
      fullWidth={isFlat}
      stickyHeader={height >= minStickyHeight}
      pageHeader={
        <>
          <Section title={t('ALISLSINDEX当前剩余')} isFlat={isFlat}>
            <RemainingCredits screen={screen} isFlat={isFlat} />
          </Section>
          <Section title={t('ALISLSINDEX频次调整')} isFlat={isFlat}>
            <FrequencyControls screen={screen} isFlat={isFlat} />
          </Section>
        </>
      }
      listHeader={
        <>
          <CardHeader title={t('ALISLSINDEX历史购买记录')} />
          <OrderTableHeader />
        </>
      }
      renderRow={isFlat ? renderOrderWithoutDot : renderOrderWithStatusDot}
    />
  );
}

function UploadFrequencyView({ screen }: { screen: UploadFrequency }) {
  const hasReport = screen.form.reported.pinCiDanWei !== undefined;
  if (!hasReport)
    return (
      <View style={styles.loading}>
        <LoadingIndicator />
      </View>
    );
  return (
    <>
      <PageContent screen={screen} isFlat={screen.dialect.layout === 'flat'} />
      <BusyOverlayView busy={screen.busy} notDismissible />
    </>
  );
}

export default createScreenVariants(UploadFrequency, UploadFrequencyView, dialects);

const styles = StyleSheet.create({
  loading: { flex: 1, justifyContent: 'center', backgroundColor: colors.page },
  flat: { borderRadius: 0, marginBottom: 8 },
  tip: { marginBottom: cardPadding, padding: 12, borderRadius: radius.field, backgroundColor: colors.accentSoft },
  tipText: { color: colors.accentDeep, fontSize: font.small, lineHeight: 20 },
  interval: { paddingTop: 12, paddingBottom: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  every: { flex: 1, fontSize: font.text, fontWeight: '600' },
  caption: { minWidth: 132 },
  range: { color: colors.quiet, fontSize: font.small },
  slider: { height: 44, justifyContent: 'center', paddingHorizontal: 13 },
  fill: { flex: 1 },
});
