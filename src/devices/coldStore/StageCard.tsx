/** The card for cooling or for defrosting, with the mode, the two set points and the running times. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { keepChinese, t } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Segment, SegmentGroup } from '../../widgets/entry/SegmentedControl';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { PendingField } from '../kit/entry/PendingField';
import type { ColdStore } from './ColdStore';
import {
  convertMinutesToHoursAndMinutes,
  convertSecondsToMinutesAndSeconds,
  manualMode,
  type StageName,
} from './status';
import { type Dialog, dialogs, type SetPoint, setPoints } from './settingFields';

interface Stage {
  settings: Dialog;
  /** The name of the mode after manual and automatic. */
  thirdModeText: string;
  fields: readonly SetPoint[];
  manualRun: Dialog;
  /** Formats the counter of the manual run. */
  formatCounter: (count: number | undefined) => string;
  /** The tile that opens the times of the third mode. */
  scheduleTile: { label: string; icon: IconName; open: (screen: ColdStore) => void };
}

const stages: Record<StageName, Stage> = {
  cooling: {
    settings: dialogs.cooling,
    thirdModeText: keepChinese('定时运行'),
    fields: ['c_start', 'c_stop'],
    manualRun: dialogs.coolingRun,
    formatCounter: convertMinutesToHoursAndMinutes,
    scheduleTile: { label: keepChinese('定时'), icon: 'schedule', open: screen => screen.openSchedule() },
  },
  defrost: {
    settings: dialogs.defrost,
    thirdModeText: keepChinese('周期运行'),
    fields: ['d_start', 'd_stop'],
    manualRun: dialogs.defrostRun,
    formatCounter: convertSecondsToMinutesAndSeconds,
    scheduleTile: { label: keepChinese('周期'), icon: 'loop', open: screen => screen.editor.openDialog(dialogs.cycle) },
  },
};

interface StageProps {
  screen: ColdStore;
  name: StageName;
}

/** A separate observer, so that the blinking doesn't redraw the whole card. */
const ModeButton = observer(({ screen, name, mode, text }: StageProps & { mode: number; text: string }) => (
  <Segment
    text={text}
    on={screen.link.state.status[name].mode === mode}
    highlighted={mode === manualMode ? screen.shouDongYanSe[name] : undefined}
    onPress={() => screen.setMode(name, mode)}
  />
));

interface SideTileProps {
  icon: IconName;
  text: string;
  label?: string;
  onPress: () => void;
  keepsKeyboard?: boolean;
}

const SideTile = ({ icon, text, label, ...touch }: SideTileProps) => (
  <Touch label={label && `${label} ${text}`} {...touch} style={styles.tile}>
    <View style={styles.iconBox}>
      <Icon name={icon} size={26} color={colors.accent} />
    </View>
    <Text style={label ? styles.counter : styles.tileText}>{text}</Text>
  </Touch>
);

/** The children are shown to the right of the title. */
export const StageCard = observer(({ screen, name, children }: StageProps & { children?: ReactNode }) => {
  const { link, editor } = screen;
  const { settings, thirdModeText, fields, manualRun, formatCounter, scheduleTile } = stages[name];
  return (
    <View testID={name}>
      <Card>
        <View style={styles.head}>
          <Touch onPress={() => editor.openDialog(settings)} style={styles.title}>
            <Text style={styles.titleText}>{settings.title}</Text>
            <Icon name="forward" size={20} color={colors.faint} />
          </Touch>
          {children}
        </View>
        <SegmentGroup label={settings.title}>
          {[keepChinese('手动运行'), keepChinese('自动运行'), thirdModeText].map((text, mode) => (
            <ModeButton key={text} screen={screen} name={name} mode={mode} text={text} />
          ))}
        </SegmentGroup>
        <View style={styles.tiles}>
          <SideTile
            icon="timer"
            label={manualRun.title}
            text={formatCounter(link.state.status[name].counter)}
            onPress={() => editor.openDialog(manualRun)}
            keepsKeyboard
          />
          <View style={styles.fields}>
            {fields.map(field => (
              <View key={field} style={styles.field}>
                <Text style={styles.label}>{t(setPoints[field].label)}</Text>
                <PendingField
                  edit={editor.pendingEdit}
                  field={field}
                  reported={link.getReportedText(setPoints[field])}
                  label={t(setPoints[field].label)}
                  unit={setPoints[field].unit}
                  style={styles.box}
                  testID={field}
                />
              </View>
            ))}
          </View>
          <SideTile icon={scheduleTile.icon} text={scheduleTile.label} onPress={() => scheduleTile.open(screen)} />
        </View>
      </Card>
    </View>
  );
});

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1, minHeight: 54, flexDirection: 'row', alignItems: 'center' },
  titleText: { fontSize: font.text, fontWeight: '600' },
  tiles: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    marginHorizontal: -10,
    paddingVertical: 14,
  },
  tile: { minWidth: 68, alignItems: 'center', gap: 6 },
  iconBox: {
    width: 48,
    height: 48,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  tileText: { fontSize: font.small, color: colors.quiet },
  counter: { fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  fields: { gap: 8 },
  field: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  label: { minWidth: 32 },
  box: { width: 96 },
});
