/** The view of the channel setup: a card for each channel, then the options of the sensors. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { ChoiceRow } from '../../kit/page/ChoiceRow';
import { ChannelSetup } from './ChannelSetup';

const typeChoices = [
  { label: keepChinese('温度'), value: 0 },
  { label: keepChinese('湿度'), value: 1 },
];
/** Returns the choice for a reported type. `undefined` if the type is unknown. */
function findTypeChoice(type: number): 0 | 1 | undefined {
  if (Number.isNaN(type)) return undefined;
  return type === 0 ? 0 : 1;
}

const probeName = (sensor: number) => `${keepChinese('探头')}${sensor + 1}`;

interface OptionGroupProps {
  label?: string;
  options: { text: string; detail?: string }[];
  selectedIndex: number;
  /** Without this function, the user can't change the selection. */
  onChoice?: (index: number) => void;
}

/** The device determines how many options there are, so they can fill several lines. */
const OptionGroup = ({ label, options, selectedIndex, onChoice }: OptionGroupProps) => (
  <View role={onChoice && 'radiogroup'} aria-label={label} style={styles.group}>
    {label ? <Text style={styles.label}>{label}</Text> : null}
    <View style={styles.options}>
      {Array.from(options.entries(), ([index, { text, detail }]) => {
        const isSelected = index === selectedIndex;
        const style = [styles.option, isSelected && styles.marked];
        const content: ReactNode = (
          <>
            <Text style={[styles.text, isSelected && styles.markedText]}>{text}</Text>
            {detail ? <Text style={styles.detail}>{detail}</Text> : null}
          </>
        );
        return onChoice ? (
          <Touch key={index} role="radio" on={isSelected} onPress={() => onChoice(index)} style={style}>
            {content}
          </Touch>
        ) : (
          <View key={index} style={style}>
            {content}
          </View>
        );
      })}
    </View>
  </View>
);

function ChannelSetupView({ screen }: { screen: ChannelSetup }) {
  const { state } = screen;
  const sensors = state.chuanGanQiList.map((sensor, index) => ({
    ...sensor,
    index,
    choices: sensor.options.map(text => ({ text })),
  }));
  const sensorOptions = sensors.map(({ isProbe, options, selectedOption, index }) => ({
    text: isProbe ? probeName(index) : t('DUOLU温湿度'),
    detail: `(${options[selectedOption] ?? '--'})`,
  }));
  const closeDialog = () => (state.shanChuSheBei = false);
  return (
    <Page testID="channel-setup">
      {Array.from(state.tongDaoInfo.entries(), ([channelIndex, sensorIndex]) => (
        <View key={channelIndex} testID={`setup-${channelIndex + 1}`}>
          <Card title={channelIndex ? undefined : t('DUOLU通道数据设置')}>
            <CardHeader title={joinTexts(t('DUOLU通道'), channelIndex + 1)} />
            <ChoiceRow
              label={keepChinese('运行类型:')}
              choices={typeChoices}
              selected={findTypeChoice(state.pro_type[channelIndex]!)}
              onChoice={choice => screen.setType(channelIndex, choice)}
            />
            <OptionGroup
              label={keepChinese('数据来源:')}
              options={sensorOptions}
              selectedIndex={sensorIndex}
              onChoice={sensor => screen.setSensor(channelIndex, sensor)}
            />
          </Card>
        </View>
      ))}
      <Card title={t('DUOLU传感器设置')}>
        <CardHeader title={t('DUOLU温度')} />
        {sensors.map(({ isProbe, index, choices, selectedOption }) =>
          isProbe ? (
            <OptionGroup
              key={index}
              label={`${probeName(index)}:`}
              options={choices}
              selectedIndex={selectedOption}
              onChoice={option => screen.setOption(index, option)}
            />
          ) : null,
        )}
      </Card>
      <Card>
        <CardHeader title={t('DUOLU温湿度')} />
        {sensors.map(({ isProbe, index, choices, selectedOption }) =>
          isProbe ? null : <OptionGroup key={index} options={choices} selectedIndex={selectedOption} />,
        )}
      </Card>
      <CustomModal
        danger
        visible={state.shanChuSheBei}
        title={t('SC1000136')}
        closeOnTitlePress
        buttonAlone={t('SC1000139')}
        onConfirm={() => screen.shanChuSheBei()}
        onClose={closeDialog}
      >
        <Text onPress={closeDialog} style={styles.question}>
          {t('DUOLU删除设备')}
        </Text>
      </CustomModal>
    </Page>
  );
}

const styles = StyleSheet.create({
  group: { gap: 10, paddingTop: 10, paddingBottom: cardPadding },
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
    borderColor: colors.border,
  },
  marked: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  text: { fontSize: font.small, textAlign: 'center' },
  markedText: { color: colors.accentDeep },
  detail: { fontSize: font.small, color: colors.quiet },
  question: { fontSize: font.text, lineHeight: 24, textAlign: 'center' },
});

export default createScreen(ChannelSetup, ChannelSetupView);
