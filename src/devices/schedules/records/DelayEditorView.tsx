/** The page on which a delay is added or changed. */
import { StyleSheet } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { DateUtils } from '../../../shell/dates';
import { joined, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Section } from '../../kit/page/editorCards';
import { CommandTiles } from './CommandTiles';
import { DelayEditor, type Duration } from './DelayEditor';
import { TimePicker } from './TimePicker';

const inWords = ({ day, hour, minute }: Duration) =>
  joined(...(day ? [day, t('SC100063')] : []), ...(hour ? [hour, t('SC100064')] : []), minute, t('SC100065'));

function DelayEditorView({ screen }: { screen: DelayEditor }) {
  const { state } = screen;
  return (
    <Page fixed={<Button text={t('SC100067')} onPress={() => screen.saveDingShi()} />}>
      <Section title={t('SC100061')}>
        <Text style={styles.time} testID="time">
          {DateUtils.formatDate(state.zhiXingTime, 'yyyy-MM-dd hh:mm')}
        </Text>
      </Section>
      <Section
        title={t('SC100062')}
        beside={
          <Text style={styles.duration} testID="duration">
            {inWords(state.duration)}
          </Text>
        }
      >
        <TimePicker duration={state.duration} onChange={screen.turned} />
      </Section>
      <Section title={t('SC100066')}>
        <CommandTiles
          label={t('SC100066')}
          editor={screen}
          chosen={state.zhiXingCommandBusinessid}
          onChoice={id => (state.zhiXingCommandBusinessid = id)}
        />
      </Section>
    </Page>
  );
}

const styles = StyleSheet.create({
  time: { fontSize: font.large, fontWeight: '600', color: colors.accentDeep, fontVariant: ['tabular-nums'] },
  duration: { fontWeight: '600', color: colors.accentDeep },
});

export default asScreen(DelayEditor, DelayEditorView);
