/** The devices of the main account, and their tiles in the device list. */
import { RECEIVED_CATEGORY } from '../sandbox/cloud/store.mts';
import type { SandboxDevice } from '../sandbox/types.mts';
import { type OpenedApp, waitFor } from './openApp.mts';

/** Returns the devices that the main account has added or received as shares. */
export const getAccountDevices = async (app: OpenedApp) =>
  (await app.getDevices()).filter(({ record }) => record.businessId);

/** Returns one device for each device screen: the first one that uses the screen. */
export function pickOnePerScreen(devices: SandboxDevice[]) {
  const findFirst = (screen: string) => devices.find(({ record }) => record.controllerURL === screen);
  return devices.filter(device => device === findFirst(device.record.controllerURL));
}

/** Opens the category of a device and returns the button of its tile, which opens the device. */
export async function findTile({ page }: OpenedApp, { mac, category }: SandboxDevice) {
  const tabName = category === RECEIVED_CATEGORY ? /^(device witch share to me|接收到的分享设备)$/ : category;
  await page.getByRole('tab', { name: tabName, exact: true }).click();
  const tile = page.getByTestId(`tile-${mac}`);
  // The list only draws tiles near the visible part, so scroll to the end of the category, and then back up.
  let lastEdgeId = '';
  let isScrollingUp = false;
  await waitFor(async () => {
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
