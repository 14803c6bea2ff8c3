import { encode } from 'jpeg-js';
import { describe, expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { photos } from '../../../platform/camera/photos';
import { alerts } from '../../../shell/alerts';
import { desk, open, pass, type Served, testClock } from '../../../testing/clock';
import { toasts } from '../../../widgets/overlay/overlays';
import { PhotoUpload } from './PhotoUpload';

testClock();

describe('a photo', () => {
  const hint = ' [The mobile device and hardware device must be on the same local network]';

  test.each<[string, Served, string]>([
    ['10.0.0.60', [204, '{"err":"0"}'], 'Upload successful'],
    ['10.0.0.60', [200, '{"err":5}'], 'Upload failed, error code: 5'],
    ['10.0.0.60', [200, '{}'], 'Upload failed, error code: --'],
    ['10.0.0.60', [500, 'full'], `HTTP 500: full${hint}`],
    ['', [200, '{"err":0}'], `Network error${hint}`],
  ])('posted to "%s" and answered with %j', async (ip, answer, expected) => {
    desk.serve = () => answer;
    toasts.top = undefined;
    vi.spyOn(photos, 'read').mockResolvedValue(
      Uint8Array.from(encode({ width: 1, height: 1, data: [0, 0, 0, 0] }).data),
    );
    const screen = open(PhotoUpload, { ip });
    screen.state.cropped = 'file';
    screen.header('handleCustomButtonPress');
    await pass();
    const told = () => alerts[0]?.message ?? toasts.top?.text;
    expect([told(), screen.state.kaiGuanZheZhao]).toEqual([expected, false]);
  });

  test('is not picked without the permission, and the button works again', async () => {
    vi.spyOn(permissions, 'ask').mockResolvedValue(['denied']);
    const screen = open(PhotoUpload, {});
    await screen.pickImage();
    expect([alerts[0]?.title, screen.state.isPicking]).toEqual(['Cannot access album', false]);
  });
});
