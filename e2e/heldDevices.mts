/** The devices in the main account's hands, and the way to their tiles on the list. */
import { RECEIVED } from '../sandbox/cloud/store.mts';
import type { DeskDevice } from '../sandbox/types.mts';
import { type Desk, soon } from './desk.mts';

export const heldDevices = async (desk: Desk) => (await desk.devices()).filter(({ record }) => record.businessId);

/** The first device of each screen. */
export const oneOfEachKind = (all: DeskDevice[]) =>
  all.filter(device => all.find(({ record }) => record.controllerURL === device.record.controllerURL) === device);

export async function findTile({ page }: Desk, { mac, category }: DeskDevice) {
  const received = page.getByRole('tab', { name: /^(device witch share to me|接收到的分享设备)$/ });
  await (category === RECEIVED ? received : page.getByRole('tab', { name: category, exact: true })).click();
  const tile = page.getByTestId(`tile-${mac}`);
  // A long category draws its further tiles only as they come near: down to its end, and then up.
  let end = '';
  let up = false;
  await soon(async () => {
    if (await tile.count()) return;
    const drawn = page.getByTestId(/^tile-/);
    const outermost = up ? drawn.first() : drawn.last();
    const reached = (await outermost.getAttribute('data-testid')) ?? '';
    if (reached === end) up = !up;
    end = reached;
    await outermost.scrollIntoViewIfNeeded({ timeout: 1000 });
    throw new Error(`${mac} has no tile`);
  });
  return tile.getByRole('button').first();
}
