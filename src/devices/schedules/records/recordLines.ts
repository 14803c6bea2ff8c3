/** Formats timers and delays for their cards in the lists. */
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { getChongFuStr } from '../../../widgets/wheels/week';
import type { LabelledValue } from '../../kit/lists/LabelledValuesLine';
import { recordTypes } from '../../kit/schedules/recordCodes';
import type { CardLines } from '../EntryCard';
import { parseWeekdays, type DingShiRecord } from './record';

/** In the format of `DingShiRecord.xingQi`. */
const everyDay = '11111110';

const createLabelledLine = (label: TextKey, value: string, badgeText?: string): LabelledValue[] => [
  { label: `${t(label)}:`, value, badgeText },
];
const formatTime = (ms: number | undefined, pattern = 'yyyy-MM-dd hh:mm') =>
  ms === undefined ? '--' : DateUtils.formatDate(DateUtils.formatTimeZone(ms), pattern);

export function formatTimerLines(record: DingShiRecord): CardLines {
  const { type, xingQi, kaiShiTime, zhiXingTime, zhiXingCommandName, zhiXingWanCheng } = record;
  if (type === recordTypes.once)
    return [
      [{ value: t('SC100022') }],
      createLabelledLine('SC100023', formatTime(zhiXingTime)),
      createLabelledLine('SC100024', zhiXingCommandName, zhiXingWanCheng ? t('SC100026') : undefined),
    ];
  const weekdays = getChongFuStr(parseWeekdays(xingQi), xingQi === everyDay);
  return [
    [{ value: joinTexts(t('SC100025'), weekdays) }],
    createLabelledLine('SC100023', formatTime(kaiShiTime, 'hh:mm')),
    createLabelledLine('SC100024', zhiXingCommandName),
  ];
}

const appendUnit = (numberText: string, unit: TextKey) => (numberText ? joinTexts(numberText, t(unit)) : '');

export function formatDelayLines(record: DingShiRecord): CardLines {
  if (record.type !== recordTypes.delay) return [];
  const { yanShiTian, yanShiXiaoShi, yanShiFenZhong } = record;
  const delay = joinTexts(
    appendUnit(yanShiTian, 'SC100063'),
    appendUnit(yanShiXiaoShi, 'SC100064'),
    appendUnit(yanShiFenZhong, 'SC100065'),
  );
  return [
    createLabelledLine('SC100069', formatTime(record.kaiShiTime)),
    createLabelledLine('SC100070', delay),
    createLabelledLine('SC100071', formatTime(record.zhiXingTime)),
    createLabelledLine('SC100072', record.zhiXingCommandName, record.zhiXingWanCheng ? t('SC100073') : undefined),
  ];
}
