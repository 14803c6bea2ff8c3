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
export const reads = (what: Locator, text: string | RegExp, ms?: number) =>
  soon(async () => {
    const found = await what.allTextContents();
    expect(found.length).toBeGreaterThan(0);
    expect(found.join(' ')).toMatch(text);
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

interface Spot {
  x: number;
  y: number;
}
export type Hand = 'finger' | 'mouse';

export async function openPerson(options: DeskOptions = {}) {
  const desk = await openDesk(options);
  const { page, url } = desk;
  /** All that the console shows, and the addresses that the page has had. */
  const seen: string[] = [];
  page.on('console', message => seen.push(message.text()));
  page.on('framenavigated', frame => seen.push(frame.url()));
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const hands = {
    finger: (cdp: CDPSession, spot: Spot, timestamp: number) => [
      cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [spot], timestamp }),
      cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ],
    mouse: (cdp: CDPSession, spot: Spot, timestamp: number) =>
      (['mouseMoved', 'mousePressed', 'mouseReleased'] as const).map(type =>
        cdp.send('Input.dispatchMouseEvent', { type, ...spot, button: 'left', clickCount: 1, timestamp }),
      ),
  };
  async function spotOf(target: Locator, position?: Spot): Promise<Spot> {
    await target.click({ trial: true, position });
    const { x, y, width, height } = (await target.boundingBox())!;
    return { x: x + (position?.x ?? width / 2), y: y + (position?.y ?? height / 2) };
  }
  /**
   * One after the other, as a practised hand does it. Nothing waits for what a tap does. The times are the hand's: on a
   * busy machine this program may be late for the second tap.
   */
  async function tapAt(spots: Spot[], hand: Hand = 'finger', apart = 120) {
    const cdp = await page.context().newCDPSession(page);
    const began = Date.now();
    const under: Promise<unknown>[] = [];
    for (const [n, spot] of spots.entries()) {
      if (n) await pause(apart);
      under.push(...hands[hand](cdp, spot, (began + n * apart) / 1000));
    }
    await Promise.all(under);
  }
  const heard = { toast: 0, busy: 0 };
  /** What was said since the last such word, also if it has gone by now. */
  const passes = (kind: keyof typeof heard, text: string | RegExp) =>
    soon(() => {
      const since = desk.said[kind].slice(heard[kind]);
      const at = since.findIndex(one =>
        typeof text === 'string' ? one === text.replace(/\s+/g, ' ').trim() : text.test(one),
      );
      expect(at, `${String(text)} among ${since.join('|')}`).toBeGreaterThan(-1);
      heard[kind] += at + 1;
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
      { hand, position, apart = 120 }: { hand?: Hand; position?: Spot; apart?: number } = {},
    ) {
      const spot = await spotOf(target, position);
      await tapAt([spot, spot], hand, apart);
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
      const hand = await page.context().newCDPSession(page);
      const steps = 12;
      for (let step = 0; step <= steps; step++) {
        const share = step / steps;
        const finger = { x: x + width / 2 + across * share, y: y + height / 2 + down * share };
        await hand.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints: [finger] });
        await page.waitForTimeout(16);
      }
      await hand.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
      await hand.detach();
    },
    /** Somebody else at home has the device in their hands too. */
    async order(topic: string, text: string) {
      const other = await connectAsync(`${url.replace('http', 'ws')}/mqtt`);
      await other.publishAsync(topic, text, { qos: 1 });
      await other.endAsync();
    },
    back: () => page.getByTestId('back').last().click(),
    toast: (text: string | RegExp) => passes('toast', text),
    cover: (text: string | RegExp) => passes('busy', text),
    /** The code that was sent to a number or address, as its owner reads it. */
    async codeOf(account: string) {
      const answer = await fetch(`${url}/sandbox/code/${encodeURIComponent(account)}`);
      expect(answer.ok).toBe(true);
      return answer.text();
    },
    /** Nothing that somebody else could read holds one of these, or a login token. */
    async keepsSecret(...secrets: string[]) {
      seen.push(page.url(), await page.evaluate(() => JSON.stringify([localStorage, sessionStorage, history.state])));
      const tokens = (await desk.log()).flatMap(({ token }) => token || []);
      expect(tokens.length).toBeGreaterThan(0);
      for (const secret of [...secrets, ...tokens]) expect(seen.join('\n')).not.toContain(secret);
    },
  };
}
