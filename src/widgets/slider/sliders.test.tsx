import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { layOut } from '../../testing/reactPrivates';
import { ifThisIsLost } from '../../shell/links/early';
import { Slider } from './Slider';
import { DragSlider } from './DragSlider';
import { shareOf, thumbSize, valueAt } from './sliderScale';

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
  expect(valueAt(x, 1000 + thumbSize, { minimumValue, maximumValue, step })).toBe(value);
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
  const mouse = (type: string, pageX: number, pageY = 0) => {
    const event = new MouseEvent(type, { bubbles: true, buttons: 1, clientX: pageX, clientY: pageY });
    fireEvent(area, Object.defineProperties(event, { pageX: { value: pageX }, pageY: { value: pageY } }));
  };
  vi.spyOn(area, 'getBoundingClientRect').mockReturnValue(new DOMRect(200, 0, 100 + thumbSize, 44));
  act(() => layOut(area, 100 + thumbSize));
  return { area, shown, mouse };
}

function noting() {
  const told: string[] = [];
  const note = (what: string) => (at: number) => void told.push(`${what} ${at}`);
  return {
    told,
    handlers: { onSlidingStart: note('start'), onValueChange: note('move'), onSlidingComplete: note('end') },
  };
}

test('a touch moves nothing, a slide counts from the slider’s own edge, and its end gives the thumb back', () => {
  const { told, handlers } = noting();
  const slider = (value: number) => <DragSlider label="Duty" value={value} maximumValue={100} step={1} {...handlers} />;
  const { rerender, unmount } = render(slider(20));
  const { area, shown, mouse } = laidOutSlider();

  mouse('mousedown', 290);
  mouse('mouseup', 290);
  expect(told.splice(0)).toEqual(['start 20']);

  mouse('mousedown', 220);
  mouse('mousemove', 230);
  rerender(slider(70));
  expect(shown()).toBe('30');
  mouse('mouseup', 230);
  expect(told.splice(0)).toEqual(['start 20', 'move 30', 'end 30']);
  expect(shown()).toBe('70');

  // A held key, during which the device reports what it had before.
  for (const reported of [70, 70, 65]) {
    fireEvent.keyDown(area, { key: 'ArrowRight' });
    rerender(slider(reported));
  }
  expect(shown()).toBe('73');
  fireEvent.keyUp(area, { key: 'ArrowRight' });
  expect(told.splice(0)).toEqual(['start 70', 'move 71', 'move 72', 'move 73', 'end 73']);
  fireEvent.keyDown(area, { key: 'ArrowUp' });
  fireEvent.blur(area);
  fireEvent.keyUp(area, { key: 'ArrowUp' });
  expect(told.splice(0)).toEqual(['start 65', 'move 66', 'end 66']);
  rerender(slider(70));

  // Whoever leaves the page has settled on nothing.
  mouse('mousedown', 220);
  mouse('mousemove', 230);
  unmount();
  expect(told).toEqual(['start 70', 'move 30', 'move 70']);
});

test('the plain slider jumps to the finger, shows its owner’s value again, and sends nothing when locked or gone', () => {
  const { told, handlers } = noting();
  const slider = (value: number, disabled = false) => (
    <Slider label="Duty" maximumValue={100} {...{ value, disabled }} {...handlers} />
  );
  const { rerender, unmount } = render(slider(20));
  const { area, shown, mouse } = laidOutSlider();

  mouse('mousedown', middleAt(60));
  mouse('mousemove', middleAt(60.2));
  expect(told).toEqual([]);
  mouse('mouseup', middleAt(60.2));
  expect([...told.splice(0), shown()]).toEqual(['start 20', 'move 60', 'end 60', '20']);
  // A report in the middle of it does not stay with the owner.
  mouse('mousedown', middleAt(30));
  mouse('mousemove', middleAt(60));
  rerender(slider(60));
  rerender(slider(35));
  mouse('mouseup', middleAt(60));
  expect(told.splice(0)).toEqual(['start 20', 'move 60', 'move 60', 'end 60']);
  rerender(slider(20));

  rerender(slider(20, true));
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  rerender(slider(20));
  mouse('mousedown', middleAt(20));
  unmount();
  expect(told).toEqual([]);
});
const middleAt = (value: number) => 200 + thumbSize / 2 + value;

const [up, across] = [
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
  ['scrolls the page', up, 'taken', '', 'start 20'],
  ['goes up where nothing scrolls', up, 'lifted', '', 'start 20'],
  ['goes sideways', across, 'lifted', 'start 20, move 50, move 60, end 60', 'start 20, move 63, move 73, end 73'],
  [
    'is taken after that',
    across,
    'taken',
    'start 20, move 50, move 60, move 20',
    'start 20, move 63, move 73, move 20',
  ],
])('a finger that %s', (_, way, end, jumping, dragged) => {
  for (const [Kind, expected] of [
    [Slider, jumping],
    [DragSlider, dragged],
  ] as const) {
    const { told, handlers } = noting();
    const { unmount } = render(<Kind label="Duty" value={20} maximumValue={100} step={1} {...handlers} />);
    const { area, mouse } = laidOutSlider();
    mouse('mousedown', middleAt(30));
    for (const [right, down] of way) mouse('mousemove', middleAt(30) + right, down);
    if (end === 'taken') fireEvent.pointerCancel(area);
    // A browser goes on telling of a finger that it has taken.
    const [right, down] = way[1];
    mouse('mouseup', middleAt(30) + right, down);
    expect(told.join(', ')).toBe(expected);
    unmount();
  }
});

test('a slider whose command is lost goes back, and so does what its owner has taken over', () => {
  const { told, handlers } = noting();
  const lose = () => ifThisIsLost()?.();
  render(<Slider label="Duty" value={20} maximumValue={100} {...handlers} onSlidingComplete={lose} />);
  const { area, shown } = laidOutSlider();
  fireEvent.keyDown(area, { key: 'ArrowRight' });
  fireEvent.keyUp(area, { key: 'ArrowRight' });
  expect([...told, shown()]).toEqual(['start 20', 'move 21', 'move 20', '20']);
});

test.each([Slider, DragSlider])(
  'without an owner’s value it keeps its own, and one that is locked keeps it too',
  Kind => {
    const { told, handlers } = noting();
    const slider = (disabled: boolean) => (
      <Kind label="Duty" defaultValue={20} maximumValue={100} step={1} disabled={disabled} {...handlers} />
    );
    const { rerender } = render(slider(false));
    const { area, shown } = laidOutSlider();
    const press = () => {
      fireEvent.keyDown(area, { key: 'ArrowRight' });
      fireEvent.keyUp(area, { key: 'ArrowRight' });
    };
    press();
    press();
    expect([...told.splice(0), shown()]).toEqual([
      'start 20',
      'move 21',
      'end 21',
      'start 21',
      'move 22',
      'end 22',
      '22',
    ]);
    rerender(slider(true));
    press();
    expect([...told, shown()]).toEqual(['22']);
  },
);
