/** The full-screen dialog that is open while the receiver waits for a signal from the remote control. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../platform/display/Pulse';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Overlay } from '../../widgets/overlay/Overlay';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import type { Receiver } from './Receiver';

/**
 * Uses the same layer as `BusyOverlayView`, so that the overlay for the command "quitlearn" can appear above this
 * dialog.
 */
export const LearningDialog = observer(({ receiver }: { receiver: Receiver }) => (
  <Overlay visible={receiver.state.studyModalShow} layer="waiting" onBackKey={() => receiver.quitLearning()}>
    <View role="dialog" aria-label={t('YAOKONG学习')} style={styles.all}>
      <Text role="heading" style={styles.title}>
        {t('YAOKONG学习')}
      </Text>
      <View style={styles.pictures}>
        <Icon name="remote" size={88} color={colors.quiet} />
        <Pulse>
          <Icon name="waves" size={56} color={colors.accent} />
        </Pulse>
        <Icon name="receiver" size={88} color={colors.quiet} />
      </View>
      <View>
        <Text style={styles.seconds}>{`${receiver.state.remainTime}S`}</Text>
        <Text style={styles.text}>{t('YAOKONG学习描述')}</Text>
      </View>
      <Button text={t('YAOKONG退出')} onPress={() => receiver.quitLearning({ withoutOverlay: true })} />
    </View>
  </Overlay>
));

const styles = StyleSheet.create({
  all: { flex: 1, justifyContent: 'center', gap: 36, padding: 28, backgroundColor: colors.card, userSelect: 'none' },
  title: {
    paddingBottom: 20,
    fontSize: font.large,
    fontWeight: '600',
    textAlign: 'center',
    borderBottomWidth: 1,
    borderBottomColor: colors.line,
  },
  pictures: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  text: { fontSize: font.text, lineHeight: 24, textAlign: 'center', color: colors.quiet },
  seconds: {
    fontSize: font.huge,
    lineHeight: 56,
    textAlign: 'center',
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
    color: colors.accentDeep,
  },
});
