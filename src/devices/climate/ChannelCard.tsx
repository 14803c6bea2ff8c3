/**
 * The cards of a channel: one with its range for the automatic mode, and one with its relay and timers for the manual
 * mode.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { NumberField } from '../../widgets/entry/NumberField';
import { Card, CardHeader, Row } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font, cardPadding } from '../../widgets/theme';
import { PendingField } from '../kit/entry/PendingField';
import { powerOnTexts } from '../kit/entry/PowerOnDialog';
import { AlarmIcon, BigReading, CalibrateIconButton, WorkStateLabel } from '../kit/page/BigReading';
import { RelayButton } from '../kit/page/RelayButton';
import { createLoopTile, type Tile, TileGrid, createTimerTiles } from '../kit/page/TileGrid';
import type { Channel } from './Channel';
import type { ClimateController, Mode } from './ClimateController';

/** The index is the index of the channel. */
export const channelTexts = [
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

const CurrentReading = observer(({ screen, channel, mode }: CardProps) => {
  const { state, index, isTemperature } = channel;
  const { isSensorMissing } = screen.state;
  const caption = joinTexts(
    t(screen.layout.cards[mode][index].caption),
    mode === 'automatic' && !isTemperature ? '(RH)' : '',
  );
  return (
    <View style={styles.measured}>
      <View style={styles.line}>
        {isSensorMissing ? (
          <BigReading value="----" plain />
        ) : (
          <BigReading value={state.reading} unit={screen.getUnitSign(channel)} />
        )}
        {state.hasAlarm && !isSensorMissing ? <AlarmIcon label={t('报警')} /> : null}
      </View>
      <View style={styles.line}>
        <Text style={styles.caption}>{caption}</Text>
        <CalibrateIconButton label={t(channelTexts[index].offset)} onPress={() => channel.openOffsetDialog()} />
      </View>
    </View>
  );
});

const BoundFields = observer(({ screen, channel, mode }: CardProps) => {
  const { pendingEdit } = screen;
  return screen.layout.cards[mode][channel.index].fields.map(bound => {
    const field = { label: t(channelTexts[channel.index][bound]), unit: screen.getUnitSign(channel) };
    const text = channel.range.values[bound];
    return (
      <Row
        key={bound}
        label={field.label}
        last={mode === 'automatic' && bound === 'end'}
        value={
          pendingEdit ? (
            <PendingField
              {...field}
              edit={pendingEdit}
              field={channel.isTemperature ? 'otp' : bound}
              reported={text}
              readOnly={text === undefined}
            />
          ) : (
            <NumberField
              {...field}
              value={text ?? ''}
              placeholder={text === undefined ? '--' : undefined}
              onChangeText={input => screen.changeBound?.(channel, bound, input)}
            />
          )
        }
      />
    );
  });
});

export const RangeCard = observer((props: ChannelProps) => {
  const { screen, channel } = props;
  const texts = channelTexts[channel.index];
  const canSave = screen.saveRange !== undefined && Object.keys(channel.range.changes).length > 0;
  return (
    <Card>
      <CardHeader title={t(texts.automatic)} />
      <View style={styles.currentState}>
        <CurrentReading {...props} mode="automatic" />
        <View style={styles.work}>
          <WorkStateLabel workState={channel.state.workState} text={t(channel.state.workState.text)} />
        </View>
      </View>
      <BoundFields {...props} mode="automatic" />
      {canSave ? <Button text={t(texts.save)} onPress={() => screen.saveRange?.(channel)} style={styles.save} /> : null}
    </Card>
  );
});

export const RelayCard = observer((props: ChannelProps) => {
  const { screen, channel } = props;
  const { state, schedules, index } = channel;
  const inching = screen.inchings[index];
  const tiles: Tile[] = [...createTimerTiles(schedules), createLoopTile(schedules)];
  if (inching) tiles.push({ icon: 'inching', label: t('SC1000249'), onPress: () => inching.open() });
  return (
    <Card>
      <CardHeader title={t(channelTexts[index].manual)} />
      <View style={styles.currentState}>
        <CurrentReading {...props} mode="manual" />
        <RelayButton small on={state.kaiGuan} onPress={() => screen.kaiGuan(channel)} />
      </View>
      <Row
        label={t(channelTexts[index].powerOn)}
        value={state.shangDianType === undefined ? '--' : t(powerOnTexts[state.shangDianType])}
        onPress={() => (state.selectShangDianVisable = true)}
        testID="power-on"
      />
      <BoundFields {...props} mode="manual" />
      <View style={styles.tiles}>
        <TileGrid tiles={tiles} columns={tiles.length} />
      </View>
    </Card>
  );
});

const styles = StyleSheet.create({
  currentState: {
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
  save: { marginTop: 4, marginBottom: cardPadding },
  tiles: { marginHorizontal: -cardPadding },
});
