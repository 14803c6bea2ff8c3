/** The view of the setup for device notifications in WeChat. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t, type TextKey } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Card, Page } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, radius } from '../../widgets/theme';
import { StatusChip } from '../profile/MenuCard';
import { BIND_BOUND, BIND_UNBOUND, type StepStatus, WechatSetup } from './WechatSetup';

const WechatSetupView = ({ screen }: { screen: WechatSetup }) => {
  const { bound, linked, step1Status, step2Status } = screen.getStepMeta();
  const [plain, bold, tail] = screen.getTipText();
  return (
    <Page>
      <View style={styles.stepper}>
        <StepIndicator number={1} status={step1Status} label={t('绑定微信')} />
        <View style={[styles.connector, bound && styles.connectorDone]} />
        <StepIndicator number={2} status={step2Status} label={t('关注服务号')} />
      </View>
      <View style={styles.tip}>
        <Icon name="info" size={20} color={colors.accent} />
        <Text style={styles.tipText} testID="tip">
          {plain ? t(plain) : null}
          <Text style={styles.bold}>{t(bold)}</Text>
          {t(tail)}
        </Text>
      </View>
      <WechatBindingCard screen={screen} state={bound ? BIND_BOUND : BIND_UNBOUND} />
      <Card style={styles.card}>
        {linked ? <LinkedMessage /> : <FollowInstructions bound={bound} onPress={() => void screen.handleFollow()} />}
      </Card>
    </Page>
  );
};

const StepIndicator = ({ number, status, label }: { number: number; status: StepStatus; label: string }) => (
  <View style={styles.step} aria-label={label} testID={`step-${number}-${status}`}>
    <View style={[styles.node, styles[status]]}>
      {status === 'done' ? (
        <Icon name="check" size={18} color={colors.card} />
      ) : (
        <Text style={[styles.number, status === 'active' && { color: colors.accentDeep }]}>{number}</Text>
      )}
    </View>
    <Text style={[styles.stepLabel, status === 'active' && styles.activeStepLabel]}>{label}</Text>
  </View>
);

interface BindingTexts {
  tag: TextKey;
  button: TextKey;
  icon: IconName;
}
const bindingTexts: Record<typeof BIND_BOUND | typeof BIND_UNBOUND, BindingTexts> = {
  [BIND_BOUND]: { tag: '已绑定', button: '重新绑定微信', icon: 'refresh' },
  [BIND_UNBOUND]: { tag: '未绑定', button: '绑定微信', icon: 'wechat' },
};

const WechatBindingCard = ({ screen, state }: { screen: WechatSetup; state: keyof typeof bindingTexts }) => {
  const { tag, button, icon } = bindingTexts[state];
  const bound = state === BIND_BOUND;
  return (
    <Card style={styles.card}>
      <CardHeader
        icon="wechat"
        title={t('绑定微信账号')}
        note={bound ? `OpenID：${screen.state.wxOpenId}` : t('绑定后可通过微信接收设备消息')}
        green
      >
        <StatusChip text={t(tag)} good={bound} />
      </CardHeader>
      <Button
        icon={icon}
        text={t(button)}
        tone={bound ? 'quiet' : 'main'}
        onPress={() => void screen.handleBind()}
        style={!bound && styles.wechat}
      />
    </Card>
  );
};

interface CardHeaderProps {
  icon: IconName;
  title: string;
  note: string;
  green?: boolean;
  children?: ReactNode;
}
const CardHeader = ({ icon, title, note, green, children }: CardHeaderProps) => (
  <View style={styles.head}>
    <View style={[styles.tile, green && { backgroundColor: colors.good }]}>
      <Icon name={icon} size={24} color={green ? colors.card : colors.accent} />
    </View>
    <View style={styles.headText}>
      <View style={styles.titleRow}>
        <Text style={[styles.title, styles.fill]}>{title}</Text>
        {children}
      </View>
      <Text style={styles.note}>{note}</Text>
    </View>
  </View>
);

const followSteps: { text: TextKey; details?: TextKey; chip?: TextKey }[] = [
  { text: '在微信中搜索服务号', details: '名称维墨拉克微信号' },
  { text: '关注维墨拉克服务号' },
  { text: '进入会话发送关键词', chip: '通知' },
  { text: '打开服务号回复的链接', details: '系统将自动关联App与服务号OpenID' },
];

const FollowInstructions = ({ bound, onPress }: { bound: boolean; onPress: () => void }) => (
  <>
    <CardHeader
      icon="notice"
      title={t('关注维墨拉克服务号')}
      note={t('设备的状态通知与故障告警将通过该服务号推送到你的微信')}
    />
    <View>
      {followSteps.map(({ text, details, chip }, n) => (
        <View key={text} style={styles.item}>
          <View style={styles.rail}>
            <View style={styles.itemNode}>
              <Text style={styles.itemNumber}>{n + 1}</Text>
            </View>
            {n < followSteps.length - 1 ? <View style={styles.line} /> : null}
          </View>
          <View style={styles.itemText}>
            <View style={styles.itemTop}>
              <Text style={styles.itemTitle}>{t(text)}</Text>
              {chip ? <Text style={styles.keyword}>{t(chip)}</Text> : null}
            </View>
            {details ? <Text style={styles.note}>{t(details)}</Text> : null}
          </View>
        </View>
      ))}
    </View>
    <Button
      icon="wechat"
      text={t('去微信关注')}
      disabled={!bound}
      onPress={onPress}
      style={bound ? styles.wechat : styles.disabledButton}
    />
    {bound ? null : (
      <View style={styles.locked}>
        <Icon name="lock" size={16} color={colors.quiet} />
        <Text style={styles.note}>{t('完成第1步后解锁')}</Text>
      </View>
    )}
  </>
);

const LinkedMessage = () => (
  <View style={styles.linked} testID="linked">
    <View style={styles.success}>
      <Icon name="check" size={32} color={colors.card} />
    </View>
    <Text style={styles.title}>{t('通知服务已开启')}</Text>
  </View>
);

export default createScreen(WechatSetup, WechatSetupView);

const styles = StyleSheet.create({
  stepper: { flexDirection: 'row', alignItems: 'flex-start', justifyContent: 'center', paddingTop: 8 },
  step: { width: 120, alignItems: 'center', gap: 8 },
  connector: { width: 72, height: 2, marginTop: 15, marginHorizontal: -20, backgroundColor: colors.line },
  connectorDone: { backgroundColor: colors.accent },
  node: { width: 32, height: 32, borderRadius: 16, borderWidth: 2, alignItems: 'center', justifyContent: 'center' },
  done: { backgroundColor: colors.accentBackground, borderColor: colors.accentBackground },
  active: { backgroundColor: colors.card, borderColor: colors.accent },
  lock: { backgroundColor: colors.card, borderColor: colors.border },
  number: { fontWeight: '600', color: colors.quiet },
  stepLabel: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  activeStepLabel: { fontWeight: '600', color: colors.text },
  tip: { flexDirection: 'row', gap: 10, padding: 14, borderRadius: radius.card, backgroundColor: colors.accentSoft },
  tipText: { flex: 1, fontSize: font.small, lineHeight: 20 },
  bold: { fontSize: font.small, fontWeight: '700' },
  card: { paddingVertical: 16, gap: 16 },
  head: { flexDirection: 'row', gap: 12 },
  tile: {
    width: 44,
    height: 44,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  headText: { flex: 1, gap: 4 },
  titleRow: { flexDirection: 'row', gap: 8 },
  fill: { flex: 1 },
  title: { fontSize: font.text, lineHeight: 22, fontWeight: '600' },
  note: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
  wechat: { backgroundColor: colors.good },
  disabledButton: { backgroundColor: colors.quiet },
  item: { flexDirection: 'row', gap: 12 },
  rail: { width: 24, alignItems: 'center' },
  itemNode: {
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  itemNumber: { fontSize: font.small, fontWeight: '600', color: colors.accentDeep },
  line: { flex: 1, width: 2, minHeight: 12, backgroundColor: colors.accentSoft },
  itemText: { flex: 1, gap: 2, paddingBottom: 14 },
  itemTop: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, minHeight: 24 },
  itemTitle: { flexShrink: 1, lineHeight: 21 },
  keyword: {
    paddingHorizontal: 10,
    paddingVertical: 2,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.accent,
    borderRadius: 6,
    fontSize: font.small,
    color: colors.accentDeep,
  },
  locked: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6 },
  linked: { alignItems: 'center', gap: 14, paddingVertical: 20 },
  success: {
    width: 60,
    height: 60,
    borderRadius: 30,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.good,
  },
});
