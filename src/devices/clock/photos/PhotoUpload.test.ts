import { encode } from 'jpeg-js';
import { describe, expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { photos } from '../../../platform/camera/photos';
import { alerts } from '../../../shell/alerts';
import { clearToasts } from '../../../testing/mocks';
import { mocks, openClockScreen, type HttpReply, setUpClockTests } from '../../../testing/clock';
import { flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { PhotoUpload } from './PhotoUpload';

setUpClockTests();

describe('uploading a photo', () => {
  const hint = ' [The mobile device and hardware device must be on the same local network]';

  test.each<[string, HttpReply, string]>([
    ['10.0.0.60', [204, '{"err":"0"}'], 'Upload successful'],
    ['10.0.0.60', [200, '{"err":5}'], 'Upload failed, error code: 5'],
    ['10.0.0.60', [200, '{}'], 'Upload failed, error code: --'],
    ['10.0.0.60', [500, 'full'], `HTTP 500: full${hint}`],
    ['', [200, '{"err":0}'], `Network error${hint}`],
  ])('shows the result for the address "%s" and the response %j', async (ip, answer, expected) => {
    mocks.answerRequest = () => answer;
    clearToasts();
    vi.spyOn(photos, 'read').mockResolvedValue(
      Uint8Array.from(encode({ width: 1, height: 1, data: [0, 0, 0, 0] }).data),
    );
    const screen = openClockScreen(PhotoUpload, { ip });
    screen.state.cropped = 'file';
    screen.callHeaderAction('handleCustomButtonPress');
    await flushPromises();
    const shownMessage = () => alerts[0]?.message ?? toasts.top?.text;
    expect([shownMessage(), screen.state.kaiGuanZheZhao]).toEqual([expected, false]);
  });

  test('shows an alert without the permission, and the user can try again', async () => {
    vi.spyOn(permissions, 'request').mockResolvedValue(['denied']);
    const screen = openClockScreen(PhotoUpload, {});
    await screen.pickImage();
    expect([alerts[0]?.title, screen.state.isPicking]).toEqual(['Cannot access album', false]);
  });
});
