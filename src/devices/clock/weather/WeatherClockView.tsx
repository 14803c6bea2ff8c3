/** The main screen of a weather clock, and of a power supply's clock display. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, cardPadding } from '../../../widgets/theme';
import { LoadingOverlay } from '../../kit/link/BusyOverlayView';
import { BigReading } from '../../kit/page/BigReading';
import { WhileOnline } from '../../kit/page/OfflineView';
import { TileGrid } from '../../kit/page/TileGrid';
import { roundDecimal } from '../../kit/readings/decimals';
import { timezones } from '../../kit/settings/timezones';
import { Swiper } from './Swiper';
import { models, WeatherClock } from './WeatherClock';
import { getHuDesc, getTempDesc } from './weatherTexts';

interface Props {
  screen: WeatherClock;
}

function WeatherClockView({ screen }: Props) {
  const { state, model, link } = screen;
  const { zaiXian } = link.state;
  const closeTimezones = () => (state.isChoosingZone = false);
  const zones = timezones();
  const isWaitingForReport = zaiXian && !state.init;
  return (
    <View style={styles.fill}>
      <Page>
        <Swiper
          data={{ result: state.forecast, tempUnit: state.tempUnit, cityName: state.cityName, utc: state.utc }}
          cityModalShow={() => screen.cityModalShow()}
          pickerFocus={() => screen.openTimezones()}
        />
        <WhileOnline isOnline={zaiXian}>
          {model.cards.includes('indoor') ? <IndoorCard screen={screen} /> : null}
          {model.cards.includes('light') ? <LightCard screen={screen} /> : null}
        </WhileOnline>
        <TileGrid
          columns={model.subpages.length}
          tiles={screen.subpages.map(({ icon, label, open }) => ({ icon, label: t(label), onPress: open }))}
        />
      </Page>
      {model.returnButtonProductId === screen.device.productBusinessId ? (
        <FloatingButton
          icon="swap"
          // Below the tiles, so that the button doesn't cover them or the weather.
          initialY={434}
          label={t('返回')}
          onPress={() => screen.navigation.close()}
          testID="to-supply"
        />
      ) : null}
      <ChoiceDialog
        visible={state.isChoosingZone}
        title={t('DIANYUAN时区')}
        choices={zones}
        selected={zones.find(({ label }) => label === state.utc)?.value}
        onChoice={index => screen.setTimezone(index)}
        onClose={closeTimezones}
        onBackKey={closeTimezones}
      />
      <LoadingOverlay
        visible={link.busy.state.kaiGuanZheZhao || isWaitingForReport}
        text={t('SC100090')}
        // Before the first report, the user can't close the overlay. `WeatherClock` limits how long it stays.
        onClose={state.init ? () => link.busy.stopWaiting() : undefined}
      />
    </View>
  );
}

const IndoorCard = observer(({ screen }: Props) => {
  const { nowTemp, nowHumidity, tempUnit } = screen.state;
  return (
    <Card>
      <CardHeader title={t('WEATHER室内温湿度')} />
      <View style={styles.readings}>
        <Reading
          value={nowTemp}
          unit={tempUnit}
          describeValue={value => getTempDesc(value, tempUnit)}
          testID="indoor-temp"
        />
        <View style={styles.divider} />
        <Reading value={nowHumidity} unit="%" describeValue={getHuDesc} testID="indoor-humidity" />
      </View>
    </Card>
  );
});

const Reading = (props: { value?: number; unit: string; describeValue: (value: number) => string; testID: string }) => (
  <View style={styles.reading} testID={props.testID}>
    <BigReading small value={roundDecimal(props.value, 1)} unit={props.unit} />
    <Text style={styles.description}>{props.value === undefined ? '--' : props.describeValue(props.value)}</Text>
  </View>
);

const LightCard = observer(({ screen }: Props) => {
  const { state } = screen;
  return (
    <Card>
      <CardHeader title={t('WEATHER小夜灯')}>
        <Switch on={state.lightOpen} label={t('WEATHER小夜灯')} onPress={() => screen.toggleLight()} />
      </CardHeader>
      <View style={styles.brightness}>
        <Icon name="nightLight" color={state.lightOpen ? colors.accent : colors.faint} />
        <View style={styles.fill}>
          <Slider
            label={t('WEATHER亮度')}
            value={state.lightVal}
            maximumValue={100}
            onSlidingComplete={value => screen.changeLight(value)}
            testID="brightness"
          />
        </View>
      </View>
    </Card>
  );
});

export default createScreenVariants(WeatherClock, WeatherClockView, models);

const styles = StyleSheet.create({
  fill: { flex: 1 },
  readings: { flexDirection: 'row', paddingBottom: cardPadding },
  reading: { flex: 1, alignItems: 'center', gap: 2 },
  divider: { width: StyleSheet.hairlineWidth, backgroundColor: colors.line },
  description: { color: colors.quiet },
  brightness: { flexDirection: 'row', alignItems: 'center', gap: 20, paddingRight: 12, paddingBottom: cardPadding },
});
