/** The devices in the main account's hands, and the way to their tiles on the list. */
import { RECEIVED_CATEGORY } from '../sandbox/cloud/store.mts';
import type { SandboxDevice } from '../sandbox/types.mts';
import { type Desk, soon } from './desk.mts';

export const heldDevices = async (desk: Desk) => (await desk.devices()).filter(({ record }) => record.businessId);

/** The first device of each screen. */
export const oneOfEachKind = (devices: SandboxDevice[]) =>
  devices.filter(
    device => devices.find(({ record }) => record.controllerURL === device.record.controllerURL) === device,
  );

export async function findTile({ page }: Desk, { mac, category }: SandboxDevice) {
  const receivedTab = page.getByRole('tab', { name: /^(device witch share to me|接收到的分享设备)$/ });
  await (category === RECEIVED_CATEGORY ? receivedTab : page.getByRole('tab', { name: category, exact: true })).click();
  const tile = page.getByTestId(`tile-${mac}`);
  // A long category draws its further tiles only as they come near: down to its end, and then up.
  let lastEdgeId = '';
  let isScrollingUp = false;
  await soon(async () => {
    if (await tile.count()) return;
    const tiles = page.getByTestId(/^tile-/);
    const edgeTile = isScrollingUp ? tiles.first() : tiles.last();
    const edgeId = (await edgeTile.getAttribute('data-testid')) ?? '';
    if (edgeId === lastEdgeId) isScrollingUp = !isScrollingUp;
    lastEdgeId = edgeId;
    await edgeTile.scrollIntoViewIfNeeded({ timeout: 1000 });
    throw new Error(`${mac} has no tile`);
  });
  return tile.getByRole('button').first();
}
