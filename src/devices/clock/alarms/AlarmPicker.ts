/** The two lists behind the alarm editor. Each changes one field of a copy, and hands it back when it is confirmed. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { I18n, t } from '../../../shell/i18n';
import { weekdayName, weekdays } from '../../../widgets/wheels/week';
import { type Alarm, alarmOf, type AlarmRecord, bells, recordOf } from './alarm';

interface Kind {
  role: 'checkbox' | 'radio';
  rows: () => string[];
  isTicked: (alarm: Alarm, row: number) => boolean;
  tapped: (alarm: Alarm, row: number) => Partial<Alarm>;
}

export const kinds = {
  AlarmChongFuXuanZe: {
    role: 'checkbox',
    rows: () => weekdays.map(day => (I18n.locale === 'en' ? '' : t('SC100025')) + weekdayName(day)),
    isTicked: ({ weekMask }, day) => Boolean(weekMask & (1 << day)),
    tapped: ({ weekMask }, day) => ({ weekMask: weekMask ^ (1 << day) }),
  },
  AlarmLingShengXuanZe: {
    role: 'radio',
    rows: bells,
    isTicked: ({ bell }, row) => bell === row,
    tapped: (_, bell) => ({ bell }),
  },
} satisfies Record<string, Kind>;

export interface AlarmPickerParams {
  data: AlarmRecord;
  handleCustomButtonPress: () => void;
}

export class AlarmPicker extends Screen<AlarmPickerParams> {
  readonly state = watched({ alarm: alarmOf(this.params.data)! });

  constructor(
    place: Place<AlarmPickerParams>,
    readonly kind: Kind,
  ) {
    super(place);
  }

  protected override open() {
    this.place.setParams({
      handleCustomButtonPress: () => {
        emit('refAlarmChongFu', recordOf(this.state.alarm));
        this.place.close();
      },
    });
  }

  tap(row: number) {
    this.state.alarm = { ...this.state.alarm, ...this.kind.tapped(this.state.alarm, row) };
  }
}
