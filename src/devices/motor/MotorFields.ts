/** The fields on the motor's page. What is typed into one goes out when the phone's keyboard goes. */
import { reaction } from 'mobx';

import { t } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import { PendingEdit, type PutBack } from '../kit/entry/PendingEdit';
import { onWire } from '../kit/entry/typed';
import { typedNumber } from '../kit/entry/ValueEdit';
import { typedBusAddress } from '../kit/settings/modbus';
import { getdutyShow, getdutyValue, getSliderVal } from './codes';
import type { Motor } from './Motor';
import { shown } from './status';

const dutyLimits = { dutyLower: 'd-n', dutyTop: 'd-u' } as const;
const softTimes = {
  softStart: { method: 'st_time', field: 'ruanQiDongTime' },
  softStop: { method: 'sp_time', field: 'ruanTingZhiTime' },
} as const;
export type MotorField = 'duty' | keyof typeof dutyLimits | keyof typeof softTimes | 'sheDingSheBeiDiZhiValue';

export class MotorFields {
  readonly edit: PendingEdit<MotorField>;

  constructor(private readonly motor: Motor) {
    this.edit = new PendingEdit<MotorField>(motor, {
      filter: (key, text) => (key === 'sheDingSheBeiDiZhiValue' ? this.addressFilter(text) : typedNumber(text)),
      commit: (key, text) => this.commit(key, onWire(text)),
    });
  }

  open(): void {
    this.edit.open();
    // The keyboard that goes after a new name has been typed is that dialog's.
    const renaming = () => this.motor.binding.state.isShowUpdateName;
    this.motor.own(reaction(renaming, () => this.abandon()));
  }

  abandon(): void {
    this.edit.state.dangQianBianJiXiang = '';
  }

  private addressFilter(text: string): string | PutBack {
    const address = typedBusAddress(text);
    if (address !== undefined) return address;
    this.motor.toast(t('INDEXWENDU011247之间'));
    return { old: shown(this.motor.state.sheBeiDiZhi) ?? '' };
  }

  private commit(key: MotorField, entry: string | undefined): void {
    const { motor } = this;
    const { state } = motor;
    switch (key) {
      case 'dutyLower':
      case 'dutyTop':
        return motor.commonSingleMessage(dutyLimits[key], getdutyValue(entry, state.workMode));
      case 'duty': {
        const percent = (raw: number) => Number(getdutyShow(raw, state.workMode));
        const inside = getSliderVal(Number(entry ?? 0), percent(state.dutyTopLimit), percent(state.dutyLowerLimit));
        return motor.commonSingleMessage('duty', getdutyValue(inside, state.workMode));
      }
      case 'softStart':
      case 'softStop': {
        if (entry === undefined) return this.edit.focus(key, '');
        const { method, field } = softTimes[key];
        const seconds = Math.trunc(getSliderVal(Number(entry), 999, 0));
        return showEarly(state, { [field]: seconds }, () => motor.commonSingleMessage(method, seconds));
      }
      case 'sheDingSheBeiDiZhiValue':
        if (entry === undefined) return motor.toast(t('INDEXWENDU01不能为空'));
        return motor.wenDuSheBeiSet('slaveadd', Number(entry));
    }
  }
}
