/** The view of the screen with the rewarded videos. */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Page } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Pill } from '../../widgets/indicators/Pill';
import { Text } from '../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { AdBox } from './AdBox';
import { fillPlaceholders } from './fillPlaceholders';
import { RewardedVideo } from './RewardedVideo';
import { maxVideosPerDay } from './RewardedVideoPlayer';

const Heading = ({ title, note }: { title: string; note: string }) => (
  <View style={styles.head}>
    <Text role="heading" style={styles.title}>
      {title}
    </Text>
    <Text style={styles.note}>{note}</Text>
  </View>
);

interface RewardCardProps {
  icon: IconName;
  name: string;
  /** A short label next to the name. */
  chip: string;
  /** Whether the user has earned credits today. */
  hasEarned: boolean;
  /** Whether the icon has a check mark. */
  isChecked?: boolean;
  children: ReactNode;
}

const RewardCard = ({ icon, name, chip, hasEarned, isChecked, children }: RewardCardProps) => (
  <View style={[styles.card, hasEarned && styles.cardActive]}>
    <View style={[styles.tile, hasEarned && styles.tileActive]}>
      <Icon name={icon} size={24} color={hasEarned ? colors.card : colors.faint} />
      {isChecked ? (
        <View style={styles.badge}>
          <Icon name="check" size={11} color={colors.card} />
        </View>
      ) : null}
    </View>
    <View style={styles.body}>
      <View style={styles.head}>
        <Text style={styles.name}>{name}</Text>
        <Pill text={chip} tone={hasEarned ? 'accent' : 'quiet'} />
      </View>
      {children}
    </View>
  </View>
);

/** The conditions for a reward. The text has the placeholders {a}, {b} and {c}, and `parts` are emphasized. */
const RewardConditions = ({ parts }: { parts: Record<string, string> }) => (
  <View style={styles.fine}>
    <Icon name="info" size={16} color={colors.faint} />
    <Text style={[styles.note, styles.body]}>
      {t('JILISHIPIN每观看')
        .split(/\{([abc])\}/)
        .map((piece, n) => {
          // The pattern has a group, so `split` also returns the names of the placeholders, as every second piece.
          const isPlaceholder = n % 2 === 1;
          if (!isPlaceholder) return piece;
          return (
            <Text key={piece} style={[styles.note, styles.strong]}>
              {parts[piece]}
            </Text>
          );
        })}
    </Text>
  </View>
);

const RewardedVideoView = ({ screen }: { screen: RewardedVideo }) => {
  const { state, player, reward } = screen;
  const { used, phase } = player.state;
  const hasEarned = used > 0;
  const earned = { n: used * reward.REWARD_PER_AD };
  const disabled = player.isRunning || !player.remainingVideos;
  return (
    <Page>
      {state.bannerVisible ? <AdBox sdkReady={state.sdkReady} onClose={() => screen.handleBannerClose()} /> : null}
      <View style={styles.group}>
        <Heading
          title={t(phase === 'done' ? 'JILISHIPIN奖励已到账' : 'JILISHIPIN看广告领奖励')}
          note={
            player.remainingVideos
              ? fillPlaceholders('JILISHIPIN今日还可看', { n: player.remainingVideos })
              : t('JILISHIPIN今日次数已用完')
          }
        />
        <RewardCard
          icon="upload"
          name={reward.name ? t(reward.name) : ''}
          chip={t('JILISHIPIN计入产品系列')}
          hasEarned={hasEarned}
          isChecked={hasEarned}
        >
          <Text style={styles.note}>
            <Text style={styles.amount}>+{reward.REWARD_PER_AD}</Text> {t('JILISHIPIN条')}
          </Text>
          <Text style={styles.note}>
            {t(hasEarned ? 'JILISHIPIN已发放至产品系列额度' : 'JILISHIPIN观看广告后发放')}
          </Text>
        </RewardCard>
        <Touch
          onPress={() => void player.handleWatchAd()}
          disabled={disabled}
          style={[styles.button, disabled && styles.disabledButton]}
          testID="watch"
        >
          {phase === 'loading' ? (
            <ActivityIndicator size="small" color={colors.card} />
          ) : (
            <Icon name="play" size={22} color={colors.card} />
          )}
          <Text style={styles.buttonText}>{screen.getCtaText()}</Text>
        </Touch>
        <RewardConditions
          parts={{
            a: t('JILISHIPIN一条完整广告'),
            b: fillPlaceholders(reward.amount, { n: reward.REWARD_PER_AD }),
            c: fillPlaceholders('JILISHIPIN次数', { n: maxVideosPerDay }),
          }}
        />
      </View>
      <View style={styles.group}>
        <Heading title={t('JILISHIPIN奖励计入产品系列')} note={t('JILISHIPIN额度次日刷新')} />
        <RewardCard
          icon="layers"
          name={t(reward.series)}
          chip={hasEarned ? fillPlaceholders('JILISHIPIN已计入', earned) : t('JILISHIPIN待领取')}
          hasEarned={hasEarned}
        >
          <Text style={styles.note}>{fillPlaceholders(hasEarned ? reward.credited : reward.pending, earned)}</Text>
        </RewardCard>
      </View>
    </Page>
  );
};

export default createScreen(RewardedVideo, RewardedVideoView);

const styles = StyleSheet.create({
  group: { gap: 12 },
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 8,
    rowGap: 4,
  },
  title: { fontSize: font.text, fontWeight: '600' },
  note: { color: colors.quiet, fontSize: font.small, lineHeight: 19 },
  strong: { color: colors.accentDeep, fontWeight: '700' },
  card: {
    flexDirection: 'row',
    gap: 12,
    padding: cardPadding - 2,
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.card,
    backgroundColor: colors.card,
  },
  cardActive: { borderColor: colors.accent },
  tile: {
    width: 44,
    height: 44,
    borderRadius: radius.field,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  tileActive: { backgroundColor: colors.accent },
  badge: { position: 'absolute', right: -4, bottom: -4, padding: 3, borderRadius: 9, backgroundColor: colors.good },
  body: { flex: 1, gap: 4 },
  name: { flexShrink: 1, fontWeight: '600' },
  amount: { color: colors.accentDeep, fontSize: font.large, lineHeight: 34, fontWeight: '700' },
  button: {
    height: 48,
    paddingHorizontal: 20,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    borderRadius: radius.button,
    backgroundColor: colors.accentBackground,
  },
  disabledButton: { backgroundColor: colors.text },
  buttonText: {
    flexShrink: 1,
    color: colors.card,
    fontSize: font.text,
    lineHeight: 20,
    fontWeight: '600',
    textAlign: 'center',
  },
  fine: { flexDirection: 'row', gap: 6 },
});
