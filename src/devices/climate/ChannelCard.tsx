/** The card of one channel: its range while the controller regulates, its relay and timers while it does not. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joined, t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { NumberField } from '../../widgets/entry/NumberField';
import { Card, CardHead, Row } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font, space } from '../../widgets/theme';
import { PendingField } from '../kit/entry/PendingField';
import { powerOnWords } from '../kit/entry/PowerOnDialog';
import { AlarmMark, BigReading, CalibrateMark, Work } from '../kit/page/BigReading';
import { RelayButton } from '../kit/page/RelayButton';
import { loopTile, type Tile, TileGrid, timerTiles } from '../kit/page/TileGrid';
import type { Channel } from './Channel';
import type { ClimateController, Mode } from './ClimateController';

export const channelWords = [
  {
    automatic: 'SC1000233',
    manual: 'SC1000243',
    start: 'SC1000234',
    end: 'SC1000235',
    save: 'SC1000236',
    powerOn: 'SC1000244',
    offset: 'SC1000253',
  },
  {
    automatic: 'SC1000238',
    manual: 'SC1000250',
    start: 'SC1000239',
    end: 'SC1000240',
    save: 'SC1000241',
    powerOn: 'SC1000251',
    offset: 'SC1000256',
  },
] as const;

export interface ChannelProps {
  screen: ClimateController;
  channel: Channel;
}
type CardProps = ChannelProps & { mode: Mode };

const Measured = observer(({ screen, channel, mode }: CardProps) => {
  const { state, index, isTemperature } = channel;
  const { sensorMissing } = screen.state;
  const caption = joined(
    t(screen.look.cards[mode][index].caption),
    mode === 'automatic' && !isTemperature ? '(RH)' : '',
  );
  return (
    <View style={styles.measured}>
      <View style={styles.line}>
        {sensorMissing ? (
          <BigReading value="----" plain />
        ) : (
          <BigReading value={state.reading} unit={screen.signOf(channel)} />
        )}
        {state.alarm && !sensorMissing ? <AlarmMark label={t('报警')} /> : null}
      </View>
      <View style={styles.line}>
        <Text style={styles.caption}>{caption}</Text>
        <CalibrateMark label={t(channelWords[index].offset)} onPress={() => channel.openOffset()} />
      </View>
    </View>
  );
});

const Fields = observer(({ screen, channel, mode }: CardProps) => {
  const { edit } = screen;
  return screen.look.cards[mode][channel.index].fields.map(bound => {
    const field = { label: t(channelWords[channel.index][bound]), unit: screen.signOf(channel) };
    const text = channel.range.shown[bound];
    return (
      <Row
        key={bound}
        label={field.label}
        last={mode === 'automatic' && bound === 'end'}
        value={
          edit ? (
            <PendingField
              {...field}
              edit={edit}
              field={channel.isTemperature ? 'otp' : bound}
              reported={text}
              readOnly={text === undefined}
            />
          ) : (
            <NumberField
              {...field}
              value={text ?? ''}
              placeholder={text === undefined ? '--' : undefined}
              onChangeText={typed => screen.typeBound?.(channel, bound, typed)}
            />
          )
        }
      />
    );
  });
});

export const RangeCard = observer((props: ChannelProps) => {
  const { screen, channel } = props;
  const words = channelWords[channel.index];
  return (
    <Card>
      <CardHead title={t(words.automatic)} />
      <View style={styles.now}>
        <Measured {...props} mode="automatic" />
        <View style={styles.work}>
          <Work work={channel.state.work} text={t(channel.state.work.text)} />
        </View>
      </View>
      <Fields {...props} mode="automatic" />
      {screen.save && Object.keys(channel.range.changes).length ? (
        <Button text={t(words.save)} onPress={() => screen.save?.(channel)} style={styles.save} />
      ) : null}
    </Card>
  );
});

export const RelayCard = observer((props: ChannelProps) => {
  const { screen, channel } = props;
  const { state, schedules, index } = channel;
  const inching = screen.inchings[index];
  const tiles: Tile[] = [...timerTiles(schedules), loopTile(schedules)];
  if (inching) tiles.push({ picture: 'inching', label: t('SC1000249'), onPress: () => inching.open() });
  return (
    <Card>
      <CardHead title={t(channelWords[index].manual)} />
      <View style={styles.now}>
        <Measured {...props} mode="manual" />
        <RelayButton small on={state.kaiGuan} onPress={() => screen.kaiGuan(channel)} />
      </View>
      <Row
        label={t(channelWords[index].powerOn)}
        value={state.shangDianType === undefined ? '--' : t(powerOnWords[state.shangDianType])}
        onPress={() => (state.selectShangDianVisable = true)}
        testID="power-on"
      />
      <Fields {...props} mode="manual" />
      <View style={styles.tiles}>
        <TileGrid tiles={tiles} columns={tiles.length} />
      </View>
    </Card>
  );
});

const styles = StyleSheet.create({
  now: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    marginTop: -8,
    paddingBottom: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  measured: { flex: 1 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  caption: { fontSize: font.small, color: colors.quiet },
  work: { width: 104, alignItems: 'center', gap: 4 },
  save: { marginTop: 4, marginBottom: space },
  tiles: { marginHorizontal: -space },
});
