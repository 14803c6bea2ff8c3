import { fireEvent, render, screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { OverlayHost } from '../overlay/OverlayHost';
import { DateTimePicker, type DateTimePickerProps } from './DateTimePicker';
import { WheelColumn } from './WheelColumn';

const findList = (wheel: string) => screen.getByTestId(`wheel-${wheel}`).lastElementChild!.firstElementChild!;
const wheelValue = (wheel: string) => screen.getByTestId(`wheel-${wheel}`).getAttribute('aria-valuenow');
function scroll(wheel: string, offset: number) {
  // The list ignores scroll events that follow each other within a frame.
  vi.setSystemTime(Date.now() + 20);
  fireEvent.scroll(findList(wheel), { target: { scrollTop: offset } });
}

test('a wheel reports every step that the user scrolls, but not its own scrolling to the first value', () => {
  const onChange = vi.fn();
  render(<WheelColumn label="" last={23} value={5} onChange={onChange} testID="wheel-hour" />);
  expect(findList('hour').scrollTop).toBe(200);
  scroll('hour', 200);
  expect(onChange).not.toHaveBeenCalled();
  for (const offset of [210, 220, 200, -30, 5000]) scroll('hour', offset);
  expect(onChange.mock.calls.flat()).toEqual([5, 6, 5, 0, 23]);
});

test('one notch of a mouse wheel scrolls by one row, and a trackpad by the distance of its movement', () => {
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
      // The button ignores the second tap of a double tap.
      vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
      fireEvent.click(screen.getByText('确定'));
      return onChange.mock.calls[0]?.[0] as Date | undefined;
    },
  };
}

test('reduces the day to the last one of the month, and ends with the first and the last number', () => {
  const { confirm } = renderPicker('date', new Date(2024, 0, 31, 14, 7, 9));
  scroll('month', 2 * 44);
  expect(confirm()).toEqual(new Date(2024, 2, 31, 14, 7, 9));
  scroll('month', 1e6);
  expect(confirm()).toEqual(new Date(2024, 11, 31, 14, 7, 9));
  scroll('month', -30);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 14, 7, 9));
  scroll('month', 44);
  expect(findList('day').scrollTop).toBe(28 * 44);
  expect(confirm()).toEqual(new Date(2024, 1, 29, 14, 7, 9));
  scroll('year', 35 * 44);
  expect(confirm()).toEqual(new Date(2025, 1, 28, 14, 7, 9));
});

test('selects a tapped number before the wheel has scrolled there, until the user scrolls again', () => {
  const { confirm } = renderPicker('time', new Date(2024, 0, 31, 9, 0));
  // Simulate a wheel that is still scrolling.
  findList('minute').scroll = () => undefined;
  fireEvent.click(within(screen.getByTestId('wheel-minute')).getByText('01'));
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 1));
  scroll('minute', 10);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 1));
  scroll('minute', 44);
  scroll('minute', 0);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 0));
});

test('reads `value` only when the dialog opens, and returns it unchanged from untouched wheels, also in a repeated hour', () => {
  const secondTime = new Date('2024-10-27T01:30:09Z');
  const { confirm, rerenderWith } = renderPicker('time', secondTime);
  expect(confirm()).toEqual(secondTime);
  scroll('hour', 7 * 44);
  rerenderWith({ value: new Date() });
  expect(confirm()).toEqual(new Date(2024, 9, 27, 7, 30, 9));
  rerenderWith({ show: false });
  rerenderWith({ show: true });
  expect(wheelValue('hour')).toBe('2');
  rerenderWith({ mode: 'date' });
  expect(confirm()).toEqual(secondTime);
});

test('without a value, the wheels show the current time, which can be confirmed only after moving one of them', () => {
  const now = new Date(2024, 0, 31, 9, 5, 7);
  vi.setSystemTime(now);
  const { confirm, rerenderWith } = renderPicker('time');
  rerenderWith({ showSecond: true });
  expect([confirm(), wheelValue('second'), screen.getByTestId('toast').textContent]).toEqual([
    undefined,
    '7',
    '请选择时间',
  ]);
  scroll('second', 58 * 44);
  expect(confirm()).toEqual(new Date(2024, 0, 31, 9, 5, 58));
});
