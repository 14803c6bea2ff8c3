/**
 * Two lists that the alarm editor opens: one for the days, one for the ringtone. Each edits a copy of the alarm, and
 * sends it back to the editor when the user confirms.
 */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { I18n, t } from '../../../shell/i18n';
import { weekdayName, weekdays } from '../../../widgets/wheels/week';
import { type Alarm, parseAlarm, type AlarmRecord, bellNames, toAlarmRecord } from './alarm';

interface PickerKind {
  role: 'checkbox' | 'radio';
  getRowTexts: () => string[];
  isSelected: (alarm: Alarm, row: number) => boolean;
  /** Returns the field that changes when the user taps a row. */
  getTapChanges: (alarm: Alarm, row: number) => Partial<Alarm>;
}

export const pickerKinds = {
  /** Selects the days on which an alarm repeats. */
  AlarmChongFuXuanZe: {
    role: 'checkbox',
    getRowTexts: () => {
      // "每周一" in Chinese, but only "MON" in English.
      const every = I18n.locale === 'en' ? '' : t('SC100025');
      return weekdays.map(day => every + weekdayName(day));
    },
    isSelected: ({ weekMask }, day) => Boolean(weekMask & (1 << day)),
    getTapChanges: ({ weekMask }, day) => ({ weekMask: weekMask ^ (1 << day) }),
  },
  /** Selects the ringtone of an alarm. */
  AlarmLingShengXuanZe: {
    role: 'radio',
    getRowTexts: bellNames,
    isSelected: ({ bell }, row) => bell === row,
    getTapChanges: (_, bell) => ({ bell }),
  },
} satisfies Record<string, PickerKind>;

export interface AlarmPickerParams {
  data: AlarmRecord;
}

export class AlarmPicker extends Screen<AlarmPickerParams> {
  readonly state = observableState({ alarm: parseAlarm(this.params.data)! });

  constructor(
    navigation: ScreenNavigation<AlarmPickerParams>,
    readonly kind: PickerKind,
  ) {
    super(navigation);
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.confirm(), 'handleCustomButtonPress');
  }

  private confirm() {
    emit('refAlarmChongFu', toAlarmRecord(this.state.alarm));
    this.navigation.close();
  }

  applyRowTap(row: number) {
    this.state.alarm = { ...this.state.alarm, ...this.kind.getTapChanges(this.state.alarm, row) };
  }
}
