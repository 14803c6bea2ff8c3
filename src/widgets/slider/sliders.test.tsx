import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { layOut } from '../../testing/reactPrivates';
import { Slider } from './Slider';
import { DragSlider } from './DragSlider';
import { shareOf, thumbWidth, valueAt } from './sliderScale';

test.each([
  // minimum, maximum, step, the finger on a way of 1,000, value
  [0, 1, 0.1, 300, 0.3],
  [0, 65.535, 0.001, 7, 0.459],
  [0, 100, 1, -40, 0],
  [0, 100, 1, 1010, 100],
  [0, 1, 0, 123, 0.123],
  [0.3, 10.5, 1, 0, 0.3],
  [0.3, 10.5, 1, 1000, 10.5],
  [0.5, 10.5, 1, 0, 1],
  [50, 50, 1, 600, 50],
])('from %d to %d by %d, a finger at %d gives %d', (minimumValue, maximumValue, step, x, value) => {
  expect(valueAt(x, 1000 + thumbWidth, { minimumValue, maximumValue, step })).toBe(value);
});

test('the thumb stays on the track', () => {
  const scale = { minimumValue: 10, maximumValue: 20, step: 1 };
  expect([5, 15, 25, NaN].map(value => shareOf(value, scale))).toEqual([0, 0.5, 1, 0]);
  expect(shareOf(10, { ...scale, maximumValue: 10 })).toBe(0);
});

/** The one slider that is drawn, 200 from the window's edge, with a way of 100. */
function laidOutSlider() {
  const area = screen.getByRole('slider', { name: 'Duty' });
  const shown = () => area.getAttribute('aria-valuetext');
  const at = (x: number) => ({ clientX: x, pageX: x, buttons: 1 });
  const mouse = (type: string, x: number) =>
    fireEvent(area, Object.defineProperty(new MouseEvent(type, { bubbles: true, ...at(x) }), 'pageX', { value: x }));
  vi.spyOn(area, 'getBoundingClientRect').mockReturnValue(new DOMRect(200, 0, 100 + thumbWidth, 44));
  act(() => layOut(area, 100 + thumbWidth));
  return { area, shown, mouse };
}

test('a touch moves nothing, a slide counts from the slider’s own edge, and its end gives the thumb back', () => {
  const told: string[] = [];
  const slider = (value: number) => (
    <DragSlider
      label="Duty"
      value={value}
      maximumValue={100}
      step={1}
      onSlidingStart={at => told.push(`start ${at}`)}
      onValueChange={at => told.push(`move ${at}`)}
      onSlidingComplete={at => told.push(`end ${at}`)}
    />
  );
  const { rerender } = render(slider(20));
  const { area, shown, mouse } = laidOutSlider();

  mouse('mousedown', 290);
  mouse('mouseup', 290);
  expect(told.splice(0)).toEqual(['start 20', 'end 20']);

  mouse('mousedown', 220);
  mouse('mousemove', 230);
  rerender(slider(70));
  expect(shown()).toBe('30');
  fireEvent.pointerCancel(area);
  mouse('mousemove', 260);
  mouse('mouseup', 260);
  expect(told.splice(0)).toEqual(['start 20', 'move 30', 'end 30']);
  expect(shown()).toBe('70');

  fireEvent.keyDown(area, { key: 'ArrowRight' });
  expect(told).toEqual(['start 70', 'move 71', 'end 71']);
});

test('the plain slider jumps to the finger, stays until its value changes, and sends nothing when locked or gone', () => {
  const told: string[] = [];
  const slider = (value: number, disabled = false) => (
    <Slider
      label="Duty"
      max={100}
      {...{ value, disabled }}
      onChange={at => told.push(`move ${at}`)}
      onRelease={at => told.push(`end ${at}`)}
    />
  );
  const { rerender, unmount } = render(slider(20));
  const { area, shown, mouse } = laidOutSlider();
  const middleAt = (value: number) => 200 + thumbWidth / 2 + value;

  mouse('mousedown', middleAt(60));
  mouse('mousemove', middleAt(60.2));
  mouse('mouseup', middleAt(60.2));
  rerender(slider(20));
  expect([...told.splice(0), shown()]).toEqual(['move 60', 'end 60', '60']);
  rerender(slider(35));
  rerender(slider(20));
  expect(shown()).toBe('20');

  rerender(slider(20, true));
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  rerender(slider(20));
  mouse('mousedown', middleAt(20));
  unmount();
  expect(told).toEqual([]);
});
