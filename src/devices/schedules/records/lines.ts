/** What the lists say of a timer and of a delay. */
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { getChongFuStr } from '../../../widgets/wheels/week';
import type { LabelledValue } from '../../kit/lists/LabelledValuesLine';
import type { Lines } from '../EntryCard';
import { selectedDays, type DingShiRecord } from './record';

const everyDay = '11111110';

const labelledLine = (label: TextKey, value: string, badgeText?: string): LabelledValue[] => [
  { label: `${t(label)}:`, value, badgeText },
];
const formatTime = (ms: number | undefined, pattern = 'yyyy-MM-dd hh:mm') =>
  ms === undefined ? '--' : DateUtils.formatDate(DateUtils.formatTimeZone(ms), pattern);

export function timerLines(record: DingShiRecord): Lines {
  const { type, xingQi, kaiShiTime, zhiXingTime, zhiXingCommandName, zhiXingWanCheng } = record;
  return type === '0'
    ? [
        [{ value: t('SC100022') }],
        labelledLine('SC100023', formatTime(zhiXingTime)),
        labelledLine('SC100024', zhiXingCommandName, zhiXingWanCheng ? t('SC100026') : undefined),
      ]
    : [
        [{ value: joinTexts(t('SC100025'), getChongFuStr(selectedDays(xingQi), xingQi === everyDay)) }],
        labelledLine('SC100023', formatTime(kaiShiTime, 'hh:mm')),
        labelledLine('SC100024', zhiXingCommandName),
      ];
}

const withUnit = (number: string, unit: TextKey) => number && joinTexts(number, t(unit));

export function delayLines(record: DingShiRecord): Lines {
  if (record.type !== '2') return [];
  const { yanShiTian, yanShiXiaoShi, yanShiFenZhong } = record;
  const delay = joinTexts(
    withUnit(yanShiTian, 'SC100063'),
    withUnit(yanShiXiaoShi, 'SC100064'),
    withUnit(yanShiFenZhong, 'SC100065'),
  );
  return [
    labelledLine('SC100069', formatTime(record.kaiShiTime)),
    labelledLine('SC100070', delay),
    labelledLine('SC100071', formatTime(record.zhiXingTime)),
    labelledLine('SC100072', record.zhiXingCommandName, record.zhiXingWanCheng ? t('SC100073') : undefined),
  ];
}
