import { beforeEach, expect, test, vi } from 'vitest';

import { toBase64 } from '../../platform/base64';
import { createNotificationReader } from './createNotificationReader';
import { parseReportOrList } from './report';

const message = '{"name":"温室","list":[{"n":1},{"n":2}]}';
/** The first cut is inside a Chinese character. */
const partsOfMessage = split(message, 10, 22, 30);

/** Cuts the UTF-8 bytes of a text at these positions. */
function split(text: string, ...positions: number[]): string[] {
  const bytes = new TextEncoder().encode(text);
  return [0, ...positions].map((start, index) => toBase64(bytes.slice(start, positions[index])));
}

beforeEach(() => {
  vi.useFakeTimers();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  return () => {
    warn.mockRestore();
    vi.useRealTimers();
  };
});

const [first, second, third, last] = partsOfMessage as [string, string, string, string];
const [other] = split('{"n":3}') as [string];
const pause = 'pause';
test.each([
  ['in one notification', [...split(message)], [message]],
  ['in four parts', partsOfMessage, [message]],
  ['in two parts with a line break at the end', split(`${message}\r\n`, 20), [message]],
  ['twice', [...partsOfMessage, ...partsOfMessage], [message, message]],
  ['with another message in between', [first, second, other, third, last], ['{"n":3}', message]],
  ['after one whose first part was lost', [third, last, ...partsOfMessage], [message]],
  ['after one whose last part was lost', [first, second, ...partsOfMessage], [message]],
  ['with too long a pause', [first, second, pause, third, last, other], ['{"n":3}']],
])('reads a message %s', (_, notifications, expectedMessages) => {
  const read = createNotificationReader(parseReportOrList);
  const messages = notifications.flatMap(notification => {
    vi.advanceTimersByTime(notification === pause ? 1000 : 100);
    return notification === pause ? [] : (read(notification) ?? []);
  });
  expect(messages).toEqual(expectedMessages.map(text => JSON.parse(text) as unknown));
});

test('parses the parts of a long list together only when the list is complete', () => {
  const parse = vi.fn(parseReportOrList);
  const list = Array.from({ length: 1000 }, (_, index) => index);
  const parts = split(JSON.stringify(list), ...Array.from({ length: 20 }, (_, index) => 182 * (index + 1)));
  expect(parts.map(createNotificationReader(parse)).at(-1)).toEqual(list);
  expect(parse).toHaveBeenCalledTimes(parts.length + 1);
});
