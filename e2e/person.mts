/** A desk in the words of the person at it: what they tap and fill in, and what nobody else may read there. */
import { setTimeout as pause } from 'node:timers/promises';

import { connectAsync } from 'mqtt';
import type { CDPSession, Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

import { type DeskOptions, openDesk, soon } from './desk.mts';

/** It takes a person a moment to see it, and a switch that has just turned obeys nobody sooner. */
export const isOn = async (control: Locator, on = true) => {
  await soon(async () => expect(await control.getAttribute('aria-checked')).toBe(String(on)));
  await pause(300);
};

export const holds = (field: Locator, text: string) => soon(async () => expect(await field.inputValue()).toBe(text));

/** A text may be a part of what is read; several elements are read one after the other. */
export const reads = (locator: Locator, text: string | RegExp, ms?: number) =>
  soon(async () => {
    const texts = await locator.allTextContents();
    expect(texts.length).toBeGreaterThan(0);
    expect(texts.join(' ')).toMatch(text);
  }, ms);

/** A tap without a connection has come to nothing: its user reads so, and puts the word away. */
export async function readsOfLoss(page: Page) {
  await page.getByText(/Failed to send command|发送命令失败/).waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
}

/**
 * Takes a slider's thumb from the middle of its track, or from elsewhere, to a share of its width, and of its height
 * if that is given too. `meanwhile` happens before the hand lets go.
 */
export async function drag(
  slider: Locator,
  to: number | readonly [across: number, down: number],
  { from = 0.5, meanwhile = async () => {} }: { from?: number; meanwhile?: () => Promise<unknown> } = {},
) {
  await slider.hover();
  const { x, y, width, height } = (await slider.boundingBox())!;
  const [across, down] = typeof to === 'number' ? [to, 0.5] : to;
  const { mouse } = slider.page();
  await mouse.move(x + from * width, y + height / 2);
  await mouse.down();
  await mouse.move(x + across * width, y + down * height, { steps: 4 });
  await meanwhile();
  await mouse.up();
}

/** A finger stays down for a moment, in which much can rise below it. */
export const aTap = 60;

interface Point {
  x: number;
  y: number;
}
export type Hand = 'finger' | 'mouse';

export async function openPerson(options: DeskOptions = {}) {
  const desk = await openDesk(options);
  const { page, url } = desk;
  /** All that the console shows, and the addresses that the page has had. */
  const exposedTexts: string[] = [];
  page.on('console', message => exposedTexts.push(message.text()));
  page.on('framenavigated', frame => exposedTexts.push(frame.url()));
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const dispatchTap = {
    finger: (cdp: CDPSession, point: Point, timestamp: number) => [
      cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [point], timestamp }),
      cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ],
    mouse: (cdp: CDPSession, point: Point, timestamp: number) =>
      (['mouseMoved', 'mousePressed', 'mouseReleased'] as const).map(type =>
        cdp.send('Input.dispatchMouseEvent', { type, ...point, button: 'left', clickCount: 1, timestamp }),
      ),
  };
  async function spotOf(target: Locator, position?: Point): Promise<Point> {
    await target.click({ trial: true, position });
    const { x, y, width, height } = (await target.boundingBox())!;
    return { x: x + (position?.x ?? width / 2), y: y + (position?.y ?? height / 2) };
  }
  /**
   * One after the other, as a practised hand does it. Nothing waits for what a tap does. The times are the hand's: on a
   * busy machine this program may be late for the second tap.
   */
  async function tapAt(points: Point[], hand: Hand = 'finger', apart = 120) {
    const cdp = await page.context().newCDPSession(page);
    const startTime = Date.now();
    const pendingEvents: Promise<unknown>[] = [];
    for (const [n, point] of points.entries()) {
      if (n) await pause(apart);
      pendingEvents.push(...dispatchTap[hand](cdp, point, (startTime + n * apart) / 1000));
    }
    await Promise.all(pendingEvents);
  }
  const matchedCounts = { toast: 0, busy: 0 };
  /** What was said since the last such word, also if it has gone by now. */
  const waitForMessage = (kind: keyof typeof matchedCounts, text: string | RegExp) =>
    soon(() => {
      const newMessages = desk.said[kind].slice(matchedCounts[kind]);
      const index = newMessages.findIndex(message =>
        typeof text === 'string' ? message === text.replace(/\s+/g, ' ').trim() : text.test(message),
      );
      expect(index, `${String(text)} among ${newMessages.join('|')}`).toBeGreaterThan(-1);
      matchedCounts[kind] += index + 1;
    });
  const field = (label: string) => page.getByRole('textbox', { name: label, exact: true });
  return {
    ...desk,
    button,
    field,
    tap: (name: string) => button(name).click(),
    spotOf,
    tapAt,
    /** Twice at the same spot, as hands do that are used to a mouse. */
    async tapTwice(
      target: Locator,
      { hand, position, apart = 120 }: { hand?: Hand; position?: Point; apart?: number } = {},
    ) {
      const point = await spotOf(target, position);
      await tapAt([point, point], hand, apart);
    },
    fill: (label: string, text: string, nth = 0) => field(label).nth(nth).fill(text),
    /** As a hand does it: one tap into the field, then the keys. What stood there must give way by itself. */
    async typeInto(target: Locator, text: string) {
      await target.click({ delay: aTap });
      await page.keyboard.type(text, { delay: 40 });
    },
    /** Types on the open keypad, and confirms. */
    async keyIn(keys: Iterable<string>) {
      for (const key of [...keys, 'Confirm']) await button(key).click();
    },
    /** One finger that comes down on the middle of something and goes so far. The page may take it for scrolling. */
    async swipe(from: Locator, across: number, down: number) {
      // No finger counts before the screen has come to rest.
      await from.click({ trial: true });
      const { x, y, width, height } = (await from.boundingBox())!;
      const cdp = await page.context().newCDPSession(page);
      const steps = 12;
      for (let step = 0; step <= steps; step++) {
        const progress = step / steps;
        const point = { x: x + width / 2 + across * progress, y: y + height / 2 + down * progress };
        await cdp.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints: [point] });
        await page.waitForTimeout(16);
      }
      await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      await cdp.detach();
    },
    /** Somebody else at home has the device in their hands too. */
    async order(topic: string, text: string) {
      const client = await connectAsync(`${url.replace('http', 'ws')}/mqtt`);
      await client.publishAsync(topic, text, { qos: 1 });
      await client.endAsync();
    },
    back: () => page.getByTestId('back').last().click(),
    toast: (text: string | RegExp) => waitForMessage('toast', text),
    cover: (text: string | RegExp) => waitForMessage('busy', text),
    /** The code that was sent to a number or address, as its owner reads it. */
    async codeOf(account: string) {
      const answer = await fetch(`${url}/sandbox/code/${encodeURIComponent(account)}`);
      expect(answer.ok).toBe(true);
      return answer.text();
    },
    /** Nothing that somebody else could read holds one of these, or a login token. */
    async keepsSecret(...secrets: string[]) {
      exposedTexts.push(
        page.url(),
        await page.evaluate(() => JSON.stringify([localStorage, sessionStorage, history.state])),
      );
      const tokens = (await desk.log()).flatMap(({ token }) => token || []);
      expect(tokens.length).toBeGreaterThan(0);
      for (const secret of [...secrets, ...tokens]) expect(exposedTexts.join('\n')).not.toContain(secret);
    },
  };
}
