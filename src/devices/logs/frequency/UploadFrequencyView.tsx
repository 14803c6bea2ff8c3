/** What the pages of the upload frequency show: in cards, or for the cold store in flat rows. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { clamp } from '../../../shell/clamp';
import { joined, t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { Card, CardHead } from '../../../widgets/Page';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, space } from '../../../widgets/theme';
import { Balance } from '../../kit/credits/Balance';
import { dottedOrder, OrderHead, plainOrder } from '../../kit/credits/OrderRows';
import { BusyCover } from '../../kit/line/BusyCover';
import { ChoiceRow } from '../../kit/page/ChoiceRow';
import { numberOf } from '../../kit/readings/numberOf';
import { DataLoading, GrowingListView } from '../../kit/lists/GrowingListView';
import { dialects } from './dialects';
import { UploadFrequency } from './UploadFrequency';

interface Props {
  screen: UploadFrequency;
  flat: boolean;
}

/** On a lower window the two cards would leave the orders no room. */
const roomForAll = 780;

const Section = ({ title, flat, children }: { title: string; flat: boolean; children: ReactNode }) => (
  <Card style={flat && styles.flat}>
    <CardHead title={title} />
    {children}
  </Card>
);

const Credits = observer(({ screen, flat }: Props) => (
  <Balance
    label={t('ALISLSINDEX您当前的可用次数为') + (flat ? ':' : '')}
    count={String(screen.state.dangQianShengYuCiShu ?? '--')}
    unit={t('ALISLSINDEX次')}
    oneLine={flat}
    buy={t('ALISLSINDEX立即购买')}
    onBuy={() => screen.buy()}
    onWatch={screen.offersVideo ? () => screen.watchVideo() : undefined}
  />
));

const Controls = observer(({ screen, flat }: Props) => {
  if (screen.state.dangQianShengYuCiShu === undefined) return <DataLoading />;
  if (!screen.hasCredits)
    return (
      <View style={styles.tip}>
        <Text style={styles.tipText}>{t('ALISLSINDEX您当前剩余次数不足只能使用默认五分钟一次频率')}</Text>
      </View>
    );
  const { most, form } = screen;
  const { pinCiDanWei: unit = 'M', pinCiValue } = form.shown;
  const words = { M: t('ALISLSINDEX分钟'), S: t('ALISLSINDEX秒钟') };
  return (
    <>
      <ChoiceRow
        label={t('ALISLSINDEX时间单位') + (flat ? ':' : '')}
        choices={(['M', 'S'] as const).map(value => ({ value, label: words[value] }))}
        marked={unit}
        onChoice={choice => screen.chooseUnit(choice)}
      />
      <View style={[styles.interval, flat && styles.line]}>
        <View style={styles.line}>
          <Text style={flat ? styles.caption : styles.every} testID="interval">
            {joined(flat ? `${words[unit]}:` : '', `${t('ALISLSINDEX每')} ${pinCiValue} ${words[unit]}`)}
          </Text>
          {flat ? null : <Text style={styles.range}>1 - {most}</Text>}
        </View>
        <View style={[styles.slider, flat && styles.fill]}>
          <Slider
            key={unit}
            label={t('ALISLSINDEX频次调整')}
            value={clamp(numberOf(pinCiValue) || 1, 1, most)}
            minimumValue={1}
            maximumValue={most}
            onValueChange={value => screen.slide(value)}
            onSlidingComplete={value => screen.wenDuSheBeiSet(value)}
            onSlidingCancel={() => form.drop()}
            testID="interval-slider"
          />
        </View>
      </View>
    </>
  );
});

const Content = ({ screen, flat }: Props) => (
  <GrowingListView
    list={screen.orders}
    flat={flat}
    pinned={useColumn().height >= roomForAll}
    above={
      <>
        <Section title={t('ALISLSINDEX当前剩余')} flat={flat}>
          <Credits screen={screen} flat={flat} />
        </Section>
        <Section title={t('ALISLSINDEX频次调整')} flat={flat}>
          <Controls screen={screen} flat={flat} />
        </Section>
      </>
    }
    head={
      <>
        <CardHead title={t('ALISLSINDEX历史购买记录')} />
        <OrderHead />
      </>
    }
    row={flat ? plainOrder : dottedOrder}
  />
);

const UploadFrequencyView = ({ screen }: { screen: UploadFrequency }) =>
  screen.form.told.pinCiDanWei ? (
    <>
      <Content screen={screen} flat={screen.dialect.layout === 'flat'} />
      <BusyCover busy={screen.busy} firm />
    </>
  ) : (
    <View style={styles.loading}>
      <DataLoading />
    </View>
  );

export default asScreens(UploadFrequency, UploadFrequencyView, dialects);

const styles = StyleSheet.create({
  loading: { flex: 1, justifyContent: 'center', backgroundColor: colors.page },
  flat: { borderRadius: 0, marginBottom: 8 },
  tip: { marginBottom: space, padding: 12, borderRadius: radius.field, backgroundColor: colors.accentSoft },
  tipText: { color: colors.accentDeep, fontSize: font.small, lineHeight: 20 },
  interval: { paddingTop: 12, paddingBottom: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  every: { flex: 1, fontSize: font.text, fontWeight: '600' },
  caption: { minWidth: 132 },
  range: { color: colors.quiet, fontSize: font.small },
  slider: { height: 44, justifyContent: 'center', paddingHorizontal: 13 },
  fill: { flex: 1 },
});
