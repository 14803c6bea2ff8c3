/** The page of a weather clock, and of a power supply's clock display. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, space } from '../../../widgets/theme';
import { Cover } from '../../kit/line/BusyCover';
import { BigReading } from '../../kit/page/BigReading';
import { TileGrid } from '../../kit/page/TileGrid';
import { rounded } from '../../kit/readings/decimals';
import { timezones } from '../../kit/settings/timezones';
import { Swiper } from './Swiper';
import { models, WeatherClock } from './WeatherClock';
import { getHuDesc, getTempDesc } from './wording';

interface Props {
  screen: WeatherClock;
}

function WeatherClockView({ screen }: Props) {
  const { state, model, line } = screen;
  const closeZones = () => (state.choosingZone = false);
  const zones = timezones();
  return (
    <View style={styles.fill}>
      <Page>
        <Swiper
          data={{ result: state.forecast, tempUnit: state.tempUnit, cityName: state.cityName, utc: state.utc }}
          cityModalShow={() => screen.cityModalShow()}
          pickerFocus={() => (state.choosingZone = true)}
        />
        {model.cards.includes('indoor') ? <Indoor screen={screen} /> : null}
        {model.cards.includes('light') ? <Light screen={screen} /> : null}
        <TileGrid
          columns={model.entries.length}
          tiles={screen.entries.map(({ picture, label, open }) => ({ picture, label: t(label), onPress: open }))}
        />
      </Page>
      {model.wayBackFor === screen.device.productBusinessId ? (
        <FloatingButton
          icon="swap"
          // Below the tiles: higher up it would hide the weather, or one of them.
          initialY={434}
          label={t('返回')}
          onPress={() => screen.place.close()}
          testID="to-supply"
        />
      ) : null}
      <ChoiceDialog
        visible={state.choosingZone}
        title={t('DIANYUAN时区')}
        choices={zones}
        marked={zones.find(({ label }) => label === state.utc)?.value}
        onChoice={index => screen.chooseZone(index)}
        onClose={closeZones}
        onBack={closeZones}
      />
      <Cover
        visible={line.busy.state.kaiGuanZheZhao || !state.init}
        text={t('SC100090')}
        onBack={state.init ? () => line.busy.giveUp() : undefined}
      />
    </View>
  );
}

const Indoor = observer(({ screen }: Props) => {
  const { nowTemp, nowHumidity, tempUnit } = screen.state;
  return (
    <Card>
      <CardHead title={t('WEATHER室内温湿度')} />
      <View style={styles.readings}>
        <Reading value={nowTemp} unit={tempUnit} inWords={value => getTempDesc(value, tempUnit)} testID="indoor-temp" />
        <View style={styles.divider} />
        <Reading value={nowHumidity} unit="%" inWords={getHuDesc} testID="indoor-humidity" />
      </View>
    </Card>
  );
});

const Reading = (props: { value?: number; unit: string; inWords: (value: number) => string; testID: string }) => (
  <View style={styles.reading} testID={props.testID}>
    <BigReading small value={rounded(props.value, 1)} unit={props.unit} />
    <Text style={styles.words}>{props.value === undefined ? '--' : props.inWords(props.value)}</Text>
  </View>
);

const Light = observer(({ screen }: Props) => {
  const { state } = screen;
  return (
    <Card>
      <CardHead title={t('WEATHER小夜灯')}>
        <Switch on={state.lightOpen} label={t('WEATHER小夜灯')} onPress={() => screen.switchLight()} />
      </CardHead>
      <View style={styles.brightness}>
        <Picture name="nightLight" color={state.lightOpen ? colors.accent : colors.faint} />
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

export default asScreens(WeatherClock, WeatherClockView, models);

const styles = StyleSheet.create({
  fill: { flex: 1 },
  readings: { flexDirection: 'row', paddingBottom: space },
  reading: { flex: 1, alignItems: 'center', gap: 2 },
  divider: { width: StyleSheet.hairlineWidth, backgroundColor: colors.line },
  words: { color: colors.quiet },
  brightness: { flexDirection: 'row', alignItems: 'center', gap: 20, paddingRight: 12, paddingBottom: space },
});
