/** The fields on the motor's page. What is typed into one goes out when the phone's keyboard goes. */
import { reaction } from 'mobx';

import type { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import type { DeviceBinding } from '../kit/binding/DeviceBinding';
import { PendingEdit, type PutBack } from '../kit/entry/PendingEdit';
import { onWire } from '../kit/entry/typed';
import { typedNumber } from '../kit/entry/ValueEdit';
import { typedBusAddress } from '../kit/settings/modbus';
import { getdutyShow, getdutyValue, getSliderVal } from './codes';
import type { MotorLine } from './MotorLine';
import { shown } from './status';

const dutyLimits = { dutyLower: 'd-n', dutyTop: 'd-u' } as const;
const softTimes = {
  softStart: { method: 'st_time', field: 'ruanQiDongTime' },
  softStop: { method: 'sp_time', field: 'ruanTingZhiTime' },
} as const;
export type MotorField = 'duty' | keyof typeof dutyLimits | keyof typeof softTimes | 'sheDingSheBeiDiZhiValue';

export class MotorFields {
  readonly edit: PendingEdit<MotorField>;

  constructor(
    private readonly screen: Screen,
    private readonly binding: DeviceBinding,
    private readonly line: MotorLine,
  ) {
    this.edit = new PendingEdit(screen, {
      filter: (key, text) => (key === 'sheDingSheBeiDiZhiValue' ? this.addressFilter(text) : typedNumber(text)),
      commit: (key, text) => this.commit(key, onWire(text)),
    });
  }

  open(): void {
    this.edit.open();
    // The keyboard that goes after a new name has been typed is that dialog's.
    const renaming = () => this.binding.state.isShowUpdateName;
    this.screen.own(reaction(renaming, () => this.abandon()));
  }

  abandon(): void {
    this.edit.state.dangQianBianJiXiang = '';
  }

  private addressFilter(text: string): string | PutBack {
    const address = typedBusAddress(text);
    if (address !== undefined) return address;
    this.screen.toast(t('INDEXWENDU011247之间'));
    return { old: shown(this.line.state.sheBeiDiZhi) ?? '' };
  }

  private commit(key: MotorField, entry: string | undefined): void {
    const { line } = this;
    const { state } = line;
    switch (key) {
      case 'dutyLower':
      case 'dutyTop':
        return line.commonSingleMessage(dutyLimits[key], getdutyValue(entry, state.workMode));
      case 'duty': {
        const percent = (raw: number) => Number(getdutyShow(raw, state.workMode));
        const inside = getSliderVal(Number(entry ?? 0), percent(state.dutyTopLimit), percent(state.dutyLowerLimit));
        return line.commonSingleMessage('duty', getdutyValue(inside, state.workMode));
      }
      case 'softStart':
      case 'softStop': {
        if (entry === undefined) return this.edit.focus(key, '');
        const { method, field } = softTimes[key];
        const seconds = Math.trunc(getSliderVal(Number(entry), 999, 0));
        return showEarly(state, { [field]: seconds }, () => line.commonSingleMessage(method, seconds));
      }
      case 'sheDingSheBeiDiZhiValue':
        if (entry === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
        return line.wenDuSheBeiSet('slaveadd', Number(entry));
    }
  }
}
