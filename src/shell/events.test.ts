import { expect, test, vi } from 'vitest';

import { addListener, emit } from './events';

test('calls the listeners in their order, also after one that throws or is removed meanwhile', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const calls: string[] = [];
  const listeners = [
    addListener('findnowstatus', mac => {
      calls.push(`a ${mac}`);
      listeners[1]!.remove();
      throw new Error('bad');
    }),
    addListener('findnowstatus', () => calls.push('b')),
    addListener('findnowstatus', () => calls.push('c')),
  ];
  emit('findnowstatus', 'M');
  emit('findnowstatus', 'N');
  expect(calls).toEqual(['a M', 'b', 'c', 'a N', 'c']);
  for (const listener of listeners) listener.remove();
});
