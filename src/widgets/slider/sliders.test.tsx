import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { setLayoutWidth } from '../../testing/reactInternals';
import { getRollbackOfCurrentCommand } from '../../shell/links/optimisticUpdates';
import { Slider } from './Slider';
import { DragSlider } from './DragSlider';
import { fractionOfRange, thumbSize, valueAtPosition } from './sliderScale';

test.each([
  // minimum, maximum, step, position on a track of 1,000 points, value
  [0, 1, 0.1, 300, 0.3],
  [0, 65.535, 0.001, 7, 0.459],
  [0, 100, 1, -40, 0],
  [0, 100, 1, 1010, 100],
  [0, 1, 0, 123, 0.123],
  [0.3, 10.5, 1, 0, 0.3],
  [0.3, 10.5, 1, 1000, 10.5],
  [0.5, 10.5, 1, 0, 1],
  [50, 50, 1, 600, 50],
])(
  'on a slider from %d to %d in steps of %d, the position %d selects %d',
  (minimumValue, maximumValue, step, x, value) => {
    expect(valueAtPosition(x, 1000 + thumbSize, { minimumValue, maximumValue, step })).toBe(value);
  },
);

test('the thumb stays on the track, whatever the value is', () => {
  const scale = { minimumValue: 10, maximumValue: 20, step: 1 };
  expect([5, 15, 25, NaN].map(value => fractionOfRange(value, scale))).toEqual([0, 0.5, 1, 0]);
  expect(fractionOfRange(10, { ...scale, maximumValue: 10 })).toBe(0);
});

/** Places the rendered slider 200 points from the window's left edge. Its thumb can move by 100 points. */
function layOutSlider() {
  const area = screen.getByRole('slider', { name: 'Duty' });
  const shownValue = () => area.getAttribute('aria-valuetext');
  const fireMouse = (type: string, pageX: number, pageY = 0) => {
    const event = new MouseEvent(type, { bubbles: true, buttons: 1, clientX: pageX, clientY: pageY });
    fireEvent(area, Object.defineProperties(event, { pageX: { value: pageX }, pageY: { value: pageY } }));
  };
  vi.spyOn(area, 'getBoundingClientRect').mockReturnValue(new DOMRect(200, 0, 100 + thumbSize, 44));
  act(() => setLayoutWidth(area, 100 + thumbSize));
  return { area, shownValue, fireMouse };
}

function recordCalls() {
  const calls: string[] = [];
  const record = (event: string) => (value: number) => void calls.push(`${event} ${value}`);
  return {
    calls,
    handlers: { onSlidingStart: record('start'), onValueChange: record('move'), onSlidingComplete: record('end') },
  };
}

test('a `DragSlider` ignores a tap, follows a drag or an arrow key, and then shows its `value` again', () => {
  const { calls, handlers } = recordCalls();
  const slider = (value: number) => <DragSlider label="Duty" value={value} maximumValue={100} step={1} {...handlers} />;
  const { rerender, unmount } = render(slider(20));
  const { area, shownValue, fireMouse } = layOutSlider();

  fireMouse('mousedown', 290);
  fireMouse('mouseup', 290);
  expect(calls.splice(0)).toEqual(['start 20']);

  fireMouse('mousedown', 220);
  fireMouse('mousemove', 230);
  rerender(slider(70));
  expect(shownValue()).toBe('30');
  fireMouse('mouseup', 230);
  expect(calls.splice(0)).toEqual(['start 20', 'move 30', 'end 30']);
  expect(shownValue()).toBe('70');

  // An arrow key is held down, while the device still reports its old value.
  for (const reportedValue of [70, 70, 65]) {
    fireEvent.keyDown(area, { key: 'ArrowRight' });
    rerender(slider(reportedValue));
  }
  expect(shownValue()).toBe('73');
  fireEvent.keyUp(area, { key: 'ArrowRight' });
  expect(calls.splice(0)).toEqual(['start 70', 'move 71', 'move 72', 'move 73', 'end 73']);
  fireEvent.keyDown(area, { key: 'ArrowUp' });
  fireEvent.blur(area);
  fireEvent.keyUp(area, { key: 'ArrowUp' });
  expect(calls.splice(0)).toEqual(['start 65', 'move 66', 'end 66']);
  rerender(slider(70));

  // Leaving the page during a touch selects no value.
  fireMouse('mousedown', 220);
  fireMouse('mousemove', 230);
  unmount();
  expect(calls).toEqual(['start 70', 'move 30', 'move 70']);
});

