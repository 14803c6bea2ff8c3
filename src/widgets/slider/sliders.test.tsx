import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { setLayoutWidth } from '../../testing/reactPrivates';
import { currentRollback } from '../../shell/links/optimistic';
import { Slider } from './Slider';
import { DragSlider } from './DragSlider';
import { fractionOfRange, thumbSize, valueAtPosition } from './sliderScale';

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
  expect(valueAtPosition(x, 1000 + thumbSize, { minimumValue, maximumValue, step })).toBe(value);
});

test('the thumb stays on the track', () => {
  const scale = { minimumValue: 10, maximumValue: 20, step: 1 };
  expect([5, 15, 25, NaN].map(value => fractionOfRange(value, scale))).toEqual([0, 0.5, 1, 0]);
  expect(fractionOfRange(10, { ...scale, maximumValue: 10 })).toBe(0);
});

/** The one slider that is drawn, 200 from the window's edge, with a way of 100. */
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

test('a touch moves nothing, a slide counts from the slider’s own edge, and its end gives the thumb back', () => {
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

  // A held key, during which the device reports what it had before.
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

  // Whoever leaves the page has settled on nothing.
  fireMouse('mousedown', 220);
  fireMouse('mousemove', 230);
  unmount();
  expect(calls).toEqual(['start 70', 'move 30', 'move 70']);
});

test('the plain slider jumps to the finger, shows its owner’s value again, and sends nothing when locked or gone', () => {
  const { calls, handlers } = recordCalls();
  const slider = (value: number, disabled = false) => (
    <Slider label="Duty" maximumValue={100} {...{ value, disabled }} {...handlers} />
  );
  const { rerender, unmount } = render(slider(20));
  const { area, shownValue, fireMouse } = layOutSlider();

  fireMouse('mousedown', pageXOf(60));
  fireMouse('mousemove', pageXOf(60.2));
  expect(calls).toEqual([]);
  fireMouse('mouseup', pageXOf(60.2));
  expect([...calls.splice(0), shownValue()]).toEqual(['start 20', 'move 60', 'end 60', '20']);
  // A report in the middle of it does not stay with the owner.
  fireMouse('mousedown', pageXOf(30));
  fireMouse('mousemove', pageXOf(60));
  rerender(slider(60));
  rerender(slider(35));
  fireMouse('mouseup', pageXOf(60));
  expect(calls.splice(0)).toEqual(['start 20', 'move 60', 'move 60', 'end 60']);
  rerender(slider(20));

  rerender(slider(20, true));
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  rerender(slider(20));
  fireMouse('mousedown', pageXOf(20));
  unmount();
  expect(calls).toEqual([]);
});
const pageXOf = (value: number) => 200 + thumbSize / 2 + value;

const [verticalMoves, horizontalMoves] = [
  [
    [4, 20],
    [9, 200],
  ],
  [
    [20, 5],
    [30, 90],
  ],
] as const;
test.each([
  ['scrolls the page', verticalMoves, 'taken', '', 'start 20'],
  ['goes up where nothing scrolls', verticalMoves, 'lifted', '', 'start 20'],
  [
    'goes sideways',
    horizontalMoves,
    'lifted',
    'start 20, move 50, move 60, end 60',
    'start 20, move 63, move 73, end 73',
  ],
  [
    'is taken after that',
    horizontalMoves,
    'taken',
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
    fireMouse('mousedown', pageXOf(30));
    for (const [dx, dy] of moves) fireMouse('mousemove', pageXOf(30) + dx, dy);
    if (ending === 'taken') fireEvent.pointerCancel(area);
    // A browser goes on telling of a finger that it has taken.
    const [dx, dy] = moves[1];
    fireMouse('mouseup', pageXOf(30) + dx, dy);
    expect(calls.join(', ')).toBe(expected);
    unmount();
  }
});

test('a slider whose command is lost goes back, and so does what its owner has taken over', () => {
  const { calls, handlers } = recordCalls();
  const loseCommand = () => currentRollback()?.();
  render(<Slider label="Duty" value={20} maximumValue={100} {...handlers} onSlidingComplete={loseCommand} />);
  const { area, shownValue } = layOutSlider();
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  fireEvent.keyUp(area, { key: 'ArrowRight' });
  expect([...calls, shownValue()]).toEqual(['start 20', 'move 21', 'move 20', '20']);
});

test.each([Slider, DragSlider])(
  'without an owner’s value it keeps its own, and one that is locked keeps it too',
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
