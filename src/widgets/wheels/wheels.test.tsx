import { fireEvent, render, screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { OverlayHost } from '../overlay/OverlayHost';
import { DateTimePicker, type DateTimePickerProps } from './DateTimePicker';
import { WheelColumn } from './WheelColumn';

const findList = (wheel: string) => screen.getByTestId(`wheel-${wheel}`).lastElementChild!.firstElementChild!;
const wheelValue = (wheel: string) => screen.getByTestId(`wheel-${wheel}`).getAttribute('aria-valuenow');
function scroll(wheel: string, offset: number) {
  // The list drops events that follow each other within a frame.
  vi.setSystemTime(Date.now() + 20);
  fireEvent.scroll(findList(wheel), { target: { scrollTop: offset } });
}

test('a wheel keeps its own scrolling to itself, and reports every step of the user', () => {
  const onChange = vi.fn();
  render(<WheelColumn label="" last={23} value={5} onChange={onChange} testID="wheel-hour" />);
  expect(findList('hour').scrollTop).toBe(200);
  scroll('hour', 200);
  expect(onChange).not.toHaveBeenCalled();
  for (const offset of [210, 220, 200, -30, 5000]) scroll('hour', offset);
  expect(onChange.mock.calls.flat()).toEqual([5, 6, 5, 0, 23]);
});

test('a notch of the mouse turns by one row however far it scrolls, and a trackpad by as many as it passes', () => {
  const onChange = vi.fn();
  render(<WheelColumn label="" last={23} value={5} onChange={onChange} testID="wheel-hour" />);
  const valuesAfterWheel = (...deltas: number[]) => {
    for (const deltaY of deltas) fireEvent.wheel(findList('hour'), { deltaY });
    return onChange.mock.calls.splice(0).flat();
  };
  expect([valuesAfterWheel(120, 100), valuesAfterWheel(-53)]).toEqual([[6, 7], [6]]);
  expect(valuesAfterWheel(...Array<number>(25).fill(2))).toEqual([7]);
});

function renderPicker(mode: 'date' | 'time', value?: Date) {
  const onChange = vi.fn();
  const pickerElement = (props?: Partial<DateTimePickerProps>) => (
    <OverlayHost>
      <DateTimePicker show {...{ mode, value, onChange }} closeEvent={() => undefined} {...props} />
    </OverlayHost>
  );
  const { rerender } = render(pickerElement());
  return {
    rerenderWith: (props: Partial<DateTimePickerProps>) => rerender(pickerElement(props)),
    confirm() {
      onChange.mockClear();
      // Two quick taps would be one.
      vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
      fireEvent.click(screen.getByText('确定'));
      return onChange.mock.calls[0]?.[0] as Date | undefined;
    },
  };
}

test('the day follows its month, and a blank row is no date', () => {
  const { confirm } = renderPicker('date', new Date(2024, 0, 31, 14, 7, 9));
  scroll('month', 0);
  expect(confirm()).toBeUndefined();
  scroll('month', 3 * 44);
  expect(confirm()).toEqual(new Date(2024, 2, 31, 14, 7, 9));
  scroll('month', 2 * 44);
  expect(findList('day').scrollTop).toBe(29 * 44);
  expect(confirm()).toEqual(new Date(2024, 1, 29, 14, 7, 9));
  scroll('year', 36 * 44);
  expect(confirm()).toEqual(new Date(2025, 1, 28, 14, 7, 9));
});

test('a tapped number counts before the wheel has glided there, until the wheel is turned again', () => {
  const { confirm } = renderPicker('time', new Date(2024, 0, 31, 9, 0));
  // Gliding takes its time.
  findList('minute').scroll = () => undefined;
  fireEvent.click(within(screen.getByTestId('wheel-minute')).getByText('01'));
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 1));
  scroll('minute', 44 + 10);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 1));
  scroll('minute', 2 * 44);
  scroll('minute', 44);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 0));
});

test('the value counts once for each opening, and untouched wheels give it back, also in the hour that comes twice', () => {
  const secondTime = new Date('2024-10-27T01:30:09Z');
  const { confirm, rerenderWith } = renderPicker('time', secondTime);
  expect(confirm()).toEqual(secondTime);
  scroll('hour', 8 * 44);
  rerenderWith({ value: new Date() });
  expect(confirm()).toEqual(new Date(2024, 9, 27, 7, 30, 9));
  rerenderWith({ show: false });
  rerenderWith({ show: true });
  expect(wheelValue('hour')).toBe('2');
  rerenderWith({ mode: 'date' });
  expect(confirm()).toEqual(secondTime);
});

test('without a value this moment stands on the wheels, and counts once one of them has been turned', () => {
  const now = new Date(2024, 0, 31, 9, 5, 7);
  vi.setSystemTime(now);
  const { confirm, rerenderWith } = renderPicker('time');
  rerenderWith({ showSecond: true });
  expect([confirm(), wheelValue('second'), screen.getByTestId('toast').textContent]).toEqual([
    undefined,
    '7',
    '请选择时间',
  ]);
  scroll('second', 59 * 44);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 5, 58));
});
