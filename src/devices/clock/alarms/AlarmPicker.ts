/** The two lists behind the alarm editor. Each changes one field of a copy, and hands it back when it is confirmed. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { I18n, t } from '../../../shell/i18n';
import { weekdayName, weekdays } from '../../../widgets/wheels/week';
import { type Alarm, parseAlarm, type AlarmRecord, bells, toAlarmRecord } from './alarm';

interface PickerKind {
  role: 'checkbox' | 'radio';
  rows: () => string[];
  isSelected: (alarm: Alarm, row: number) => boolean;
  applyTap: (alarm: Alarm, row: number) => Partial<Alarm>;
}

export const pickerKinds = {
  AlarmChongFuXuanZe: {
    role: 'checkbox',
    rows: () => weekdays.map(day => (I18n.locale === 'en' ? '' : t('SC100025')) + weekdayName(day)),
    isSelected: ({ weekMask }, day) => Boolean(weekMask & (1 << day)),
    applyTap: ({ weekMask }, day) => ({ weekMask: weekMask ^ (1 << day) }),
  },
  AlarmLingShengXuanZe: {
    role: 'radio',
    rows: bells,
    isSelected: ({ bell }, row) => bell === row,
    applyTap: (_, bell) => ({ bell }),
  },
} satisfies Record<string, PickerKind>;

export interface AlarmPickerParams {
  data: AlarmRecord;
  handleCustomButtonPress: () => void;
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
    this.navigation.setParams({
      handleCustomButtonPress: () => {
        emit('refAlarmChongFu', toAlarmRecord(this.state.alarm));
        this.navigation.close();
      },
    });
  }

  tapRow(row: number) {
    this.state.alarm = { ...this.state.alarm, ...this.kind.applyTap(this.state.alarm, row) };
  }
}