test('a `Slider` jumps to the finger, then shows its `value` again, and does nothing when disabled or removed', () => {
  const { calls, handlers } = recordCalls();
  const slider = (value: number, disabled = false) => (
    <Slider label="Duty" maximumValue={100} {...{ value, disabled }} {...handlers} />
  );
  const { rerender, unmount } = render(slider(20));
  const { area, shownValue, fireMouse } = layOutSlider();

  fireMouse('mousedown', pageXForValue(60));
  fireMouse('mousemove', pageXForValue(60.2));
  expect(calls).toEqual([]);
  fireMouse('mouseup', pageXForValue(60.2));
  expect([...calls.splice(0), shownValue()]).toEqual(['start 20', 'move 60', 'end 60', '20']);
  // A report changes `value` during the touch. The release sets the selected value again.
  fireMouse('mousedown', pageXForValue(30));
  fireMouse('mousemove', pageXForValue(60));
  rerender(slider(60));
  rerender(slider(35));
  fireMouse('mouseup', pageXForValue(60));
  expect(calls.splice(0)).toEqual(['start 20', 'move 60', 'move 60', 'end 60']);
  rerender(slider(20));

  rerender(slider(20, true));
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  rerender(slider(20));
  fireMouse('mousedown', pageXForValue(20));
  unmount();
  expect(calls).toEqual([]);
});
const pageXForValue = (value: number) => 200 + thumbSize / 2 + value;

const verticalMoves = [
  [4, 20],
  [9, 200],
] as const;
const horizontalMoves = [
  [20, 5],
  [30, 90],
] as const;
test.each([
  ['scrolls the page doesn’t move the slider', verticalMoves, 'scrolled', '', 'start 20'],
  ['moves vertically where nothing scrolls doesn’t move the slider', verticalMoves, 'lifted', '', 'start 20'],
  [
    'moves horizontally selects a value',
    horizontalMoves,
    'lifted',
    'start 20, move 50, move 60, end 60',
    'start 20, move 63, move 73, end 73',
  ],
  [
    'first moves the slider, and then scrolls the page, restores the old value',
    horizontalMoves,
    'scrolled',
    'start 20, move 50, move 60, move 20',
    'start 20, move 63, move 73, move 20',
  ],
])('a finger that %s', (_, moves, ending, sliderCalls, dragSliderCalls) => {
  for (const [SliderComponent, expected] of [
    [Slider, sliderCalls],
    [DragSlider, dragSliderCalls],
  ] as const) {
    const { calls, handlers } = recordCalls();
    const { unmount } = render(<SliderComponent label="Duty" value={20} maximumValue={100} step={1} {...handlers} />);
    const { area, fireMouse } = layOutSlider();
    fireMouse('mousedown', pageXForValue(30));
    for (const [dx, dy] of moves) fireMouse('mousemove', pageXForValue(30) + dx, dy);
    if (ending === 'scrolled') fireEvent.pointerCancel(area);
    // A browser still sends mouse events after it has taken over the touch for scrolling.
    const [dx, dy] = moves[1];
    fireMouse('mouseup', pageXForValue(30) + dx, dy);
    expect(calls.join(', ')).toBe(expected);
    unmount();
  }
});

test('a slider goes back to the old value when its command is lost, and passes that value to `onValueChange`', () => {
  const { calls, handlers } = recordCalls();
  const loseCommand = () => getRollbackOfCurrentCommand()?.();
  render(<Slider label="Duty" value={20} maximumValue={100} {...handlers} onSlidingComplete={loseCommand} />);
  const { area, shownValue } = layOutSlider();
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  fireEvent.keyUp(area, { key: 'ArrowRight' });
  expect([...calls, shownValue()]).toEqual(['start 20', 'move 21', 'move 20', '20']);
});

test.each([Slider, DragSlider])(
  'a slider without a `value` stores its own, and keeps it when disabled',
  SliderComponent => {
    const { calls, handlers } = recordCalls();
    const slider = (disabled: boolean) => (
      <SliderComponent label="Duty" defaultValue={20} maximumValue={100} step={1} disabled={disabled} {...handlers} />
    );
    const { rerender } = render(slider(false));
    const { area, shownValue } = layOutSlider();
    const pressArrowKey = () => {
      fireEvent.keyDown(area, { key: 'ArrowRight' });
      fireEvent.keyUp(area, { key: 'ArrowRight' });
    };
    pressArrowKey();
    pressArrowKey();
    expect([...calls.splice(0), shownValue()]).toEqual([
      'start 20',
      'move 21',
      'end 21',
      'start 21',
      'move 22',
      'end 22',
      '22',
    ]);
    rerender(slider(true));
    pressArrowKey();
    expect([...calls, shownValue()]).toEqual(['22']);
  },
);
