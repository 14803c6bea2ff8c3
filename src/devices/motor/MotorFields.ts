/** The text fields on the motor's screen. A typed value is sent when the keyboard closes. */
import { reaction } from 'mobx';

import type { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { showOptimistically } from '../../shell/links/optimisticUpdates';
import type { DeviceBinding } from '../kit/binding/DeviceBinding';
import { PendingEdit, type RejectedText } from '../kit/entry/PendingEdit';
import { filterSignedNumber } from '../kit/entry/ValueEdit';
import { parseBusAddress } from '../kit/settings/modbus';
import { getdutyShow, getdutyValue, getSliderVal } from './quantities';
import type { MotorLink } from './MotorLink';
import { formatNumber } from './status';

/** The methods of the commands for the duty cycle and its limits. */
const dutyMethods = { duty: 'duty', dutyLower: 'd-n', dutyTop: 'd-u' } as const;
/** The methods of the commands, and the fields of the status with these times. */
const softTimes = {
  softStart: { method: 'st_time', field: 'ruanQiDongTime' },
  softStop: { method: 'sp_time', field: 'ruanTingZhiTime' },
} as const;
/** The longest soft start or soft stop, in seconds. */
const maxSoftTime = 999;
/** `sheDingSheBeiDiZhiValue` is the controller's address on the Modbus. */
export type MotorField = keyof typeof dutyMethods | keyof typeof softTimes | 'sheDingSheBeiDiZhiValue';

export class MotorFields {
  readonly pendingEdit: PendingEdit<MotorField>;

  constructor(
    private readonly screen: Screen,
    private readonly binding: DeviceBinding,
    private readonly link: MotorLink,
  ) {
    this.pendingEdit = new PendingEdit(screen, {
      filter: (key, text) => (key === 'sheDingSheBeiDiZhiValue' ? this.filterAddress(text) : filterSignedNumber(text)),
      commit: (key, numberText) => this.sendField(key, numberText),
      onMissingNumber: () => this.screen.toast(t('INDEXWENDU01不能为空')),
    });
  }

  open(): void {
    // Discard the text of a field when the rename dialog opens or closes. Otherwise the text would be sent when the
    // keyboard closes after renaming.
    const isRenaming = () => this.binding.state.isShowUpdateName;
    this.screen.addCleanup(reaction(isRenaming, () => this.discardEdit()));
  }

  discardEdit(): void {
    this.pendingEdit.state.dangQianBianJiXiang = '';
  }

  private filterAddress(text: string): string | RejectedText {
    const address = parseBusAddress(text);
    if (address !== undefined) return address;
    this.screen.toast(t('INDEXWENDU011247之间'));
    return { restoredText: formatNumber(this.link.state.sheBeiDiZhi) ?? '' };
  }

  /**
   * Sends the duty cycle or one of its limits. If the duty cycle is outside the limits, sends the nearest limit. Only
   * shows a toast if the number is invalid.
   */
  private sendDuty(key: keyof typeof dutyMethods, percent: string): void {
    const { dutyLowerLimit, dutyTopLimit, workMode } = this.link.state;
    const value = getdutyValue(percent, workMode);
    // The controller can't store 120 %, or 45.5 % in the normal mode.
    const isExact = Number(getdutyShow(value, workMode)) === Number(percent);
    // The lower limit must not be above the upper one.
    const isOutOfOrder = (key === 'dutyLower' && value > dutyTopLimit) || (key === 'dutyTop' && value < dutyLowerLimit);
    if (!isExact || isOutOfOrder) return this.screen.toast(t('DIANJI输入数值错误'));
    const sentValue = key === 'duty' ? getSliderVal(value, dutyTopLimit, dutyLowerLimit) : value;
    this.link.commonSingleMessage(dutyMethods[key], sentValue);
  }

  private sendField(key: MotorField, numberText: string): void {
    const { link } = this;
    const { state } = link;
    switch (key) {
      case 'dutyLower':
      case 'dutyTop':
      case 'duty':
        return this.sendDuty(key, numberText);
      case 'softStart':
      case 'softStop': {
        const { method, field } = softTimes[key];
        const seconds = Number(numberText);
        const isValid = Number.isInteger(seconds) && seconds >= 0 && seconds <= maxSoftTime;
        if (!isValid) return this.screen.toast(t('DIANJI输入数值错误'));
        return showOptimistically(state, { [field]: seconds }, () => link.commonSingleMessage(method, seconds));
      }
      case 'sheDingSheBeiDiZhiValue':
        return link.wenDuSheBeiSet('slaveadd', Number(numberText));
    }
  }
}
