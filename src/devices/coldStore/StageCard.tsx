/** The card of cooling or of defrost: its settings, its mode, its two set points, and its times. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { chinese } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { Picture, type PictureName } from '../../widgets/Picture';
import { Segment, SegmentGroup } from '../../widgets/entry/Segments';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { PendingField } from '../kit/entry/PendingField';
import type { IndexLengKu } from './ColdStore';
import { convertMinutesToHoursAndMinutes, convertSecondsToMinutesAndSeconds, type StageName } from './status';
import { type Dialog, dialogs, type SetPoint, setPoints } from './values';

interface Stage {
  settings: Dialog;
  /** Behind manual and automatic. */
  thirdMode: string;
  fields: readonly SetPoint[];
  run: Dialog;
  counter: (count: number | undefined) => string;
  /** The tile that holds the times of the third mode. */
  times: { label: string; picture: PictureName; open: (screen: IndexLengKu) => void };
}

const stages: Record<StageName, Stage> = {
  cooling: {
    settings: dialogs.cooling,
    thirdMode: chinese('定时运行'),
    fields: ['c_start', 'c_stop'],
    run: dialogs.coolingRun,
    counter: convertMinutesToHoursAndMinutes,
    times: { label: chinese('定时'), picture: 'schedule', open: screen => screen.openSchedule() },
  },
  defrost: {
    settings: dialogs.defrost,
    thirdMode: chinese('周期运行'),
    fields: ['d_start', 'd_stop'],
    run: dialogs.defrostRun,
    counter: convertSecondsToMinutesAndSeconds,
    times: { label: chinese('周期'), picture: 'loop', open: screen => screen.entries.open(dialogs.cycle) },
  },
};

interface StageProps {
  screen: IndexLengKu;
  name: StageName;
}

/** Each by itself, so that the blink draws nothing else. */
const ModeButton = observer(({ screen, name, mode, text }: StageProps & { mode: number; text: string }) => (
  <Segment
    text={text}
    on={screen.line.state.status[name].mode === mode}
    lit={mode === 0 ? screen.shouDongYanSe[name] : undefined}
    onPress={() => screen.setMode(name, mode)}
  />
));

interface SideTileProps {
  picture: PictureName;
  text: string;
  label?: string;
  onPress: () => void;
  keepsKeyboard?: boolean;
}

const SideTile = ({ picture, text, label, ...touch }: SideTileProps) => (
  <Touch label={label && `${label} ${text}`} {...touch} style={styles.tile}>
    <View style={styles.picture}>
      <Picture name={picture} size={26} color={colors.accent} />
    </View>
    <Text style={label ? styles.counter : styles.tileText}>{text}</Text>
  </Touch>
);

/** The children stand at the end of its title. */
export const StageCard = observer(({ screen, name, children }: StageProps & { children?: ReactNode }) => {
  const { line, entries } = screen;
  const { settings, thirdMode, fields, run, counter, times } = stages[name];
  return (
    <View testID={name}>
      <Card>
        <View style={styles.head}>
          <Touch onPress={() => entries.open(settings)} style={styles.title}>
            <Text style={styles.titleText}>{settings.title}</Text>
            <Picture name="forward" size={20} color={colors.faint} />
          </Touch>
          {children}
        </View>
        <SegmentGroup label={settings.title}>
          {[chinese('手动运行'), chinese('自动运行'), thirdMode].map((text, mode) => (
            <ModeButton key={text} {...{ screen, name, mode, text }} />
          ))}
        </SegmentGroup>
        <View style={styles.tiles}>
          <SideTile
            picture="timer"
            label={run.title}
            text={counter(line.state.status[name].counter)}
            onPress={() => entries.open(run)}
            keepsKeyboard
          />
          <View style={styles.fields}>
            {fields.map(field => (
              <View key={field} style={styles.field}>
                <Text>{setPoints[field].label}</Text>
                <PendingField
                  edit={entries.pending}
                  field={field}
                  reported={line.textAt(setPoints[field])}
                  label={setPoints[field].label}
                  unit={setPoints[field].unit}
                  style={styles.box}
                  testID={field}
                />
              </View>
            ))}
          </View>
          <SideTile picture={times.picture} text={times.label} onPress={() => times.open(screen)} />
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
  picture: {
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
  box: { width: 96 },
});
