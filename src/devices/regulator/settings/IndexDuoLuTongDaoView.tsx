/** The channel setup: a card for each channel, then the sensors' options. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { chinese, joined, t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { ChoiceRow } from '../../kit/page/ChoiceRow';
import { IndexDuoLuTongDao } from './IndexDuoLuTongDao';

const types = [
  { label: chinese('温度'), value: 0 },
  { label: chinese('湿度'), value: 1 },
];
const probeName = (sensor: number) => `${chinese('探头')}${sensor + 1}`;

interface OptionsProps {
  label?: string;
  options: { text: string; detail?: string }[];
  marked: number;
  /** Without it they only show which is in force. */
  onChoice?: (index: number) => void;
}

/** As many as the device names, so they wrap. */
const Options = ({ label, options, marked, onChoice }: OptionsProps) => (
  <View role={onChoice && 'radiogroup'} aria-label={label} style={styles.group}>
    {label ? <Text style={styles.label}>{label}</Text> : null}
    <View style={styles.options}>
      {Array.from(options.entries(), ([index, { text, detail }]) => {
        const on = index === marked;
        const style = [styles.option, on && styles.marked];
        const words: ReactNode = (
          <>
            <Text style={[styles.text, on && styles.markedText]}>{text}</Text>
            {detail ? <Text style={styles.detail}>{detail}</Text> : null}
          </>
        );
        return onChoice ? (
          <Touch key={index} role="radio" on={on} onPress={() => onChoice(index)} style={style}>
            {words}
          </Touch>
        ) : (
          <View key={index} style={style}>
            {words}
          </View>
        );
      })}
    </View>
  </View>
);

function ChannelSetupView({ screen }: { screen: IndexDuoLuTongDao }) {
  const { state } = screen;
  const sensors = state.chuanGanQiList.map((sensor, index) => ({
    ...sensor,
    index,
    choices: sensor.options.map(text => ({ text })),
  }));
  const sources = sensors.map(({ isProbe, options, chosen, index }) => ({
    text: isProbe ? probeName(index) : t('DUOLU温湿度'),
    detail: `(${options[chosen] ?? '--'})`,
  }));
  const close = () => (state.shanChuSheBei = false);
  return (
    <Page testID="channel-setup">
      {Array.from(state.tongDaoInfo.entries(), ([ch, source]) => {
        const type = state.pro_type[ch]!;
        return (
          <View key={ch} testID={`setup-${ch + 1}`}>
            <Card title={ch ? undefined : t('DUOLU通道数据设置')}>
              <CardHead title={joined(t('DUOLU通道'), ch + 1)} />
              <ChoiceRow
                label={chinese('运行类型:')}
                choices={types}
                marked={Number.isNaN(type) ? undefined : Number(type !== 0)}
                onChoice={choice => screen.setType(ch, choice)}
              />
              <Options
                label={chinese('数据来源:')}
                options={sources}
                marked={source}
                onChoice={sensor => screen.setSensor(ch, sensor)}
              />
            </Card>
          </View>
        );
      })}
      <Card title={t('DUOLU传感器设置')}>
        <CardHead title={t('DUOLU温度')} />
        {sensors.map(({ isProbe, index, choices, chosen }) =>
          isProbe ? (
            <Options
              key={index}
              label={`${probeName(index)}:`}
              options={choices}
              marked={chosen}
              onChoice={option => screen.setOption(index, option)}
            />
          ) : null,
        )}
      </Card>
      <Card>
        <CardHead title={t('DUOLU温湿度')} />
        {sensors.map(({ isProbe, index, choices, chosen }) =>
          isProbe ? null : <Options key={index} options={choices} marked={chosen} />,
        )}
      </Card>
      <CustomModal
        danger
        visible={state.shanChuSheBei}
        title={t('SC1000136')}
        titleCloses
        buttonAlone={t('SC1000139')}
        onConfirm={() => screen.shanChuSheBei()}
        onOutside={close}
      >
        <Text onPress={close} style={styles.question}>
          {t('DUOLU删除设备')}
        </Text>
      </CustomModal>
    </Page>
  );
}

const styles = StyleSheet.create({
  group: { gap: 10, paddingTop: 10, paddingBottom: space },
  label: { fontSize: font.text },
  options: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  option: {
    flexGrow: 1,
    maxWidth: '100%',
    minHeight: 44,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 5,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.rim,
  },
  marked: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  text: { fontSize: font.small, textAlign: 'center' },
  markedText: { color: colors.accentDeep },
  detail: { fontSize: font.small, color: colors.quiet },
  question: { fontSize: font.text, lineHeight: 24, textAlign: 'center' },
});

export default asScreen(IndexDuoLuTongDao, ChannelSetupView);
