/** The view of `DelayEditor`. */
import { StyleSheet } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { SectionCard } from '../../kit/page/editorCards';
import { CommandTiles } from './CommandTiles';
import type { Duration } from './delay';
import { DelayEditor } from './DelayEditor';
import { TimePicker } from './TimePicker';

function formatDuration({ day, hour, minute }: Duration): string {
  const parts: (number | string)[] = [];
  if (day) parts.push(day, t('SC100063'));
  if (hour) parts.push(hour, t('SC100064'));
  parts.push(minute, t('SC100065'));
  return joinTexts(...parts);
}

function DelayEditorView({ screen }: { screen: DelayEditor }) {
  const { state } = screen;
  return (
    <Page footer={<Button text={t('SC100067')} onPress={() => screen.saveDingShi()} />}>
      <SectionCard title={t('SC100061')}>
        <Text style={styles.time} testID="time">
          {DateUtils.formatDate(state.zhiXingTime, 'yyyy-MM-dd hh:mm')}
        </Text>
      </SectionCard>
      <SectionCard
        title={t('SC100062')}
        headerRight={
          <Text style={styles.duration} testID="duration">
            {formatDuration(state.duration)}
          </Text>
        }
      >
        <TimePicker duration={state.duration} onChange={screen.onWheelChange} />
      </SectionCard>
      <SectionCard title={t('SC100066')}>
        <CommandTiles
          label={t('SC100066')}
          editor={screen}
          selectedId={state.zhiXingCommandBusinessid}
          onChoice={id => (state.zhiXingCommandBusinessid = id)}
        />
      </SectionCard>
    </Page>
  );
}

const styles = StyleSheet.create({
  time: { fontSize: font.large, fontWeight: '600', color: colors.accentDeep, fontVariant: ['tabular-nums'] },
  duration: { fontWeight: '600', color: colors.accentDeep },
});

export default createScreen(DelayEditor, DelayEditorView);
