/** The devices in the main account's hands, and the way to their tiles on the list. */
import { RECEIVED } from '../sandbox/cloud/store.mts';
import { type Desk, soon } from './desk.mts';

export interface Held {
  mac: string;
  nickName: string;
  controllerURL: string;
  category: string;
  businessId: string | null;
}

export const heldDevices = async ({ url }: Desk) =>
  ((await (await fetch(`${url}/sandbox/devices`)).json()) as Held[]).filter(({ businessId }) => businessId);

/** The first device of each screen. */
export const oneOfEachKind = (all: Held[]) =>
  all.filter(device => all.find(({ controllerURL }) => controllerURL === device.controllerURL) === device);

export async function findTile({ page }: Desk, { mac, category }: Held) {
  const received = page.getByRole('tab', { name: /^(device witch share to me|接收到的分享设备)$/ });
  await (category === RECEIVED ? received : page.getByRole('tab', { name: category, exact: true })).click();
  const tile = page.getByTestId(`tile-${mac}`);
  // A long category draws its further tiles only as they come near.
  await soon(async () => {
    if (await tile.count()) return;
    await page
      .getByTestId(/^tile-/)
      .last()
      .scrollIntoViewIfNeeded({ timeout: 1000 });
    throw new Error(`${mac} has no tile`);
  });
  return tile.getByRole('button').first();
}
